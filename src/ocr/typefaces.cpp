/*
 * Collects the typefaces that read words are compared with, and picks one of them by name. The
 * list is built once, at the first call, and stays until the program ends, so pointers to its
 * entries stay valid. The built-in DejaVu faces come first, so the list has a front entry that can
 * stand in for an unknown name.
 */
#include "typefaces.h"

#include <algorithm>

#include "base/fonts/dejavu.h"
#include "pdfobj/fonts/system_fonts.h"

namespace orvan::ocr {

const std::vector<Typeface>& usual_typefaces() {
    static const std::vector<Typeface> typefaces = [] {
        std::vector<Typeface> found{{"DejaVuSans", to_bytes(fonts::dejavu_sans())},
                                    {"DejaVuSans-Bold", to_bytes(fonts::dejavu_sans_bold())},
                                    {"DejaVuSerif", to_bytes(fonts::dejavu_serif()), 1},
                                    {"DejaVuSerif-Bold", to_bytes(fonts::dejavu_serif_bold()), 1}};
        for (const char* family : {"Times New Roman", "Arial", "Calibri", "Cambria", "Courier New",
                                   "Arial Narrow", "Palatino Linotype", "Century Schoolbook"}) {
            // The DejaVu faces hold 0 and 1, so Times New Roman gets 2. A family without a face
            // adds nothing, and the next one takes the same number.
            const int number = found.back().family + 1;
            for (const auto& [is_bold, is_italic] :
                 {std::pair(false, false), {true, false}, {false, true}, {true, true}}) {
                const auto face = pdfobj::replacement_for(family, is_bold, is_italic);
                if (face) found.push_back({face->name, pdfobj::font_program(face->file), number});
            }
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
