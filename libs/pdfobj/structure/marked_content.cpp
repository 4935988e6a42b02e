/*
 * Finds the structure elements that belong to a page's marked content and removes texts from them
 * that could repeat it. The constructor looks up the page's /StructParents number in the
 * /ParentTree and keeps what it finds, in which element_of() then finds an element by its
 * content's number. drop_element_descriptions() starts from any element and climbs through /P to
 * those above.
 */
#include "marked_content.h"

#include "name_tree.h"

namespace orvan::pdfobj {

namespace {

// Attributes tell what an element looks like, but can also sum up a table or hold anything at all.
QPDFObjectHandle without_words(QPDFObjectHandle attributes) {
    // Each item keeps its position, since revision numbers in such a list belong to the attributes
    // before them.
    if (attributes.isArray()) {
        QPDFObjectHandle remaining = QPDFObjectHandle::newArray();
        for (QPDFObjectHandle item : attributes.getArrayAsVector())
            remaining.appendItem(item.isArray() ? QPDFObjectHandle::newNull()
                                                : without_words(item));
        return remaining;
    }
    if (!attributes.isDictionary()) {
        return attributes.isInteger() ? attributes : QPDFObjectHandle::newNull();
    }
    // A copy, as several elements can share one attribute object.
    QPDFObjectHandle remaining = attributes.shallowCopy();
    const bool is_of_user = attributes.getKey("/O").isNameAndEquals("/UserProperties");
    for (const auto& [key, value] : attributes.getDictAsMap()) {
        if (QPDFObjectHandle(value).isString() || (is_of_user && key == "/P")) {
            remaining.removeKey(key);
        }
    }
    return remaining;
}

}  // namespace

MarkedContent::MarkedContent(const Document& document, QPDFObjectHandle page)
    : elements_(QPDFObjectHandle::newNull()) {
    QPDFObjectHandle root = document.catalog().getKey("/StructTreeRoot");
    QPDFObjectHandle key = page.getKey("/StructParents");
    if (!root.isDictionary() || !key.isInteger()) return;
    // Without a matching entry elements_ stays null, and dropping a text then does nothing.
    for (const NumberedObject& entry : read_number_tree(root.getKey("/ParentTree"))) {
        if (entry.number == key.getIntValue()) elements_ = entry.object;
    }
}

QPDFObjectHandle MarkedContent::element_of(int number) {
    if (!elements_.isArray() || number < 0 || number >= elements_.getArrayNItems()) {
        return QPDFObjectHandle::newNull();
    }
    return elements_.getArrayItem(number);
}

void MarkedContent::drop_replacement_text(int number) {
    QPDFObjectHandle element = element_of(number);
    if (element.isDictionary()) element.removeKey("/ActualText");
}

// The limit ends the climb where /P leads round in a circle; otherwise it ends where /P is no
// dictionary.
void drop_element_descriptions(QPDFObjectHandle element, int most_levels) {
    for (int level = 0; element.isDictionary() && level < most_levels; ++level) {
        for (const char* key : {"/ActualText", "/Alt", "/E", "/T", "/AF"})
            element.removeKey(key);
        if (element.hasKey("/A")) {
            element.replaceKey("/A", without_words(element.getKey("/A")));
        }
        element = element.getKey("/P");
    }
}

}  // namespace orvan::pdfobj
