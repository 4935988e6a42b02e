#include "stamps.h"

#include "document_change.h"
#include "pdf/object_edit.h"
#include "stamp_content/header_footers.h"
#include "stamp_content/watermark.h"

namespace orvan::commands {

using pdf::EngineDocument;
using pdf::RequestKind;

Answer apply_watermark(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const stamp_content::Watermark watermark = stamp_content::prepare_watermark(
        arguments.read("spec", stamp_content::read_watermark_spec));
    return change_answer(change_document(
        state, RequestKind::ApplyWatermark, document_id,
        [&](EngineDocument& document) { stamp_content::apply_watermark(document, watermark); }));
}

Answer apply_header_footer(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const auto spec = arguments.read("spec", stamp_content::read_header_footer_spec);
    return change_answer(change_document(
        state, RequestKind::ApplyHeaderFooter, document_id,
        [&](EngineDocument& document) { stamp_content::apply_header_footer(document, spec); }));
}

Answer list_header_footers(AppState& state, const Arguments& arguments) {
    JsonWriter json;
    stamp_content::write_header_footer_entries(
        json, state.engine.request(RequestKind::ListHeaderFooters, arguments.text("documentId"),
                                   stamp_content::list_header_footers));
    return json_answer(json);
}

Answer remove_header_footer(AppState& state, const Arguments& arguments) {
    return change_answer(change_document(state, RequestKind::RemoveHeaderFooter,
                                         arguments.text("documentId"),
                                         stamp_content::remove_header_footer));
}

Answer update_header_footer(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::string entry_id = arguments.text("entryId");
    const auto spec = arguments.read("spec", stamp_content::read_header_footer_spec);
    return change_answer(change_document(
        state, RequestKind::UpdateHeaderFooter, document_id, [&](EngineDocument& document) {
            stamp_content::update_header_footer(document, entry_id, spec);
        }));
}

Answer delete_header_footer(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::string entry_id = arguments.text("entryId");
    return change_answer(change_document(
        state, RequestKind::DeleteHeaderFooter, document_id, [&](EngineDocument& document) {
            stamp_content::delete_header_footer(document, entry_id);
        }));
}

}  // namespace orvan::commands
