#include "standard_fonts.h"

#include FT_ADVANCES_H

namespace orvan::pdf {

StandardFonts::Font StandardFonts::load(const std::string& name) const {
    const PdfiumOwner<FPDF_FONT, FPDFFont_Close> font(
        FPDFText_LoadStandardFont(document_.get(), name.c_str()));
    std::size_t size = 0;
    if (!font || !FPDFFont_GetFontData(font.get(), nullptr, 0, &size)) return {};
    Font loaded{Bytes(size), nullptr};
    FPDFFont_GetFontData(font.get(), loaded.program.data(), size, &size);
    loaded.face = std::make_unique<pdfobj::FontFace>(loaded.program);
    return loaded;
}

// PDFium itself tells only those of letters that Windows had once, and no ligature's.
double StandardFonts::width(const std::string& name, char32_t character) {
    constexpr double unknown = 0.5;
    const auto [entry, is_new] = fonts_.try_emplace(name);
    if (is_new) entry->second = load(name);
    const auto& face = entry->second.face;
    FT_Fixed width = 0;
    if (!face || !face->good() ||
        FT_Get_Advance(face->get(), face->glyph_by_character(character), FT_LOAD_NO_SCALE, &width))
        return unknown;
    return static_cast<double>(width) / face->get()->units_per_EM;
}

}  // namespace orvan::pdf
