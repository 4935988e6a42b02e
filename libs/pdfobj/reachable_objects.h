#pragma once

#include <functional>
#include <set>
#include <vector>

#include "document.h"

namespace orvan::pdfobj {

// The values of an array, a dictionary or a stream's dictionary.
std::vector<QPDFObjectHandle> values_of(QPDFObjectHandle object);

// Calls `enter(object)` for these objects and what they lead to, for each of them once: those in
// `entered` are passed by. Answers whether to go on into the object.
template <typename Enter>
void enter_objects(std::vector<QPDFObjectHandle> open, std::set<ObjectId>& entered, Enter enter) {
    while (!open.empty()) {
        const QPDFObjectHandle object = open.back();
        open.pop_back();
        if (object.isIndirect() && !entered.insert(id_of(object)).second) continue;
        if (!enter(object)) continue;
        for (const QPDFObjectHandle& value : values_of(object))
            open.push_back(value);
    }
}

// Every indirect object that can be reached from the trailer without coming by one of `closed`.
std::vector<QPDFObjectHandle> reachable_objects(const Document& document,
                                                std::set<ObjectId> closed = {});

// Calls `visit(part)` for each dictionary and array that is a part of the object itself.
void for_each_part(QPDFObjectHandle object, const std::function<void(QPDFObjectHandle)>& visit);

}  // namespace orvan::pdfobj
