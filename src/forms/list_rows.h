#pragma once

#include <cstdint>
#include <vector>

#include "field_records.h"
#include "widget_frame.h"

namespace orvan::forms {

// Above the baseline of an option, in sizes of its letters: there is the middle of its row.
inline constexpr double row_middle = 0.35;

// The rows in which people see a list box now, whoever has drawn it: clicks on the drawing are
// understood by them. None where they show other options than the list has, or other ones as chosen
// than those that are selected, if these are given.
std::optional<ListRows> read_drawn_rows(const pdfobj::Glance& widget, const WidgetFrame& frame,
                                        const std::vector<FormFieldOption>& options,
                                        const std::vector<std::uint32_t>* selected = nullptr);

// The rows in which to draw it, in letters of this size. They keep the place that they have.
ListRows new_rows(const pdfobj::Glance& widget, const WidgetFrame& frame, double size,
                  const std::vector<FormFieldOption>& options,
                  const std::vector<std::uint32_t>& selected);

}  // namespace orvan::forms
