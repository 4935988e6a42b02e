/*
 * Gathers the byte strings that a typed password may stand for. The cut UTF-8 form goes in first,
 * and add lets each later form in only once, so the order of likelihood holds.
 */
#include "password.h"

#include <algorithm>
#include <qpdf/QUtil.hh>

#include "base/unicode.h"

namespace orvan::pdfobj {

std::string stored_password(const std::string& typed) {
    constexpr std::size_t counted_bytes = 127;
    // Counts bytes, not letters: a two-byte letter that begins at the 127th is halved.
    return typed.substr(0, counted_bytes);
}

std::vector<std::string> password_forms(const std::string& typed) {
    std::vector<std::string> forms{stored_password(typed)};
    const auto add = [&](const std::string& form) {
        if (std::ranges::find(forms, form) == forms.end()) forms.push_back(form);
    };
    for (const std::string& form : QUtil::possible_repaired_encodings(typed))  // PDFDocEncoding too
        add(form);
    for (const char* charset : {"windows-1250", "windows-1251", "ISO-8859-2"}) {
        if (const std::optional<std::string> form = encoded(typed, charset)) add(*form);
    }
    // Some programs know Western letters only and write a question mark for every other.
    std::string western;
    for (const char32_t c : code_points(typed))
        western += c < 256 ? static_cast<char>(c) : '?';
    // "é" (U+00E9) became the byte E9, "ł" (U+0142) a question mark.
    add(western);
    return forms;
}

}  // namespace orvan::pdfobj
