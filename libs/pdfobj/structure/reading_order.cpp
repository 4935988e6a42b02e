/*
 * Gives annotations a key to sort by: the index of each part within its parent, from the root
 * down. The constructor loads /ParentTree, in which place_of() finds the element for an
 * annotation's /StructParent. From there it climbs along /P, asks place_within() for an index at
 * each level, and turns the list round at the end. Compared item by item, such lists follow the
 * order of the tree.
 */
#include "reading_order.h"

#include <algorithm>
#include <limits>

#include "dictionary_parts.h"
#include "name_tree.h"
#include "page_tags.h"

namespace orvan::pdfobj {

namespace {

constexpr std::size_t behind_all = std::numeric_limits<std::size_t>::max();
constexpr std::size_t deepest = 100;

}  // namespace

ReadingOrder::ReadingOrder(const Document& document) : root_(structure_root(document)) {
    if (root_.isNull()) return;
    for (const auto& [number, element] : read_number_tree(root_.getKey("/ParentTree")))
        elements_.emplace(number, element);
}

std::vector<std::size_t> ReadingOrder::place_of(QPDFObjectHandle annotation) {
    QPDFObjectHandle number = entry_of(annotation, "/StructParent");
    const auto found = elements_.find(number.isInteger() ? number.getIntValue() : -1);
    if (found == elements_.end()) return {behind_all};
    std::vector<std::size_t> place;
    ObjectId part = id_of(annotation);
    QPDFObjectHandle element = found->second;
    // The limit ends the climb where /P leads in a circle.
    while (element.isDictionary() && place.size() < deepest) {
        place.push_back(place_within(element, part));
        if (id_of(element) == id_of(root_)) break;
        part = id_of(element);
        element = element.getKey("/P");
    }
    std::ranges::reverse(place);
    return place;
}

std::size_t ReadingOrder::place_within(QPDFObjectHandle parent, ObjectId part) {
    // The /K of each parent is read once and then kept in parts_.
    const auto [known, is_new] = parts_.try_emplace(id_of(parent));
    if (is_new) {
        for (QPDFObjectHandle item : values_under(parent, "/K")) {
            // An annotation stands in a dictionary that refers to it.
            QPDFObjectHandle object = entry_of(item, "/Obj");
            // An object that is listed twice keeps its first place.
            known->second.emplace(id_of(object.isNull() ? item : object), known->second.size());
        }
    }
    const auto place = known->second.find(part);
    return place == known->second.end() ? behind_all : place->second;
}

}  // namespace orvan::pdfobj
