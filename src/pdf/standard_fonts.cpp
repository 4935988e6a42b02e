#include "standard_fonts.h"

namespace orvan::pdf {

double StandardFonts::width(const std::string& name, char32_t character) {
    constexpr double unknown = 0.5;
    auto [entry, is_new] = fonts_.try_emplace(name);
    Font& font = entry->second;
    if (is_new) font.reset(FPDFText_LoadStandardFont(document_.get(), name.c_str()));
    float width = 0;
    if (!font || !FPDFFont_GetGlyphWidth(font.get(), character, 1, &width)) return unknown;
    return width;
}

}  // namespace orvan::pdf
