#pragma once

#include <string_view>

namespace orvan::redact {

// Serbian is written in two scripts, and the same name may stand in either. Answers a small letter
// of the Cyrillic one in the Latin one, without accents, but with "đ"; nothing for others.
std::u32string_view latin_letters(char32_t cyrillic);

}  // namespace orvan::redact
