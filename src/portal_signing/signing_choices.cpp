#include "signing_choices.h"

#include "base/json_records.h"

namespace orvan::portal_signing {

std::string_view text_of(SigningProfile profile) {
    constexpr std::string_view texts[] = {"standard", "ceop", "apr", "euprava"};
    return texts[static_cast<std::size_t>(profile)];
}

SigningProfile read_signing_profile(const nlohmann::json& value) {
    return static_cast<SigningProfile>(
        read_variant(value, {"standard", "ceop", "apr", "euprava"}, "enum SigningProfile"));
}

AprLockMode read_apr_lock_mode(const nlohmann::json& value) {
    return static_cast<AprLockMode>(
        read_variant(value, {"notApplicable", "final", "intermediate"}, "enum AprLockMode"));
}

SignatureRect read_signature_rect(const nlohmann::json& value) {
    return read_record(
        value, "struct SignatureRect", {"page", "x", "y", "width", "height"},
        [](const Record& record) {
            const auto number = [&](const char* key) { return read_f32(record.required(key)); };
            return SignatureRect{read_u64(record.required("page")),
                                 {number("x"), number("y"), number("width"), number("height")}};
        });
}

void write_signature_rect(JsonWriter& json, const SignatureRect& rect) {
    json.begin_object();
    json.key("page").value(rect.page);
    json.key("x").value(rect.area.x);
    json.key("y").value(rect.area.y);
    json.key("width").value(rect.area.width);
    json.key("height").value(rect.area.height);
    json.end_object();
}

}  // namespace orvan::portal_signing
