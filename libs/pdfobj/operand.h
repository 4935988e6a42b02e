#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/geometry.h"

namespace orvan::pdfobj {

// The values of operands as for_each_operation hands them out. Viewers go on with whatever an
// operand holds, so nothing here fails.

double number_operand(std::string_view text);  // 0 for what is no number
std::vector<double> number_operands(const std::vector<std::string_view>& operands);

// As QPDF writes names: with the slash, "#20" undone.
std::string name_operand(std::string_view text);

// The bytes of a literal or hexadecimal string; of an array (TJ) those of all its strings.
std::string string_operand(std::string_view text);

// And the other way: "1 0 0 1 20 30 ", for cm and Tm.
std::string matrix_operands(const Matrix& matrix);

}  // namespace orvan::pdfobj
