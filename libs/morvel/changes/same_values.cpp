/*
 * Settles whether values that are written differently are still the same. plain_text gives a real
 * number one spelling that callers can compare, while is_same_box compares the numbers of two
 * boxes directly, in order and as floats.
 */
#include "same_values.h"

#include <algorithm>
#include <set>

namespace morvel {

namespace {

bool is_box(const std::string& key) {
    static const std::set<std::string> keys{"/MediaBox", "/CropBox", "/BleedBox",
                                            "/TrimBox",  "/ArtBox",  "/Rect"};
    return keys.contains(key);
}

}  // namespace

std::string plain_text(QPDFObjectHandle value) {
    std::string text = value.unparseResolved();
    // Integers have to leave here, as the loop below would turn 20 into 2.
    if (!value.isReal()) return text;
    while (text.ends_with('0'))
        text.pop_back();
    // -0.50 is -0.5 by now and ends as -.5, while 2.0 ends as "2.", which still differs from the
    // integer 2.
    const std::string digits = text.substr(std::min(text.find_first_not_of("+-0"), text.size()));
    if (digits == ".") return "0.";
    return (text.starts_with('-') ? "-" : "") + digits;
}

bool is_same_box(const std::string& key, QPDFObjectHandle before, QPDFObjectHandle after) {
    const auto is_same = [](QPDFObjectHandle a, QPDFObjectHandle b) {
        return !a.isIndirect() && !b.isIndirect() && a.isNumber() && b.isNumber() &&
               static_cast<float>(a.getNumericValue()) == static_cast<float>(b.getNumericValue());
    };
    return is_box(key) && before.isArray() && after.isArray() && !before.isIndirect() &&
           !after.isIndirect() &&
           std::ranges::equal(before.getArrayAsVector(), after.getArrayAsVector(), is_same);
}

}  // namespace morvel
