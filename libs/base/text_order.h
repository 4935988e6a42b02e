#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace orvan {

// One line of text as its letters stand from left to right: Hebrew and Arabic turned round, Arabic
// letters in their joined forms. Other text comes back as it is. The line as a whole is read as its
// first letter is, unless somebody knows better.
std::u32string visual_order(std::u32string_view line,
                            std::optional<bool> right_to_left = std::nullopt);

// A part of a line whose letters all follow each other in one direction.
struct DirectedPart {
    std::size_t begin = 0;
    std::size_t end = 0;
    bool runs_left = false;
};
// The parts as they stand from left to right.
std::vector<DirectedPart> directed_parts(std::u32string_view line);

// The same for a line of a page, which is read in this way. Words that run against it are one part
// with the figures and signs among them, and no date is turned round.
std::vector<DirectedPart> parts_on_page(std::u32string_view line, bool right_to_left);
// The places of the line's characters, as these stand from left to right.
std::vector<std::size_t> places_on_page(std::u32string_view line, bool right_to_left);
// The other way round: the places of characters that stand on a page like this, as they are read.
std::vector<std::size_t> reading_order(std::u32string_view seen, bool right_to_left);

// Whether a character belongs to words that are read from right to left, as in Hebrew and Arabic:
// letters, and the accents that go with them.
bool is_right_to_left(char32_t character);

// Whether a text is read so: most of its letters decide, as a line may begin with a foreign word.
bool reads_right_to_left(std::u32string_view text);

// The bracket that stands for this one where text runs to the left; any other character as it is.
char32_t mirrored(char32_t character);

// The letters that an Arabic one in a joined form stands for; any other character as it is.
std::u32string without_joining(char32_t character);

// Whether its shape goes by the letters beside it, as in Arabic.
bool joins_others(char32_t character);

// Accents and vowel points, which go with the letter before them.
bool is_mark(char32_t character);

// Letters and their accents as one character where there is one (NFC).
std::u32string composed(std::u32string_view text);

// Accents behind their letters, as characters of their own (NFD).
std::u32string decomposed(std::u32string_view text);

}  // namespace orvan
