/*
 * Duplicates a page in layers: the page's dictionary is copied shallowly, then its content, its
 * annotations and their appearances get objects of their own. Links between annotations are set
 * right in a second round, since one may point at another that comes later in the list. The pairs
 * of original and copied widgets gathered on the way go to add_copied_fields() at the end.
 */
#include "page_copy.h"

#include <map>

#include "form_fields.h"
#include "redaction_marks.h"
#include "widgets.h"

namespace orvan::pdfobj {

namespace {

// The value with copies of the streams that it names. What shows a page or an annotation is never
// more than a few levels away.
QPDFObjectHandle with_own_streams(QPDFObjectHandle value, int depth = 0) {
    // Streams are tested before the depth, so one at depth 3 is still copied, while dictionaries
    // and arrays there stay shared. In an /AP, a stream for one state of /N is at depth 2.
    if (value.isStream()) return value.copyStream();
    if (depth > 2 || !(value.isDictionary() || value.isArray())) return value;
    // Without a copy of the container, the new streams would land in the original as well.
    QPDFObjectHandle copy = value.shallowCopy();
    if (copy.isArray()) {
        for (int i = 0; i < copy.getArrayNItems(); ++i)
            copy.setArrayItem(i, with_own_streams(copy.getArrayItem(i), depth + 1));
        return copy;
    }
    for (const auto& [key, item] : copy.getDictAsMap())
        copy.replaceKey(key, with_own_streams(item, depth + 1));
    return copy;
}

void copy_annotations(const Document& document, QPDFObjectHandle page,
                      QPDFObjectHandle copied_page) {
    std::map<ObjectId, QPDFObjectHandle> copies;
    std::vector<QPDFObjectHandle> annotations;
    std::vector<CopiedWidget> widgets;
    for (QPDFObjectHandle original : page.getKey("/Annots").aitems()) {
        // Anything else in the list, such as null, does not come along.
        if (!original.isDictionary()) continue;
        QPDFObjectHandle annotation = document.qpdf().makeIndirectObject(original.shallowCopy());
        annotation.replaceKey("/P", copied_page);
        annotation.removeKey("/StructParent");
        if (annotation.hasKey("/AP")) {
            annotation.replaceKey("/AP", with_own_streams(annotation.getKey("/AP")));
        }
        // Only objects with an id can be pointed at.
        if (original.isIndirect()) copies.emplace(id_of(original), annotation);
        annotations.push_back(annotation);
        if (is_widget(original)) widgets.push_back({original, annotation});
    }
    // Notes point at their pop-ups and answers at what they answer.
    for (QPDFObjectHandle annotation : annotations) {
        for (const char* key : {"/Popup", "/IRT", "/Parent"}) {
            // What is not among the copies, such as a /Parent that is a form field, is left as it
            // is here.
            const auto copied = copies.find(id_of(annotation.getKey(key)));
            if (copied != copies.end()) annotation.replaceKey(key, copied->second);
        }
    }
    copied_page.replaceKey("/Annots", QPDFObjectHandle::newArray(annotations));
    add_copied_fields(document, widgets);
}

}  // namespace

QPDFObjectHandle copy_page(const Document& document, QPDFObjectHandle page) {
    QPDFObjectHandle copy = document.qpdf().makeIndirectObject(page.shallowCopy());
    // The structure tree and the articles describe the original.
    copy.removeKey("/StructParents");
    copy.removeKey("/B");
    if (copy.hasKey("/Contents")) {
        copy.replaceKey("/Contents", with_own_streams(copy.getKey("/Contents")));
    }
    if (page.getKey("/Annots").isArray()) copy_annotations(document, page, copy);
    // Has to follow the copying of annotations: until then, the copy's /Annots leads to those of
    // the original.
    rename_redaction_marks(copy);
    return copy;
}

}  // namespace orvan::pdfobj
