#include "signatures.h"

#include "base/file.h"
#include "documents.h"
#include "sign/signature_summaries.h"
#include "sign/signature_widgets.h"
#include "sign/validation.h"

namespace orvan::commands {

namespace {

sign::SignedFile read_signed_file(AppState& state, const std::string& document_id) {
    sign::SignedFile file{share(read_file(document_path(state, document_id)))};
    // Whoever opened the document has given the password already.
    if (pdfobj::is_encrypted(file.bytes)) {
        const auto protection = state.engine.request(
            pdf::RequestKind::ReadDocument, document_id,
            [](pdf::EngineDocument& document) { return document.protection(); });
        if (protection) file.password = protection->key();
    }
    return file;
}

}  // namespace

Answer load_signature_summaries(AppState& state, const Arguments& arguments) {
    const sign::SignedFile file = read_signed_file(state, arguments.text("documentId"));
    JsonWriter json;
    sign::write_signature_summaries(json, sign::load_signature_summaries(file));
    return json_answer(json);
}

Answer list_signature_widgets(AppState& state, const Arguments& arguments) {
    const sign::SignedFile file = read_signed_file(state, arguments.text("documentId"));
    JsonWriter json;
    sign::write_signature_widgets(json, sign::list_signature_widgets(file));
    return json_answer(json);
}

Answer validate_signatures(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const sign::SignedFile file = read_signed_file(state, document_id);
    JsonWriter json;
    json.begin_object();
    json.key("documentId").value(document_id);
    json.key("signatures").begin_array();
    for (const sign::SignatureValidation& signature : sign::validate_signatures(file))
        write_validation_report(json, signature);
    json.end_array();
    json.end_object();
    return json_answer(json);
}

Answer validate_signature(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::string field_name = arguments.text("fieldName");
    const sign::SignedFile file = read_signed_file(state, document_id);
    JsonWriter json;
    write_validation_report(json, sign::validate_signature(file, field_name));
    return json_answer(json);
}

}  // namespace orvan::commands
