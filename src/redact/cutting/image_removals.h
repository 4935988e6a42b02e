#pragma once

#include <string>
#include <vector>

#include "base/boxes.h"

namespace orvan::redact {

// Throws AppError when taking these images off a page would destroy far more than was marked.
// `messages` tell why some of them could not be kept.
void check_image_removals(const Boxes& images, const Boxes& marks, bool is_scan,
                          const std::vector<std::string>& messages);

// Than what is marked: to take it off for that would harm the page.
bool is_far_larger(const Rect& image, const Boxes& marks);

}  // namespace orvan::redact
