#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/image.h"
#include "base/page_values.h"
#include "pdf/engine_document.h"

namespace orvan::stamp_content {

// A text or picture over pages. It becomes part of them: only undoing takes it away again.

struct WatermarkSpec {
    std::string kind;  // "text" or "image"
    std::optional<std::string> text;
    std::optional<std::string> image_base64;
    std::optional<float> font_size;  // in points; else it goes by the page's size
    std::optional<RgbaColor> color;  // its opacity does not count
    float opacity = 0;               // 0 to 1
    float rotation_deg = 0;          // counter-clockwise
    float scale = 0;                 // of a text's size or a picture's width
    std::string placement;           // "tile" repeats a text all over the page
    std::vector<std::uint16_t> pages;
};

// Throws ValueError.
WatermarkSpec read_watermark_spec(const nlohmann::json& value);

struct Watermark {
    WatermarkSpec spec;
    Bytes file;  // of the picture
    Image picture;
    std::string problem;  // why it cannot be applied; empty when it can
};

// Decodes the picture, which is no work for the engine thread.
Watermark prepare_watermark(WatermarkSpec spec);

// Engine thread only. Throws AppError.
void apply_watermark(pdf::EngineDocument& document, const Watermark& watermark);

}  // namespace orvan::stamp_content
