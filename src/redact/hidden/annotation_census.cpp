/*
 * Walks the pages in order and lists each annotation that is a dictionary, with its page number, a
 * kind read from /Subtype and a handle to the object. Code that reports on annotations can then
 * work from this list and need not walk the pages again.
 */
#include "annotation_census.h"

#include "pdfobj/page_tree.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/page_annotations.h"

namespace orvan::redact {

AnnotationKind kind_of(QPDFObjectHandle annotation) {
    QPDFObjectHandle subtype = pdfobj::entry_of(annotation, "/Subtype");
    // A /Subtype that is missing or is no name matches nothing below, and so ends as a comment.
    const std::string name = subtype.isName() ? subtype.getName() : "";
    if (name == "/Link") return AnnotationKind::Link;
    if (name == "/Widget") return AnnotationKind::Widget;
    if (name == "/Redact") return AnnotationKind::Mark;
    for (const char* media : {"/Sound", "/Movie", "/FileAttachment", "/RichMedia", "/Screen"}) {
        if (name == media) return AnnotationKind::Media;
    }
    return AnnotationKind::Comment;
}

std::vector<ListedAnnotation> list_annotations(const pdfobj::Document& document) {
    std::vector<ListedAnnotation> annotations;
    std::size_t page_number = 0;
    for (QPDFObjectHandle& page : pdfobj::read_pages(document)) {
        ++page_number;
        // Has to run before the references are read, which it may add to.
        pdfobj::make_objects_of_annotations(document, page);
        for (const auto& [position, object] : pdfobj::page_annot_refs(page)) {
            if (!QPDFObjectHandle(object).isDictionary()) continue;
            annotations.push_back({page_number, kind_of(object), object});
        }
    }
    return annotations;
}

}  // namespace orvan::redact
