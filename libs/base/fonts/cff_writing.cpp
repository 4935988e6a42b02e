/*
 * Encodes parts of CFF fonts as big-endian bytes: indexes, dictionary entries and drawings, in
 * which CffPen writes each move as the step from its last rounded position.
 */
#include "cff_writing.h"

#include "font_file.h"
#include "glyph_outline.h"

namespace orvan::fonts {

void CffPen::number(double value) {
    write(whole_units(value));
}

// Rounds the position and not the step, so errors do not add up: x at 0.4, 0.8 and 1.2 gives steps
// of 0, 1 and 0.
void CffPen::go_to(Point to) {
    const int x = whole_units(to.x);
    const int y = whole_units(to.y);
    write(x - x_);
    write(y - y_);
    x_ = x;
    y_ = y;
}

// 28 announces a signed 16-bit number. Steps fit, as whole_units() keeps positions within 16000
// either way.
void CffPen::write(int value) {
    out_.push_back(28);
    append_u16(out_, as_u16(value));
}

Bytes make_index(const std::vector<Bytes>& values) {
    Bytes out;
    append_u16(out, values.size());
    if (values.empty()) return out;
    out.push_back(4);
    // Offsets count from 1, and one more marks the end: values of 3 and 5 bytes give 1, 4 and 9.
    std::size_t place = 1;
    append_u32(out, place);
    for (const Bytes& value : values)
        append_u32(out, place += value.size());
    for (const Bytes& value : values)
        append(out, value);
    return out;
}

void add_entry(Bytes& out, CffKey key, ByteView operands) {
    append(out, operands);
    const auto code = static_cast<std::uint16_t>(key);
    if (code >= 0xC00) out.push_back(12);
    out.push_back(static_cast<std::uint8_t>(code));
}

void add_entry(Bytes& out, CffKey key, std::initializer_list<std::size_t> numbers) {
    Bytes operands;
    for (const std::size_t number : numbers) {
        operands.push_back(29);
        append_u32(operands, number);
    }
    add_entry(out, key, operands);
}

}  // namespace orvan::fonts
