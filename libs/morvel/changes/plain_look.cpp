#include "plain_look.h"

#include <cmath>
#include <utility>

namespace morvel {

using orvan::pdfobj::Document;
using orvan::pdfobj::RawValue;

namespace {

// Programs stretch and turn a look, but its corners stay right. Slanted ones lie where each reader
// thinks they do.
bool is_slanted(double a, double b, double c, double d) {
    constexpr double rounding = 0.001;
    return std::abs(a * c + b * d) > rounding * std::hypot(a, b) * std::hypot(c, d);
}

}  // namespace

bool has_plain_look(const Document& document, const RawValue& value) try {
    const auto entry = [&](const char* key) {
        const auto text = value.find(key);
        if (!text) return QPDFObjectHandle::newNull();
        const std::string in_array = "[" + std::string(*text) + "]";  // for a reference by itself
        return QPDFObjectHandle::parse(&document.qpdf(), in_array).getArrayItem(0);
    };
    for (const auto& [key, size] :
         {std::pair("/Rect", 4), std::pair("/BBox", 4), std::pair("/Matrix", 6)}) {
        QPDFObjectHandle box = entry(key);
        if (box.isNull()) continue;
        if (!box.isArray() || box.getArrayNItems() != size) return false;
        for (QPDFObjectHandle item : box.getArrayAsVector()) {
            if (!item.isNumber()) return false;
        }
    }
    QPDFObjectHandle matrix = entry("/Matrix");
    const auto number = [&](int index) { return matrix.getArrayItem(index).getNumericValue(); };
    if (!entry("/BBox").isNull() && !matrix.isNull() &&
        is_slanted(number(0), number(1), number(2), number(3))) {
        return false;
    }
    QPDFObjectHandle looks = entry("/AP");
    return !looks.isDictionary() || looks.getKeys().empty() || !looks.getKey("/N").isNull();
} catch (const std::exception&) {  // what QPDF cannot read by itself
    return false;
}

}  // namespace morvel
