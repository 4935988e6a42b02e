#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/geometry.h"
#include "base/page_values.h"
#include "pdf/pdfium_owners.h"
#include "pdfobj/embedded_font.h"

namespace orvan::stamp_content {

// Line breaks and the like become blanks: a stamp is one line.
std::string one_line(std::string text);

// Measures texts in the stamps' font as PDFium shows them. In a document of its own, since each
// font that PDFium is given stays in the document whole. Engine thread only.
class TextMeasure {
  public:
    // Throws AppError with the text `failure` when the font cannot be loaded.
    explicit TextMeasure(const char* failure);

    // The box around the text when it begins at 0 0.
    std::optional<Rect> measure(const std::string& text, float size) const;

  private:
    pdf::PdfiumOwner<pdf::FPDF_DOCUMENT, pdf::FPDF_CloseDocument> document_;
    pdf::PdfiumOwner<pdf::FPDF_FONT, pdf::FPDFFont_Close> font_;
};

// Text in one colour for the stamps of many pages, which share its font.
class StampedText {
  public:
    // `letters` is all that will be written.
    StampedText(const pdfobj::Document& document, const std::string& letters,
                const RgbaColor& color);

    // The operations that choose the colour. They come first in a stamp.
    std::string color(QPDFObjectHandle page);
    // Those that write a text at each of the places, which lead to the page's own coordinates.
    std::string text(QPDFObjectHandle page, const std::string& text, float size,
                     const std::vector<Matrix>& places) const;

  private:
    pdfobj::SubsetFont subset_;
    QPDFObjectHandle font_;
    QPDFObjectHandle opacity_ = QPDFObjectHandle::newNull();  // null: opaque
    std::string fill_;
};

}  // namespace orvan::stamp_content
