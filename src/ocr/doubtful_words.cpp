/*
 * Finds, on the requested pages of an open document, the invisible words that are seen in the
 * scan. find_doubtful_words passes find to the engine as a request on that document. find reads
 * the objects once and uses one font table for all pages. Each page's words are sorted by
 * themselves and then appended, so the result follows the order of the requested pages.
 */
#include "doubtful_words.h"

#include <algorithm>

#include "base/unicode.h"
#include "invisible_words.h"
#include "pdf/object_edit.h"
#include "pdf/standard_fonts.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/page_frame.h"
#include "scanned_look.h"

namespace orvan::ocr {

namespace {

constexpr const char* reading_failure = "Could not read the document.";

// As people go through a table, whose columns are read one by one.
void sort_by_rows(std::vector<DoubtfulWord>& words) {
    const auto middle = [](const DoubtfulWord& word) {
        return word.place.y + word.place.height / 2;
    };
    std::ranges::stable_sort(words, {}, middle);
    for (auto row = words.begin(); row != words.end();) {
        const float bottom = row->place.y + row->place.height;
        // A row takes the words whose middle is not below the bottom of its first word: with y
        // 0.10 and height 0.02, a middle of 0.115 joins and 0.13 starts the next row. The search
        // starts behind the first word, so a row is never empty and the loop moves on.
        const auto end = std::find_if(
            row + 1, words.end(), [&](const DoubtfulWord& word) { return middle(word) > bottom; });
        std::ranges::stable_sort(row, end, {},
                                 [](const DoubtfulWord& word) { return word.place.x; });
        row = end;
    }
}

std::vector<DoubtfulWord> find(pdf::EngineDocument& document, std::vector<std::uint16_t> pages) {
    const pdfobj::Document objects = pdf::read_objects(document, reading_failure, true);
    const std::vector<QPDFObjectHandle> all = pdfobj::read_pages(objects);
    pdfobj::FontTable fonts(pdf::standard_widths(document.pdfium()));
    std::vector<DoubtfulWord> found;
    for (const std::uint16_t index : pages) {
        if (index >= all.size()) throw AppError("Page index out of range.");
        const pdfobj::PageContent content =
            pdfobj::page_content(all[index], pdfobj::most_looked_through);
        // Without the key in its content a page adds nothing, and its painting need not be read.
        if (content.text.find(pdfobj::scanned_word_key) == std::string::npos) continue;
        const pdfobj::PagePainting painting =
            pdfobj::read_painting(all[index], content.text, fonts);
        const pdfobj::PageFrame frame = pdfobj::displayed_visible_frame(all[index]);
        std::vector<DoubtfulWord> words;
        for (const InvisibleWord& word : find_invisible_words(painting)) {
            const pdfobj::PaintedText& text = painting.texts[word.text];
            if (!is_seen_in_scan(painting, text)) continue;
            words.push_back({index, pdf_rect_to_norm(frame, area_of(word)),
                             std::string(trimmed(letters_of(text))),
                             look_in(painting, text).has_value()});
        }
        // Places are relative to their own page, so sorting has to come before the pages are
        // joined.
        sort_by_rows(words);
        std::ranges::move(words, std::back_inserter(found));
    }
    return found;
}

}  // namespace

std::vector<DoubtfulWord> find_doubtful_words(pdf::Engine& engine, const std::string& document_id,
                                              const std::vector<std::uint16_t>& pages) {
    return engine.request_apart(pdf::RequestKind::ReadDocument, document_id, reading_failure, find,
                                pages);
}

}  // namespace orvan::ocr
