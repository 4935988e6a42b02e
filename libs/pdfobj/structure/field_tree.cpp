/*
 * Walks a form's tree depth first with a stack of its own instead of recursion, so deep nesting
 * does not use up the call stack.
 */
#include "field_tree.h"

#include "object_set.h"

namespace orvan::pdfobj {

std::vector<FieldNode> read_field_tree(QPDFObjectHandle fields, const StoredObjects* stored) {
    struct OpenList {
        QPDFObjectHandle list;
        std::optional<std::size_t> parent;
        int next = 0;
    };
    std::vector<FieldNode> nodes;
    std::vector<OpenList> path;
    ObjectSet entered;
    if (fields.isArray()) path.push_back({fields, std::nullopt});
    while (!path.empty()) {
        OpenList& open = path.back();
        if (open.next >= open.list.getArrayNItems()) {
            path.pop_back();
            continue;
        }
        QPDFObjectHandle object = open.list.getArrayItem(open.next++);
        const Glance glance(object, stored);
        if (!glance.is_dictionary()) continue;
        // Ends loops where /Kids leads back to an ancestor. Direct objects have no id to remember
        // and cannot hold themselves.
        if (object.isIndirect() && !entered.insert(id_of(object)).second) continue;
        nodes.push_back({object, open.parent});
        QPDFObjectHandle kids = glance.entry("/Kids");
        // This may move the lists in memory, so `open` must not be used after it.
        if (kids.isArray()) path.push_back({kids, nodes.size() - 1});
    }
    return nodes;
}

}  // namespace orvan::pdfobj
