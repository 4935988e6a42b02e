/*
 * Surveys one page at a time for what its content holds but does not show: invisible text of its
 * own, invisible text in the forms it draws, and anything that reaches beyond its crop. survey()
 * reads the page's painting first, then asks read_form() about the forms among the painted shapes;
 * those results are kept by object id and serve later pages too. Content that breaks off is
 * flagged rather than refused, so a caller can tell a page without findings from one that was not
 * read whole. The removal of content uses is_invisible() and crop_of() as well, so finding and
 * cutting follow the same rules.
 */
#include "page_survey.h"

#include <algorithm>

#include "finding.h"
#include "pdf/page_content.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/resources.h"
#include "pdfobj/stream_data.h"

namespace orvan::redact {

namespace {

using pdfobj::PagePainting;
using pdfobj::PaintedText;

InvisibleTexts invisible_texts(const PagePainting& painting) {
    InvisibleTexts texts;
    for (const PaintedText& text : painting.texts) {
        if (!is_invisible(text)) continue;
        ++texts.count;
        const std::string sample = shortened(letters_of(text), 64);
        // A text that yields no letters still counts, so there can be fewer samples than the count
        // says.
        if (!sample.empty()) texts.samples.push_back(quoted(sample));
    }
    return texts;
}

bool exceeds(const PagePainting& painting, const Rect& crop) {
    const auto is_outside = [&](const Rect& rect) {
        return rect.left < crop.left || rect.bottom < crop.bottom || rect.right > crop.right ||
               rect.top > crop.top;
    };
    return std::ranges::any_of(
               painting.shapes,
               [&](const auto& shape) {
                   // The operator sh fills whatever the clipping path leaves open and has no
                   // outline of its own, so the area seen is what counts for it.
                   return is_outside(shape.name == "sh" ? shape.seen : shape.bounds);
               }) ||
           std::ranges::any_of(painting.texts, [&](const PaintedText& text) {
               const Matrix m = text.matrix.then(text.state->matrix);
               // Only the baseline is measured, from the start of the text to its advance: letters
               // that merely rise over the upper edge of the crop do not count.
               return is_outside(m.bounds({0, 0, text.advance, 0}));
           });
}

}  // namespace

bool is_invisible(const PaintedText& text) {
    const int mode = text.state->render_mode;
    // Mode 3 neither fills nor strokes. Mode 7 only adds the letters to the clipping path, so it
    // is invisible unless the text is marked as clipping.
    return mode == 3 || (mode == 7 && !text.clips);
}

std::optional<Rect> crop_of(QPDFObjectHandle page) {
    constexpr double tolerance = 0.5;
    const Rect media = pdfobj::media_box(page);
    const Rect visible = pdfobj::visible_box(page);
    // Each edge is compared by itself: with a media box that starts at 0, a visible box from 0.4
    // is no crop, one from 0.6 is.
    const bool is_cropped =
        visible.left > media.left + tolerance || visible.bottom > media.bottom + tolerance ||
        visible.right < media.right - tolerance || visible.top < media.top - tolerance;
    if (!is_cropped) return std::nullopt;
    return visible;
}

const PageSurveyor::Form& PageSurveyor::read_form(QPDFObjectHandle form,
                                                  QPDFObjectHandle resources) {
    // References into a std::map stay valid as it grows, so the caller may keep the result while
    // further forms are read.
    const auto [entry, is_new] = forms_.try_emplace(pdfobj::id_of(form));
    Form& read = entry->second;
    if (!is_new) return read;
    QPDFObjectHandle holder = form.getDict();
    // A form may leave out its resources; its names then are looked up in those of the page.
    if (!holder.hasKey("/Resources")) {
        holder = QPDFObjectHandle::newDictionary({{"/Resources", resources}});
    }
    Bytes content;
    const bool is_decoded = pdfobj::append_decoded_data(content, form);
    const PagePainting painting = pdfobj::read_painting(holder, as_text(content), fonts_);
    read = {invisible_texts(painting), is_decoded && painting.is_whole};
    return read;
}

PageSurvey PageSurveyor::survey(QPDFObjectHandle page, std::size_t index) {
    const pdfobj::PageContent content = pdfobj::page_content(page);
    const PagePainting painting = pdfobj::read_painting(page, content.text, fonts_);
    PageSurvey survey;
    survey.own = invisible_texts(painting);
    // PDFium loads the page only when there is invisible text, as nothing else depends on its
    // being a scan. The index counts from 0.
    survey.is_scan =
        survey.own.count > 0 && pdf::walk_page_objects(document_.load_page(index)).is_scan();
    survey.is_whole = content.whole && painting.is_whole;
    if (const std::optional<Rect> crop = crop_of(page)) {
        survey.exceeds_crop = exceeds(painting, *crop);
    }
    QPDFObjectHandle resources = pdfobj::inherited(page, "/Resources");
    for (const pdfobj::PaintedShape& shape : painting.shapes) {
        QPDFObjectHandle object = pdfobj::resource(resources, "/XObject", shape.object);
        if (!object.isFormXObject()) continue;
        const Form& form = read_form(object, resources);
        survey.in_forms.count += form.texts.count;
        survey.in_forms.samples.insert(survey.in_forms.samples.end(), form.texts.samples.begin(),
                                       form.texts.samples.end());
        survey.forms_are_whole &= form.is_whole;
    }
    return survey;
}

}  // namespace orvan::redact
