/*
 * Turns the trees of names and numbers in a PDF into flat lists, and a list of names back into a
 * tree. Both readers share read_pairs(), which walks the nodes and hands each key with its object
 * to a callback that drops keys of the wrong type. Writing does not edit the nodes of the former
 * tree: write_names() puts a new one in its place.
 */
#include "name_tree.h"

#include <algorithm>

#include "dictionary_parts.h"
#include "object_set.h"

namespace orvan::pdfobj {

namespace {

// Calls `add(key, object)` for each pair of the tree's leaves.
template <typename Add>
void read_pairs(QPDFObjectHandle root, const char* pairs_key, Add add) {
    // A stack of its own, so that a deep tree does not use up the call stack.
    std::vector<QPDFObjectHandle> open{root};
    ObjectSet entered;
    while (!open.empty()) {
        QPDFObjectHandle node = open.back();
        open.pop_back();
        if (!node.isDictionary()) continue;
        // A loop has to pass through an indirect object, so direct nodes need not be remembered.
        if (node.isIndirect() && !entered.insert(id_of(node)).second) continue;
        QPDFObjectHandle pairs = node.getKey(pairs_key);
        // A last key without an object is left out.
        for (int i = 0; pairs.isArray() && i + 1 < pairs.getArrayNItems(); i += 2)
            add(pairs.getArrayItem(i), pairs.getArrayItem(i + 1));
        QPDFObjectHandle kids = node.getKey("/Kids");
        if (!kids.isArray()) continue;
        for (int i = kids.getArrayNItems(); i > 0; --i)  // so that the first is read next
            open.push_back(kids.getArrayItem(i - 1));
    }
}

}  // namespace

std::vector<NamedObject> read_name_tree(QPDFObjectHandle root) {
    std::vector<NamedObject> objects;
    read_pairs(root, "/Names", [&](QPDFObjectHandle name, QPDFObjectHandle object) {
        if (name.isString()) objects.push_back({name.getStringValue(), object});
    });
    return objects;
}

std::vector<NumberedObject> read_number_tree(QPDFObjectHandle root) {
    std::vector<NumberedObject> objects;
    read_pairs(root, "/Nums", [&](QPDFObjectHandle number, QPDFObjectHandle object) {
        if (number.isInteger()) objects.push_back({number.getIntValue(), object});
    });
    return objects;
}

QPDFObjectHandle new_name_tree(std::vector<NamedObject> objects) {
    // Readers search the names by their order. The sort is stable and unique() keeps the first of
    // equals: b=1, a=2, b=3 becomes a=2, b=1.
    std::ranges::stable_sort(objects, {}, &NamedObject::name);
    const auto repeated = std::ranges::unique(objects, {}, &NamedObject::name);
    objects.erase(repeated.begin(), repeated.end());
    QPDFObjectHandle pairs = QPDFObjectHandle::newArray();
    for (const auto& [name, object] : objects) {
        pairs.appendItem(QPDFObjectHandle::newString(name));
        pairs.appendItem(object);
    }
    // One node is enough: the root of a tree needs no limits.
    return QPDFObjectHandle::newDictionary({{"/Names", pairs}});
}

std::vector<NamedObject> read_names(const Document& document, const std::string& key) {
    return read_name_tree(entry_of(entry_of(document.catalog(), "/Names"), key));
}

void write_names(const Document& document, const std::string& key,
                 const std::vector<NamedObject>& objects) {
    // Looks /Names up with getKey(), as there is no need for the dictionary when nothing goes into
    // it.
    if (objects.empty()) {
        QPDFObjectHandle names = document.catalog().getKey("/Names");
        if (names.isDictionary()) names.removeKey(key);
        return;
    }
    dictionary_in(document.catalog(), "/Names").replaceKey(key, new_name_tree(objects));
}

}  // namespace orvan::pdfobj
