/*
 * Reads and edits lists of references, above all the /Annots of a page. Annotations are found
 * again by their object id, so those written inline stay out of lookups and removals until
 * make_objects_of_annotations() has given them one. Appending puts a new list in place of the old,
 * while conversion and removal change the array itself, and with it each page that shares it.
 */
#include "page_annotations.h"

#include "../text_string.h"
#include "base/uuid.h"
#include "dictionary_parts.h"

namespace orvan::pdfobj {

std::vector<PageAnnotation> page_annot_refs(const Glance& page) {
    std::vector<PageAnnotation> annotations;
    QPDFObjectHandle list = page.entry("/Annots");
    for (int i = 0; list.isArray() && i < list.getArrayNItems(); ++i) {
        QPDFObjectHandle object = list.getArrayItem(i);
        // The position counts all items of the list: with one inline annotation before two
        // references, the results stand at 1 and 2.
        if (object.isIndirect()) annotations.push_back({static_cast<std::size_t>(i), object});
    }
    return annotations;
}

void make_objects_of_annotations(const Document& document, QPDFObjectHandle page) {
    QPDFObjectHandle list = entry_of(page, "/Annots");
    for (int i = 0; list.isArray() && i < list.getArrayNItems(); ++i) {
        QPDFObjectHandle item = list.getArrayItem(i);
        if (item.isDictionary() && !item.isIndirect()) {
            // Takes the same place in the list, so the order of drawing stays and the index
            // remains valid.
            list.setArrayItem(i, document.qpdf().makeIndirectObject(item));
        }
    }
}

QPDFObjectHandle new_markup_annotation_dict(const std::string& contents,
                                            const std::string& author) {
    // Is printed, and its size and way up do not follow the page's.
    QPDFObjectHandle annotation = QPDFObjectHandle::parse("<</Type/Annot/Subtype/Text/F 28>>");
    // Read once, so that /M and /CreationDate agree in a new note.
    const std::string now = pdf_date_now();
    annotation.replaceKey("/Contents", text_object(contents));
    annotation.replaceKey("/T", text_object(author));
    annotation.replaceKey("/M", text_object(now));
    annotation.replaceKey("/CreationDate", text_object(now));
    annotation.replaceKey("/NM", text_object(random_uuid()));
    return annotation;
}

void append_page_annots(QPDFObjectHandle page, QPDFObjectHandle annotation) {
    QPDFObjectHandle list = page.getKey("/Annots");
    QPDFObjectHandle own = list.isArray() ? list.shallowCopy() : QPDFObjectHandle::newArray();
    own.appendItem(annotation);
    page.replaceKey("/Annots", own);
}

void remove_annots_from_page(QPDFObjectHandle page, const ObjectSet& annotations) {
    remove_refs_from_array_entry(page, "/Annots", annotations);
}

void remove_refs_from_array_entry(QPDFObjectHandle holder, const std::string& key,
                                  const ObjectSet& objects) {
    QPDFObjectHandle list = entry_of(holder, key);
    if (!list.isArray()) return;
    std::vector<QPDFObjectHandle> kept;
    for (QPDFObjectHandle item : list.aitems()) {
        // Inline items have no id to compare and stay.
        if (!item.isIndirect() || !objects.contains(id_of(item))) kept.push_back(item);
    }
    // When everything goes, an empty array remains under the key.
    if (static_cast<int>(kept.size()) < list.getArrayNItems()) list.setArrayFromVector(kept);
}

}  // namespace orvan::pdfobj
