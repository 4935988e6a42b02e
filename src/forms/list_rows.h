#pragma once

#include <cstdint>
#include <vector>

#include "field_records.h"
#include "widget_frame.h"

namespace orvan::forms {

// Where a list box has its options, so many in letters of this size. It is drawn by this, and
// clicks on the drawing are understood by it.
ListRows read_list_rows(const pdfobj::Glance& widget, const WidgetFrame& frame, double size,
                        std::size_t count, const std::vector<std::uint32_t>& selected);

}  // namespace orvan::forms
