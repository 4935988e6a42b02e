/*
 * Reads the widths of a font into one map by code, drops those that no text shows, and writes the
 * lists back. Simple fonts have /FirstChar and /Widths, composite ones the /W of their descendant;
 * read_widths and write_widths hide that difference from cut_widths. A composite font first gets
 * its own copy of the descendant, so that other fonts keep their lists.
 */
#include "font_widths.h"

#include <algorithm>

#include "../stream_data.h"
#include "../structure/dictionary_parts.h"

namespace orvan::pdfobj {

namespace {

bool is_composite(QPDFObjectHandle font) {
    return font.getKey("/Subtype").isNameAndEquals("/Type0");
}

// Of one that other fonts may use, too.
void cut_glyph_numbers(QPDFObjectHandle part, const std::vector<bool>& codes) {
    QPDFObjectHandle list = part.getKey("/CIDToGIDMap");
    Bytes numbers;  // two bytes each
    if (!list.isStream() || !append_decoded_data(numbers, list)) return;
    // Byte i belongs to code i / 2, so code 3 has bytes 6 and 7. Codes not shown lead to glyph 0,
    // and the length stays, as the place of an entry is its code.
    for (std::size_t i = 0; i < numbers.size(); ++i)
        if (i / 2 >= codes.size() || !codes[i / 2]) numbers[i] = 0;
    // The stream may be shared even though the caller has copied the part around it, so the new
    // numbers go into a copy.
    list = list.copyStream();
    replace_data(list, numbers);
    part.replaceKey("/CIDToGIDMap", list);
}

}  // namespace

QPDFObjectHandle describing_part(QPDFObjectHandle font) {
    const std::vector<QPDFObjectHandle> parts = values_under(font, "/DescendantFonts");
    return parts.empty() ? font : parts.front();
}

Widths read_widths(QPDFObjectHandle font) {
    Widths widths;
    // What is no number counts as 0. The range is cut before the cast, which is undefined for a
    // negative double.
    const auto code_in = [](QPDFObjectHandle number) {
        return static_cast<std::uint32_t>(std::clamp(number_of(number).value_or(0), 0.0, 65535.0));
    };
    if (!is_composite(font)) {
        std::uint32_t code = code_in(font.getKey("/FirstChar"));
        for (const QPDFObjectHandle& width : values_under(font, "/Widths"))
            widths[code++] = width;
        return widths;
    }
    // [first [width width ...] first last width ...]
    const std::vector<QPDFObjectHandle> items = values_under(describing_part(font), "/W");
    std::size_t steps_left = 1 << 20;  // hostile files give the same widths again and again
    // [10 [500 600] 20 22 700] gives 500 for 10, 600 for 11, and 700 for 20 to 22. A later entry
    // for the same code wins, and an incomplete one at the end is dropped.
    for (std::size_t i = 0; i + 1 < items.size();) {
        std::uint32_t code = code_in(items[i]);
        QPDFObjectHandle second = items[i + 1];
        if (second.isArray()) {
            for (const QPDFObjectHandle& width : second.getArrayAsVector())
                widths[code++] = width;
            i += 2;
            continue;
        }
        if (i + 2 >= items.size()) break;
        for (const std::uint32_t last = code_in(second); code <= last && steps_left > 0; ++code) {
            widths[code] = items[i + 2];
            --steps_left;
        }
        i += 3;
    }
    return widths;
}

void write_widths(QPDFObjectHandle font, const Widths& widths) {
    QPDFObjectHandle list = QPDFObjectHandle::newArray(), row = list;
    std::uint32_t next = widths.empty() ? 0 : widths.begin()->first;
    if (is_composite(font)) {
        for (const auto& [code, width] : widths) {
            // Codes in sequence share a row: 10, 11 and 15 become [10 [a b] 15 [c]]. The second
            // test opens the first row, as next starts out equal to that code.
            if (code != next || code == widths.begin()->first) {
                row = QPDFObjectHandle::newArray();
                list.appendItem(QPDFObjectHandle::newInteger(code));
                list.appendItem(row);
            }
            // The handle refers to the array already in the list, so this fills the row there.
            row.appendItem(width);
            next = code + 1;
        }
        return describing_part(font).replaceKey("/W", list);
    }
    if (widths.empty()) return;
    font.replaceKey("/FirstChar", QPDFObjectHandle::newInteger(next));
    for (const auto& [code, width] : widths) {
        // A simple font's list has no gaps: codes 65 and 68 give four entries, with 0 for 66 and
        // 67.
        for (; next < code; ++next)
            list.appendItem(QPDFObjectHandle::newInteger(0));
        list.appendItem(width);
        next = code + 1;
    }
    font.replaceKey("/LastChar", QPDFObjectHandle::newInteger(next - 1));
    font.replaceKey("/Widths", list);
}

void cut_widths(const Document& document, QPDFObjectHandle font, const std::vector<bool>& codes) {
    if (is_composite(font)) {
        // Only there the codes are the numbers by which the lists go.
        const std::string encoding = font.getKey("/Encoding").unparseResolved();
        QPDFObjectHandle part = describing_part(font);
        if ((encoding != "/Identity-H" && encoding != "/Identity-V") || !part.isDictionary())
            return;
        // Another font may use the old one.
        part = document.qpdf().makeIndirectObject(part.shallowCopy());
        font.replaceKey("/DescendantFonts", QPDFObjectHandle::newArray({part}));
        cut_glyph_numbers(part, codes);
    }
    // Only after /DescendantFonts is replaced, as write_widths finds the part through it and would
    // otherwise change the shared one.
    Widths widths = read_widths(font);
    std::erase_if(widths, [&](const auto& width) {
        return width.first >= codes.size() || !codes[width.first];
    });
    write_widths(font, widths);
}

}  // namespace orvan::pdfobj
