/*
 * Reads pages for editing: their text blocks, the text objects behind these with their ids and
 * forms, and the words nearby. One page is read directly. For many, layouts kept from an earlier
 * search are looked up first, the pages are then read apart, and the readings are put together in
 * the order asked for.
 */
#include "page_reading.h"

#include "base/app_error.h"
#include "base/unicode.h"
#include "pdf/page_objects.h"
#include "pdf/pages_apart.h"
#include "pdf/text/packed_layout.h"
#include "pdf/text/page_inspection.h"
#include "pdf/text/page_text_cache.h"
#include "pdf/text/page_texts.h"

namespace orvan::edit {

namespace {

DrawnTexts read_drawn_texts(const pdf::PdfiumDocument& document, std::size_t index) {
    const pdf::Page page = document.load_page(index);
    if (!page) throw AppError("That page does not exist.");
    DrawnTexts drawn;
    const pdf::PageObjects all = pdf::read_page_objects(page);
    for (const pdf::DrawnForm& form : all.forms)
        drawn.forms.push_back(form.parent);
    for (const pdf::DrawnObject& object : all.objects) {
        if (pdf::FPDFPageObj_GetType(object.handle) == pdf::FPDF_PAGEOBJ_TEXT)
            drawn.texts.push_back({object.id, object.form});
        // Cells of one text differ by multiples of `next_cell_id`, so the remainder is the id of
        // the whole text. Objects 3 and 7 give 8; an empty page gives 0.
        drawn.next_id = std::max(drawn.next_id, object.id % pdf::next_cell_id + 1);
    }
    return drawn;
}

}  // namespace

PageReading read_page(pdf::EngineDocument& document, std::size_t index) {
    return {pdf::own_page_text(document, index), read_drawn_texts(document.pdfium(), index),
            NearbyWords(document, index)};
}

std::vector<PageReading> read_pages(pdf::EngineDocument& document,
                                    const std::vector<std::size_t>& pages) {
    struct Answer {
        DrawnTexts drawn;
        Bytes blocks;  // none where a search has read them
    };
    const pdf::PdfiumDocument& pdfium = document.pdfium();
    // Looked up before the pages are read apart, so that a page with a known layout isn't
    // inspected again. `known`, `answers` and `pages` share their indices.
    std::vector<SharedBytes> known;
    for (const std::size_t page : pages)
        known.push_back(document.page_texts()->find(document.version(), page));
    std::vector<Answer> answers =
        pdf::read_apart(pages.size(), "Could not inspect page text.", [&](std::size_t i) {
            return Answer{
                read_drawn_texts(pdfium, pages[i]),
                known[i] ? Bytes() : pdf::pack_layout(pdf::inspect_page_text(pdfium, pages[i]))};
        });
    std::vector<PageReading> readings;
    for (std::size_t i = 0; i < pages.size(); ++i) {
        readings.push_back(
            {known[i] ? pdf::unpack_own_text(*known[i]) : pdf::unpack_layout(answers[i].blocks),
             std::move(answers[i].drawn), NearbyWords(document, pages[i])});
    }
    return readings;
}

std::pair<std::u32string, std::u32string> split_joint(const pdf::TextRun& run) {
    const std::u32string text = code_points(run.text);
    // All characters have a box but those that are not in the document.
    const bool has_all_boxes = run.char_boxes.size() >= text.size();
    // A line break is always a joint, a blank only when boxes are lacking: " word" with four boxes
    // gives " " and "word", but with five the blank stays in the text.
    const bool has_joint = text.starts_with(U'\n') || (text.starts_with(U' ') && !has_all_boxes);
    return {text.substr(0, has_joint), text.substr(has_joint)};
}

}  // namespace orvan::edit
