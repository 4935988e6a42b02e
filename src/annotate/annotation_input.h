#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/signature_rect.h"

namespace orvan::annotate {

// 0 to 255 each.
struct AnnotationColor {
    float r = 0;
    float g = 0;
    float b = 0;
};

// What the user has drawn on a page. The window keeps these for as long as a document is open; they
// become annotations only in the files that are made from it. Places are fractions of the visible
// page as it is shown, from its top left.
struct AnnotationInput {
    std::string kind;  // "rectangle"; see add_drawing() for all
    std::uint64_t page = 0;
    std::optional<SignatureRect> rect;         // its own page does not count
    std::optional<std::vector<float>> points;  // x, y, x, y ...
    AnnotationColor color;
    float opacity = 1;
    float stroke_width = 1;  // in points, like font_size
    std::optional<std::string> text;
    std::optional<float> font_size;
    std::optional<std::string> author;        // of what is a comment to others
    std::optional<std::uint64_t> created;     // likewise; in seconds since 1970
    std::optional<std::string> image_base64;  // a picture's file
    std::optional<float>
        rotation;  // of a picture; of a text by quarters. In degrees, counter-clockwise
};

// Throws ValueError.
AnnotationInput read_annotation_input(const nlohmann::json& value);

}  // namespace orvan::annotate
