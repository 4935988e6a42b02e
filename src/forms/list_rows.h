#pragma once

#include <cstdint>
#include <vector>

#include "field_records.h"
#include "widget_frame.h"

namespace orvan::forms {

// Above the baseline of an option, in sizes of its letters: there is the middle of its row.
inline constexpr double row_middle = 0.35;

// The rows of a list box with letters of this size. People see no others: clicks on the drawing are
// understood by them.
ListRows rows_of_list(const pdfobj::Glance& widget, const WidgetFrame& frame, double size,
                      std::size_t option_count, const std::vector<std::uint32_t>& selected);

}  // namespace orvan::forms
