#pragma once

#include "pdfobj/document.h"

namespace morvel {

// Viewers draw some fields themselves, from the value and the form's settings: those without an
// appearance, and all of them where the form asks for it. Whether a later revision has changed
// these settings so that a value from before shows otherwise, or shows something else than itself.
bool are_values_drawn_otherwise(const orvan::pdfobj::Document& before,
                                const orvan::pdfobj::Document& after);

}  // namespace morvel
