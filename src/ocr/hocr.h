#pragma once

#include <string_view>
#include <vector>

#include "word.h"

namespace orvan::ocr {

// A recognised page arrives as XHTML (hOCR): its words in reading order. Of markup that breaks off,
// what stands before the break counts.
std::vector<Word> read_hocr(std::string_view hocr);

}  // namespace orvan::ocr
