#pragma once

#include "pdfobj/document.h"

namespace orvan::forms {

// Draws a check box, radio button or push button anew, whatever it shows: as its size, /MK and /DA
// want it. A widget without an appearance has its ticked state in /AS. Throws AppError.
void draw_button(const pdfobj::Document& document, QPDFObjectHandle widget);

// Whether the button looks as this program draws it: then nothing is lost by drawing it anew.
// Others may hold pictures, or a design of their own.
bool is_drawn_here(const pdfobj::Document& document, QPDFObjectHandle widget);

}  // namespace orvan::forms
