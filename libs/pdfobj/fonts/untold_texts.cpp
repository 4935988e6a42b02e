/*
 * Goes through the reachable fonts and gives those that is_misread() picks out a /ToUnicode map,
 * built from the texts that FontCodes reads for their codes. A font that has such a map is passed
 * over, so a second run leaves the written ones alone.
 */
#include "untold_texts.h"

#include <algorithm>

#include "../reachable_objects.h"
#include "../stream_data.h"
#include "../structure/dictionary_parts.h"
#include "font_codes.h"
#include "to_unicode.h"

namespace orvan::pdfobj {

namespace {

// Names come with their slash, so the search from index 2 skips the first letter: "/f_f" has its
// underscore right there and counts, "/_x" doesn't.
bool has_joined_names(QPDFObjectHandle encoding) {
    QPDFObjectHandle differences = entry_of(encoding, "/Differences");
    if (!differences.isArray()) return false;
    return std::ranges::any_of(differences.getArrayAsVector(), [](QPDFObjectHandle name) {
        return name.isName() && name.getName().find('_', 2) != std::string::npos;
    });
}

bool is_misread(QPDFObjectHandle font) {
    if (!font.isDictionary() || !font.getKey("/Type").isNameAndEquals("/Font")) return false;
    if (font.hasKey("/ToUnicode")) return false;
    QPDFObjectHandle encoding = font.getKey("/Encoding");
    if (has_joined_names(encoding)) return true;
    constexpr unsigned symbols = 4;
    const double flags = number_of(entry_of(font.getKey("/FontDescriptor"), "/Flags")).value_or(0);
    // A missing /LastChar counts as 255, so the font is taken to reach beyond 127; with 126 it
    // would be left alone.
    const double last_code = number_of(font.getKey("/LastChar")).value_or(255);
    return font.getKey("/Subtype").isNameAndEquals("/TrueType") &&
           (static_cast<unsigned>(flags) & symbols) != 0 && last_code > 127 &&
           (encoding.isNull() || encoding.isNameAndEquals("/WinAnsiEncoding"));
}

}  // namespace

bool tell_texts_of_fonts(const Document& document) {
    bool tells_any = false;
    for (QPDFObjectHandle font : reachable_objects(document)) {
        if (!is_misread(font)) continue;
        const FontCodes codes(font, [](const std::string&, char32_t) { return 0.5; });
        std::map<std::size_t, std::string> texts;
        // Codes without a text stay out of the map instead of getting an empty one.
        for (std::uint32_t code = 0; code < 256; ++code)
            if (!codes.text(code).empty()) texts[code] = utf16_of(codes.text(code));
        font.replaceKey("/ToUnicode", new_stream(document, as_bytes(make_to_unicode(texts, 1))));
        tells_any = true;
    }
    return tells_any;
}

}  // namespace orvan::pdfobj
