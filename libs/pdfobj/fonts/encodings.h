#pragma once

#include <cstdint>
#include <map>
#include <qpdf/QPDFObjectHandle.hh>
#include <string>
#include <string_view>

namespace orvan::pdfobj {

enum class BaseEncoding : std::uint8_t { Standard, Windows, Mac };

// 0 when the code stands for nothing.
char32_t character_of_code(BaseEncoding encoding, std::uint8_t code);

// "ccaron", "uni010D", "afii10017"; 0 for a name that tells no character, such as "g23".
char32_t character_of_glyph_name(std::string_view name);

// What an /Encoding calls the letters of some codes, beside those that everybody knows; without the
// slash.
using GlyphNames = std::map<std::uint32_t, std::string>;
GlyphNames read_glyph_names(QPDFObjectHandle encoding);

// Its list of them.
QPDFObjectHandle list_glyph_names(const GlyphNames& names);

}  // namespace orvan::pdfobj
