#pragma once

#include <functional>
#include <set>
#include <vector>

#include "document.h"

namespace orvan::pdfobj {

// Every indirect object that can be reached from the trailer without coming by one of `closed`.
std::vector<QPDFObjectHandle> reachable_objects(const Document& document,
                                                std::set<ObjectId> closed = {});

// The values of an array, a dictionary or a stream's dictionary.
std::vector<QPDFObjectHandle> values_of(QPDFObjectHandle object);

// Calls `visit(part)` for each dictionary and array that is a part of the object itself.
void for_each_part(QPDFObjectHandle object, const std::function<void(QPDFObjectHandle)>& visit);

}  // namespace orvan::pdfobj
