#pragma once

#include "base/boxes.h"

namespace orvan::redact {

// Throws AppError when taking these images off a page would destroy far more than was marked.
void check_image_removals(const Boxes& images, const Boxes& marks, bool is_scan);

}  // namespace orvan::redact
