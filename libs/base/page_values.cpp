#include "page_values.h"

#include <array>

#include "json_records.h"

namespace orvan {

namespace {

using nlohmann::json;

// Both records are four members of one type.
template <typename Read>
auto read_four(const json& value, std::string_view type,
               std::initializer_list<std::string_view> members, Read read) {
    return read_record(value, type, members, [&](const Record& record) {
        std::array<std::decay_t<decltype(read(value))>, 4> numbers{};
        auto number = numbers.begin();
        for (const std::string_view member : members) {
            if (record.has(member)) *number = read(record.required(member));
            ++number;
        }
        for (const std::string_view member : members)  // a wrong one is worse than a missing one
            record.required(member);
        return numbers;
    });
}

}  // namespace

NormRect read_norm_rect(const json& value) {
    const auto [x, y, width, height] =
        read_four(value, "struct NormRect", {"x", "y", "width", "height"}, read_f32);
    return {x, y, width, height};
}

RgbaColor read_rgba_color(const json& value) {
    const auto [r, g, b, a] = read_four(value, "struct RgbaColor", {"r", "g", "b", "a"}, read_u8);
    return {r, g, b, a};
}

void write_norm_rect(JsonWriter& json, const NormRect& rect) {
    json.begin_object();
    json.key("x").value(rect.x);
    json.key("y").value(rect.y);
    json.key("width").value(rect.width);
    json.key("height").value(rect.height);
    json.end_object();
}

void write_rgba_color(JsonWriter& json, const RgbaColor& color) {
    json.begin_object();
    json.key("r").value(color.r);
    json.key("g").value(color.g);
    json.key("b").value(color.b);
    json.key("a").value(color.a);
    json.end_object();
}

}  // namespace orvan
