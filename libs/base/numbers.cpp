/*
 * Formats finite reals through one template over std::to_chars, in fixed notation, and answers the
 * others with std::invalid_argument.
 */
#include "numbers.h"

#include <cmath>
#include <stdexcept>

namespace orvan {

namespace {

// Without decimals, to_chars picks the fewest digits that read back to the same value of type
// Real.
template <typename Real, typename... Precision>
void append_real(std::string& out, Real value, Precision... decimals) {
    if (!std::isfinite(value)) throw std::invalid_argument("a PDF number must be finite");
    char buffer[640];  // the largest double has 309 digits; no caller asks for more than 255 decimals
    const auto [end, error] =
        std::to_chars(buffer, buffer + sizeof buffer, value, std::chars_format::fixed, decimals...);
    if (error != std::errc{}) throw std::invalid_argument("a PDF number is too long");
    out.append(buffer, end);
}

}  // namespace

void append_pdf_real(std::string& out, float value) {
    // Stays a float here: as a double, 0.1f would come out as 0.10000000149011612.
    append_real(out, value);
}

std::string pdf_real(double value) {
    std::string text;
    append_real(text, value);
    return text;
}

void append_fixed(std::string& out, double value, int decimals) {
    append_real(out, value, decimals);
}

}  // namespace orvan
