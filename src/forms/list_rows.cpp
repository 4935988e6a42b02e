/*
 * Works out how high the rows of a list box are and which option stands in the first one, from the
 * room inside the border, /TI and the selection.
 */
#include "list_rows.h"

#include <algorithm>

#include "field_flags.h"

namespace orvan::forms {

ListRows rows_of_list(const pdfobj::Glance& widget, const WidgetFrame& frame, double size,
                      std::size_t option_count, const std::vector<std::uint32_t>& selected) {
    constexpr double row_height = 1.2;  // in sizes of the letters, whatever font they are in
    const double room = frame.inside(frame.border).height();
    ListRows rows{.size = size, .height = std::min(size * row_height, room), .top = frame.border};
    // The tenth lets a row count as whole that lacks only a sliver: room 57 and size 12 give 57 /
    // 14.4 + 0.1 = 4.06, so 4 rows.
    const double fitting = rows.height > 0 ? room / rows.height + 0.1 : 1;
    const auto whole =
        static_cast<std::size_t>(std::clamp(fitting, 1.0, static_cast<double>(option_count) + 1));
    // With 10 options and 4 rows this is 6, so a /TI of 8 becomes 6.
    const std::size_t last = option_count - std::min(option_count, whole);
    const auto stated = read_integer_attribute(widget, "/TI").value_or(0);
    rows.first = static_cast<std::size_t>(std::clamp<std::int64_t>(stated, 0, last));
    // Programs that choose another option often leave the list where it was.
    const bool is_choice_seen = std::ranges::any_of(selected, [&](std::size_t index) {
        return index >= rows.first && index < rows.first + whole;
    });
    if (!selected.empty() && !is_choice_seen)
        rows.first = std::min<std::size_t>(selected.front(), last);
    return rows;
}

}  // namespace orvan::forms
