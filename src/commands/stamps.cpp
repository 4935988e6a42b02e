/*
 * Carries out the commands for watermarks, headers and footers on an open document. Changes are
 * sent to the engine as ChangePages requests through change_soon, and their result becomes the
 * answer. Listing is a ReadDocument request whose entries come back as JSON bytes.
 */
#include "document_requests.h"
#include "stamp_content/header_footers.h"
#include "stamp_content/watermark.h"

namespace orvan::commands {

using pdf::EngineDocument;
using pdf::RequestKind;

namespace {

constexpr const char* reading_failure = "Could not read the document.";

// Writes the entries to JSON inside the request, while the document is at hand, so only finished
// bytes leave it.
template <bool as_on_pages>
Bytes list_entries(EngineDocument& document) {
    JsonWriter json;
    stamp_content::write_header_footer_entries(
        json, stamp_content::list_header_footers(document, as_on_pages));
    return to_bytes(json.text());
}

}  // namespace

// The watermark is prepared before the engine is asked, so a bad spec fails without a request. The
// lambda refers to this local, so it has to run before the function returns.
Answer apply_watermark(AppState& state, const Arguments& arguments) {
    const stamp_content::Watermark watermark = stamp_content::prepare_watermark(
        arguments.read("spec", stamp_content::read_watermark_spec));
    return change_answer(
        change_soon(state, RequestKind::ChangePages, arguments,
                    [&](auto& document) { stamp_content::apply_watermark(document, watermark); }));
}

Answer apply_header_footer(AppState& state, const Arguments& arguments) {
    return change_answer(change_soon(state, RequestKind::ChangePages, arguments,
                                     stamp_content::apply_header_footer,
                                     Key{"spec", stamp_content::read_header_footer_spec}));
}

Answer list_header_footers(AppState& state, const Arguments& arguments) {
    // Both forms of list_entries have the same function type, so the flag can choose between them
    // at run time although the parameter is fixed when building.
    const auto list = arguments.optional_flag("onPages") ? list_entries<true> : list_entries<false>;
    const Bytes entries = state.engine.request_soon(
        RequestKind::ReadDocument, arguments.text("documentId"), reading_failure, list);
    return JsonText{std::string(as_text(entries)), {}};
}

Answer remove_header_footer(AppState& state, const Arguments& arguments) {
    return change_answer(change_soon(state, RequestKind::ChangePages, arguments,
                                     stamp_content::remove_header_footer));
}

Answer update_header_footer(AppState& state, const Arguments& arguments) {
    const bool keeps_date = arguments.optional_flag("keepDate");
    // change_soon supplies the document and the values of the keys, and this adds the flag as the
    // last argument. The keys below must therefore stand in the order of the parameters of
    // stamp_content::update_header_footer.
    const auto update = [&](auto&... values) {
        stamp_content::update_header_footer(values..., keeps_date);
    };
    return change_answer(change_soon(state, RequestKind::ChangePages, arguments, update,
                                     Key{"entryId", read_text},
                                     Key{"spec", stamp_content::read_header_footer_spec}));
}

// Removes the one entry named by `entryId`, whereas remove_header_footer passes no entry.
Answer delete_header_footer(AppState& state, const Arguments& arguments) {
    return change_answer(change_soon(state, RequestKind::ChangePages, arguments,
                                     stamp_content::delete_header_footer,
                                     Key{"entryId", read_text}));
}

}  // namespace orvan::commands
