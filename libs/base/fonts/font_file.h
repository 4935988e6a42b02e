#pragma once

#include <map>
#include <string_view>

#include "truetype.h"

namespace orvan::fonts {

// For whoever writes font files.
inline std::size_t as_u16(int value) {
    return static_cast<std::uint16_t>(value);
}

void append_u16(Bytes& out, std::size_t value);
void append_u32(Bytes& out, std::size_t value);
void set_u16(Bytes& bytes, std::size_t at, std::size_t value);
void set_u32(Bytes& bytes, std::size_t at, std::size_t value);
void pad(Bytes& bytes, std::size_t unit);

// The "cmap" table: which glyph each character has. Ascending by character.
Bytes make_character_map(const std::vector<CharacterGlyph>& char_map);

// A font file of these tables, "head" among them.
Bytes join_tables(const std::map<std::string_view, Bytes>& tables);

}  // namespace orvan::fonts
