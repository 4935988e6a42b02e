#pragma once

#include <optional>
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

// Each element's title lists its properties: "bbox 10 20 110 60; x_wconf 87".
std::optional<PixelBox> hocr_bbox(std::string_view title);

// The first numbers of a property; none unless there are so many.
std::optional<std::vector<float>> hocr_title_field(std::string_view title, std::string_view name,
                                                   std::size_t count);

}  // namespace orvan::ocr
