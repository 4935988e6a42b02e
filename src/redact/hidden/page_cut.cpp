#include "page_cut.h"

#include <algorithm>
#include <cmath>

#include "base/app_error.h"
#include "base/numbers.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/painting_changes.h"
#include "pdfobj/resources.h"

namespace orvan::redact {

namespace {

using pdfobj::PaintedShape;
using pdfobj::PaintedText;

bool is_outside(const Rect& rect, const Rect& box) {
    return rect.right < box.left || rect.left > box.right || rect.top < box.bottom ||
           rect.bottom > box.top;
}

// With room for letters that reach far beyond their places.
Rect widest_extent(const PaintedText& text) {
    const pdfobj::GraphicsState& state = *text.state;
    const double size = std::abs(state.font_size);
    const double across = size * std::max(std::abs(state.scale), 1.0);
    double left = std::min(0.0, text.advance), right = std::max(0.0, text.advance);
    double bottom = 0, top = 0;
    if (!state.font->is_known()) {  // nobody knows where its letters go: across or downwards
        right = across * static_cast<double>(text.operand.size());
        left = -right;
        bottom = -size * static_cast<double>(text.operand.size());
    }
    return text.matrix.then(state.matrix)
        .bounds({left - across, state.rise + bottom - size, right + across,
                 state.rise + top + 2 * size});
}

// Where two lines meet at a sharp angle they reach out by several times their width.
Rect widest_extent(const PaintedShape& shape) {
    const double reach = 5 * shape.line_width;
    return {shape.bounds.left - reach, shape.bounds.bottom - reach, shape.bounds.right + reach,
            shape.bounds.top + reach};
}

}  // namespace

template <typename Change>
void PageCut::rewrite(QPDFObjectHandle page, std::size_t page_number, Change change) {
    try {
        const pdfobj::PageContent content = pdfobj::page_content(page);
        const pdfobj::PagePainting painting = pdfobj::read_painting(page, content.text, fonts_);
        if (content.whole && painting.is_whole) {
            removed_.prepare(page);
            pdfobj::PaintingChanges changes(document_, page, content.text, painting);
            CutSequences sequences;
            change(painting, changes, [&](int mark) {
                for (; mark >= 0; mark = painting.marks[static_cast<std::size_t>(mark)].parent)
                    sequences.insert(static_cast<std::size_t>(mark));
            });
            const std::string remaining = removed_.finish(page, changes.content(), sequences);
            pdfobj::set_page_content(document_, page, {remaining});
            return;
        }
    } catch (const pdfobj::PdfError&) {
        // Something can't be taken away without harm to the rest.
    }
    throw AppError("OrvanPDF could not read the contents of page " + std::to_string(page_number) +
                   ", so it cannot prove it removed everything hidden there. The document was left "
                   "unchanged.");
}

void PageCut::remove_invisible_text(QPDFObjectHandle page, std::size_t page_number) {
    rewrite(page, page_number,
            [&](const pdfobj::PagePainting& painting, auto& changes, auto note_cut) {
                for (std::size_t i = 0; i < painting.texts.size(); ++i) {
                    if (!is_invisible(painting.texts[i])) continue;
                    changes.text(i).elements.emplace();
                    note_cut(painting.texts[i].mark);
                }
            });
}

bool PageCut::is_measurable(QPDFObjectHandle page, const PaintedShape& shape) const {
    if (shape.name == "sh") return false;
    if (shape.object.empty()) return true;
    QPDFObjectHandle dictionary =
        pdfobj::resource(pdfobj::inherited(page, "/Resources"), "/XObject", shape.object).getDict();
    return dictionary.getKey("/Subtype").isNameAndEquals("/Image") ||
           pdfobj::read_rect(dictionary.getKey("/BBox"));
}

void PageCut::remove_cropped_content(QPDFObjectHandle page, std::size_t page_number) {
    const std::optional<Rect> crop = crop_of(page);
    if (!crop) return;
    bool has_unmeasured = false;
    rewrite(page, page_number,
            [&](const pdfobj::PagePainting& painting, auto& changes, auto note_cut) {
                for (std::size_t i = 0; i < painting.texts.size(); ++i) {
                    const PaintedText& text = painting.texts[i];
                    // Letters that clip belong to what is seen through them.
                    if (!text.clips && is_outside(widest_extent(text), *crop)) {
                        changes.text(i).elements.emplace();
                        note_cut(text.mark);
                    }
                }
                for (std::size_t i = 0; i < painting.shapes.size(); ++i) {
                    const PaintedShape& shape = painting.shapes[i];
                    if (!is_measurable(page, shape)) {
                        has_unmeasured = true;
                    } else if (is_outside(widest_extent(shape), *crop)) {
                        changes.remove_shape(i);
                        note_cut(shape.mark);
                        if (shape.object.empty()) continue;
                        removed_.take(pdfobj::resource(pdfobj::inherited(page, "/Resources"),
                                                       "/XObject", shape.object));
                    }
                }
            });
    if (has_unmeasured) return;
    // To the last digit: the page would shift by a part of a pixel.
    QPDFObjectHandle box = QPDFObjectHandle::newArray();
    for (const double side : {crop->left, crop->bottom, crop->right, crop->top})
        box.appendItem(QPDFObjectHandle::newReal(pdf_real(side)));
    page.replaceKey("/MediaBox", box);
    // What the page would inherit in its place is larger than the page now, and counts for nothing.
    for (const char* key : {"/CropBox", "/BleedBox", "/TrimBox", "/ArtBox"})
        page.removeKey(key);
}

}  // namespace orvan::redact
