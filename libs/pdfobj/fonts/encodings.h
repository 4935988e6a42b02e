#pragma once

#include <cstdint>
#include <string_view>

namespace orvan::pdfobj {

enum class BaseEncoding : std::uint8_t { Standard, Windows, Mac };

// 0 when the code stands for nothing.
char32_t character_of_code(BaseEncoding encoding, std::uint8_t code);

// "ccaron", "uni010D", "afii10017"; 0 for a name that tells no character, such as "g23".
char32_t character_of_glyph_name(std::string_view name);

}  // namespace orvan::pdfobj
