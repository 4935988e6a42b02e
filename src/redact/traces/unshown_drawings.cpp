/*
 * Cuts off drawings that a reader doesn't see on the pages. Listed annotations keep their normal
 * look and lose the others; unlisted ones lose every look, and unlisted pages lose nearly all
 * their entries. Pages and annotations on the lists are gathered first, because the last loop
 * spares only these.
 */
#include "unshown_drawings.h"

#include "pdfobj/page_tree.h"
#include "pdfobj/reachable_objects.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/page_annotations.h"

namespace orvan::redact {

using pdfobj::id_of;
using pdfobj::ObjectSet;

ObjectSet listed_annotations(const pdfobj::Document& document) {
    ObjectSet annotations;
    for (const QPDFObjectHandle& page : pdfobj::read_pages(document)) {
        for (const pdfobj::PageAnnotation& annotation : pdfobj::page_annot_refs(page))
            annotations.insert(id_of(annotation.object));
    }
    return annotations;
}

void remove_unshown_drawings(const pdfobj::Document& document) {
    ObjectSet shown = listed_annotations(document);
    for (const QPDFObjectHandle& page : pdfobj::read_pages(document)) {
        // Pages have /Contents too, and would be emptied below if they were missing here.
        shown.insert(id_of(page));
        for (const pdfobj::PageAnnotation& annotation : pdfobj::page_annot_refs(page)) {
            // Shown only while somebody points there, or presses a button.
            QPDFObjectHandle drawings = pdfobj::entry_of(annotation.object, "/AP");
            for (const char* key : {"/R", "/D"})
                if (drawings.isDictionary()) drawings.removeKey(key);
        }
    }
    for (QPDFObjectHandle object : pdfobj::reachable_objects(document)) {
        if (!object.isDictionary() || shown.contains(id_of(object))) continue;
        // Outside the lists, /Rect is taken as the sign of an annotation.
        if (object.hasKey("/Rect")) object.removeKey("/AP");
        QPDFObjectHandle contents = object.getKey("/Contents");  // of a comment, these are a text
        if (!contents.isStream() && !contents.isArray()) continue;
        // The page remains as an almost empty dictionary, so a bookmark to it still leads
        // somewhere.
        for (const std::string& key : object.getKeys())
            if (key != "/Type" && key != "/Parent") object.removeKey(key);
    }
}

}  // namespace orvan::redact
