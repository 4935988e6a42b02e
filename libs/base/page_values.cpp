/*
 * Converts rectangles and colours from and to JSON. Reading pairs each key with its field and the
 * reader for its type. Writing puts out the same keys in the same order.
 */
#include "page_values.h"

#include "json_records.h"

namespace orvan {

NormRect read_norm_rect(const nlohmann::json& value) {
    return read_members(value, "struct NormRect", Member{"x", &NormRect::x, read_f32},
                        Member{"y", &NormRect::y, read_f32},
                        Member{"width", &NormRect::width, read_f32},
                        Member{"height", &NormRect::height, read_f32});
}

RgbaColor read_rgba_color(const nlohmann::json& value) {
    return read_members(value, "struct RgbaColor", Member{"r", &RgbaColor::r, read_u8},
                        Member{"g", &RgbaColor::g, read_u8}, Member{"b", &RgbaColor::b, read_u8},
                        Member{"a", &RgbaColor::a, read_u8});
}

void write_norm_rect(JsonWriter& json, const NormRect& rect) {
    json.begin_object();
    // The rectangle {0, 0, 1, 1} comes out as {"x":0.0,"y":0.0,"width":1.0,"height":1.0}.
    json.key("x").value(rect.x);
    json.key("y").value(rect.y);
    json.key("width").value(rect.width);
    json.key("height").value(rect.height);
    json.end_object();
}

void write_rgba_color(JsonWriter& json, const RgbaColor& color) {
    json.begin_object();
    // A std::uint8_t takes the integral overload, so 255 is written as a number, not as a
    // character.
    json.key("r").value(color.r);
    json.key("g").value(color.g);
    json.key("b").value(color.b);
    json.key("a").value(color.a);
    json.end_object();
}

}  // namespace orvan
