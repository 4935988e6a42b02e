/*
 * Holds what changes to a form have in common: refusing full XFA forms, running an edit together
 * with the drawing of its widgets, and finding an annotation or widget by page and index. Failed
 * checks are reported as AppError.
 */
#include "form_edit.h"

#include "base/app_error.h"
#include "pdf/object_edit.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/page_annotations.h"

namespace orvan::forms {

bool is_full_xfa(pdf::EngineDocument& document) {
    constexpr int full_xfa_form = 2;
    return pdf::FPDF_GetFormType(document.pdfium().get()) == full_xfa_form;
}

void refuse_full_xfa(pdf::EngineDocument& document) {
    if (is_full_xfa(document)) throw AppError("XFA forms can't be filled.");
}

void edit_form(pdf::EngineDocument& document,
               const std::function<std::vector<QPDFObjectHandle>(const pdfobj::Document&)>& edit) {
    refuse_full_xfa(document);
    // The edit runs first, and the widgets that it answers go to the writer within the same
    // amendment, so that values and appearances change together.
    pdf::amend_objects(
        document, "Could not serialize the document.",
        [&](const pdfobj::Document& objects) { AppearanceWriter(objects).finish(edit(objects)); });
}

QPDFObjectHandle annotation_at(const pdfobj::Document& document, std::size_t page,
                               std::size_t annot_index) {
    const auto annotations = pdfobj::page_annot_refs(pdfobj::page_at(document, page));
    if (annot_index < annotations.size()) return annotations[annot_index].object;
    throw AppError("Form field not found on the page.");
}

AddressedWidget widget_at(const pdfobj::Document& document, std::size_t page,
                          std::size_t annot_index) {
    QPDFObjectHandle annotation = annotation_at(document, page, annot_index);
    // Only widgets are asked for their field. Other annotations get a null one and so meet the
    // same refusal as widgets without a field.
    QPDFObjectHandle field = pdfobj::is_widget(annotation) ? pdfobj::field_of_widget(annotation)
                                                           : QPDFObjectHandle::newNull();
    if (field.isNull()) throw AppError("The widget is not part of a form field.");
    return {annotation, field};
}

}  // namespace orvan::forms
