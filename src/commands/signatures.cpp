#include "base/app_error.h"
#include "base/file.h"
#include "base/system_text.h"
#include "command.h"
#include "documents.h"
#include "forms/drawn_fields.h"
#include "pdf/handlers/opening.h"
#include "pdf/handlers/signed_look.h"
#include "pdf/handlers/signed_pages.h"
#include "sign/preflight_facts.h"
#include "sign/sign_pdf.h"
#include "sign/signature_card.h"
#include "sign/signature_summaries.h"
#include "sign/signature_widgets.h"
#include "sign/validation.h"
#include "signing_arguments.h"

namespace orvan::commands {

namespace {

sign::SignedFile read_signed_file(AppState& state, const std::string& document_id) {
    // What is shown is judged: others may have put another file in its place.
    sign::SignedFile file{opened_file(state, document_id)};
    file.comparer = pdf::signed_pages_comparer(state.engine);
    // Whoever opened the document has given the password already.
    if (pdfobj::is_encrypted(file.bytes)) {
        const auto protection = state.engine.request(
            pdf::RequestKind::ReadDocument, document_id,
            [](pdf::EngineDocument& document) { return document.protection(); });
        if (protection) file.password = protection->key();
    }
    return file;
}

pdf::PagePlace read_page_place(const nlohmann::json& value) {
    return {read_u16(required_member(value, "page")),
            read_norm_rect(required_member(value, "rect"))};
}

std::string_view portal_outcome(const sign::SigningOutcome& outcome) {
    if (outcome.profile == portal_signing::SigningProfile::Standard) return "standard";
    return outcome.apr_lock == portal_signing::AprLockMode::Intermediate ? "intermediate"
                                                                         : "prepared";
}

std::string_view pades_level(const sign::SigningOutcome& outcome) {
    if (!outcome.timestamped) return "B-B";
    return outcome.ltv_embedded ? "B-LT" : "B-T";
}

std::filesystem::path trust_cache_folder(AppState& state) {
    try {
        return state.platform.data_folder() / "trust" / "rs";
    } catch (const std::filesystem::filesystem_error& error) {
        throw AppError("Application data directory unavailable: " +
                       system_text(error.code().value()));
    }
}

std::shared_ptr<const trust::TrustListSnapshot> verified_trust_list(AppState& state,
                                                                    HttpClient&& network = {}) {
    return state.trust_list.ensure_verified(trust_cache_folder(state), morvel::current_time(),
                                            network);
}

// Null where there is none: then less can be said of signatures, which is no failure.
std::shared_ptr<const trust::TrustListSnapshot> trust_list_if_any(AppState& state) {
    try {
        return verified_trust_list(state);
    } catch (const AppError&) {
        return nullptr;
    }
}

// Signing goes on without it, so nobody has to wait for a download.
std::shared_ptr<const trust::TrustListSnapshot> trust_list_at_hand(AppState& state) {
    struct NoNetwork : HttpClient {
        HttpResponse exchange(const HttpRequest&) override { throw HttpError("not now", false); }
    };
    try {
        return verified_trust_list(state, NoNetwork());
    } catch (const AppError&) {
        return nullptr;
    }
}

void write_missing_data(JsonWriter& json, const std::vector<morvel::MissingData>& missing) {
    json.begin_array();
    for (const auto& [kind, certificate] : missing) {
        json.begin_object();
        json.key("certificate")
            .value(certificate.common_name().value_or(certificate.subject_text()));
        json.key("data").value(kind == morvel::MissingData::Kind::Issuer ? "issuer" : "revocation");
        json.end_object();
    }
    json.end_array();
}

}  // namespace

Answer sign_pdf(AppState& state, const Arguments& arguments) {
    sign::SignRequest request = arguments.take("request", read_sign_request);
    const std::string path = request.output_path;
    // Cards and servers take their time, and people may save under that name meanwhile.
    const auto target = FileMark::of(path);
    const auto check_target = [&] {
        if (FileMark::of(path) == target) return;
        throw AppError(
            "The file was written anew while the document was being signed, so it was left as it "
            "is. Sign again.");
    };
    const auto trust_list = trust_list_at_hand(state);
    const sign::SigningOutcome outcome =
        sign::sign_pdf(state.engine, state.certs, state.prepared_signing, std::move(request),
                       trust_list.get(), check_target);
    // The file is not remembered as the document's own: a later save would replace it unasked, and
    // with it the signature.
    JsonWriter json;
    json.begin_object();
    json.key("outputPath").value(text_of_path(path));
    json.key("fieldName").value(outcome.field_name);
    json.key("timestamped").value(outcome.timestamped);
    json.key("padesLevel").value(pades_level(outcome));
    json.key("ltvEmbedded").value(outcome.ltv_embedded);
    json.key("profile").value(text_of(outcome.profile));
    json.key("portalOutcome").value(portal_outcome(outcome));
    write_preflight_report(json.key("readiness"), outcome.readiness);
    json.key("fieldLocked").value(outcome.field_locked);
    json.key("timestampQualified").value(outcome.timestamp_qualified);
    write_missing_data(json.key("ltvMissing"), outcome.missing_ltv);
    return json_answer(json.end_object());
}

Answer preflight_certificate_signing(AppState& state, const Arguments& arguments) {
    const auto request = arguments.read("request", read_preflight_request);
    const portal_signing::PreflightFacts facts =
        sign::gather_preflight_facts(state.engine, state.certs, request);
    const bool is_for_portal = request.profile != portal_signing::SigningProfile::Standard;
    portal_signing::Preflight preflight = portal_signing::run_portal_preflight(
        request, facts, is_for_portal ? trust_list_if_any(state) : nullptr);
    std::optional<std::string> id;
    if (preflight.prepared) {
        id = state.prepared_signing.add(std::move(*preflight.prepared), morvel::current_time());
    }
    JsonWriter json;
    json.begin_object();
    json.key("preflightId").value(id);
    write_preflight_report(json.key("report"), preflight.report);
    return json_answer(json.end_object());
}

Answer refresh_serbian_trust_list(AppState& state, const Arguments&) {
    return written_answer(trust::write_trust_list_metadata, verified_trust_list(state)->metadata);
}

Answer load_signature_summaries(AppState& state, const Arguments& arguments) {
    const sign::SignedFile file = read_signed_file(state, arguments.text("documentId"));
    return written_answer(sign::write_signature_summaries, file);
}

Answer list_signature_widgets(AppState& state, const Arguments& arguments) {
    const sign::SignedFile file = read_signed_file(state, arguments.text("documentId"));
    return written_answer(sign::write_signature_widgets, file);
}

Answer validate_signatures(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const sign::SignedFile file = read_signed_file(state, document_id);
    const auto trust_list = trust_list_if_any(state);
    JsonWriter json;
    json.begin_object();
    json.key("documentId").value(document_id);
    json.key("signatures")
        .list(sign::validate_signatures(file, trust_list.get()), sign::write_validation_report);
    return json_answer(json.end_object());
}

Answer show_as_signed(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::uint64_t length = arguments.unsigned_number("signedLength");
    auto later = arguments.list("later", read_page_place);
    const sign::SignedFile file = read_signed_file(state, document_id);
    if (length >= file.bytes->size()) return value_answer("same");
    pdf::ShownFile before = pdf::shown_file(state.engine, file.bytes, file.password, length);
    before.bytes = forms::with_drawn_fields(before.bytes);
    const bool is_all =
        pdf::show_as_signed(state.engine, document_id, std::move(before), std::move(later));
    return value_answer(is_all ? "signed" : "more");
}

Answer validate_signature(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::string field_name = arguments.text("fieldName");
    const sign::SignedFile file = read_signed_file(state, document_id);
    return written_answer(
        sign::write_validation_report,
        sign::validate_signature(file, field_name, trust_list_if_any(state).get()));
}

// What a visible signature of this size, in points, would show.
Answer signature_card(AppState&, const Arguments& arguments) {
    const sign::SignatureCard card = sign::lay_out_card(
        sign::card_texts_now(arguments.text("name"), arguments.text("reason"),
                             arguments.text("location"), arguments.text("language")),
        sign::CardFonts(), arguments.real("width"), arguments.real("height"));
    JsonWriter json;
    json.begin_object();
    json.key("width").value(card.width);
    json.key("height").value(card.height);
    json.key("margin").value(card.margin);
    json.key("split").value(card.split);
    json.key("logo").begin_array();
    for (const auto& polygon : card.logo) {
        json.begin_array();
        for (const auto& [x, y] : polygon)
            json.value(x).value(y);
        json.end_array();
    }
    json.end_array();
    json.key("texts").begin_array();
    for (const auto& [item, size, x, y] : card.texts) {
        json.begin_object();
        json.key("text").value(item.text);
        json.key("isBold").value(item.bold);
        json.key("gray").value(item.gray);
        json.key("size").value(size);
        json.key("x").value(x);
        json.key("y").value(y);
        json.end_object();
    }
    json.end_array();
    return json_answer(json.end_object());
}

}  // namespace orvan::commands
