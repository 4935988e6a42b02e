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
inline constexpr auto packed_members<TextBlock> = std::tuple(&TextBlock::id, &TextBlock::object_ids,
                                                             &TextBlock::cell, &TextBlock::runs,
                                                             &TextBlock::over_image,
                                                             &TextBlock::right_to_left,
                                                             &TextBlock::place);

}  // namespace orvan

namespace orvan::pdf {

namespace {

constexpr std::size_t most_bytes = std::size_t{1} << 30;

// Letters follow each other closely: the differences between their boxes take a byte or two each.
class BoxWriter {
  public:
    explicit BoxWriter(Bytes& out) : out_(out) {}

    void write(const NormRect& box) {
        const std::int64_t left = place_step(box.x), top = place_step(box.y);
        const std::int64_t width = place_step(box.width), height = place_step(box.height);
        write_number(left - left_);
        write_number(top - top_);
        write_number(width);
        write_number(height);
        left_ = left + width;
        top_ = top;
    }

  private:
    // Seven bits to the byte, the sign lowest.
    void write_number(std::int64_t number) {
        auto rest = static_cast<std::uint64_t>(number) << 1 ^
                    static_cast<std::uint64_t>(number < 0 ? -1 : 0);
        for (; rest > 0x7F; rest >>= 7)
            out_.push_back(static_cast<std::uint8_t>(rest | 0x80));
        out_.push_back(static_cast<std::uint8_t>(rest));
    }

    Bytes& out_;
    std::int64_t left_ = 0, top_ = 0;
};

class BoxReader {
  public:
    explicit BoxReader(ByteView packed) : rest_(packed) {}

    NormRect read() {
        left_ += read_number();
        top_ += read_number();
        const std::uint64_t left = left_;
        const std::uint64_t width = read_number(), height = read_number();
        left_ += width;
        return {place(left), place(top_), place(width), place(height)};
    }

  private:
    // Unsigned on the way, as the numbers may be made up to overflow.
    static float place(std::uint64_t step) {
        return static_cast<float>(static_cast<double>(static_cast<std::int64_t>(step)) /
                                  place_steps);
    }

    std::uint64_t read_number() {
        std::uint64_t number = 0;
        for (unsigned shift = 0; shift < 56; shift += 7) {
            if (rest_.empty()) break;
            const std::uint8_t byte = rest_.front();
            rest_ = rest_.subspan(1);
            number |= std::uint64_t{byte & 0x7FU} << shift;
            if (byte < 0x80) return number >> 1 ^ (~(number & 1) + 1);
        }
        throw std::runtime_error("packed boxes end early");
    }

    ByteView rest_;
    std::uint64_t left_ = 0, top_ = 0;
};

}  // namespace

Bytes pack_layout(const PageTextLayout& layout) {
    Bytes boxes;
    BoxWriter writer(boxes);
    std::vector<std::uint32_t> counts;
    for (const TextBlock& block : layout) {
        writer.write(block.bbox);
        for (const TextRun& run : block.runs) {
            counts.push_back(static_cast<std::uint32_t>(run.char_boxes.size()));
            for (const NormRect& box : run.char_boxes)
                writer.write(box);
        }
    }
    Bytes values;
    pack(values, layout);
    pack(values, counts);
    pack(values, boxes);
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
        inflate(packed.subspan(sizeof size), most_bytes, std::min(size, most_bytes));
    if (!unpacked) throw std::runtime_error("the packed page text is damaged");
    Unpacker values(*unpacked);
    auto layout = values.take<PageTextLayout>();
    const auto counts = values.take<std::vector<std::uint32_t>>();
    const auto boxes = values.take<Bytes>();
    BoxReader reader(boxes);
    auto count = counts.begin();
    for (TextBlock& block : layout) {
        block.bbox = reader.read();
        for (TextRun& run : block.runs) {
            if (count == counts.end()) throw std::runtime_error("packed boxes end early");
            for (std::uint32_t left = *count++; left > 0; --left)
                run.char_boxes.push_back(reader.read());
        }
    }
    return layout;
}

}  // namespace orvan::pdf
