#include "stamped_text.h"

#include <algorithm>

#include "base/app_error.h"
#include "base/fonts/dejavu.h"
#include "base/numbers.h"
#include "page_stamps.h"
#include "pdf/page_objects.h"
#include "pdfobj/appearances/form.h"
#include "pdfobj/resources.h"

namespace orvan::stamp_content {

std::string one_line(std::string text) {
    std::ranges::replace_if(
        text, [](char c) { return static_cast<unsigned char>(c) < ' ' || c == '\x7F'; }, ' ');
    return text;
}

TextMeasure::TextMeasure(const char* failure) : document_(pdf::FPDF_CreateNewDocument()) {
    const ByteView file = fonts::dejavu_sans();
    constexpr int truetype = 2;
    if (document_) {
        font_.reset(pdf::FPDFText_LoadFont(document_.get(), file.data(),
                                           static_cast<std::uint32_t>(file.size()), truetype, 1));
    }
    if (!font_) throw AppError(failure);
}

std::optional<Rect> TextMeasure::measure(const std::string& text, float size) const {
    const pdf::PageObject object = pdf::new_text_object(document_.get(), font_.get(), size, text);
    return object ? pdf::page_object_quad_bounds(object.get()) : std::nullopt;
}

StampedText::StampedText(const pdfobj::Document& document, const std::string& letters,
                         const RgbaColor& color)
    : subset_(pdfobj::subset_font_for_text(fonts::dejavu_sans(), "DejaVuSans", letters)),
      font_(pdfobj::add_font(document, subset_)) {
    if (color.a < 255) {
        opacity_ = document.qpdf().makeIndirectObject(
            pdfobj::opacity_ext_gstate_resources(static_cast<float>(color.a) / 255)
                .getKey("/ExtGState")
                .getKey("/GS0"));
    }
    for (const std::uint8_t part : {color.r, color.g, color.b})
        fill_ += pdfobj::drawn_number(part / 255.0);
    fill_ += "rg\n";
}

std::string StampedText::color(QPDFObjectHandle page) {
    if (opacity_.isNull()) return fill_;
    return pdfobj::add_resource(page, "/ExtGState", opacity_) + " gs\n" + fill_;
}

std::string StampedText::text(QPDFObjectHandle page, const std::string& text, float size,
                              const std::vector<Matrix>& places) const {
    const std::string show =
        "Tm " + pdfobj::encode_text_as_glyph_hex(text, subset_.char_map) + " Tj\n";
    std::string out =
        "BT " + pdfobj::add_resource(page, "/Font", font_) + ' ' + pdf_real(size) + " Tf\n";
    for (const Matrix& place : places)
        out += matrix_operands(place) + show;
    return out + "ET\n";
}

}  // namespace orvan::stamp_content
