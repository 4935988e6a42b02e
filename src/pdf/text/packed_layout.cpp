#include "packed_layout.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "base/deflate.h"
#include "base/packed_values.h"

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

Bytes pack_layout(PageTextLayout layout) {
    std::vector<std::vector<std::uint32_t>> steps;  // of the boxes, which are packed apart
    for (TextBlock& block : layout) {
        for (TextRun& run : block.runs)
            steps.push_back(steps_of(std::exchange(run.char_boxes, {})));
    }
    Bytes values;
    pack(values, layout);
    pack(values, steps);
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
    const auto steps = values.take<std::vector<std::vector<std::uint32_t>>>();
    std::size_t next = 0;
    for (TextBlock& block : layout) {
        for (TextRun& run : block.runs)
            run.char_boxes = boxes_of(steps.at(next++));
    }
    return layout;
}

}  // namespace orvan::pdf
