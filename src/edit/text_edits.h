#pragma once

#include <cstdint>
#include <map>
#include <qpdf/QPDFObjectHandle.hh>
#include <string>
#include <vector>

#include "base/json_writer.h"
#include "edited_page.h"
#include "pdf/engine.h"
#include "pdf/text/search/matching.h"
#include "records.h"

namespace orvan::edit {

// What the window has drawn on a page and keeps to itself until files are made of the document. It
// goes where it would go as an annotation when texts are edited.
struct HeldDrawing {
    std::size_t page = 0;
    bool is_highlight = false;
    std::vector<NormRect> places;  // one for each line of a highlight, of the page as displayed
};

HeldDrawing read_held_drawing(const nlohmann::json& value);  // throws ValueError
// The places of each.
void write_places(JsonWriter& json, const std::vector<HeldDrawing>& drawings);

// Makes the drawings annotations of their pages for as long as these are edited.
class LaidDrawings {
  public:
    LaidDrawings(const std::vector<QPDFObjectHandle>& pages, std::vector<HeldDrawing> drawings);

    // Answers them in the places that they have now. The pages are without them again.
    std::vector<HeldDrawing> take_back();

  private:
    std::vector<QPDFObjectHandle> pages_;
    std::vector<HeldDrawing> drawings_;
    std::vector<QPDFObjectHandle> annotations_;
    std::map<std::size_t, QPDFObjectHandle> lists_;  // of the pages' own annotations
};

inline constexpr const char* marked_words =
    "Words here are marked to be blacked out, and this change would alter them or leave their mark "
    "behind, so it was not made. Black them out first, or delete the mark.";

// Edits of one page, in the order in which they are made. Ids are those before the first.
struct PageEdits {
    std::size_t page = 0;
    PageReading reading;
    std::vector<TextEdit> edits;
};

// What has become of an edit.
struct EditOutcome {
    TextEditResult result{};
    std::string refusal{};  // why it was not made; empty when it was

    bool is_refused() const { return !refusal.empty(); }
};

// Makes all edits that can be made without harm, and writes the document once. The new text is read
// back before: whatever loses a letter is left out. Engine thread only, inside a changing request.
// Answers what each edit has come to, page by page, and gives the drawings their new places. Throws
// AppError.
std::vector<std::vector<EditOutcome>> apply_text_edits(pdf::EngineDocument& document,
                                                       std::vector<PageEdits> pages,
                                                       std::vector<HeldDrawing>& drawings);

// One edit alone. Throws AppError when it cannot be made.
TextEditResult apply_only_edit(pdf::EngineDocument& document, PageEdits page,
                               std::vector<HeldDrawing>& drawings);

TextEditResult apply_text_edit(pdf::EngineDocument& document, std::size_t page,
                               const TextEdit& edit, std::vector<HeldDrawing>& drawings);

// Where a word was found, to be replaced.
struct FoundPlace {
    std::size_t page = 0;
    std::uint64_t block_id = 0;
    std::uint32_t run_index = 0;
    std::uint32_t char_start = 0;  // in that run
    std::uint32_t char_len = 0;
    std::string prefix;  // what the match's letters stand for besides it
    std::string suffix;
};

// The drawings get their new places. Throws AppError with the document as it was.
TextEditResult replace_match(pdf::Engine& engine, const std::string& document_id,
                             const FoundPlace& place, const std::string& replacement,
                             std::vector<HeldDrawing>& drawings);

struct Replacements {
    std::uint32_t made = 0;
    std::uint32_t left = 0;              // places that cannot be changed
    std::string reason{};                // why, for the first of them
    std::vector<std::size_t> left_on{};  // the pages of these places, in order
};
Replacements replace_all(pdf::Engine& engine, const std::string& document_id,
                         const pdf::TextQuery& query, const std::string& replacement,
                         std::vector<HeldDrawing>& drawings);

}  // namespace orvan::edit
