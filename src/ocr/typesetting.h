#pragma once

#include <vector>

#include "base/image.h"
#include "seen_word.h"

namespace orvan::ocr {

// Finds out in which typeface and size the words of a page are set: those that explain most of the
// ink. Words that were cut in two become one.
void find_typesetting(const Image& picture, std::vector<SeenWord>& words);

}  // namespace orvan::ocr
