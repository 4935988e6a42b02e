#pragma once

#include <array>
#include <string>
#include <vector>

#include "../document.h"
#include "base/geometry.h"

namespace orvan::pdfobj {

// What the appearances of annotations are made of. Without an appearance each viewer invents its
// own.

using DrawnColor = std::array<float, 3>;  // red, green and blue, 0 to 1

// "0.500 ", as numbers stand in the content of appearances. Nothing for what is not finite.
std::string drawn_number(double value);
std::string drawn_color(const DrawnColor& color, const char* operation);  // "1 0 0 rg "
std::string drawn_rectangle(const Rect& rect);                            // "0 0 9 5 re "

// The form's box begins at 0 0.
QPDFObjectHandle new_form_xobject(const Document& document, QPDFObjectHandle resources,
                                  const std::string& content, float width, float height);

// Resources whose graphics state "GS0" draws with this opacity; more may be added to them. The
// blend mode "Multiply" lets what lies below shine through, as a text marker does.
QPDFObjectHandle opacity_ext_gstate_resources(float opacity, const char* blend_mode = nullptr);

QPDFObjectHandle border_style_dict(float width);

// Marks these areas, which lie on the page as `rect`, the annotation's /Rect, does.
QPDFObjectHandle new_highlight_form(const Document& document, const Rect& rect,
                                    const std::vector<Rect>& areas, const DrawnColor& color,
                                    float opacity);

// Makes the form the annotation's normal appearance.
void set_appearance(QPDFObjectHandle annotation, QPDFObjectHandle form);

}  // namespace orvan::pdfobj
