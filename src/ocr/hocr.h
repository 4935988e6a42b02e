#pragma once

#include <string_view>
#include <vector>

#include "word.h"

namespace orvan::ocr {

struct RecognisedPage {
    std::vector<Word> words;            // in reading order
    std::vector<PixelBox> photographs;  // or what was taken for one
};

// A recognised page arrives as XHTML (hOCR). Of markup that breaks off, what stands before the
// break counts.
RecognisedPage read_hocr(std::string_view hocr);

}  // namespace orvan::ocr
