/*
 * Replaces the form of a document by what its widgets look like. For each page it gathers the
 * drawings of the widgets and appends them to the content, and it notes the widgets as removed
 * whether they could be drawn or not. Only when all pages are painted do the annotations, the
 * fields and /AcroForm go, as the drawings are made from them.
 */
#include "flattening.h"

#include "annotation_census.h"
#include "layers.h"
#include "pdfobj/appearances/shown.h"
#include "pdfobj/page_stamps.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/field_tree.h"
#include "pdfobj/structure/form_fields.h"
#include "pdfobj/structure/page_annotations.h"

namespace orvan::redact {

namespace {

using pdfobj::entry_of;

std::string add_to_resources(QPDFObjectHandle page, QPDFObjectHandle form) {
    const pdfobj::ObjectId id = pdfobj::id_of(form);
    // Made from the object's id, so two forms never share a name, even where pages inherit the
    // same resources: object 12 of generation 0 becomes /OrvanFlat12_0.
    const std::string name =
        "/OrvanFlat" + std::to_string(id.number) + '_' + std::to_string(id.generation);
    QPDFObjectHandle resources = pdfobj::inherited(page, "/Resources");
    if (!resources.isDictionary()) resources = pdfobj::dictionary_in(page, "/Resources");
    pdfobj::dictionary_in(resources, "/XObject").replaceKey(name, form);
    return name;
}

}  // namespace

void flatten_form(const pdfobj::Document& document) {
    pdfobj::state_parents(document);
    pdfobj::ObjectSet unseen;
    for (const QPDFObjectHandle& layer : hidden_layers(document))
        unseen.insert(pdfobj::id_of(layer));
    pdfobj::PageStamps stamps(document);
    pdfobj::ObjectSet removed;
    for (QPDFObjectHandle& page : pdfobj::read_pages(document)) {
        std::string content;
        for (const auto& [position, widget] : pdfobj::page_annot_refs(page)) {
            if (kind_of(widget) != AnnotationKind::Widget) continue;
            // Noted before it is known whether anything can be painted: a widget without an
            // appearance, or on a hidden layer, goes as well.
            removed.insert(pdfobj::id_of(widget));
            const auto shown = pdfobj::shown_appearance(widget);
            if (shown && !unseen.contains(pdfobj::id_of(pdfobj::entry_of(widget, "/OC"))))
                content += pdfobj::drawing_of(*shown, add_to_resources(page, shown->form));
        }
        if (!content.empty()) stamps.append(page, content);
    }
    // A pass of its own, so that the set holds the widgets of all pages before the first page is
    // cleaned.
    for (const QPDFObjectHandle& page : pdfobj::read_pages(document))
        pdfobj::remove_annots_from_page(page, removed);
    // Buttons elsewhere may still name fields, and these hold what was filled in.
    QPDFObjectHandle form = entry_of(document.catalog(), "/AcroForm");
    // Read while /AcroForm is still there, as it is the way to the fields.
    for (const pdfobj::FieldNode& field : pdfobj::read_field_tree(entry_of(form, "/Fields")))
        removed.insert(pdfobj::id_of(field.object));
    removed.erase(pdfobj::ObjectId());  // fields that are no objects of their own
    pdfobj::erase_objects(document, removed);
    document.catalog().removeKey("/AcroForm");
}

}  // namespace orvan::redact
