/*
 * Writes the boxes and the rotation of every page as JSON. page_places gives write_places to the
 * engine as a request to read the document, and turns the bytes that come back into a string. Both
 * share one failure message, whether the request or the reading of the objects fails.
 */
#include "page_places.h"

#include "base/json_writer.h"
#include "pdf/object_edit.h"
#include "pdfobj/page_tree.h"

namespace orvan::pages {

namespace {

constexpr const char* reading_failure = "Could not read the document.";

void write_box(JsonWriter& json, const char* name, const Rect& box) {
    json.key(name).begin_array();
    for (const double side : {box.left, box.bottom, box.right, box.top})
        json.value(side);
    json.end_array();
}

Bytes write_places(pdf::EngineDocument& document) {
    JsonWriter json;
    json.begin_array();
    const pdfobj::Document objects = pdf::read_objects(document, reading_failure);
    for (const QPDFObjectHandle& page : pdfobj::read_pages(objects)) {
        json.begin_object();
        write_box(json, "media", pdfobj::media_box(page));
        write_box(json, "visible", pdfobj::visible_box(page));
        // Quarter turns become degrees: 3 is written as 270.
        json.key("rotation").value(pdfobj::quarter_turns(page) * 90);
        json.end_object();
    }
    json.end_array();
    return to_bytes(json.text());
}

}  // namespace

std::string page_places(pdf::Engine& engine, const std::string& document_id) {
    return std::string(as_text(engine.request_apart(pdf::RequestKind::ReadDocument, document_id,
                                                    reading_failure, write_places)));
}

}  // namespace orvan::pages
