/*
 * Decides which way a text runs by weighing its right-to-left letters against its other letters;
 * digits, blanks and signs outside those scripts have no vote.
 */
#include "reading_direction.h"

#include <unicode/uchar.h>

#include <algorithm>

namespace orvan::pdf {

bool is_right_to_left(char32_t character) {
    constexpr struct {
        char32_t first, last;
    } scripts[] = {
        {0x590, 0x8FF}, {0xFB1D, 0xFDFF}, {0xFE70, 0xFEFF}, {0x10800, 0x10FFF}, {0x1E800, 0x1E95F},
    };
    // Numbers run to the right, with their signs.
    const bool is_of_number =
        (character >= 0x660 && character <= 0x66C) || (character >= 0x6F0 && character <= 0x6F9);
    return !is_of_number && std::ranges::any_of(scripts, [character](const auto& script) {
        return character >= script.first && character <= script.last;
    });
}

bool reads_right_to_left(std::u32string_view text) {
    std::size_t letters = 0;
    std::size_t leftward = 0;
    bool begins_leftward = false;
    for (const char32_t character : text) {
        const bool runs_left = is_right_to_left(character);
        if (!runs_left && !u_isUAlphabetic(static_cast<UChar32>(character))) continue;
        if (letters++ == 0) begins_leftward = runs_left;
        leftward += runs_left;
    }
    // On a tie the first letter decides: with 2 of 4 running left, 2 * 2 == 4. Without letters the
    // answer is false.
    return 2 * leftward == letters ? begins_leftward : 2 * leftward > letters;
}

}  // namespace orvan::pdf
