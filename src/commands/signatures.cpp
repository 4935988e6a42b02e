/*
 * Turns signing and signature commands into calls on the signing, trust list and engine code, and
 * writes the results as JSON answers. A preflight may put a prepared signing into the application
 * state and hand out its id; a signing request can bring an id back, and sign_pdf works with the
 * same store. The commands that read signatures first save the open document as it stands and
 * judge those bytes. The trust list is fetched in three ways: with errors passed on, with null in
 * place of an error, or without the network.
 */
#include <nlohmann/json.hpp>

#include "base/app_error.h"
#include "base/file.h"
#include "base/system_text.h"
#include "command.h"
#include "documents.h"
#include "forms/drawn_fields.h"
#include "pdf/handlers/opening.h"
#include "pdf/handlers/saving.h"
#include "pdf/handlers/signed_look.h"
#include "pdf/handlers/signed_pages.h"
#include "portal_signing/preflight.h"
#include "sign/preflight_facts.h"
#include "sign/sign_pdf.h"
#include "sign/signature_card.h"
#include "sign/signature_lists.h"
#include "sign/validation.h"

namespace orvan::commands {

namespace {

// Folds A to Z before comparing: for `VISIBLE`, `V` is 86 - 65 + 97 = 118, which is `v`. The
// lengths must match too, so another word, even a misspelt one, gives false and no error.
bool is_visible(const std::string& appearance) {
    constexpr std::string_view visible = "visible";
    return std::ranges::equal(appearance, visible, [](unsigned char a, char b) {
        return (a >= 'A' && a <= 'Z' ? a - 'A' + 'a' : a) == b;
    });
}

// Where the value stands, so that it can be wiped. Null when there is none.
nlohmann::json* find_pin(nlohmann::json& request, std::size_t place) {
    // `contains` is asked first because `[]` on a changeable object would add a null member under
    // a missing key.
    if (request.is_object()) return request.contains("pin") ? &request["pin"] : nullptr;
    // An array holds its members by position. The bound matters because `[]` past the end would
    // lengthen the array. A null request has size 0 and a plain text or number size 1, so with
    // place 13 they give null here.
    return place < request.size() ? &request[place] : nullptr;
}

// The type of `otherwise` follows from what `read` returns, so only `read` decides the template. A
// null member gives the default, just as if the caller had no wish.
template <typename Read>
auto read_with_default(const Record& record, const char* member, Read read,
                       decltype(read(nlohmann::json())) otherwise) {
    return read_unless_null(record.with_default(member), read).value_or(otherwise);
}

// Runs when the PIN has already been taken out, and leaves `request.pin` for read_sign_request to
// set. The members are read in the order of the name list given to read_record.
sign::SignRequest read_sign_members(const Record& record) {
    sign::SignRequest request;
    request.document_id = read_text(record.required("documentId"));
    request.certificate_id = read_text(record.required("certificateId"));
    // Here a null profile means Standard and a null lock mode means NotApplicable;
    // read_preflight_request requires both members instead.
    request.profile = read_with_default(record, "profile", portal_signing::read_signing_profile,
                                        portal_signing::SigningProfile::Standard);
    request.apr_lock = read_with_default(record, "aprLock", portal_signing::read_apr_lock_mode,
                                         portal_signing::AprLockMode::NotApplicable);
    request.preflight_id = record.optional_text("preflightId");
    request.visible = is_visible(read_text(record.required("appearance")));
    request.rect = read_unless_null(record.optional("rect"), read_signature_rect);
    request.reason = record.optional_text("reason");
    request.location = record.optional_text("location");
    request.contact_info = record.optional_text("contactInfo");
    request.signer_name = record.optional_text("signerName");
    request.output_path = read_path(record.required("outputPath"));
    // With a null language the request keeps the one that SignRequest starts with.
    if (const nlohmann::json& language = record.with_default("language"); !language.is_null()) {
        request.language = read_text(language);
    }
    record.optional("pin");  // read_sign_request has taken it
    request.timestamp = read_with_default(record, "timestamp", read_flag, false);
    request.tsa_url = read_unless_null(record.with_default("tsaUrl"), read_text);
    // On unless the caller turns it off, while `timestamp` is off unless it is asked for.
    request.embed_ltv = read_with_default(record, "embedLtv", read_flag, true);
    return request;
}

// Needs a changeable value because the PIN is removed from it. That happens before read_record, so
// a request refused there for a bad member no longer carries the PIN in its JSON.
sign::SignRequest read_sign_request(nlohmann::json& value) {
    // Counted from zero in the name list below: `documentId` is 0, `language` 12 and `pin` 13. A
    // member added before `pin` shifts this number; left as it is, an array request would then
    // have the wrong element taken as the secret.
    constexpr std::size_t pin_place = 13;
    morvel::SecretText secret;
    nlohmann::json* pin = find_pin(value, pin_place);
    // A missing PIN is no error at this point: `secret` keeps its default value and goes into the
    // request all the same.
    if (pin != nullptr && !pin->is_discarded()) secret = take_secret(*pin);
    sign::SignRequest request =
        read_record(value, "struct SignRequest",
                    {"documentId", "certificateId", "profile", "aprLock", "preflightId",
                     "appearance", "rect", "reason", "location", "contactInfo", "signerName",
                     "outputPath", "language", "pin", "timestamp", "tsaUrl", "embedLtv"},
                    read_sign_members);
    request.pin = std::move(secret);
    return request;
}

// The profile and the lock mode must be given, as the preflight is judged by them. The rectangle
// and `tsaUrl` may be null, and the two flags then count as false.
portal_signing::PreflightRequest read_preflight_request(const nlohmann::json& value) {
    return read_record(
        value, "struct PreflightRequest",
        {"documentId", "certificateId", "profile", "rect", "aprLock", "timestamp", "tsaUrl",
         "digitizedOriginalAttestation"},
        [](const Record& record) {
            portal_signing::PreflightRequest request;
            request.document_id = read_text(record.required("documentId"));
            request.certificate_id = read_text(record.required("certificateId"));
            request.profile = portal_signing::read_signing_profile(record.required("profile"));
            request.rect = read_unless_null(record.optional("rect"), read_signature_rect);
            request.apr_lock = portal_signing::read_apr_lock_mode(record.required("aprLock"));
            request.timestamp = read_with_default(record, "timestamp", read_flag, false);
            request.tsa_url = read_unless_null(record.with_default("tsaUrl"), read_text);
            request.digitized_original_attestation =
                read_with_default(record, "digitizedOriginalAttestation", read_flag, false);
            return request;
        });
}

// Gives the signature readers the bytes along with what they need to work on them: a page comparer
// made from the engine and, for encrypted bytes, the key that the open document holds. If the
// document reports no protection, the password stays unset.
sign::SignedFile read_signed_file(AppState& state, const std::string& document_id) {
    // What is shown is judged, as a save would write it now: others may have put another file in
    // its place.
    sign::SignedFile file{pdf::engine_save_document(state.engine, document_id)};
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

// The lock mode counts only outside the Standard profile: Standard gives `standard` whatever the
// lock, and another profile gives `intermediate` for an Intermediate lock and `prepared`
// otherwise.
std::string_view portal_outcome(const sign::SigningOutcome& outcome) {
    if (outcome.profile == portal_signing::SigningProfile::Standard) return "standard";
    return outcome.apr_lock == portal_signing::AprLockMode::Intermediate ? "intermediate"
                                                                         : "prepared";
}

// Names the PAdES baseline level. The timestamp is tested first because the higher levels build on
// it: embedded data without a timestamp is still `B-B`, a timestamp alone is `B-T`, and both
// together are `B-LT`.
std::string_view pades_level(const sign::SigningOutcome& outcome) {
    if (!outcome.timestamped) return "B-B";
    return outcome.ltv_embedded ? "B-LT" : "B-T";
}

// The filesystem error becomes an AppError because that is the type trust_list_if_any and
// trust_list_at_hand catch. Otherwise it would go past them and stop commands that can do without
// the list.
std::filesystem::path trust_cache_folder(AppState& state) {
    try {
        return state.platform.data_folder() / "trust" / "rs";
    } catch (const std::filesystem::filesystem_error& error) {
        throw AppError("Application data directory unavailable: " +
                       system_text(error.code().value()));
    }
}

// Errors go through to the caller. The default client is a temporary that ends with the caller's
// full expression, so ensure_verified may use `network` during the call but must not keep a
// reference to it.
std::shared_ptr<const trust::TrustListSnapshot> verified_trust_list(AppState& state,
                                                                    HttpClient&& network = {}) {
    return state.trust_list.ensure_verified(trust_cache_folder(state), morvel::current_time(),
                                            network);
}

// Null where there is none: then less can be said of signatures, which is no failure.
std::shared_ptr<const trust::TrustListSnapshot> trust_list_if_any(AppState& state) {
    // Only an AppError is taken to mean that there is no list; other exceptions still reach the
    // caller.
    try {
        return verified_trust_list(state);
    } catch (const AppError&) {
        return nullptr;
    }
}

// Signing goes on without it, so nobody has to wait for a download.
std::shared_ptr<const trust::TrustListSnapshot> trust_list_at_hand(AppState& state) {
    // Every exchange fails at once, which leaves ensure_verified with what it can do without a
    // server.
    struct NoNetwork : HttpClient {
        HttpResponse exchange(const HttpRequest&) override { throw HttpError("not now", false); }
    };
    try {
        return verified_trust_list(state, NoNetwork());
    } catch (const AppError&) {
        return nullptr;
    }
}

// The subject text is used when the certificate has no common name. Whatever is not Issuer is
// written as `revocation`, so a new kind would need its own word here.
void write_missing_data(JsonWriter& json, const morvel::MissingData& missing) {
    const auto& [kind, certificate] = missing;
    json.object({{"certificate", certificate.common_name().value_or(certificate.subject_text())},
                 {"data", kind == morvel::MissingData::Kind::Issuer ? "issuer" : "revocation"}});
}

}  // namespace

// `take` hands read_sign_request a value it may change, which it needs in order to remove the PIN.
// The request is then moved into sign::sign_pdf, PIN included, and must not be used here
// afterwards.
Answer sign_pdf(AppState& state, const Arguments& arguments) {
    sign::SignRequest request = arguments.take("request", read_sign_request);
    // A copy, because the check and the answer need the path when the request has been moved away.
    const std::string path = request.output_path;
    // Cards and servers take their time, and people may save under that name meanwhile.
    const auto target = FileMark::of(path);
    // Given to sign::sign_pdf to be called from there. It compares the mark taken before signing
    // with the file's mark now: a return means they are equal, and a difference ends the signing
    // with the error.
    const auto check_target = [&] {
        if (FileMark::of(path) == target) return;
        throw AppError(
            "The file was written anew while the document was being signed, so it was left as it "
            "is. Sign again.");
    };
    // This local keeps the list alive through the signing, since sign::sign_pdf gets only a raw
    // pointer, null when no list is at hand.
    const auto trust_list = trust_list_at_hand(state);
    const sign::SigningOutcome outcome =
        sign::sign_pdf(state.engine, state.certs, state.prepared_signing, std::move(request),
                       trust_list.get(), check_target);
    // The file is not remembered as the document's own: a later save would replace it unasked, and
    // with it the signature.
    return object_answer({{"outputPath", text_of_path(path)},
                          {"fieldName", outcome.field_name},
                          {"timestamped", outcome.timestamped},
                          {"padesLevel", pades_level(outcome)},
                          {"ltvEmbedded", outcome.ltv_embedded},
                          {"profile", text_of(outcome.profile)},
                          {"portalOutcome", portal_outcome(outcome)},
                          {"readiness", outcome.readiness, portal_signing::write_preflight_report},
                          {"fieldLocked", outcome.field_locked},
                          {"timestampQualified", outcome.timestamp_qualified},
                          {"ltvMissing", outcome.missing_ltv, write_missing_data}});
}

// Gathers the facts, judges them and answers the report. If that yields a prepared signing, it
// goes into the store that sign_pdf is also given, and its id is answered as `preflightId`; if
// not, the id stays empty and the report is answered alone.
Answer preflight_certificate_signing(AppState& state, const Arguments& arguments) {
    const auto request = arguments.read("request", read_preflight_request);
    const portal_signing::PreflightFacts facts =
        sign::gather_preflight_facts(state.engine, state.certs, request);
    // The Standard profile is judged without a trust list, so it does not wait for one. For
    // another profile the list is looked for, and null is passed on if that ends in an AppError.
    const bool is_for_portal = request.profile != portal_signing::SigningProfile::Standard;
    portal_signing::Preflight preflight = portal_signing::run_portal_preflight(
        request, facts, is_for_portal ? trust_list_if_any(state) : nullptr);
    std::optional<std::string> id;
    // Only `prepared` is moved out, so `report` is still whole for the answer below.
    if (preflight.prepared) {
        id = state.prepared_signing.add(std::move(*preflight.prepared), morvel::current_time());
    }
    return object_answer({{"preflightId", id},
                          {"report", preflight.report, portal_signing::write_preflight_report}});
}

// Uses verified_trust_list directly, so an AppError reaches the caller instead of turning into
// null: here the list itself is what was asked for. The temporary shared pointer lasts until the
// metadata has been written.
Answer refresh_serbian_trust_list(AppState& state, const Arguments&) {
    return written_answer(trust::write_trust_list_metadata, verified_trust_list(state)->metadata);
}

// No trust list is fetched for the summaries; that is left to the validating commands.
Answer load_signature_summaries(AppState& state, const Arguments& arguments) {
    const sign::SignedFile file = read_signed_file(state, arguments.text("documentId"));
    return written_answer(sign::write_signature_summaries, file);
}

Answer list_signature_widgets(AppState& state, const Arguments& arguments) {
    const sign::SignedFile file = read_signed_file(state, arguments.text("documentId"));
    return written_answer(sign::write_signature_widgets, file);
}

// Works without a trust list too, and then passes null. The local shared pointer keeps a list that
// was found alive while the raw pointer is in use.
Answer validate_signatures(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const sign::SignedFile file = read_signed_file(state, document_id);
    const auto trust_list = trust_list_if_any(state);
    return object_answer({{"documentId", document_id},
                          {"signatures", sign::validate_signatures(file, trust_list.get()),
                           sign::write_validation_report}});
}

// Answers one word: `same` when the signed length already takes in the whole file, otherwise
// `signed` or `more`, depending on what pdf::show_as_signed returns. The list of places is read
// before the document is saved, so a malformed one fails before that work.
Answer show_as_signed(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::uint64_t length = arguments.unsigned_number("signedLength");
    auto later = arguments.list("later", read_page_place);
    const sign::SignedFile file = read_signed_file(state, document_id);
    // Of a file of 5000 bytes, a length of 5000 ends here with nothing changed, while 3000 goes
    // on. The size is that of the document as saved just now, not that of a file on disk.
    if (length >= file.bytes->size()) return value_answer("same");
    pdf::ShownFile before = pdf::shown_file(state.engine, file.bytes, file.password, length);
    // The bytes have to be replaced before `before` is moved into pdf::show_as_signed below.
    before.bytes = forms::with_drawn_fields(before.bytes);
    const bool is_all =
        pdf::show_as_signed(state.engine, document_id, std::move(before), std::move(later));
    return value_answer(is_all ? "signed" : "more");
}

// Answers a single report for the named field, not a list as validate_signatures does. The
// temporary trust list lasts to the end of the return expression, so the raw pointer holds while
// the report is made and written.
Answer validate_signature(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::string field_name = arguments.text("fieldName");
    const sign::SignedFile file = read_signed_file(state, document_id);
    return written_answer(
        sign::write_validation_report,
        sign::validate_signatures(file, trust_list_if_any(state).get(), field_name).front());
}

// What a visible signature of this size, in points, would show.
Answer signature_card(AppState&, const Arguments& arguments) {
    // Works from the arguments alone and never uses the state, so no open document is needed.
    const sign::SignatureCard card = sign::lay_out_card(
        sign::card_texts_now(arguments.text("name"), arguments.text("reason"),
                             arguments.text("location"), arguments.text("language")),
        sign::CardFonts(), arguments.real("width"), arguments.real("height"));
    // Flattens the points into one list, x and y by turns: (1, 2) and (3, 4) become [1, 2, 3, 4].
    // A reader has to take the numbers in pairs.
    const auto write_polygon = [](JsonWriter& json, const sign::SignatureCard::Polygon& polygon) {
        json.begin_array();
        for (const auto& [x, y] : polygon)
            json.value(x).value(y);
        json.end_array();
    };
    const auto write_text = [](JsonWriter& json, const sign::SignatureCard::PlacedText& text) {
        // Bound by position, so these names must follow the order of the members in PlacedText.
        // Swapped numbers would still build and only put the text in the wrong place.
        const auto& [item, size, x, y] = text;
        json.object({{"text", item.text},
                     {"isBold", item.bold},
                     {"gray", item.gray},
                     {"size", size},
                     {"x", x},
                     {"y", y}});
    };
    return object_answer({{"width", card.width},
                          {"height", card.height},
                          {"margin", card.margin},
                          {"split", card.split},
                          {"logo", card.logo, write_polygon},
                          {"texts", card.texts, write_text}});
}

}  // namespace orvan::commands
