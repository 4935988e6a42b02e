#include "command.h"
#include "document_change.h"
#include "stamp_content/header_footers.h"
#include "stamp_content/watermark.h"

namespace orvan::commands {

using pdf::EngineDocument;
using pdf::RequestKind;

namespace {

constexpr const char* reading_failure = "Could not read the document.";

template <bool as_on_pages>
Bytes list_entries(EngineDocument& document) {
    JsonWriter json;
    stamp_content::write_header_footer_entries(
        json, stamp_content::list_header_footers(document, as_on_pages));
    return to_bytes(json.text());
}

}  // namespace

Answer apply_watermark(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const stamp_content::Watermark watermark = stamp_content::prepare_watermark(
        arguments.read("spec", stamp_content::read_watermark_spec));
    return change_answer(state.engine.change_soon(
        RequestKind::ApplyWatermark, document_id,
        [&](EngineDocument& document) { stamp_content::apply_watermark(document, watermark); }));
}

Answer apply_header_footer(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const auto spec = arguments.read("spec", stamp_content::read_header_footer_spec);
    return change_answer(state.engine.change_soon(
        RequestKind::ApplyHeaderFooter, document_id,
        [&](EngineDocument& document) { stamp_content::apply_header_footer(document, spec); }));
}

Answer list_header_footers(AppState& state, const Arguments& arguments) {
    const auto list = arguments.optional_flag("onPages") ? list_entries<true> : list_entries<false>;
    const Bytes entries = state.engine.request_soon(
        RequestKind::ListHeaderFooters, arguments.text("documentId"), reading_failure, list);
    return JsonText{std::string(as_text(entries)), {}};
}

Answer remove_header_footer(AppState& state, const Arguments& arguments) {
    return change_answer(state.engine.change_soon(RequestKind::RemoveHeaderFooter,
                                                  arguments.text("documentId"),
                                                  stamp_content::remove_header_footer));
}

Answer update_header_footer(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::string entry_id = arguments.text("entryId");
    const auto spec = arguments.read("spec", stamp_content::read_header_footer_spec);
    const bool keeps_date = arguments.optional_flag("keepDate");
    return change_answer(state.engine.change_soon(
        RequestKind::UpdateHeaderFooter, document_id, [&](EngineDocument& document) {
            stamp_content::update_header_footer(document, entry_id, spec, keeps_date);
        }));
}

Answer delete_header_footer(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::string entry_id = arguments.text("entryId");
    return change_answer(state.engine.change_soon(
        RequestKind::DeleteHeaderFooter, document_id, [&](EngineDocument& document) {
            stamp_content::delete_header_footer(document, entry_id);
        }));
}

}  // namespace orvan::commands
