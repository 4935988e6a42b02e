/*
 * Walks what hangs below the trailer and hands the dictionaries it meets to a visitor, which is
 * how remove_entries_everywhere() takes keys out of a whole document. A list that grows during the
 * walk stands in for recursion, and a set of object ids ends cycles and keeps shared objects from
 * being entered twice.
 */
#include "entry_removal.h"

#include "base/word_list.h"
#include "pdfobj/reachable_objects.h"
#include "pdfobj/structure/object_set.h"

namespace orvan::redact {

namespace {

// The dictionaries below these keys list things by their names. A stream never does.
constexpr std::string_view lists_of_names =
    "/Font /XObject /ExtGState /ColorSpace /Pattern /Shading /Properties /CharProcs /Colorants "
    "/Dests /RoleMap /ClassMap /N /R /D";  // the last three: the states of an annotation

}  // namespace

void for_each_dictionary(const pdfobj::Document& document,
                         const std::function<void(QPDFObjectHandle)>& visit) {
    struct Part {
        QPDFObjectHandle value;
        bool is_list = false;
    };
    std::vector<Part> parts;  // grows while it is walked
    const auto add = [&](QPDFObjectHandle value, bool is_list = false) {
        if (!value.isScalar()) parts.push_back({value, is_list});
    };
    for (const QPDFObjectHandle& value : pdfobj::values_of(document.trailer()))
        add(value);
    pdfobj::ObjectSet seen;
    for (std::size_t i = 0; i < parts.size(); ++i) {
        // A copy, as add() can move the storage of the vector.
        auto [value, is_list] = parts[i];
        if (value.isIndirect() && !seen.insert(pdfobj::id_of(value)).second) continue;
        if (value.isStream()) value = value.getDict();
        // Visited before its entries are read, so that the walk does not follow what the visitor
        // has just removed.
        if (value.isDictionary() && !is_list) visit(value);
        if (value.isArray())
            for (const QPDFObjectHandle& item : value.getArrayAsVector())
                add(item);
        if (!value.isDictionary()) continue;
        // The mark holds for one level: in /Font << /AF 5 0 R >> the dictionary below /Font is not
        // visited, but the font below /AF is.
        for (auto& [key, entry] : value.getDictAsMap())
            add(entry, !is_list && !entry.isStream() && has_word(lists_of_names, key));
    }
}

void remove_entries_everywhere(const pdfobj::Document& document,
                               const std::vector<std::string>& keys) {
    for_each_dictionary(document, [&](QPDFObjectHandle dictionary) {
        for (const std::string& key : keys)
            dictionary.removeKey(key);
    });
}

}  // namespace orvan::redact
