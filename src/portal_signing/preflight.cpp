#include "preflight.h"

#include "base/json_record.h"

namespace orvan::portal_signing {

PreflightRequest read_preflight_request(const nlohmann::json& value) {
    const JsonRecord record(value, "struct PreflightRequest",
                            {"documentId", "certificateId", "profile", "rect", "aprLock",
                             "timestamp", "tsaUrl", "digitizedOriginalAttestation"});
    const auto flag = [&](const char* key) {
        const nlohmann::json& member = record.member_or_default(key);
        return !member.is_null() && read_flag(member);
    };
    PreflightRequest request;
    request.document_id = read_text(record.member("documentId"));
    request.certificate_id = read_text(record.member("certificateId"));
    request.profile = read_signing_profile(record.member("profile"));
    const nlohmann::json& rect = record.nullable_member("rect");
    if (!rect.is_null()) request.rect = read_signature_rect(rect);
    request.apr_lock = read_apr_lock_mode(record.member("aprLock"));
    request.timestamp = flag("timestamp");
    const nlohmann::json& tsa_url = record.member_or_default("tsaUrl");
    if (!tsa_url.is_null()) request.tsa_url = read_text(tsa_url);
    request.digitized_original_attestation = flag("digitizedOriginalAttestation");
    return request;
}

}  // namespace orvan::portal_signing
