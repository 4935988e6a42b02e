/*
 * Copies one form widget on its page. A shallow copy becomes an object of its own, gets a slightly
 * moved rectangle and is then linked from two places: the page's annotations, and the list its
 * source belongs to, which is /Kids of an indirect parent or else /Fields of the form. The public
 * function runs this inside edit_form and names that one page as affected.
 */
#include <algorithm>
#include <cmath>

#include "authoring.h"
#include "base/app_error.h"
#include "form_defaults.h"
#include "forms/field_flags.h"
#include "forms/form_edit.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/page_annotations.h"
#include "pdfobj/structure/page_frame.h"

namespace orvan::forms {

namespace {

constexpr float shift = 12;  // points to the right and down, as the page is shown

// Not over the right and lower edge.
Rect shifted(const pdfobj::PageFrame& frame, const Rect& rect) {
    // The shift is in points, a place in fractions: on a page 600 points wide, 12 points add 0.02
    // to x. A box without width counts as 1 point, so nothing is divided by zero.
    auto width = static_cast<float>(std::max(std::abs(frame.box.width()), 1.0));
    auto height = static_cast<float>(std::max(std::abs(frame.box.height()), 1.0));
    // The box is measured unturned but the fractions as shown, so at a quarter or three-quarter
    // turn the sides trade places.
    if (frame.quarter_turns % 2 == 1) std::swap(width, height);
    NormRect place = pdfobj::pdf_rect_to_norm(frame, rect);
    place.x = std::min(place.x + shift / width, 1 - place.width);
    place.y = std::min(place.y + shift / height, 1 - place.height);
    return pdfobj::norm_rect_to_pdf(frame, place);
}

void duplicate(const pdfobj::Document& document, QPDFObjectHandle page, QPDFObjectHandle widget) {
    if (!pdfobj::is_widget(widget)) throw AppError("The widget is not part of a form field.");
    const std::optional<Rect> rect = pdfobj::read_rect(widget.getKey("/Rect"));
    if (!rect) throw AppError(AppError::InvalidPdf);
    // Replacing keys of the copy leaves the source alone, while /Parent stays the same for both.
    QPDFObjectHandle copy = document.qpdf().makeIndirectObject(widget.shallowCopy());
    copy.replaceKey("/Rect",
                    pdfobj::rect_array_object(shifted(pdfobj::displayed_media_frame(page), *rect)));
    // A copied check box shares the value of its source and shows it. Of radio buttons one is on.
    const bool is_button = pdfobj::inherited_field_attribute(widget, "/FT").isNameAndEquals("/Btn");
    const bool is_radio = (read_field_flags(widget).value_or(0) & flag::radio) != 0;
    // Without an appearance there is no state to choose, so /AS is left as it was copied.
    if (is_button && is_radio && copy.hasKey("/AP"))
        copy.replaceKey("/AS", QPDFObjectHandle::newName("/Off"));
    pdfobj::append_page_annots(page, copy);
    QPDFObjectHandle parent = widget.getKey("/Parent");
    if (parent.isIndirect()) return append_field(parent, "/Kids", copy);
    append_field(ensure_acroform_defaults(document).form, "/Fields", copy);
}

}  // namespace

AffectedPages duplicate_form_field(pdf::EngineDocument& document, std::size_t page,
                                   std::size_t annot_index) {
    edit_form(document, [&](const pdfobj::Document& objects) {
        duplicate(objects, pdfobj::page_at(objects, page),
                  annotation_at(objects, page, annot_index));
        return std::vector<QPDFObjectHandle>();
    });
    return {page};
}

}  // namespace orvan::forms
