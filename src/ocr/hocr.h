#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "word.h"

namespace orvan::ocr {

// The words of a recognised page, which arrive as XHTML (hOCR), in reading order. Of markup that
// breaks off the words before the break count.
std::vector<Word> read_hocr_words(std::string_view hocr);

// Each element's title lists its properties: "bbox 10 20 110 60; x_wconf 87".
std::optional<PixelBox> hocr_bbox(std::string_view title);

// The first numbers of a property; none unless there are so many.
std::optional<std::vector<float>> hocr_title_field(std::string_view title, std::string_view name,
                                                   std::size_t count);

}  // namespace orvan::ocr
