/*
 * Writes the frame of a font file: big-endian numbers, the character map and the table directory.
 * join_tables() needs finished tables, since the directory in front of them already states their
 * places and sums. The sum over the whole file goes in last.
 */
#include "font_file.h"

#include <bit>

namespace orvan::fonts {

void append_u16(Bytes& out, std::size_t value) {
    append_big_endian(out, value, 2);
}

void append_u32(Bytes& out, std::size_t value) {
    append_big_endian(out, value, 4);
}

void set_u16(Bytes& bytes, std::size_t at, std::size_t value) {
    bytes[at] = static_cast<std::uint8_t>(value >> 8);
    bytes[at + 1] = static_cast<std::uint8_t>(value);
}

void set_u32(Bytes& bytes, std::size_t at, std::size_t value) {
    set_u16(bytes, at, value >> 16);
    set_u16(bytes, at + 2, value & 0xFFFF);
}

void pad(Bytes& bytes, std::size_t unit) {
    bytes.resize((bytes.size() + unit - 1) / unit * unit);
}

// PDF readers go by glyph numbers, but whoever loads the subset as a font looks for its characters.
Bytes make_character_map(const std::vector<CharacterGlyph>& char_map) {
    Bytes groups;
    std::size_t count = 0;
    for (const CharacterGlyph& entry : char_map) {
        // Glyph 0 stands for a missing character, which is also what a reader takes for one
        // without an entry.
        if (entry.glyph == 0) continue;
        // Each group is a range of one character, so its first and last are the same.
        append_u32(groups, entry.character);
        append_u32(groups, entry.character);
        append_u32(groups, entry.glyph);
        ++count;
    }
    Bytes out;
    append_u16(out, 0);  // version
    append_u16(out, 1);  // one map: Windows, full Unicode, 12 bytes from the start
    append_u16(out, 3);
    append_u16(out, 10);
    append_u32(out, 12);
    append_u32(out, 12u << 16);  // format 12
    append_u32(out, 16 + groups.size());
    append_u32(out, 0);  // language
    append_u32(out, count);
    append(out, groups);
    return out;
}

namespace {

std::uint32_t check_sum(ByteView bytes) {
    const Table table(bytes);
    std::uint32_t sum = 0;
    for (std::size_t at = 0; at < bytes.size(); at += 4)
        sum += table.u32(at);
    return sum;
}

}  // namespace

Bytes join_tables(const std::map<std::string_view, Bytes>& tables) {
    // Helps a binary search of the directory: 9 tables give a power of 8 and a log of 3, written
    // as 128, 3 and 16.
    const std::size_t power = std::bit_floor(tables.size());
    const auto log = static_cast<std::size_t>(std::bit_width(power)) - 1;
    Bytes out;
    append_u32(out, tables.contains("CFF ") ? 0x4F54544F : 0x00010000);
    append_u16(out, tables.size());
    append_u16(out, power * 16);
    append_u16(out, log);
    append_u16(out, (tables.size() - power) * 16);

    // Counted from the start of the file: with 9 tables the first begins at 12 + 144 = 156. The
    // places advance by padded lengths and must agree with pad() below, while the directory states
    // the length without padding.
    std::size_t offset = out.size() + tables.size() * 16;
    for (const auto& [tag, bytes] : tables) {
        append(out, tag);
        append_u32(out, check_sum(bytes));
        append_u32(out, offset);
        append_u32(out, bytes.size());
        offset += (bytes.size() + 3) / 4 * 4;
    }
    std::size_t head = 0;
    for (const auto& [tag, bytes] : tables) {
        if (tag == "head") head = out.size();
        append(out, bytes);
        pad(out, 4);
    }
    // Brings the sum over the whole file to 0xB1B0AFBA. The field must have been zero until now,
    // as make_head() leaves it.
    set_u32(out, head + 8, 0xB1B0AFBA - check_sum(out));
    return out;
}

}  // namespace orvan::fonts
