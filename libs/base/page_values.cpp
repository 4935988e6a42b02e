#include "page_values.h"

#include <algorithm>
#include <array>

namespace orvan {

namespace {

using nlohmann::json;
using Members = std::array<std::string_view, 4>;

[[noreturn]] void refuse_length(std::size_t length, const std::string& expected) {
    throw ValueError("invalid length " + std::to_string(length) + ", expected " + expected);
}

// Both records are four members of one type.
template <typename Read>
auto read_four(const json& value, const std::string& type, const Members& members, Read read) {
    std::array<std::decay_t<decltype(read(value))>, 4> numbers{};
    if (value.is_object()) {
        for (const auto& [key, member] : value.items()) {
            const auto place = std::ranges::find(members, key);
            if (place != members.end()) {
                numbers[static_cast<std::size_t>(place - members.begin())] = read(member);
            }
        }
        for (const std::string_view member : members)
            required_member(value, member);
        return numbers;
    }
    if (!value.is_array() && !value.is_binary()) refuse_type(value, type);
    const std::vector<json> list = read_list(value, [](const json& member) { return member; });
    for (std::size_t i = 0; i < std::min(list.size(), numbers.size()); ++i)
        numbers[i] = read(list[i]);
    if (list.size() < numbers.size()) refuse_length(list.size(), type + " with 4 elements");
    if (list.size() > numbers.size()) refuse_length(list.size(), "fewer elements in array");
    return numbers;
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
