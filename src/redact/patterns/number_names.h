#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

#include "patterns.h"

namespace orvan::redact {

// What the words before a number, or the heading over it, say that it is. The later ones tell more.
enum class NumberName : std::uint8_t {
    None,
    Number,   // "No."
    Account,  // "Konto"
    Other,    // "PIB:", "Kundennummer"
    Sought,   // "Tel."
};

NumberName name_of_number(std::string_view before, PatternId sought, std::size_t most_words);

}  // namespace orvan::redact
