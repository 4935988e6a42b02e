#include "page_text_layout.h"

#include <cmath>

namespace orvan::pdf {

NormRect rounded_place(const NormRect& rect) {
    const auto rounded = [](float value) {
        return static_cast<float>(std::round(double{value} * place_steps) / place_steps);
    };
    return {rounded(rect.x), rounded(rect.y), rounded(rect.width), rounded(rect.height)};
}

}  // namespace orvan::pdf
