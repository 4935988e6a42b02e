/*
 * Tells the widths of letters in ems: PDFium loads a standard font by name, its program is copied
 * out, and FreeType reads the advance from that. The returned function keeps what it loaded for
 * later calls and refers to the document, which has to outlive it.
 */
#include "standard_fonts.h"

#include <map>
#include <memory>

#include "pdfobj/fonts/font_face.h"

#include FT_ADVANCES_H

namespace orvan::pdf {

namespace {

struct StandardFont {
    Bytes program;
    std::unique_ptr<pdfobj::FontFace> face;
};

StandardFont load(const PdfiumDocument& document, const std::string& name) {
    const PdfiumOwner<FPDF_FONT, FPDFFont_Close> font(
        FPDFText_LoadStandardFont(document.get(), name.c_str()));
    std::size_t size = 0;
    // Without a buffer, PDFium only tells the size; the second call fills the bytes.
    if (!font || !FPDFFont_GetFontData(font.get(), nullptr, 0, &size)) return {};
    StandardFont loaded{Bytes(size), nullptr};
    FPDFFont_GetFontData(font.get(), loaded.program.data(), size, &size);
    loaded.face = std::make_unique<pdfobj::FontFace>(loaded.program);
    return loaded;
}

// PDFium itself tells only those of letters that Windows had once, and no ligature's.
double width_of(const pdfobj::FontFace* face, char32_t character) {
    constexpr double unknown = 0.5;
    FT_Fixed width = 0;
    if (!face || !face->good() ||
        FT_Get_Advance(face->get(), face->glyph_by_character(character), FT_LOAD_NO_SCALE, &width))
        return unknown;
    // Unscaled advances count in font units: 278 of 1000 to the em gives 0.278.
    return static_cast<double>(width) / face->get()->units_per_EM;
}

}  // namespace

pdfobj::StandardWidth standard_widths(const PdfiumDocument& document) {
    const auto fonts = std::make_shared<std::map<std::string, StandardFont>>();
    return [&document, fonts](const std::string& name, char32_t character) {
        const auto [entry, is_new] = fonts->try_emplace(name);
        // A font that could not be loaded stays as an empty entry: it is not tried again, and its
        // letters get 0.5.
        if (is_new) entry->second = load(document, name);
        return width_of(entry->second.face.get(), character);
    };
}

}  // namespace orvan::pdf
