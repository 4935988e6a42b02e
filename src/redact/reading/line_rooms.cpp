/*
 * Reads the texts of pages with boxes that take up a letter's room on the line, and files them by
 * page number. Both public functions go through read(), one for texts as they are said, the other
 * as they are drawn. The latter then adds what read_corrected() finds in a rewritten copy of the
 * document whose fonts tell their letters.
 */
#include "line_rooms.h"

#include <algorithm>

#include "pdf/object_edit.h"
#include "pdf/pages_apart.h"
#include "pdf/text/page_inspection.h"
#include "pdfobj/fonts/untold_texts.h"
#include "pdfobj/full_writer.h"
#include "scanned_words.h"

namespace orvan::redact {

namespace {

constexpr const char* unread_texts = "Could not inspect page text.";
// In a copy of the process. One text for each page, or none at all.
std::vector<pdf::PageTextLayout> read_corrected(pdf::EngineDocument& document) {
    std::vector<pdf::PageTextLayout> texts;
    const pdfobj::Document objects = pdf::read_objects(document, unread_texts);
    // With no font to correct, the costly writing and loading of a second document is left out.
    if (!pdfobj::tell_texts_of_fonts(objects)) return texts;
    const auto corrected = pdf::PdfiumDocument::load(share(pdfobj::write_document(objects)));
    for (int page = 0; page < corrected.page_count(); ++page)
        texts.push_back(pdf::inspect_page_text(corrected, static_cast<std::size_t>(page),
                                               pdf::TextReading::AsSaid, pdf::CharBoxes::Room));
    return texts;
}

RoomTexts read(pdf::Engine& engine, const std::string& document_id,
               const std::set<std::size_t>& pages, pdf::TextReading reading) {
    const auto read_page = [](pdf::EngineDocument& document, std::size_t page,
                              pdf::TextReading as) {
        pdf::PageTextLayout text =
            pdf::inspect_page_text(document.pdfium(), page, as, pdf::CharBoxes::Room);
        // This loads the page once more, so it is done only when some block lies over an image.
        if (std::ranges::any_of(text, &pdf::TextBlock::over_image))
            place_words_by_ink(text, document.pdfium().load_page(page));
        return text;
    };
    std::vector<pdf::PageTextLayout> texts =
        pdf::read_pages_apart(engine, pdf::RequestKind::ReadDocument, document_id, unread_texts,
                              {pages.begin(), pages.end()}, read_page, reading);
    RoomTexts all;
    // Texts are matched to pages by order alone: for pages 2 and 5 the first text goes to 2, the
    // second to 5.
    for (auto page = pages.begin(); pdf::PageTextLayout & text : texts)
        all[*page++] = std::move(text);
    return all;
}

}  // namespace

RoomTexts read_rooms(pdf::Engine& engine, const std::string& document_id,
                     const std::set<std::size_t>& pages) {
    return read(engine, document_id, pages, pdf::TextReading::AsSaid);
}

RoomTexts read_misleading_texts(pdf::Engine& engine, const std::string& document_id,
                                const std::set<std::size_t>& misleading) {
    RoomTexts texts = read(engine, document_id, misleading, pdf::TextReading::AsDrawn);
    std::size_t number = 0;
    // These texts count from the first page of the document, not from the first in `misleading`. A
    // page outside that set gets its entry here, and one inside it holds both readings, the drawn
    // one first.
    for (pdf::PageTextLayout& text : engine.request_apart(
             pdf::RequestKind::ReadDocument, document_id, unread_texts, read_corrected))
        std::ranges::move(text, std::back_inserter(texts[number++]));
    return texts;
}

}  // namespace orvan::redact
