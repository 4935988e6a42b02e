#pragma once

#include <qpdf/QPDFObjectHandle.hh>
#include <set>
#include <string>

namespace morvel {

// Whether two values out of two revisions say the same. References are equal when they name the
// same object: what became of that object is judged with the object. Numbers may differ by what a
// writer loses when it prints them anew; null counts as absent.
bool objects_equal(QPDFObjectHandle a, QPDFObjectHandle b);

// The same for two whole objects, streams included.
bool same_object(QPDFObjectHandle a, QPDFObjectHandle b);

std::set<std::string> keys_of_either(QPDFObjectHandle a, QPDFObjectHandle b);

}  // namespace morvel
