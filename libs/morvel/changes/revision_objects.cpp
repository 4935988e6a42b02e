/*
 * Turns a document's cross-reference table into a list of where each object lies, and compares two
 * such lists by place, without reading an object. The list takes over the table's order, by number
 * and then generation, and both the lookup and the comparison rely on it being sorted.
 */
#include "revision_objects.h"

#include <algorithm>
#include <iterator>

namespace morvel {

RevisionObjects::RevisionObjects(const orvan::pdfobj::Document& document) {
    const std::map<QPDFObjGen, QPDFXRefEntry> table = document.qpdf().getXRefTable();
    objects_.reserve(table.size());
    for (const auto& [id, entry] : table) {
        if (entry.getType() == 0 || id.getObj() <= 0) continue;
        StoredObject object{static_cast<std::uint32_t>(id.getObj()),
                            static_cast<std::uint16_t>(id.getGen())};
        if (entry.getType() == 1) {
            object.offset = entry.getOffset();
        } else {
            // A rewritten object stream changes its objects though they keep their index.
            object.holder = static_cast<std::uint32_t>(entry.getObjStreamNumber());
            const auto holder = table.find(QPDFObjGen(entry.getObjStreamNumber(), 0));
            const bool direct = holder != table.end() && holder->second.getType() == 1;
            // A holder that is not listed as standing by itself gives offset 0; holder and index
            // alone then tell the place.
            object.offset = direct ? holder->second.getOffset() : 0;
            object.index = entry.getObjStreamIndex();
            holders_.insert(object.holder);
        }
        objects_.push_back(object);
    }
}

std::span<const StoredObject> RevisionObjects::find(std::uint32_t number) const {
    const auto found = std::ranges::equal_range(objects_, number, {}, &StoredObject::number);
    return {found.begin(), found.end()};
}

std::vector<std::uint32_t> RevisionObjects::changed_in(const RevisionObjects& later) const {
    std::vector<StoredObject> differences;
    // An object that went from offset 100 to 900 comes out twice, once from each list. Both carry
    // its number and so stand side by side, and the loop below keeps one.
    std::ranges::set_symmetric_difference(objects_, later.objects_,
                                          std::back_inserter(differences));
    std::vector<std::uint32_t> numbers;
    for (const StoredObject& object : differences) {
        if (numbers.empty() || numbers.back() != object.number) numbers.push_back(object.number);
    }
    return numbers;
}

}  // namespace morvel
