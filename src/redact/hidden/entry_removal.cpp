#include "entry_removal.h"

#include <set>

#include "pdfobj/structure/object_set.h"

namespace orvan::redact {

namespace {

// The dictionaries below these keys list things by their names. A stream never does.
const std::set<std::string> lists_of_names{
    "/Font",       "/XObject",   "/ExtGState", "/ColorSpace", "/Pattern", "/Shading",
    "/Properties", "/CharProcs", "/Colorants", "/Dests",      "/RoleMap", "/ClassMap",
    "/N",          "/R",         "/D"};  // the last three: the states of an annotation

class Dictionaries {
  public:
    void note_lists(QPDFObjectHandle value) {
        walk(value, [&](QPDFObjectHandle dictionary, bool) {
            for (const auto& [key, entry] : dictionary.getDictAsMap()) {
                if (entry.isIndirect() && lists_of_names.contains(key)) {
                    lists_.insert(pdfobj::id_of(entry));
                }
            }
        });
    }

    void visit(QPDFObjectHandle value, const std::function<void(QPDFObjectHandle)>& visit) {
        walk(value, [&](QPDFObjectHandle dictionary, bool is_list) {
            if (!is_list) visit(dictionary);
        });
    }

  private:
    // Calls `visit(dictionary, is_list)` for the object's dictionaries, also those inside others.
    template <typename Visit>
    void walk(QPDFObjectHandle object, Visit visit) {
        struct Part {
            QPDFObjectHandle value;
            bool is_list;
        };
        const bool is_list = object.isDictionary() && lists_.contains(pdfobj::id_of(object));
        std::vector<Part> open{{object.isStream() ? object.getDict() : object, is_list}};
        while (!open.empty()) {
            Part part = open.back();
            open.pop_back();
            if (part.value.isArray()) {
                for (const QPDFObjectHandle& item : part.value.aitems()) {
                    if (!item.isIndirect()) open.push_back({item, false});
                }
            }
            if (!part.value.isDictionary()) continue;
            visit(part.value, part.is_list);
            for (const auto& [key, entry] : part.value.getDictAsMap()) {
                if (entry.isIndirect()) continue;
                open.push_back({entry, !part.is_list && lists_of_names.contains(key)});
            }
        }
    }

    pdfobj::ObjectSet lists_;
};

}  // namespace

void for_each_dictionary(const pdfobj::Document& document,
                         const std::function<void(QPDFObjectHandle)>& visit) {
    Dictionaries dictionaries;
    for (const pdfobj::ObjectId& id : document.listed())
        dictionaries.note_lists(document.object(id));
    for (const pdfobj::ObjectId& id : document.listed())
        dictionaries.visit(document.object(id), visit);
}

void remove_entries_everywhere(const pdfobj::Document& document,
                               const std::vector<std::string>& keys) {
    for_each_dictionary(document, [&](QPDFObjectHandle dictionary) {
        for (const std::string& key : keys)
            dictionary.removeKey(key);
    });
}

}  // namespace orvan::redact
