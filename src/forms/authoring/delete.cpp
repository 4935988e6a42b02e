/*
 * Deletes an annotation from its page and, when it is a widget, also the references to it in the
 * form, along with a parent field that this leaves empty.
 */
#include "authoring.h"
#include "forms/form_edit.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/page_annotations.h"

namespace orvan::forms {

namespace {

// A field hangs either under a parent or directly in the form, so its reference is removed from
// both places.
void take_out_of_form(const pdfobj::Document& document, QPDFObjectHandle field) {
    const pdfobj::ObjectSet objects{pdfobj::id_of(field)};
    pdfobj::remove_refs_from_array_entry(field.getKey("/Parent"), "/Kids", objects);
    pdfobj::remove_refs_from_array_entry(pdfobj::entry_of(document.catalog(), "/AcroForm"),
                                         "/Fields", objects);
}

}  // namespace

AffectedPages delete_form_field(pdf::EngineDocument& document, std::size_t page,
                                std::size_t annot_index) {
    edit_form(document, [&](const pdfobj::Document& objects) {
        // Looked up before the removal, since the index no longer fits afterwards. The handle
        // stays usable, so /Parent can still be read below.
        QPDFObjectHandle annotation = annotation_at(objects, page, annot_index);
        pdfobj::remove_annots_from_page(pdfobj::page_at(objects, page),
                                        {pdfobj::id_of(annotation)});
        if (pdfobj::is_widget(annotation)) {
            take_out_of_form(objects, annotation);
            // What is left empty goes with it: a field without widgets. Groups above that stay.
            QPDFObjectHandle parent = annotation.getKey("/Parent");
            // A parent with two kids keeps the other one and stays.
            if (parent.isDictionary() && pdfobj::kids_len(parent) == 0) {
                take_out_of_form(objects, parent);
            }
        }
        return std::vector<QPDFObjectHandle>();
    });
    return {page};
}

}  // namespace orvan::forms
