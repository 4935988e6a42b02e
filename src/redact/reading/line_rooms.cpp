#include "line_rooms.h"

#include <algorithm>

#include "base/packed_values.h"
#include "base/parallel.h"
#include "pdf/object_edit.h"
#include "pdf/text/packed_layout.h"
#include "pdf/text/page_inspection.h"
#include "pdfobj/fonts/untold_texts.h"
#include "pdfobj/full_writer.h"
#include "scanned_words.h"

namespace orvan::redact {

namespace {

constexpr const char* unread_texts = "Could not inspect page text.";
constexpr std::size_t pages_at_once = 4;  // scans take long

using PageNumbers = std::vector<std::size_t>;

// In a copy of the process.
Bytes read_pages(pdf::EngineDocument& document, PageNumbers pages, bool as_drawn) {
    std::vector<Bytes> texts;
    for (const std::size_t page : pages) {
        const auto reading = as_drawn ? pdf::TextReading::AsDrawn : pdf::TextReading::AsSaid;
        pdf::PageTextLayout text =
            pdf::inspect_page_text(document.pdfium(), page, reading, pdf::CharBoxes::Room);
        if (std::ranges::any_of(text, &pdf::TextBlock::over_image))
            place_words_by_ink(text, document.pdfium().load_page(page));
        texts.push_back(pdf::pack_layout(text));
    }
    Bytes packed;
    pack(packed, texts);
    return packed;
}

// In a copy of the process. One text for each page, or none at all.
Bytes read_corrected(pdf::EngineDocument& document) {
    std::vector<Bytes> texts;
    const pdfobj::Document objects = pdf::read_objects(document, unread_texts);
    if (pdfobj::tell_texts_of_fonts(objects)) {
        const auto corrected = pdf::PdfiumDocument::load(share(pdfobj::write_document(objects)));
        for (int page = 0; page < corrected.page_count(); ++page) {
            texts.push_back(pdf::pack_layout(
                pdf::inspect_page_text(corrected, static_cast<std::size_t>(page),
                                       pdf::TextReading::AsSaid, pdf::CharBoxes::Room)));
        }
    }
    Bytes packed;
    pack(packed, texts);
    return packed;
}

RoomTexts read(pdf::Engine& engine, pdf::RequestKind kind, const std::string& document_id,
               const PageNumbers& pages, bool as_drawn) {
    std::vector<RoomTexts> parts((pages.size() + pages_at_once - 1) / pages_at_once);
    run_parallel(parts.size(), [&](std::size_t part, std::size_t) {
        const auto first = pages.begin() + static_cast<std::ptrdiff_t>(part * pages_at_once);
        const std::size_t count = std::min(pages_at_once, pages.size() - part * pages_at_once);
        const PageNumbers own(first, first + static_cast<std::ptrdiff_t>(count));
        const Bytes answer =
            engine.request_apart(kind, document_id, unread_texts, read_pages, own, as_drawn);
        const auto texts = Unpacker(answer).take<std::vector<Bytes>>();
        for (std::size_t i = 0; i < texts.size(); ++i)
            if (!texts[i].empty()) parts[part][own[i]] = pdf::unpack_layout(texts[i]);
    });
    RoomTexts all;
    for (RoomTexts& part : parts)
        all.merge(part);
    return all;
}

}  // namespace

RoomTexts read_rooms(pdf::Engine& engine, pdf::RequestKind kind, const std::string& document_id,
                     const std::set<std::size_t>& pages) {
    return read(engine, kind, document_id, PageNumbers(pages.begin(), pages.end()), false);
}

RoomTexts read_misleading_texts(pdf::Engine& engine, pdf::RequestKind kind,
                                const std::string& document_id,
                                const std::set<std::size_t>& misleading) {
    RoomTexts texts =
        read(engine, kind, document_id, PageNumbers(misleading.begin(), misleading.end()), true);
    const Bytes answer = engine.request_apart(kind, document_id, unread_texts, read_corrected);
    std::size_t number = 0;
    for (const Bytes& text : Unpacker(answer).take<std::vector<Bytes>>()) {
        pdf::PageTextLayout& page = texts[number++];
        std::ranges::move(pdf::unpack_layout(text), std::back_inserter(page));
    }
    return texts;
}

}  // namespace orvan::redact
