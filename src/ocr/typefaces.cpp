#include "typefaces.h"

#include <algorithm>

#include "base/fonts/dejavu.h"
#include "pdfobj/fonts/system_fonts.h"

namespace orvan::ocr {

const std::vector<Typeface>& usual_typefaces() {
    static const std::vector<Typeface> typefaces = [] {
        std::vector<Typeface> found{{"DejaVuSans", to_bytes(fonts::dejavu_sans())},
                                    {"DejaVuSans-Bold", to_bytes(fonts::dejavu_sans_bold())},
                                    {"DejaVuSerif", to_bytes(fonts::dejavu_serif())},
                                    {"DejaVuSerif-Bold", to_bytes(fonts::dejavu_serif_bold())}};
        for (const char* family : {"Times New Roman", "Arial", "Calibri", "Cambria", "Courier New",
                                   "Arial Narrow", "Palatino Linotype", "Century Schoolbook"}) {
            const auto plain = pdfobj::replacement_for(family, false, false);
            const auto bold = pdfobj::replacement_for(family, true, false);
            if (!plain || !bold) continue;
            for (const auto& face : {*plain, *bold})
                found.push_back({face.name, pdfobj::font_program(face.file)});
        }
        return found;
    }();
    return typefaces;
}

pdfobj::CarriedFont word_font(const std::string& typeface) {
    if (typeface.empty()) {
        return {fonts::dejavu_sans(), "DejaVuSans", pdfobj::CarriedFont::Missing::AsBoxes};
    }
    const std::vector<Typeface>& all = usual_typefaces();
    const auto found = std::ranges::find(all, typeface, &Typeface::name);
    const Typeface& face = found == all.end() ? all.front() : *found;
    return {face.program, face.name};
}

}  // namespace orvan::ocr
