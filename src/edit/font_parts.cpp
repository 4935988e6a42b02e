#include "font_parts.h"

#include <unicode/uchar.h>
#include <unicode/uscript.h>

#include <algorithm>

#include "base/text_order.h"

namespace orvan::edit {

namespace {

// Letters of other scripts change their shapes, or places, with those beside them.
bool stands_alone(char32_t character) {
    const auto c = static_cast<UChar32>(character);
    UErrorCode error = U_ZERO_ERROR;
    const UScriptCode script = uscript_getScript(c, &error);
    return !u_isalpha(c) || script == USCRIPT_COMMON || uscript_isCased(script) ||
           u_hasBinaryProperty(c, UCHAR_IDEOGRAPHIC) || script == USCRIPT_HIRAGANA ||
           script == USCRIPT_KATAKANA || script == USCRIPT_HANGUL;
}

}  // namespace

std::vector<FontPart> divide_by_font(std::u32string_view text, bool right_to_left,
                                     const FitsFont& fits) {
    std::vector<DirectedPart> turned = parts_on_page(text, right_to_left);
    std::erase_if(turned, [&](const auto& part) { return part.runs_left == right_to_left; });
    std::ranges::sort(turned, {}, &DirectedPart::begin);
    std::vector<FontPart> parts;
    const auto add = [&](const FontPart& part) {
        if (parts.empty() || parts.back().fits != part.fits) parts.push_back(part);
        parts.back().end = part.end;
    };
    for (std::size_t begin = 0; begin < text.size();) {
        std::size_t end = std::min(text.find(U' ', begin), text.size());
        bool stay_apart = true;
        for (const DirectedPart& part : turned) {
            if (part.begin >= end || part.end <= begin) continue;
            stay_apart = false;
            if (part.end > end) end = std::min(text.find(U' ', part.end), text.size());
        }
        std::vector<FontPart> letters;  // with their accents
        for (std::size_t i = begin; i < end; i = letters.back().end) {
            std::size_t next = i + 1;
            while (next < end && is_mark(text[next]))
                ++next;
            letters.push_back({i, next, fits(i, next)});
        }
        const auto missing =
            static_cast<std::size_t>(std::ranges::count(letters, false, &FontPart::fits));
        stay_apart &= std::ranges::all_of(text.substr(begin, end - begin), stands_alone);
        if (missing == 0 || !stay_apart || 2 * missing > letters.size()) {
            add({begin, end, missing == 0 && fits(begin, end)});
        } else {
            std::ranges::for_each(letters, add);
        }
        // The blanks behind a word go with its last letter.
        parts.back().end = begin = std::min(text.find_first_not_of(U' ', end), text.size());
    }
    return parts;
}

}  // namespace orvan::edit
