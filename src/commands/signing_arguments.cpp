#include "signing_arguments.h"

#include "arguments.h"
#include "base/json_record.h"

namespace orvan::commands {

namespace {

using nlohmann::json;
using namespace portal_signing;

template <typename Read>
auto read_if_given(const json& value, Read read)
    -> std::optional<std::decay_t<decltype(read(value))>> {
    if (value.is_null()) return std::nullopt;
    return read(value);
}

bool is_visible(const std::string& appearance) {
    constexpr std::string_view visible = "visible";
    return std::ranges::equal(appearance, visible, [](unsigned char a, char b) {
        return (a >= 'A' && a <= 'Z' ? a - 'A' + 'a' : a) == b;
    });
}

// Where the value stands, so that it can be wiped. Null when there is none.
json* find_pin(json& request, std::size_t place) {
    if (request.is_object()) return request.contains("pin") ? &request["pin"] : nullptr;
    return place < request.size() ? &request[place] : nullptr;
}

}  // namespace

sign::SignRequest read_sign_request(json& value) {
    constexpr std::size_t pin_place = 13;
    const JsonRecord record(
        value, "struct SignRequest",
        {"documentId", "certificateId", "profile", "aprLock", "preflightId", "appearance", "rect",
         "reason", "location", "contactInfo", "signerName", "outputPath", "language", "pin",
         "timestamp", "tsaUrl", "embedLtv"});
    const auto optional_text = [&](const char* key) {
        return read_if_given(record.nullable_member(key), read_text);
    };
    sign::SignRequest request;
    if (json* pin = find_pin(value, pin_place)) request.pin = take_secret(*pin);
    record.nullable_member("pin");  // a list has to have it
    request.document_id = read_text(record.member("documentId"));
    request.certificate_id = read_text(record.member("certificateId"));
    request.profile = read_if_given(record.member_or_default("profile"), read_signing_profile)
                          .value_or(SigningProfile::Standard);
    request.apr_lock = read_if_given(record.member_or_default("aprLock"), read_apr_lock_mode)
                           .value_or(AprLockMode::NotApplicable);
    request.preflight_id = optional_text("preflightId");
    request.visible = is_visible(read_text(record.member("appearance")));
    request.rect = read_if_given(record.nullable_member("rect"), read_signature_rect);
    request.reason = optional_text("reason");
    request.location = optional_text("location");
    request.contact_info = optional_text("contactInfo");
    request.signer_name = optional_text("signerName");
    request.output_path = read_path(record.member("outputPath"));
    request.language =
        read_if_given(record.member_or_default("language"), read_text).value_or("en");
    request.timestamp =
        read_if_given(record.member_or_default("timestamp"), read_flag).value_or(false);
    request.tsa_url = read_if_given(record.member_or_default("tsaUrl"), read_text);
    request.embed_ltv =
        read_if_given(record.member_or_default("embedLtv"), read_flag).value_or(true);
    return request;
}

PreflightRequest read_preflight_request(const json& value) {
    const JsonRecord record(value, "struct PreflightRequest",
                            {"documentId", "certificateId", "profile", "rect", "aprLock",
                             "timestamp", "tsaUrl", "digitizedOriginalAttestation"});
    const auto flag = [&](const char* key) {
        return read_if_given(record.member_or_default(key), read_flag).value_or(false);
    };
    PreflightRequest request;
    request.document_id = read_text(record.member("documentId"));
    request.certificate_id = read_text(record.member("certificateId"));
    request.profile = read_signing_profile(record.member("profile"));
    request.rect = read_if_given(record.nullable_member("rect"), read_signature_rect);
    request.apr_lock = read_apr_lock_mode(record.member("aprLock"));
    request.timestamp = flag("timestamp");
    request.tsa_url = read_if_given(record.member_or_default("tsaUrl"), read_text);
    request.digitized_original_attestation = flag("digitizedOriginalAttestation");
    return request;
}

}  // namespace orvan::commands
