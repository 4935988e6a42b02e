#pragma once

#include <string>
#include <string_view>

#include "visible_appearance.h"

namespace morvel {

// The fourteen fonts that every reader has, so that they are named and not embedded.

std::string base_font_name(StandardFont font);
StandardFont bold_variant(StandardFont font);
int ascent(StandardFont font);  // thousandths of the font size

// In thousandths of the font size.
int text_width(StandardFont font, std::string_view utf8);

}  // namespace morvel
