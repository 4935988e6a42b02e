/*
 * Compares two PDF values by what they mean and not by how they are written. The type codes must
 * agree first, and then the type chooses the comparison; real numbers get a common spelling before
 * that, so that extra zeros make no difference. Whatever holds other values, such as an array or a
 * dictionary, is never the same here, even as itself.
 */
#include "same_scalar.h"

#include <string>
#include <string_view>

namespace morvel {

namespace {

// "-.50" becomes "-0.5"; what is written in an odd way stays as it is.
std::string plain_number(const std::string& written) {
    std::string_view digits = written;
    const bool is_negative = digits.starts_with('-');
    if (is_negative || digits.starts_with('+')) digits.remove_prefix(1);
    const std::size_t point = digits.find('.');
    if (point == digits.npos || digits.size() == 1 ||
        digits.find_first_not_of("0123456789") != point ||
        digits.find_first_not_of("0123456789", point + 1) != digits.npos) {
        return written;
    }
    std::string_view whole = digits.substr(0, point), rest = digits.substr(point + 1);
    // With nothing but zeros there is no other digit to find, and min() then removes them all:
    // 007.250 becomes 7.25 and 0.50 becomes .5.
    whole.remove_prefix(std::min(whole.find_first_not_of('0'), whole.size()));
    rest = rest.substr(0, rest.find_last_not_of('0') + 1);
    // Zero loses its sign, so that -0.0 and 0.0 both become a lone point.
    const bool is_zero = whole.empty() && rest.empty();
    return (is_negative && !is_zero ? "-" : "") + std::string(whole) + "." + std::string(rest);
}

}  // namespace

bool is_same_scalar(QPDFObjectHandle a, QPDFObjectHandle b) {
    if (a.getTypeCode() != b.getTypeCode()) return false;
    switch (a.getTypeCode()) {
        case ot_null:
            return true;
        case ot_boolean:
            return a.getBoolValue() == b.getBoolValue();
        case ot_integer:
            return a.getIntValue() == b.getIntValue();
        case ot_real:
            return plain_number(a.getRealValue()) == plain_number(b.getRealValue());
        case ot_name:
            return a.getName() == b.getName();
        case ot_string:
            return a.getStringValue() == b.getStringValue();
        default:
            return false;
    }
}

}  // namespace morvel
