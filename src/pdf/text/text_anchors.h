#pragma once

#include "page_setting.h"

namespace orvan::pdf {

// As the lines of a paragraph tell it themselves: those that begin in different places and end
// together, or have only their middles in common. `column` is that of the running text around it,
// if any.
TextAnchor anchor_of_lines(const Paragraph& paragraph, const TextColumn* column);

// A line alone tells nothing: those above and below it do.
void find_anchors(const PageSetting& page, std::vector<TextPlace>& places);

}  // namespace orvan::pdf
