#include "field_frames.h"

#include "base/json_writer.h"
#include "pdf/object_edit.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/page_annotations.h"
#include "pdfobj/structure/widgets.h"
#include "widget_frame.h"

namespace orvan::forms {

namespace {

constexpr const char* reading_failure = "Could not read the document.";

Bytes write_frames(pdf::EngineDocument& document) {
    JsonWriter json;
    json.begin_array();
    const pdfobj::Document objects = pdf::read_objects(document, reading_failure);
    const std::vector<QPDFObjectHandle> pages = pdfobj::read_pages(objects);
    for (std::size_t page = 0; page < pages.size(); ++page) {
        const std::vector<pdfobj::PageAnnotation> annotations =
            pdfobj::page_annot_refs(pages[page]);
        for (std::size_t index = 0; index < annotations.size(); ++index) {
            const QPDFObjectHandle widget = annotations[index].object;
            if (!pdfobj::is_widget(widget)) continue;
            const WidgetFrame frame = draw_widget_frame(widget);
            if (frame.quarter_turns == 0 && frame.border == 1) continue;
            json.begin_object();
            json.key("page").value(page);
            json.key("annotIndex").value(index);
            json.key("quarterTurns").value(frame.quarter_turns);
            json.key("border").value(frame.border);
            json.end_object();
        }
    }
    json.end_array();
    return to_bytes(json.text());
}

}  // namespace

std::string field_frames(pdf::Engine& engine, const std::string& document_id) {
    return std::string(as_text(engine.request_apart(pdf::RequestKind::ReadDocument, document_id,
                                                    reading_failure, write_frames)));
}

}  // namespace orvan::forms
