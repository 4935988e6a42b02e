/*
 * Compares PDF values by content without recursing into nested containers. Direct arrays and
 * dictionaries inside a value go as pairs into a shared list, which are_same works off until it is
 * empty or a pair differs. References inside a value are compared by number and generation and not
 * followed, so objects that refer to each other cannot make it run in circles.
 */
#include "object_comparison.h"

#include <algorithm>

#include "stream_data.h"
#include "structure/dictionary_parts.h"

namespace orvan::pdfobj {

namespace {

using Pairs = std::vector<std::pair<QPDFObjectHandle, QPDFObjectHandle>>;

bool is_same_value(QPDFObjectHandle first, QPDFObjectHandle second, Pairs& open);

// What holds further values is left in `open`.
bool is_same_part(const QPDFObjectHandle& first, const QPDFObjectHandle& second, Pairs& open) {
    // A reference does not equal a direct value, even one that reads the same, as the direct one
    // has no object number.
    if (first.isIndirect() || second.isIndirect()) return first.getObjGen() == second.getObjGen();
    QPDFObjectHandle part = first;
    if (!part.isArray() && !part.isDictionary()) return is_same_value(first, second, open);
    open.emplace_back(first, second);
    // This means no difference so far: the answer stands only after are_same has worked off the
    // list.
    return true;
}

bool have_same_entries(QPDFObjectHandle first, QPDFObjectHandle second, Pairs& open,
                       const char* but_for = "") {
    auto entries = first.getDictAsMap(), others = second.getDictAsMap();
    entries.erase(but_for);
    others.erase(but_for);
    if (entries.size() != others.size()) return false;
    auto other = others.begin();
    // Both maps are sorted by key, so equal dictionaries line up entry by entry.
    for (const auto& [key, value] : entries) {
        if (key != other->first || !is_same_part(value, other->second, open)) return false;
        ++other;
    }
    return true;
}

bool have_same_items(QPDFObjectHandle first, QPDFObjectHandle second, Pairs& open) {
    const int count = first.getArrayNItems();
    if (count != second.getArrayNItems()) return false;
    for (int i = 0; i < count; ++i) {
        if (!is_same_part(first.getArrayItem(i), second.getArrayItem(i), open)) return false;
    }
    return true;
}

bool is_same_value(QPDFObjectHandle first, QPDFObjectHandle second, Pairs& open) {
    const auto type = first.getTypeCode();
    // An integer 1 and a real 1.0 differ here already.
    if (type != second.getTypeCode()) return false;
    switch (type) {
        case ot_null:
            return true;
        case ot_boolean:
            return first.getBoolValue() == second.getBoolValue();
        case ot_integer:
            return first.getIntValue() == second.getIntValue();
        case ot_real:
            // QPDF keeps reals as text, so 1.0 and 1.00 count as different.
            return first.getRealValue() == second.getRealValue();
        case ot_name:
            return first.getName() == second.getName();
        case ot_string:
            return first.getStringValue() == second.getStringValue();
        case ot_array:
            return have_same_items(first, second, open);
        case ot_dictionary:
            return have_same_entries(first, second, open);
        // The dictionaries come first, so that data is read only if they show no difference;
        // containers in them still wait in the list.
        case ot_stream:
            // Some programs write how long the data is into an object of its own.
            return have_same_entries(first.getDict(), second.getDict(), open, "/Length") &&
                   have_same_data(first, second);
        default:
            return false;
    }
}

bool are_same(Pairs& open) {
    while (!open.empty()) {
        auto [value, other] = std::move(open.back());
        // Taken off before the comparison, which may add pairs to the same list.
        open.pop_back();
        if (!is_same_value(value, other, open)) return false;
    }
    return true;
}

}  // namespace

bool have_same_data(const QPDFObjectHandle& first, const QPDFObjectHandle& second) {
    Bytes data;
    append_stored_data(data, first);
    Bytes other_data;
    append_stored_data(other_data, second);
    return data == other_data;
}

bool is_same_object(QPDFObjectHandle first, QPDFObjectHandle second) {
    Pairs open;
    // The two objects may have different numbers themselves; only the references inside them must
    // agree.
    return is_same_value(first, second, open) && are_same(open);
}

bool have_same_entry(QPDFObjectHandle first, QPDFObjectHandle second, const std::string& key) {
    Pairs open;
    return is_same_part(entry_of(first, key), entry_of(second, key), open) && are_same(open);
}

}  // namespace orvan::pdfobj
