/*
 * Keeps the /ID names of imported elements apart from those in the target's name tree. The
 * constructor reads the names in use; rename_in() changes an element's entries, add() then records
 * its copy under the new name, and write() replaces the tree once the elements are through.
 */
#include "tag_names.h"

#include "dictionary_parts.h"

namespace orvan::pdfobj {

TagNames::TagNames(QPDFObjectHandle target_root)
    : root_(target_root), elements_(read_name_tree(target_root.getKey("/IDTree"))) {
    for (const NamedObject& element : elements_)
        taken_.insert(element.name);
}

const std::string& TagNames::new_name(const std::string& name) {
    // Two containers work together: new_names_ gives a name met again its former answer, taken_
    // helps to find a free one for a new name. With "h1" taken, "h1" becomes "h1 2".
    const auto [entry, is_new] = new_names_.try_emplace(name, name);
    for (int number = 2; is_new && !taken_.insert(entry->second).second; ++number)
        entry->second = name + " " + std::to_string(number);
    return entry->second;
}

void TagNames::rename_in(QPDFObjectHandle entries) {
    if (QPDFObjectHandle name = entries.getKey("/ID"); name.isString()) {
        entries.replaceKey("/ID", QPDFObjectHandle::newString(new_name(name.getStringValue())));
    }
    std::vector<QPDFObjectHandle> attributes = values_under(entries, "/A");
    bool names_others = false;
    for (QPDFObjectHandle& attribute : attributes) {
        QPDFObjectHandle headings = entry_of(attribute, "/Headers");
        if (!headings.isArray()) continue;
        QPDFObjectHandle renamed = QPDFObjectHandle::newArray();
        for (QPDFObjectHandle name : headings.aitems()) {
            if (!name.isString()) continue;
            renamed.appendItem(QPDFObjectHandle::newString(new_name(name.getStringValue())));
        }
        // The handle refers to the original attributes, which must not change.
        attribute = attribute.shallowCopy();
        attribute.replaceKey("/Headers", renamed);
        names_others = true;
    }
    if (names_others) entries.replaceKey("/A", QPDFObjectHandle::newArray(attributes));
}

// Expects entries that went through rename_in(), or the old name would be listed.
void TagNames::add(QPDFObjectHandle entries, QPDFObjectHandle element) {
    QPDFObjectHandle name = entries.getKey("/ID");
    if (name.isString()) elements_.push_back({name.getStringValue(), element});
}

void TagNames::write() {
    if (!elements_.empty()) root_.replaceKey("/IDTree", new_name_tree(elements_));
}

}  // namespace orvan::pdfobj
