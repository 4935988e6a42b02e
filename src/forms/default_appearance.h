#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "field_records.h"

namespace orvan::forms {

// A field's /DA: the operators that choose its font, size and colour, such as "/Helv 12 Tf 0 g".

inline constexpr const char* usual_da = "/Helv 0 Tf 0 g";
inline constexpr const char* usual_font = "Helv";

struct DaFont {
    std::optional<std::string> name;  // of the font's resource, without its slash
    std::optional<float> size;        // 0: as large as fits
};

DaFont parse_da_font(std::string_view da);

// Grey and RGB; none for other colours.
std::optional<DrawnColor> parse_da_colour(std::string_view da);

// What sets the colour of letters, in whatever colours the text has it: "0 0 0 1 k ". Black when it
// has none.
std::string colour_operator_of(std::string_view da);

std::string build_da(const std::string& font, float size, const std::optional<DrawnColor>& colour);

// The field's own text, an inherited one, the form's or the usual one.
std::string read_field_da(const pdfobj::Document& document, QPDFObjectHandle field);

std::optional<std::string> acroform_default_da(const pdfobj::Document& document);

}  // namespace orvan::forms
