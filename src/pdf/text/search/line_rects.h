#pragma once

#include "matching.h"

namespace orvan::pdf {

// The places of a span of characters, one for each line that it is on.
std::vector<NormRect> line_rects(const CharacterTable& table, std::size_t start, std::size_t end);

// The smallest rectangle around both.
NormRect united(const NormRect& a, const NormRect& b);

bool overlap(const NormRect& a, const NormRect& b);

// Whether people see them beside each other: boxes hang a little lower than their words.
bool are_level(const NormRect& a, const NormRect& b);

// Null for white space and for what has no extent.
const NormRect* visible_box(const TextCharacter& character);

}  // namespace orvan::pdf
