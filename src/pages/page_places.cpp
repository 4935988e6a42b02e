#include "page_places.h"

#include "base/app_error.h"
#include "base/json_writer.h"
#include "pdfobj/page_tree.h"

namespace orvan::pages {

namespace {

constexpr const char* reading_failure = "Could not read the document.";

// In PDFium's order: pages are asked for by its numbers.
template <typename Read>
void read_pages_as_pdfium(pdf::EngineDocument& document, Read read) {
    const auto count = static_cast<std::size_t>(document.pdfium().page_count());
    const auto read_from = [&](SharedBytes bytes) {
        const auto objects =
            pdfobj::Document::open(std::move(bytes), {.leave_attachments_locked = true});
        const std::vector<QPDFObjectHandle> pages = pdfobj::read_pages(objects);
        if (pages.size() != count) return false;
        for (const QPDFObjectHandle& page : pages)
            read(page);
        return true;
    };
    try {
        if (read_from(document.snapshot(reading_failure))) return;
    } catch (const pdfobj::PdfError&) {
        // What PDFium makes of the file below can be read.
    }
    if (!read_from(document.present_bytes(reading_failure))) throw AppError(reading_failure);
}

void write_box(JsonWriter& json, const char* name, const Rect& box) {
    json.key(name).begin_array();
    for (const double side : {box.left, box.bottom, box.right, box.top})
        json.value(side);
    json.end_array();
}

Bytes write_places(pdf::EngineDocument& document) {
    JsonWriter json;
    json.begin_array();
    read_pages_as_pdfium(document, [&](const QPDFObjectHandle& page) {
        json.begin_object();
        write_box(json, "media", pdfobj::media_box(page));
        write_box(json, "visible", pdfobj::visible_box(page));
        json.key("rotation").value(pdfobj::quarter_turns(page) * 90);
        json.end_object();
    });
    json.end_array();
    return to_bytes(json.text());
}

}  // namespace

std::string page_places(pdf::Engine& engine, const std::string& document_id) {
    return std::string(as_text(engine.request_apart(
        pdf::RequestKind::ReadDocument, document_id, reading_failure,
        [](pdf::EngineDocument& document) { return write_places(document); })));
}

}  // namespace orvan::pages
