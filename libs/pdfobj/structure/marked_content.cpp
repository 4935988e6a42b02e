#include "marked_content.h"

#include "name_tree.h"

namespace orvan::pdfobj {

namespace {

// An element lists numbers as they are, or in a dictionary that also names the page.
bool holds(QPDFObjectHandle item, int number) {
    if (item.isDictionary()) item = item.getKey("/MCID");
    return item.isInteger() && item.getIntValue() == number;
}

// Attributes tell what an element looks like, but can also sum up a table or hold anything at all.
QPDFObjectHandle without_words(QPDFObjectHandle attributes) {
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
    : page_(page), elements_(QPDFObjectHandle::newNull()) {
    QPDFObjectHandle root = document.catalog().getKey("/StructTreeRoot");
    QPDFObjectHandle key = page.getKey("/StructParents");
    if (!root.isDictionary() || !key.isInteger()) return;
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

std::optional<int> MarkedContent::add_behind(int number) {
    QPDFObjectHandle element = element_of(number);
    if (!element.isDictionary()) return std::nullopt;
    const int added = elements_.getArrayNItems();
    elements_.appendItem(element);

    QPDFObjectHandle reference =
        QPDFObjectHandle::newDictionary({{"/Type", QPDFObjectHandle::newName("/MCR")},
                                         {"/Pg", page_},
                                         {"/MCID", QPDFObjectHandle::newInteger(added)}});
    QPDFObjectHandle content = element.getKey("/K");
    if (!content.isArray()) content = QPDFObjectHandle::newArray({content});
    int place = 0;
    // Behind those that were added before.
    int& last = last_behind_.try_emplace(number, number).first->second;
    while (place < content.getArrayNItems() && !holds(content.getArrayItem(place), last))
        ++place;
    last = added;
    if (place < content.getArrayNItems()) {
        content.insertItem(place + 1, reference);
    } else {
        content.appendItem(reference);
    }
    element.replaceKey("/K", content);
    return added;
}

void MarkedContent::drop_replacement_text(int number) {
    QPDFObjectHandle element = element_of(number);
    if (element.isDictionary()) element.removeKey("/ActualText");
}

void MarkedContent::drop_descriptions(int number) {
    drop_element_descriptions(element_of(number));
}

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
