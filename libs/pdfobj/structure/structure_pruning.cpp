/*
 * Walks the structure tree from its root and cuts off branches whose content was on removed pages.
 * keep_content() filters the /K of one element and keep() judges each item in it; the two call
 * each other down the tree. An element stays as long as something below it does, and the ids of
 * indirect ones that go are gathered for the caller.
 */
#include "structure_pruning.h"

namespace orvan::pdfobj {

namespace {

// Elements nested deeper are kept unread, which bounds the recursion.
constexpr int deepest_element = 200;

class StructurePruning {
  public:
    explicit StructurePruning(const ObjectSet& removed_pages) : removed_pages_(removed_pages) {}

    // Whether something is left below an element. `page` is the one that marked content belongs to
    // when it names none itself.
    bool keep_content(QPDFObjectHandle element, QPDFObjectHandle page, int depth) {
        QPDFObjectHandle content = element.getKey("/K");
        if (content.isNull() || (content.isArray() && content.getArrayNItems() == 0)) {
            return !is_removed(page);
        }
        // A single item needs no rewriting: when it goes, the caller drops the whole element.
        if (!content.isArray()) return keep(content, page, depth);
        std::vector<QPDFObjectHandle> kept;
        for (QPDFObjectHandle item : content.aitems()) {
            if (keep(item, page, depth)) kept.push_back(item);
        }
        if (static_cast<int>(kept.size()) == content.getArrayNItems()) return true;
        // Of two paragraphs on pages 1 and 2, with page 2 removed, one is kept: 1 is not 2, so /K
        // is written anew.
        element.replaceKey("/K", QPDFObjectHandle::newArray(kept));
        // These stand for the text of all that was there.
        for (const char* key : {"/ActualText", "/Alt", "/E"})
            element.removeKey(key);
        return !kept.empty();
    }

    ObjectSet take_removed() { return std::move(removed_); }

  private:
    bool is_removed(QPDFObjectHandle page) const { return removed_pages_.contains(id_of(page)); }

    bool keep(QPDFObjectHandle item, QPDFObjectHandle page, int depth) {
        if (!item.isDictionary()) return !is_removed(page);  // a number of marked content
        // Its own page also holds for what lies below, until an element there names another.
        if (item.hasKey("/Pg")) page = item.getKey("/Pg");
        const bool is_element = !item.hasKey("/MCID") && !item.hasKey("/Obj");
        if (!is_element) return !is_removed(page);
        if (depth > deepest_element) return true;
        // Entering an element once keeps a tree that loops back on itself from recursing on.
        if (item.isIndirect() && !entered_.insert(id_of(item)).second) return true;
        if (keep_content(item, page, depth + 1)) return true;
        if (item.isIndirect()) removed_.insert(id_of(item));
        return false;
    }

    // Belongs to the caller and must outlive this object.
    const ObjectSet& removed_pages_;
    ObjectSet entered_;
    ObjectSet removed_;
};

}  // namespace

ObjectSet remove_structure(const Document& document, const ObjectSet& removed_pages) {
    QPDFObjectHandle root = document.catalog().getKey("/StructTreeRoot");
    if (!root.isDictionary()) return {};
    StructurePruning pruning(removed_pages);
    if (!pruning.keep_content(root, QPDFObjectHandle::newNull(), 0)) root.removeKey("/K");
    return pruning.take_removed();
}

}  // namespace orvan::pdfobj
