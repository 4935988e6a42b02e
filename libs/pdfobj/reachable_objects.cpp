/*
 * Walks objects with a stack of its own, so deep nesting uses up no call stack. values_of gives
 * the children of one object, reachable_objects follows them from the trailer through references,
 * and for_each_part stays within one object.
 */
#include "reachable_objects.h"

namespace orvan::pdfobj {

std::vector<QPDFObjectHandle> values_of(QPDFObjectHandle object) {
    if (object.isArray()) return object.getArrayAsVector();
    if (object.isStream()) object = object.getDict();
    std::vector<QPDFObjectHandle> values;
    if (!object.isDictionary()) return values;
    for (const auto& [key, value] : object.getDictAsMap())
        values.push_back(value);
    return values;
}

std::vector<QPDFObjectHandle> reachable_objects(const Document& document,
                                                std::set<ObjectId> closed) {
    std::vector<QPDFObjectHandle> reached;
    // `closed` also serves as the record of what was entered, hence the copy by value.
    enter_objects({document.trailer()}, closed, [&](const QPDFObjectHandle& object) {
        // Number 0 keeps a value out of the result, but the walk still goes on into it.
        if (id_of(object).number != 0 && !document.is_locked(object)) reached.push_back(object);
        return true;
    });
    return reached;
}

void for_each_part(QPDFObjectHandle object, const std::function<void(QPDFObjectHandle)>& visit) {
    std::vector<QPDFObjectHandle> open{object.isStream() ? object.getDict() : object};
    while (!open.empty()) {
        QPDFObjectHandle part = open.back();
        open.pop_back();
        if (!part.isDictionary() && !part.isArray()) continue;
        visit(part);
        // Only the values are tested: the object itself may be indirect. Stopping at references
        // also keeps loops between objects out.
        for (const QPDFObjectHandle& value : values_of(part))
            if (!value.isIndirect()) open.push_back(value);
    }
}

}  // namespace orvan::pdfobj
