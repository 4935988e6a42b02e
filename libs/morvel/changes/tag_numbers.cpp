/*
 * Compares the tags in the /ParentTree of two states of a document in a way that allows for new
 * numbers. One TaggedParts for each state resolves the numbers of pages and annotations to the
 * text of their tags, and are_tags_kept matches these by object id. A page that went from number 3
 * to 7 passes if both lead to the same tags.
 */
#include "tag_numbers.h"

#include <algorithm>
#include <map>
#include <set>

#include "parts.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/name_tree.h"
#include "pdfobj/structure/page_annotations.h"

namespace morvel {

using orvan::pdfobj::Document;
using orvan::pdfobj::id_of;
using orvan::pdfobj::ObjectId;

namespace {

using Numbers = std::map<long long, QPDFObjectHandle>;

// As the objects that they are.
std::string text_of(QPDFObjectHandle tags) {
    // An array counts by the references in it, so it may move to another object; anything else
    // counts by its own reference.
    return tags.isArray() ? tags.unparseResolved() : tags.unparse();
}

class TaggedParts {
  public:
    explicit TaggedParts(const Document& document) {
        QPDFObjectHandle root = document.catalog().getKeyIfDict("/StructTreeRoot");
        // The tree has to be read before the pages, as add() looks up their numbers in tags_.
        for (const auto& [number, tags] :
             orvan::pdfobj::read_number_tree(root.getKeyIfDict("/ParentTree")))
            tags_.emplace(number, tags);
        for (QPDFObjectHandle page : orvan::pdfobj::read_pages(document)) {
            add(page, "/StructParents");
            for (const auto& [position, annotation] : orvan::pdfobj::page_annot_refs(page))
                add(annotation, "/StructParent");
        }
    }

    // Of pages and annotations; what else has a number, such as a drawing within a page, keeps it.
    const std::map<ObjectId, std::string>& held() const { return held_; }
    bool is_held(long long number) const { return numbers_.contains(number); }
    const Numbers& all() const { return tags_; }

    std::string find(long long number) const {
        const auto found = tags_.find(number);
        return found == tags_.end() ? "" : text_of(found->second);
    }

  private:
    void add(QPDFObjectHandle holder, const char* key) {
        // Without an object id it could not be found again in the other state. Its number is then
        // not held, so are_tags_kept wants the same tags under that same number.
        if (!holder.isIndirect()) return;
        QPDFObjectHandle number = holder.getKeyIfDict(key);
        const bool has_number = number.isInteger();
        if (has_number) numbers_.insert(number.getIntValue());
        held_.emplace(id_of(holder), has_number ? find(number.getIntValue()) : "");
    }

    Numbers tags_;
    std::map<ObjectId, std::string> held_;
    std::set<long long> numbers_;
};

}  // namespace

bool are_tags_kept(const Document& before, const Document& after) {
    const TaggedParts former(before), present(after);
    std::set<std::string> known;
    for (const auto& [number, tags] : former.all()) {
        // Only numbers that a page or an annotation held may be given out anew.
        if (!former.is_held(number) && present.find(number) != text_of(tags)) return false;
        known.insert(text_of(tags));
    }
    return std::ranges::all_of(former.held(),
                               [&](const auto& part) {
                                   // One that is gone fails, as does one that gained, lost or
                                   // changed its tags.
                                   const auto now = present.held().find(part.first);
                                   return now != present.held().end() && now->second == part.second;
                               }) &&
           std::ranges::all_of(present.all(), [&](const auto& entry) {
               // A new entry may repeat tags that were there before; otherwise they must be those
               // of a field.
               return known.contains(text_of(entry.second)) || is_tag_of_field(entry.second);
           });
}

}  // namespace morvel
