/*
 * Turns a SignatureRect into a flat JSON object and back, with the page and the four numbers of
 * its area side by side. Both functions spell out the same five keys, so a change in one needs the
 * same in the other.
 */
#include "signature_rect.h"

#include "json_records.h"

namespace orvan {

SignatureRect read_signature_rect(const nlohmann::json& value) {
    return read_record(
        value, "struct SignatureRect", {"page", "x", "y", "width", "height"},
        [](const Record& record) {
            const auto number = [&](const char* key) { return read_f32(record.required(key)); };
            // The area is filled by position, so the order here counts.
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

}  // namespace orvan
