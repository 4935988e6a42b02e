#pragma once

#include <string>
#include <vector>

#include "base/geometry.h"
#include "base/page_values.h"
#include "pdfobj/carried_font.h"

namespace orvan::stamp_content {

// Throws AppError for the first that does not exist.
void require_pages(const std::vector<std::uint16_t>& pages, std::size_t page_count);

// Line breaks and the like become blanks: a stamp is one line.
std::string one_line(std::string text);

// The graphics state in which stamps let the page shine through.
QPDFObjectHandle opacity_state(const pdfobj::Document& document, float opacity);

// Text in one colour for the stamps of many pages, which share its font.
class StampedText {
  public:
    StampedText(const pdfobj::Document& document, const RgbaColor& color);

    // The box around the text when it begins at 0 0.
    Rect measure(const std::string& text, double size) const;

    // The operations that choose the colour. They come first in a stamp.
    std::string color(QPDFObjectHandle page);
    // Those that write a text at each of the places, which lead to the page's own coordinates.
    std::string text(QPDFObjectHandle page, const std::string& text, float size,
                     const std::vector<Matrix>& places);

    // Comes last: until then the texts cannot be seen.
    void finish() { font_.embed(document_); }

  private:
    const pdfobj::Document& document_;
    pdfobj::CarriedFont font_;
    QPDFObjectHandle opacity_ = QPDFObjectHandle::newNull();  // null: opaque
    std::string fill_;
};

}  // namespace orvan::stamp_content
