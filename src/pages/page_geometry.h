#pragma once

#include <array>
#include <vector>

#include "base/page_values.h"
#include "pdf/engine_document.h"

namespace orvan::pages {

struct PriorCrop {
    std::uint16_t index = 0;
    std::array<float, 4> rect_pts{};  // left, bottom, right, top
    // How far the page is turned clockwise for display. Only told, never set: whoever draws an area
    // over a displayed page needs it to find that area in the media box.
    int rotation_degrees = 0;
};

// Engine thread only. All throw before they change anything.

void rotate_pages(pdf::EngineDocument& document, const std::vector<std::uint16_t>& indices,
                  std::int32_t degrees);

// `visible` is a part of the media box without the page's rotation. Answers what each page showed
// before, in the order of `indices`.
std::vector<PriorCrop> crop_pages(pdf::EngineDocument& document,
                                  const std::vector<std::uint16_t>& indices,
                                  const NormRect& visible);

void restore_crops(pdf::EngineDocument& document, const std::vector<PriorCrop>& crops);

}  // namespace orvan::pages
