/*
 * Builds the content-stream operators that write one-colour text on pages. The constructor fixes
 * the fill operators and, below full opacity, one shared graphics state; color() and text() then
 * enter what they use into the page's resources and return operators for the caller to put into a
 * stamp. finish() has to follow the last text().
 */
#include "stamped_text.h"

#include <algorithm>

#include "base/app_error.h"
#include "base/fonts/dejavu.h"
#include "base/numbers.h"
#include "pdfobj/appearances/form.h"
#include "pdfobj/operand.h"
#include "pdfobj/resources.h"

namespace orvan::stamp_content {

void require_pages(const std::vector<std::uint16_t>& pages, std::size_t page_count) {
    for (const std::uint16_t page : pages) {
        if (page < page_count) continue;
        throw AppError("Page index " + std::to_string(page) + " is out of range.");
    }
}

std::string one_line(std::string text) {
    // The cast matters where char is signed: bytes of UTF-8 letters such as 0xC3 would be negative
    // there and become blanks.
    std::ranges::replace_if(
        text, [](char c) { return static_cast<unsigned char>(c) < ' ' || c == '\x7F'; }, ' ');
    return text;
}

QPDFObjectHandle opacity_state(const pdfobj::Document& document, float opacity) {
    return document.qpdf().makeIndirectObject(
        pdfobj::opacity_ext_gstate_resources(opacity).getKey("/ExtGState").getKey("/GS0"));
}

StampedText::StampedText(const pdfobj::Document& document, const RgbaColor& color)
    : document_(document), font_(fonts::dejavu_sans(), "DejaVuSans") {
    // At 255 opacity_ stays null and color() writes no gs; 128 gives a state of about 0.5.
    if (color.a < 255) opacity_ = opacity_state(document, static_cast<float>(color.a) / 255);
    for (const std::uint8_t part : {color.r, color.g, color.b})
        fill_ += pdfobj::drawn_number(part / 255.0);
    fill_ += "rg\n";
}

Rect StampedText::measure(const std::string& text, double size) const {
    const Rect box = font_.box(text);
    return {box.left * size, box.bottom * size, box.right * size, box.top * size};
}

std::string StampedText::color(QPDFObjectHandle page) {
    if (opacity_.isNull()) return fill_;
    return pdfobj::add_resource(page, "/ExtGState", opacity_) + " gs\n" + fill_;
}

std::string StampedText::text(QPDFObjectHandle page, const std::string& text, float size,
                              const std::vector<Matrix>& places) {
    const std::string show = "Tm " + font_.show(text) + " Tj\n";
    std::string out = "BT " + pdfobj::add_resource(page, "/Font", font_.object(document_)) + ' ' +
                      pdf_real(size) + " Tf\n";
    // Tm replaces the text matrix instead of adding to it, so each place counts from the page's
    // origin and not from the last copy.
    for (const Matrix& place : places)
        out += pdfobj::matrix_operands(place) + show;
    return out + "ET\n";
}

}  // namespace orvan::stamp_content
