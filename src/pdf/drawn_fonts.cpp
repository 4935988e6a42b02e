#include "drawn_fonts.h"

#include <array>

#include "pdfium_document.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/object_import.h"
#include "pdfobj/structure/page_order.h"

namespace orvan::pdf {

namespace {

constexpr float ems = 1000;  // the size of the texts that are measured

// A document of its own for the font: there any codes can be asked for, not only those that the
// pages show.
SharedBytes sample_of(QPDFObjectHandle font) {
    const pdfobj::Document sample = pdfobj::Document::create_empty();
    pdfobj::ObjectImport import(sample, [](pdfobj::ObjectId) { return false; });
    QPDFObjectHandle page =
        QPDFObjectHandle::parse("<</Type/Page/MediaBox[0 0 9 9]/Resources<</Font<<>>>>>>");
    page.getKey("/Resources").getKey("/Font").replaceKey("/F", import.copy(font));
    page.replaceKey("/Contents",
                    pdfobj::new_stream(sample, as_bytes("BT /F 1 Tf <00000000> Tj ET")));
    import.finish();
    pdfobj::set_pages(sample, {sample.qpdf().makeIndirectObject(page)});
    return share(pdfobj::write_document(sample));
}

class Sample {
  public:
    explicit Sample(QPDFObjectHandle font) : document_(PdfiumDocument::load(sample_of(font))) {
        page_ = document_.load_page(0);
        FPDF_PAGEOBJECT shown = page_ ? FPDFPage_GetObject(page_.get(), 0) : nullptr;
        FPDF_FONT drawn = shown ? FPDFTextObj_GetFont(shown) : nullptr;
        if (drawn) text_.reset(FPDFPageObj_CreateTextObj(document_.get(), drawn, ems));
    }
    bool good() const { return text_ != nullptr; }

    // What is added by a second letter is the way to it.
    pdfobj::DrawnLetter letter(std::uint32_t code) const {
        const Rect one = bounds(std::array{code});
        const Rect two = bounds(std::array{code, code});
        return {one,
                {two.left - one.left + two.right - one.right,
                 two.bottom - one.bottom + two.top - one.top}};
    }

  private:
    template <std::size_t count>
    Rect bounds(const std::array<std::uint32_t, count>& codes) const {
        float left = 0, bottom = 0, right = 0, top = 0;
        if (!FPDFText_SetCharcodes(text_.get(), codes.data(), count) ||
            !FPDFPageObj_GetBounds(text_.get(), &left, &bottom, &right, &top)) {
            return {};
        }
        return {left / ems, bottom / ems, right / ems, top / ems};
    }

    PdfiumDocument document_;
    Page page_;
    PageObject text_;
};

}  // namespace

pdfobj::DrawnLetters drawn_letters(QPDFObjectHandle font) {
    const auto sample = std::make_shared<const Sample>(font);
    if (!sample->good()) {
        // Others may make something of it.
        return [](std::uint32_t) { return pdfobj::DrawnLetter{{}, {0.5, 0}}; };
    }
    return [sample](std::uint32_t code) { return sample->letter(code); };
}

}  // namespace orvan::pdf
