#include "list_rows.h"

#include <algorithm>

#include "field_flags.h"

namespace orvan::forms {

namespace {

constexpr double row_height = 1.2;  // in sizes of the letters, whatever font they are in

}  // namespace

ListRows read_list_rows(const pdfobj::Glance& widget, const WidgetFrame& frame, double size,
                        std::size_t count, const std::vector<std::uint32_t>& selected) {
    const double room = frame.inside(frame.border).height();
    const double height = std::min(size * row_height, room);
    const auto whole = static_cast<std::size_t>(height > 0 ? room / height + 0.01 : 1);
    const std::size_t last = count - std::min(count, whole);
    const auto is_seen = [&](std::size_t first) {
        return selected.empty() || std::ranges::any_of(selected, [&](std::size_t index) {
                   return index >= first && index < first + whole;
               });
    };
    const auto stated = read_integer_attribute(widget, "/TI").value_or(0);
    const auto first = static_cast<std::size_t>(std::clamp<std::int64_t>(stated, 0, last));
    // Programs that choose another option often leave the list where it was.
    return {.first = is_seen(first) ? first : std::min<std::size_t>(selected.front(), last),
            .height = height,
            .border = frame.border,
            .quarter_turns = frame.quarter_turns};
}

}  // namespace orvan::forms
