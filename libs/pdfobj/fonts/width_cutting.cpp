/*
 * Blanks or leaves out what a font's lists say about codes that aren't shown. Simple fonts have
 * one array, in which a width's place gives its code, so cut_simple() puts zeros there. Composite
 * fonts name the codes in /W, so cut_list() builds a shorter list, and cut_composite() also clears
 * the unused places of the /CIDToGIDMap. It works on a copy of the descendant font, which it then
 * hangs into the font.
 */
#include "width_cutting.h"

#include <algorithm>

#include "../stream_data.h"

namespace orvan::pdfobj {

namespace {

using Codes = std::vector<bool>;

void cut_simple(QPDFObjectHandle font, const Codes& codes) {
    QPDFObjectHandle widths = font.getKey("/Widths");
    QPDFObjectHandle first = font.getKey("/FirstChar");
    if (!widths.isArray() || !first.isInteger()) return;
    std::vector<QPDFObjectHandle> remaining = widths.getArrayAsVector();
    for (std::size_t i = 0; i < remaining.size(); ++i) {
        // With /FirstChar 32, widths [250 333 408] and only code 33 shown, [0 333 0] remains. The
        // array keeps its length, as a removed item would shift the later widths to other codes.
        const auto code = static_cast<std::size_t>(first.getIntValue()) + i;
        if (code >= codes.size() || !codes[code]) remaining[i] = QPDFObjectHandle::newInteger(0);
    }
    font.replaceKey("/Widths", QPDFObjectHandle::newArray(remaining));
}

// [first [width width ...] first last width ...], with what is shown of it. Null for a list that
// only a hostile file has.
QPDFObjectHandle cut_list(QPDFObjectHandle list, const Codes& codes) {
    const std::vector<QPDFObjectHandle> items = list.getArrayAsVector();
    QPDFObjectHandle remaining = QPDFObjectHandle::newArray();
    QPDFObjectHandle row;
    long long next = -1;
    // Opens a new row wherever the codes stop being consecutive. With 5, 6 and 9 shown, [5 [500
    // 600 700] 9 10 400] becomes [5 [500 600] 9 [400]]: 7 is dropped, so 9 isn't the expected next
    // code. The row can be filled after it was appended, since both handles mean the same array.
    const auto add = [&](long long code, const QPDFObjectHandle& width) {
        if (code < 0 || code >= static_cast<long long>(codes.size())) return;
        if (!codes[static_cast<std::size_t>(code)]) return;
        if (code != next) {
            row = QPDFObjectHandle::newArray();
            remaining.appendItem(QPDFObjectHandle::newInteger(code));
            remaining.appendItem(row);
        }
        row.appendItem(width);
        next = code + 1;
    };
    long long steps_left = 1 << 20;
    for (std::size_t i = 0; i + 1 < items.size();) {
        QPDFObjectHandle first = items[i], second = items[i + 1];
        if (!first.isInteger()) return QPDFObjectHandle::newNull();
        long long code = first.getIntValue();
        if (second.isArray()) {
            for (const QPDFObjectHandle& width : second.getArrayAsVector())
                add(code++, width);
            i += 2;
            continue;
        }
        // A range needs its width as a third item.
        if (!second.isInteger() || i + 2 >= items.size()) return QPDFObjectHandle::newNull();
        const long long last =
            std::min(second.getIntValue(), static_cast<long long>(codes.size()) - 1);
        // The end of a range is limited by the number of codes, but a negative start or many
        // repeated ranges could still take very long. So all ranges of a list share one budget of
        // steps.
        steps_left -= std::max(last - code, 0LL);
        if (steps_left < 0) return QPDFObjectHandle::newNull();
        for (; code <= last; ++code)
            add(code, items[i + 2]);
        i += 3;
    }
    return remaining;
}

void cut_composite(const Document& document, QPDFObjectHandle font, const Codes& codes) {
    // Only there the codes are the numbers by which the lists go.
    const std::string encoding = font.getKey("/Encoding").unparseResolved();
    if (encoding != "/Identity-H" && encoding != "/Identity-V") return;
    QPDFObjectHandle descendants = font.getKey("/DescendantFonts");
    if (!descendants.isArray() || descendants.getArrayNItems() == 0 ||
        !descendants.getArrayItem(0).isDictionary()) {
        return;
    }
    // Another font may use the old one.
    QPDFObjectHandle own =
        document.qpdf().makeIndirectObject(descendants.getArrayItem(0).shallowCopy());
    if (own.getKey("/W").isArray()) {
        QPDFObjectHandle remaining = cut_list(own.getKey("/W"), codes);
        if (!remaining.isNull()) own.replaceKey("/W", remaining);
    }
    QPDFObjectHandle outlines = own.getKey("/CIDToGIDMap");
    Bytes numbers;  // two bytes each
    if (outlines.isStream() && append_decoded_data(numbers, outlines)) {
        // Bytes 10 and 11 belong to code 5. Unused codes then lead to outline 0, and the others
        // keep their place.
        for (std::size_t i = 0; i < numbers.size(); ++i)
            if (i / 2 >= codes.size() || !codes[i / 2]) numbers[i] = 0;
        outlines = outlines.copyStream();
        replace_data(outlines, numbers);
        own.replaceKey("/CIDToGIDMap", outlines);
    }
    font.replaceKey("/DescendantFonts", QPDFObjectHandle::newArray({own}));
}

}  // namespace

void cut_widths(const Document& document, QPDFObjectHandle font, const Codes& codes) {
    if (font.getKey("/Subtype").isNameAndEquals("/Type0")) {
        cut_composite(document, font, codes);
    } else {
        cut_simple(font, codes);
    }
}

}  // namespace orvan::pdfobj
