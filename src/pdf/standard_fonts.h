#pragma once

#include <map>
#include <memory>
#include <string>

#include "pdfium_document.h"
#include "pdfobj/fonts/font_face.h"

namespace orvan::pdf {

// The fonts that every viewer brings along, such as Helvetica: documents need not tell how wide
// their letters are. Engine thread only.
class StandardFonts {
  public:
    explicit StandardFonts(const PdfiumDocument& document) : document_(document) {}

    // In ems. Half an em for a font that is none of these.
    double width(const std::string& font, char32_t character);

  private:
    struct Font {
        Bytes program;
        std::unique_ptr<pdfobj::FontFace> face;
    };
    Font load(const std::string& name) const;

    const PdfiumDocument& document_;
    std::map<std::string, Font> fonts_;
};

}  // namespace orvan::pdf
