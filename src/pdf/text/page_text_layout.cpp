/*
 * Moves each number of a place to its nearest step: 0.1234567 becomes 0.12346.
 */
#include "page_text_layout.h"

namespace orvan::pdf {

NormRect rounded_place(const NormRect& rect) {
    const auto rounded = [](float value) {
        return static_cast<float>(static_cast<double>(place_step(value)) / place_steps);
    };
    return {rounded(rect.x), rounded(rect.y), rounded(rect.width), rounded(rect.height)};
}

}  // namespace orvan::pdf
