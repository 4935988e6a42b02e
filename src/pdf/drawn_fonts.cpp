/*
 * Measures how PDFium draws the letters of a font, apart from the document that the font comes
 * from. The font is copied into a sample document of one page, PDFium loads that, and a text
 * object with the font is given one code after another while its bounds are read. Boxes and
 * advances come out in ems. forget_stated_boxes rewrites Type 3 drawings that all state one and
 * the same box; the sample passes through it too before it is written.
 */
#include "drawn_fonts.h"

#include <algorithm>
#include <array>

#include "pdfium_document.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/reachable_objects.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/object_import.h"
#include "pdfobj/structure/page_order.h"

namespace orvan::pdf {

namespace {

// Bounds are divided by this again, so that a width of 500 becomes 0.5 em.
constexpr float ems = 1000;  // the size of the texts that are measured

// A document of its own for the font: there any codes can be asked for, not only those that the
// pages show.
SharedBytes sample_of(QPDFObjectHandle font) {
    const pdfobj::Document sample = pdfobj::Document::create_empty();
    pdfobj::ObjectImport import(sample, [](pdfobj::ObjectId) { return false; });
    QPDFObjectHandle page =
        QPDFObjectHandle::parse("<</Type/Page/MediaBox[0 0 9 9]/Resources<</Font<<>>>>>>");
    page.getKey("/Resources").getKey("/Font").replaceKey("/F", import.copy(font));
    // The text itself does not matter: it has to put one object on the page, from which Sample can
    // take the font.
    page.replaceKey("/Contents",
                    pdfobj::new_stream(sample, as_bytes("BT /F 1 Tf <00000000> Tj ET")));
    import.finish();
    pdfobj::set_pages(sample, {sample.qpdf().makeIndirectObject(page)});
    // Comes after set_pages, since it looks only through objects that can be reached in the
    // document.
    forget_stated_boxes(sample);
    return share(pdfobj::write_document(sample));
}

class Sample {
  public:
    // Each step needs the one before; where one fails, text_ stays empty and good() answers false.
    explicit Sample(QPDFObjectHandle font) : document_(PdfiumDocument::load(sample_of(font))) {
        page_ = document_.load_page(0);
        FPDF_PAGEOBJECT shown = page_ ? FPDFPage_GetObject(page_.get(), 0) : nullptr;
        FPDF_FONT drawn = shown ? FPDFTextObj_GetFont(shown) : nullptr;
        if (drawn) text_.reset(FPDFPageObj_CreateTextObj(document_.get(), drawn, ems));
    }
    bool good() const { return text_ != nullptr; }

    // What is added by a second letter is the way to it.
    pdfobj::DrawnLetter letter(std::uint32_t code) const {
        // If one letter spans 0.1 to 0.5 and two span 0.1 to 1.1, the advance is 0 + 0.6. Where
        // letters run to the left, the left edge moves instead and the sum turns negative; the
        // same goes for bottom and top.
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

    // Members are destroyed from the last to the first, so the text and the page go before the
    // document they belong to.
    PdfiumDocument document_;
    Page page_;
    PageObject text_;
};

// How a drawing begins that states a box: "500 0 -10 -10 10 10 d1".
struct StatedBox {
    // Offsets into `content`, not views, because the struct is moved and copied. In the example
    // above begin is 6, at the first -10, and end is 20, where "d1" starts.
    QPDFObjectHandle drawing;
    std::string content;
    std::size_t begin = 0, end = 0;
};

std::vector<StatedBox> stated_boxes(QPDFObjectHandle font) {
    std::vector<StatedBox> boxes;
    for (QPDFObjectHandle& drawing : pdfobj::values_of(pdfobj::entry_of(font, "/CharProcs"))) {
        Bytes data;
        if (!drawing.isStream() || !pdfobj::append_decoded_data(data, drawing)) continue;
        StatedBox box{drawing, std::string(as_text(data))};
        pdfobj::for_each_operation(box.content, [&](const pdfobj::Operation& operation) {
            constexpr std::size_t advance = 2;
            // The first two of the six operands are the advance, which has to stay; the box is the
            // other four.
            if (operation.name == "d1" && operation.operands.size() == advance + 4) {
                box.begin = static_cast<std::size_t>(operation.operands[advance].data() -
                                                     box.content.data());
                box.end = operation.end - operation.name.size();
            }
            return false;
        });
        // Drawings without such a beginning have no end set and are left out.
        if (box.end > 0) boxes.push_back(std::move(box));
    }
    return boxes;
}

}  // namespace

bool forget_stated_boxes(const pdfobj::Document& document) {
    bool has_any = false;
    for (const QPDFObjectHandle& font : pdfobj::reachable_objects(document)) {
        if (!pdfobj::entry_of(font, "/Subtype").isNameAndEquals("/Type3")) continue;
        const std::vector<StatedBox> boxes = stated_boxes(font);
        // Compares the text as written, so "10" and "10.0" count as different boxes.
        const auto box_of = [](const StatedBox& box) {
            return std::string_view(box.content).substr(box.begin, box.end - box.begin);
        };
        const auto differ = [&](const StatedBox& one, const StatedBox& next) {
            return box_of(one) != box_of(next);
        };
        // One box alone does not show that a font states the same for all. If no neighbours
        // differ, all boxes are equal.
        if (boxes.size() < 2 || std::ranges::adjacent_find(boxes, differ) != boxes.end()) continue;
        has_any = true;
        for (StatedBox box : boxes) {
            // The example becomes "500 0 0 0 0 0 d1": the advance stays, the box is empty.
            box.content.replace(box.begin, box.end - box.begin, "0 0 0 0 ");
            pdfobj::replace_data(box.drawing, as_bytes(box.content));
        }
    }
    return has_any;
}

pdfobj::DrawnLetters drawn_letters(QPDFObjectHandle font) {
    // Shared, because the answer is a function that can be copied, and each copy needs the loaded
    // sample for as long as it lives.
    const auto sample = std::make_shared<const Sample>(font);
    if (!sample->good()) {
        // Others may make something of it.
        return [](std::uint32_t) { return pdfobj::DrawnLetter{{}, {0.5, 0}}; };
    }
    return [sample](std::uint32_t code) { return sample->letter(code); };
}

}  // namespace orvan::pdf
