/*
 * Turns the target of a link or bookmark into an explicit array, or null when there is none. of()
 * picks the entry that holds the destination, and resolve() follows it through the name tables and
 * a wrapping dictionary. Both kinds of table go into one map, which read_names() fills at the
 * first named destination and later calls reuse, so names added to the document after that are not
 * seen.
 */
#include "destinations.h"

#include <set>
#include <vector>

namespace orvan::combine {

using pdfobj::id_of;

QPDFObjectHandle Destinations::of(QPDFObjectHandle linking) {
    QPDFObjectHandle destination = linking.getKey("/Dest");
    if (!destination.isNull()) return resolve(destination);
    QPDFObjectHandle action = linking.getKey("/A");
    if (!action.isDictionary() || !action.getKey("/S").isNameAndEquals("/GoTo")) {
        return QPDFObjectHandle::newNull();
    }
    return resolve(action.getKey("/D"));
}

QPDFObjectHandle Destinations::resolve(QPDFObjectHandle destination) {
    if (destination.isName() || destination.isString()) {
        if (!names_) read_names();
        const auto entry = names_->find(destination.isName() ? destination.getName()
                                                             : destination.getStringValue());
        if (entry == names_->end()) return QPDFObjectHandle::newNull();
        destination = entry->second;
    }
    // A table entry may be the array itself or a dictionary that holds it under /D. An entry that
    // is again a name is not looked up a second time and ends as null.
    if (destination.isDictionary()) destination = destination.getKey("/D");
    if (!destination.isArray() || destination.getArrayNItems() == 0) {
        return QPDFObjectHandle::newNull();
    }
    return destination;
}

void Destinations::read_names() {
    names_.emplace();
    QPDFObjectHandle catalog = document_.catalog();
    // Names proper are the older form; their slash tells them from the strings below.
    QPDFObjectHandle old_names = catalog.getKey("/Dests");
    if (old_names.isDictionary()) {
        for (const auto& [name, destination] : old_names.getDictAsMap())
            names_->emplace(name, destination);
    }
    std::vector<QPDFObjectHandle> open{catalog.getKeyIfDict("/Names").getKeyIfDict("/Dests")};
    std::set<pdfobj::ObjectId> entered;
    while (!open.empty()) {
        QPDFObjectHandle node = open.back();
        open.pop_back();
        if (!node.isDictionary()) continue;
        // An indirect node is entered once, so kids that lead back to an ancestor cannot keep the
        // loop going.
        if (node.isIndirect() && !entered.insert(id_of(node)).second) continue;
        QPDFObjectHandle kids = node.getKey("/Kids");
        if (kids.isArray()) {
            for (QPDFObjectHandle kid : kids.aitems())
                open.push_back(kid);
        }
        QPDFObjectHandle pairs = node.getKey("/Names");
        if (!pairs.isArray()) continue;
        // Names and destinations alternate, and a last name without a partner is skipped. For a
        // repeated name emplace keeps the entry read first.
        for (int i = 0; i + 1 < pairs.getArrayNItems(); i += 2) {
            QPDFObjectHandle name = pairs.getArrayItem(i);
            if (name.isString()) names_->emplace(name.getStringValue(), pairs.getArrayItem(i + 1));
        }
    }
}

}  // namespace orvan::combine
