#pragma once

#include "base/text_order.h"

namespace orvan::pdf {

using orvan::is_right_to_left;
using orvan::reads_right_to_left;

}  // namespace orvan::pdf
