#include "tag_numbers.h"

#include <algorithm>
#include <map>
#include <set>

#include "pdfobj/page_tree.h"
#include "pdfobj/structure/name_tree.h"
#include "pdfobj/structure/page_annotations.h"

namespace morvel {

using orvan::pdfobj::Document;
using orvan::pdfobj::id_of;
using orvan::pdfobj::ObjectId;

namespace {

using Tags = std::map<long long, std::string>;  // as the objects that they are

Tags read_tags(const Document& document) {
    Tags tags;
    QPDFObjectHandle root = document.catalog().getKeyIfDict("/StructTreeRoot");
    for (auto [number, object] :
         orvan::pdfobj::read_number_tree(root.getKeyIfDict("/ParentTree"))) {
        tags.emplace(number, object.isArray() ? object.unparseResolved() : object.unparse());
    }
    return tags;
}

// The numbers of pages and annotations.
std::map<ObjectId, long long> read_holders(const Document& document) {
    std::map<ObjectId, long long> holders;
    const auto add = [&](QPDFObjectHandle holder, const char* key) {
        QPDFObjectHandle number = holder.getKeyIfDict(key);
        if (holder.isIndirect() && number.isInteger())
            holders.emplace(id_of(holder), number.getIntValue());
    };
    for (QPDFObjectHandle page : orvan::pdfobj::read_pages(document)) {
        add(page, "/StructParents");
        for (const auto& [position, annotation] : orvan::pdfobj::page_annot_refs(page))
            add(annotation, "/StructParent");
    }
    return holders;
}

}  // namespace

bool are_tags_kept(const Document& before, const Document& after) {
    const Tags former = read_tags(before);
    const Tags present = read_tags(after);
    const auto find = [](const Tags& tags, long long number) {
        const auto found = tags.find(number);
        return found == tags.end() ? std::string() : found->second;
    };
    const auto holders = read_holders(after);
    std::set<long long> held;
    for (const auto& [holder, number] : read_holders(before)) {
        const auto now = holders.find(holder);
        if (now == holders.end() || find(former, number) != find(present, now->second)) {
            return false;
        }
        held.insert(number);
    }
    // What else has a number, such as a drawing within a page, must still have it.
    return std::ranges::all_of(former, [&](const auto& entry) {
        return held.contains(entry.first) || find(present, entry.first) == entry.second;
    });
}

}  // namespace morvel
