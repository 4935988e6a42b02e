#include "plain_look.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "pdfobj/content_stream.h"
#include "pdfobj/operand.h"
#include "pdfobj/stream_data.h"
#include "plain_writing.h"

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

// Some viewers draw what has no kind, and paint with inks that are none.
bool has_plain_resources(QPDFObjectHandle resources) {
    const auto all_of = [&](const char* kind, const auto& is_plain) {
        QPDFObjectHandle entries = resources.getKeyIfDict(kind);
        return !entries.isDictionary() ||
               std::ranges::all_of(entries.getDictAsMap(),
                                   [&](const auto& entry) { return is_plain(entry.second); });
    };
    return all_of("/XObject",
                  [](QPDFObjectHandle object) {
                      if (!object.isStream()) return false;
                      QPDFObjectHandle subtype = object.getDict().getKey("/Subtype");
                      return subtype.isNameAndEquals("/Form") || subtype.isNameAndEquals("/Image");
                  }) &&
           all_of("/ColorSpace", [](QPDFObjectHandle space) {
               return !space.isArray() || space.getArrayNItems() < 2 ||
                      space.getArrayItem(1).unparseResolved().find("/None") == std::string::npos;
           });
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

bool draws_plainly(QPDFObjectHandle object) {
    constexpr std::size_t largest_look = 1 << 24;
    if (!object.isStream() || !object.getDict().hasKey("/BBox")) return true;
    orvan::Bytes content;
    if (!orvan::pdfobj::append_decoded_data(content, object, largest_look) ||
        !has_plain_resources(object.getDict().getKey("/Resources"))) {
        return false;
    }
    bool is_plain = true;
    const bool is_whole = orvan::pdfobj::for_each_operation(
        orvan::as_text(content), [&](const orvan::pdfobj::Operation& operation) {
            const auto& operands = operation.operands;
            is_plain = std::ranges::all_of(operands, [](std::string_view operand) {
                const bool is_number = operand.find_first_not_of("+-.0123456789") == operand.npos;
                return !is_number || is_clear_number(operand);
            });
            if (is_plain && operation.name == "cm" && operands.size() == 6) {
                const auto number = [&](std::size_t index) {
                    return orvan::pdfobj::number_operand(operands[index]);
                };
                is_plain = !is_slanted(number(0), number(1), number(2), number(3));
            }
            return is_plain;
        });
    return is_whole && is_plain;
}

}  // namespace morvel
