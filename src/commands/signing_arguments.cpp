/*
 * Reads the JSON of a signing request and of a preflight request into the structures the signing
 * code works on. Both go through read_record, with a list of member names and a function that
 * picks the values out of the Record. A signing request takes one step more: its PIN leaves the
 * JSON before the other members are read and joins the result last.
 */
#include "signing_arguments.h"

#include <nlohmann/json.hpp>

#include "arguments.h"
#include "base/json_records.h"

namespace orvan::commands {

namespace {

using nlohmann::json;
using namespace portal_signing;

// Only ASCII letters are folded, so `Visible` matches; a word of another length or spelling means
// an invisible signature, not an error.
bool is_visible(const std::string& appearance) {
    constexpr std::string_view visible = "visible";
    return std::ranges::equal(appearance, visible, [](unsigned char a, char b) {
        return (a >= 'A' && a <= 'Z' ? a - 'A' + 'a' : a) == b;
    });
}

// Where the value stands, so that it can be wiped. Null when there is none.
json* find_pin(json& request, std::size_t place) {
    // Looking up a missing key with `[]` would insert it, hence the question first.
    if (request.is_object()) return request.contains("pin") ? &request["pin"] : nullptr;
    // For a request sent as an array. The size is checked because `[]` would otherwise fill the
    // array with nulls up to `place`.
    return place < request.size() ? &request[place] : nullptr;
}

// A null member falls back to `otherwise`, whose type is whatever `read` returns.
template <typename Read>
auto read_with_default(const Record& record, const char* member, Read read,
                       decltype(read(json())) otherwise) {
    return read_unless_null(record.with_default(member), read).value_or(otherwise);
}

// Leaves the PIN unset; read_sign_request adds it once this has returned.
sign::SignRequest read_members(const Record& record) {
    sign::SignRequest request;
    request.document_id = read_text(record.required("documentId"));
    request.certificate_id = read_text(record.required("certificateId"));
    request.profile =
        read_with_default(record, "profile", read_signing_profile, SigningProfile::Standard);
    request.apr_lock =
        read_with_default(record, "aprLock", read_apr_lock_mode, AprLockMode::NotApplicable);
    request.preflight_id = record.optional_text("preflightId");
    request.visible = is_visible(read_text(record.required("appearance")));
    request.rect = read_unless_null(record.optional("rect"), read_signature_rect);
    request.reason = record.optional_text("reason");
    request.location = record.optional_text("location");
    request.contact_info = record.optional_text("contactInfo");
    request.signer_name = record.optional_text("signerName");
    request.output_path = read_path(record.required("outputPath"));
    // Assigned only when given, so that null does not overwrite the starting value in SignRequest.
    if (const json& language = record.with_default("language"); !language.is_null()) {
        request.language = read_text(language);
    }
    record.optional("pin");  // read_sign_request has taken it
    request.timestamp = read_with_default(record, "timestamp", read_flag, false);
    request.tsa_url = read_unless_null(record.with_default("tsaUrl"), read_text);
    request.embed_ltv = read_with_default(record, "embedLtv", read_flag, true);
    return request;
}

}  // namespace

// The order matters: the secret is taken first, so that when read_record throws over another
// member, the JSON left behind has no PIN in it.
sign::SignRequest read_sign_request(json& value) {
    // The zero-based position of `pin` in the list below, where `outputPath` is 11 and `language`
    // 12. Both must change together, as array requests are read by this number.
    constexpr std::size_t pin_place = 13;
    morvel::SecretText secret;
    json* pin = find_pin(value, pin_place);
    if (pin != nullptr && !pin->is_discarded()) secret = take_secret(*pin);
    sign::SignRequest request =
        read_record(value, "struct SignRequest",
                    {"documentId", "certificateId", "profile", "aprLock", "preflightId",
                     "appearance", "rect", "reason", "location", "contactInfo", "signerName",
                     "outputPath", "language", "pin", "timestamp", "tsaUrl", "embedLtv"},
                    read_members);
    request.pin = std::move(secret);
    return request;
}

// Stricter than the signing request: a profile and a lock mode are required here and have no
// default. The value holds no PIN, so it can stay const.
PreflightRequest read_preflight_request(const json& value) {
    return read_record(
        value, "struct PreflightRequest",
        {"documentId", "certificateId", "profile", "rect", "aprLock", "timestamp", "tsaUrl",
         "digitizedOriginalAttestation"},
        [](const Record& record) {
            PreflightRequest request;
            request.document_id = read_text(record.required("documentId"));
            request.certificate_id = read_text(record.required("certificateId"));
            request.profile = read_signing_profile(record.required("profile"));
            request.rect = read_unless_null(record.optional("rect"), read_signature_rect);
            request.apr_lock = read_apr_lock_mode(record.required("aprLock"));
            request.timestamp = read_with_default(record, "timestamp", read_flag, false);
            request.tsa_url = read_unless_null(record.with_default("tsaUrl"), read_text);
            request.digitized_original_attestation =
                read_with_default(record, "digitizedOriginalAttestation", read_flag, false);
            return request;
        });
}

}  // namespace orvan::commands
