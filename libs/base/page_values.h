#pragma once

#include <cstdint>
#include <nlohmann/json_fwd.hpp>

#include "json_writer.h"

namespace orvan {

// Places and colours as the page in the window gives and gets them.

// A rectangle as fractions of a page's box, from its top left, y growing downwards: {0, 0, 1, 1} is
// all of it. Which box, and whether the page's rotation counts, depends on what is placed; see
// pdfobj/structure/page_frame.h.
struct NormRect {
    float x = 0;
    float y = 0;
    float width = 0;
    float height = 0;
    bool operator==(const NormRect&) const = default;
};

struct RgbaColor {
    std::uint8_t r = 0;
    std::uint8_t g = 0;
    std::uint8_t b = 0;
    std::uint8_t a = 0;
    bool operator==(const RgbaColor&) const = default;
};

// An object with these members, or a list of them in this order. Any finite number will do for a
// rectangle, also outside of the page. Throw ValueError.
NormRect read_norm_rect(const nlohmann::json& value);
RgbaColor read_rgba_color(const nlohmann::json& value);

void write_norm_rect(JsonWriter& json, const NormRect& rect);
void write_rgba_color(JsonWriter& json, const RgbaColor& color);

}  // namespace orvan
