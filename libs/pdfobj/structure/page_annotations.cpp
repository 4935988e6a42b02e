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
        if (object.isIndirect()) annotations.push_back({static_cast<std::size_t>(i), object});
    }
    return annotations;
}

void make_objects_of_annotations(const Document& document, QPDFObjectHandle page) {
    QPDFObjectHandle list = entry_of(page, "/Annots");
    for (int i = 0; list.isArray() && i < list.getArrayNItems(); ++i) {
        QPDFObjectHandle item = list.getArrayItem(i);
        if (item.isDictionary() && !item.isIndirect()) {
            list.setArrayItem(i, document.qpdf().makeIndirectObject(item));
        }
    }
}

QPDFObjectHandle new_markup_annotation_dict(const std::string& contents,
                                            const std::string& author) {
    constexpr int print_as_it_is = 4 | 8 | 16;  // the size and way up do not follow the page's
    QPDFObjectHandle annotation = QPDFObjectHandle::newDictionary();
    const auto set_text = [&](const char* key, const std::string& text) {
        annotation.replaceKey(key, text_object(text));
    };
    annotation.replaceKey("/Type", QPDFObjectHandle::newName("/Annot"));
    annotation.replaceKey("/Subtype", QPDFObjectHandle::newName("/Text"));
    annotation.replaceKey("/F", QPDFObjectHandle::newInteger(print_as_it_is));
    const std::string now = pdf_date_now();
    set_text("/Contents", contents);
    set_text("/T", author);
    set_text("/M", now);
    set_text("/CreationDate", now);
    set_text("/NM", random_uuid());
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
        if (!item.isIndirect() || !objects.contains(id_of(item))) kept.push_back(item);
    }
    if (static_cast<int>(kept.size()) < list.getArrayNItems()) list.setArrayFromVector(kept);
}

}  // namespace orvan::pdfobj
