#pragma once

#include <optional>
#include <set>
#include <string>
#include <tuple>
#include <vector>

#include "base/packed_values.h"
#include "edited_page.h"
#include "pdfobj/structure/redaction_marks.h"
#include "read_back.h"

namespace orvan::edit {

// Redaction marks have to cover the words that they were put on, wherever edits move these, and no
// others. In place of words that were replaced they cover the new ones.

using MarkPlaces = std::vector<NormRect>;

struct PageMark {
    pdfobj::RedactionMark mark{};  // before the edits
    NormRect moved{};              // where it went with what is drawn around it
    bool has_picture = false;      // covers one, or a part of it
    MarkPlaces places{};           // where it belongs now: none when its words are gone
};

// The known marks of a document that is about to be edited. None when they could not be read: then
// they cannot be applied either.
std::vector<PageMark> known_marks(pdf::EngineDocument& document);
std::vector<PageMark> marks_on(const std::vector<PageMark>& marks, std::size_t page);

// After the edits of the page's content. `own_shapes` are those that went with edited words.
void note_pictures(std::vector<PageMark>& marks, std::size_t page, const EditedPage& edited,
                   const std::unordered_set<std::size_t>& own_shapes);
void note_moved_marks(const pdfobj::Document& document, std::vector<PageMark>& marks);

// What edits of a page have done to marked words.
struct FollowedWords {
    // For each mark its places. They end with a null at the first that cannot follow its words.
    std::vector<std::optional<MarkPlaces>> marks{};
    std::string beside{};    // a word by which people find that one; may be empty
    std::uint32_t lost = 0;  // marks that are gone, or have found nothing for one of their words
    std::vector<std::string> cut{};  // that are gone from their paragraph
    MarkPlaces returned{};           // where such words, cut out before, were put in
};
FollowedWords follow_words(const pdf::PageTextLayout& before, const pdf::PageTextLayout& after,
                           const std::vector<MadeEdit>& edits, const std::vector<PageMark>& marks,
                           const std::set<std::string>& cut_before);

std::vector<pdfobj::RedactionMark> followed_marks(const std::vector<PageMark>& marks);

}  // namespace orvan::edit

template <>
inline constexpr auto orvan::packed_members<orvan::edit::FollowedWords> =
    std::tuple(&orvan::edit::FollowedWords::marks, &orvan::edit::FollowedWords::beside,
               &orvan::edit::FollowedWords::lost, &orvan::edit::FollowedWords::cut,
               &orvan::edit::FollowedWords::returned);
