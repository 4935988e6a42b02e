/*
 * Writes building blocks of a CFF font program: an INDEX of byte strings, and dictionary entries,
 * whose operands come before their operator.
 */
#include "cff_writing.h"

#include "base/fonts/font_file.h"

namespace orvan::pdfobj {

using fonts::append_u16;
using fonts::append_u32;

// An empty INDEX is nothing but its count of zero.
Bytes make_index(const std::vector<Bytes>& values) {
    Bytes out;
    append_u16(out, values.size());
    if (values.empty()) return out;
    out.push_back(4);
    // Offsets count from the byte before the data, so they begin at 1. Values of 3 and 5 bytes
    // give 1, 4, 9.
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
    // Operators of two bytes begin with 12: 0xC24 is written as 12, 36.
    if (code >= 0xC00) out.push_back(12);
    out.push_back(static_cast<std::uint8_t>(code));
}

void add_entry(Bytes& out, CffKey key, std::initializer_list<std::size_t> numbers) {
    Bytes operands;
    for (const std::size_t number : numbers) {
        // 29 announces an integer of four bytes, so an entry's size doesn't depend on its numbers.
        operands.push_back(29);
        append_u32(operands, number);
    }
    add_entry(out, key, operands);
}

}  // namespace orvan::pdfobj
