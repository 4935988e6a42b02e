#pragma once

#include "edited_page.h"
#include "pdfobj/structure/redaction_marks.h"
#include "records.h"

namespace orvan::edit {

using TextIds = std::unordered_set<std::uint64_t>;

// An edit that has been made, and what it has come to.
struct MadeEdit {
    const TextEdit* edit = nullptr;
    const TextEditResult* result = nullptr;

    TextIds old_texts() const;
    TextIds texts() const;  // that may show it now
};

// What the text has to show however its lines are broken: blanks and hyphens come and go with
// these.
std::u32string plain_letters(const std::string& text);

// What stands nearer to where it stood has not moved. In parts of the page.
inline constexpr float same_place = 1e-3F;

struct PrintedLetter {
    char32_t code = 0;
    NormRect box;
    std::uint64_t text = 0;
    std::size_t run = 0;  // of its block
    bool begins_word = false;
    int direction = 0;  // see pdf::TextPlace
};
// All that is seen, in reading order.
std::vector<PrintedLetter> printed_letters(const pdf::TextBlock& block);
std::vector<PrintedLetter> printed_letters(const pdf::PageTextLayout& page);

// The places of all edits, for harm of which nobody knows by which it was done.
std::vector<std::size_t> all_of(const std::vector<MadeEdit>& edits);

// Each of these compares a page as it reads now with how it read before its edits. It answers the
// places of the edits, among those given, that have done harm.

// By losing or changing more letters than they were asked to.
std::vector<std::size_t> find_harmful_edits(const pdf::PageTextLayout& before,
                                            const pdf::PageTextLayout& after,
                                            const std::vector<MadeEdit>& edits);

// By changing other texts than their own, or by taking them out of their places: each letter has to
// stand where it stood, or to have moved up or down with all of its paragraph. `quarter_turns` are
// those of the page as displayed.
std::vector<std::size_t> find_displacing_edits(const pdf::PageTextLayout& before,
                                               const pdf::PageTextLayout& after,
                                               const std::vector<MadeEdit>& edits,
                                               int quarter_turns = 0);

// By putting words on others. Only the places of letters count, so that it also finds what was set
// wrongly because the paragraphs of the page were misread.
std::vector<std::size_t> find_overprinting_edits(const pdf::PageTextLayout& before,
                                                 const pdf::PageTextLayout& after,
                                                 const std::vector<MadeEdit>& edits);

struct ReadPage {
    const pdf::PdfiumDocument& document;
    std::size_t page = 0;
    const pdf::PageTextLayout& texts;
};
// By putting letters where nobody sees them: under a bar or another shape, or on one of their own
// colour. Whoever searches or copies the text would still find them there. Letters that were hidden
// before may stay so.
std::vector<std::size_t> find_covered_edits(const ReadPage& before, const ReadPage& after,
                                            const std::vector<MadeEdit>& edits);

// By tearing apart what belongs together, see torn_places(). The saved page itself is looked at,
// and not what was meant to move.
std::vector<std::size_t> find_tearing_edits(const ReadPage& before, const ReadPage& after,
                                            const std::vector<MadeEdit>& edits);

// Whether a letter lies under marks in these places. One of which only a little does belongs to the
// word beside them.
bool is_marked(const NormRect& letter, const std::vector<NormRect>& marks);

struct MarkedPage {
    std::size_t page = 0;
    const pdf::PageTextLayout& texts;
    const std::vector<pdfobj::RedactionMark>& marks;  // of the document
};
// By changing words that are marked to be blacked out, or by leaving their marks on others: each
// mark has to touch the same words as before.
std::vector<std::size_t> find_edits_of_marked_words(const MarkedPage& before,
                                                    const MarkedPage& after,
                                                    const std::vector<MadeEdit>& edits);

}  // namespace orvan::edit
