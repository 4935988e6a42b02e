#include "packed_layout.h"

#include <algorithm>
#include <optional>

#include "base/deflate.h"
#include "base/packed_values.h"

namespace orvan {

using namespace pdf;

template <>
inline constexpr auto packed_members<RgbaColor> = std::tuple(&RgbaColor::r, &RgbaColor::g,
                                                             &RgbaColor::b, &RgbaColor::a);
template <>
inline constexpr auto packed_members<FontFlags> = std::tuple(&FontFlags::bold, &FontFlags::italic,
                                                             &FontFlags::serif,
                                                             &FontFlags::monospace);
// Boxes are packed apart.
template <>
inline constexpr auto packed_members<TextRun> = std::tuple(&TextRun::text, &TextRun::font_name,
                                                           &TextRun::font_flags, &TextRun::size,
                                                           &TextRun::color, &TextRun::render_mode);
template <>
inline constexpr auto packed_members<LinePlace> =
    std::tuple(&LinePlace::first_run, &LinePlace::left, &LinePlace::right, &LinePlace::baseline,
               &LinePlace::size, &LinePlace::room_left, &LinePlace::room_right,
               &LinePlace::flows_on, &LinePlace::may_break);
template <>
inline constexpr auto packed_members<TableSpan> = std::tuple(&TableSpan::first, &TableSpan::last);
template <>
inline constexpr auto packed_members<TableCell> = std::tuple(&TableCell::rows, &TableCell::columns);
template <>
inline constexpr auto packed_members<TextPlace> = std::tuple(
    &TextPlace::kind, &TextPlace::anchor, &TextPlace::is_justified, &TextPlace::direction,
    &TextPlace::lines, &TextPlace::column_left, &TextPlace::column_right, &TextPlace::text_left,
    &TextPlace::foot, &TextPlace::cell, &TextPlace::in_table, &TextPlace::part, &TextPlace::figure);
template <>
inline constexpr auto packed_members<TextBlock> = std::tuple(
    &TextBlock::id, &TextBlock::object_ids, &TextBlock::bbox, &TextBlock::cell, &TextBlock::runs,
    &TextBlock::over_image, &TextBlock::right_to_left, &TextBlock::place);

}  // namespace orvan

namespace orvan::pdf {

namespace {

constexpr std::size_t most_bytes = std::size_t{1} << 30;

// Letters follow each other closely, and many are as wide and high as others: told in steps from
// one to the next they take little room. Unsigned, as they may be made up to overflow.
std::vector<std::uint32_t> steps_of(const std::vector<NormRect>& boxes) {
    std::vector<std::uint32_t> steps;
    steps.reserve(4 * boxes.size());
    std::uint32_t end = 0, last_top = 0;
    const auto step = [](float place) { return static_cast<std::uint32_t>(place_step(place)); };
    for (const NormRect& box : boxes) {
        const std::uint32_t left = step(box.x), top = step(box.y), width = step(box.width);
        steps.insert(steps.end(), {left - end, top - last_top, width, step(box.height)});
        end = left + width;
        last_top = top;
    }
    return steps;
}

std::vector<NormRect> boxes_of(const std::vector<std::uint32_t>& steps) {
    std::vector<NormRect> boxes;
    boxes.reserve(steps.size() / 4);
    std::uint32_t left = 0, top = 0;
    const auto place = [](std::uint32_t step) { return place_at(static_cast<std::int32_t>(step)); };
    for (std::size_t i = 0; i + 3 < steps.size(); i += 4) {
        left += steps[i];
        top += steps[i + 1];
        boxes.push_back({place(left), place(top), place(steps[i + 2]), place(steps[i + 3])});
        left += steps[i + 2];
    }
    return boxes;
}

}  // namespace

Bytes pack_layout(const PageTextLayout& layout) {
    Bytes values;
    pack(values, layout);
    for (const TextBlock& block : layout) {
        for (const TextRun& run : block.runs)
            pack(values, steps_of(run.char_boxes));
    }
    // Letters look alike: this takes a sixth, and next to no time beside reading the page.
    Bytes packed;
    pack(packed, values.size());
    append(packed, deflate(values, 1));
    return packed;
}

PageTextLayout unpack_layout(ByteView packed) {
    Unpacker start(packed);
    const auto size = start.take<std::size_t>();
    const std::optional<Bytes> unpacked =
        inflate(start.rest(), most_bytes, std::min(size, most_bytes));
    if (!unpacked) throw std::runtime_error("the packed page text is damaged");
    Unpacker values(*unpacked);
    auto layout = values.take<PageTextLayout>();
    for (TextBlock& block : layout) {
        for (TextRun& run : block.runs)
            run.char_boxes = boxes_of(values.take<std::vector<std::uint32_t>>());
    }
    return layout;
}

}  // namespace orvan::pdf
