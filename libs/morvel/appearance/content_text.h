/*
 * Writes content stream operations as text: each operand with fixed decimals and a blank behind
 * it, then the operator and a line break. Colours are three operands with three decimals.
 */
#pragma once

#include <initializer_list>
#include <string>

#include "base/numbers.h"
#include "visible_appearance.h"

namespace morvel {

// "1.50 2.00 Td\n"
inline void append_operation(std::string& out, std::initializer_list<float> operands, int decimals,
                             const char* name) {
    for (const float operand : operands) {
        orvan::append_fixed(out, operand, decimals);
        out += ' ';
    }
    out += name;
    out += '\n';
}

inline void append_color(std::string& out, const Color& color, const char* name) {
    append_operation(out, {color.red, color.green, color.blue}, 3, name);
}

}  // namespace morvel
