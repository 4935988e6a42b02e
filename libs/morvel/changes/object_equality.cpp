/*
 * Compares PDF values from two revisions by content. objects_equal stops at references and
 * compares only their ids, so the recursion through arrays and dictionaries stays inside one
 * object and cannot run in circles. same_object is the entry for whole objects: it looks past
 * their own ids, which may well agree, and also compares stream data.
 */
#include "object_equality.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "pdfobj/document.h"

namespace morvel {

using orvan::pdfobj::id_of;
using orvan::pdfobj::number_of;

namespace {

bool numbers_equal(double a, double b) {
    // The second bound keeps small factors, such as a glyph scale of 0.001, from growing unseen.
    const double largest = std::max(std::abs(a), std::abs(b));
    // From 0.1 upwards the fixed bound decides. Below it the relative one does: 0.001 and 0.00105
    // differ by 0.00005, more than the 0.000001 allowed. Two zeros pass because the comparison
    // includes equality.
    return std::abs(a - b) <= std::min(0.0001, 0.001 * largest);
}

bool dictionaries_equal(QPDFObjectHandle a, QPDFObjectHandle b) {
    const std::set<std::string> keys = a.getKeys();  // without null values
    if (keys != b.getKeys()) return false;
    return std::ranges::all_of(
        keys, [&](const std::string& key) { return objects_equal(a.getKey(key), b.getKey(key)); });
}

bool arrays_equal(QPDFObjectHandle a, QPDFObjectHandle b) {
    const int count = a.getArrayNItems();
    if (count != b.getArrayNItems()) return false;
    for (int i = 0; i < count; ++i) {
        if (!objects_equal(a.getArrayItem(i), b.getArrayItem(i))) return false;
    }
    return true;
}

// Both are no references; the parser bounds how deep they nest.
bool contents_equal(QPDFObjectHandle a, QPDFObjectHandle b) {
    // Numbers come before the type check, so that an integer 1 equals a real 1.0.
    const auto number_a = number_of(a);
    const auto number_b = number_of(b);
    if (number_a && number_b) return numbers_equal(*number_a, *number_b);
    if (a.getTypeCode() != b.getTypeCode()) return false;
    switch (a.getTypeCode()) {
        case ot_null:
            return true;
        case ot_boolean:
            return a.getBoolValue() == b.getBoolValue();
        case ot_name:
            return a.getName() == b.getName();
        case ot_string:
            return a.getStringValue() == b.getStringValue();
        case ot_array:
            return arrays_equal(a, b);
        case ot_dictionary:
            return dictionaries_equal(a, b);
        default:
            return false;
    }
}

}  // namespace

bool objects_equal(QPDFObjectHandle a, QPDFObjectHandle b) {
    if (a.isIndirect() || b.isIndirect()) return id_of(a) == id_of(b);
    return contents_equal(a, b);
}

bool same_object(QPDFObjectHandle a, QPDFObjectHandle b) {
    // With just one stream, contents_equal finds different types and returns false.
    if (!a.isStream() || !b.isStream()) return contents_equal(a, b);
    if (!dictionaries_equal(a.getDict(), b.getDict())) return false;
    // Raw data is still encoded, so the same content compressed differently counts as a change.
    const auto data_a = a.getRawStreamData();
    const auto data_b = b.getRawStreamData();
    return data_a->getSize() == data_b->getSize() &&
           std::memcmp(data_a->getBuffer(), data_b->getBuffer(), data_a->getSize()) == 0;
}

std::set<std::string> keys_of_either(QPDFObjectHandle a, QPDFObjectHandle b) {
    std::set<std::string> keys = a.getKeys();
    keys.merge(b.getKeys());
    return keys;
}

}  // namespace morvel
