/*
 * Carries what belongs to a source document as a whole into a target: attachments, the structure
 * tree and the language. The steps share one ObjectImport, which copies objects and lists the
 * structure numbers that their holders carry; these are shifted at the end to fit behind the
 * numbers of the target. A target that lacks a structure or a language takes one only while it has
 * no pages, so for the first source this has to run before pages are in place. Two small functions
 * at the end test for a structure tree and remove it.
 */
#include "whole_import.h"

#include <algorithm>

#include "../page_tree.h"
#include "../stream_data.h"
#include "dictionary_parts.h"
#include "name_tree.h"
#include "object_set.h"

namespace orvan::pdfobj {

namespace {

// Takes the first stream found under the two keys, decoded, so that files compare equal however
// they are compressed. Without such a stream the result is empty, and two files that both lack one
// count as the same.
Bytes attached_data(QPDFObjectHandle file) {
    QPDFObjectHandle streams = entry_of(file, "/EF");
    Bytes data;
    for (const char* key : {"/UF", "/F"}) {
        QPDFObjectHandle stream = entry_of(streams, key);
        if (!stream.isStream()) continue;
        append_decoded_data(data, stream);
        break;
    }
    return data;
}

// "Offer.pdf" becomes "Offer.pdf 2" beside another one; the same file is not there twice.
void import_attachments(const Document& target, const Document& source, ObjectImport& import) {
    const std::vector<NamedObject> files = read_names(source, "/EmbeddedFiles");
    if (files.empty()) return;
    std::vector<NamedObject> attached = read_names(target, "/EmbeddedFiles");
    for (const auto& [name, file] : files) {
        std::string free_name = name;
        bool is_there = false;
        // Ends at a free name or at the same data. If "Offer.pdf" is taken by other data,
        // "Offer.pdf 2" is tried, then "Offer.pdf 3". Files added in earlier rounds are in the
        // list too, so two of one source cannot share a name either.
        for (int number = 2; !is_there; ++number) {
            const auto other = std::ranges::find(attached, free_name, &NamedObject::name);
            if (other == attached.end()) break;
            is_there = attached_data(other->object) == attached_data(file);
            free_name = name + " " + std::to_string(number);
        }
        if (!is_there) attached.push_back({free_name, import.copy(file)});
    }
    import.finish();
    write_names(target, "/EmbeddedFiles", attached);
}

// The /K of an element may be a single item or an array; callers get a list in both cases, and an
// empty one for null.
std::vector<QPDFObjectHandle> items_of(QPDFObjectHandle value) {
    if (value.isArray()) return value.getArrayAsVector();
    return value.isNull() ? std::vector<QPDFObjectHandle>() : std::vector{value};
}

// Names that both documents use for other roles become these roles.
void settle_roles(QPDFObjectHandle target_root, QPDFObjectHandle source_root) {
    // Changes the elements of the source in place, so it has to run before they are copied. If the
    // source maps /Note to /P and the target maps /Note to /H1, elements of the source with /Note
    // get /P.
    QPDFObjectHandle roles = source_root.getKey("/RoleMap");
    if (!roles.isDictionary()) return;
    QPDFObjectHandle target_roles = dictionary_in(target_root, "/RoleMap");
    std::map<std::string, std::string> taken;
    for (auto [name, role] : roles.getDictAsMap()) {
        if (!role.isName()) continue;
        QPDFObjectHandle other = target_roles.getKey(name);
        // Made anew, since no object may belong to two documents.
        if (other.isNull())
            target_roles.replaceKey(name, QPDFObjectHandle::newName(role.getName()));
        else if (!other.isNameAndEquals(role.getName()))
            taken.emplace(name, role.getName());
    }
    if (taken.empty()) return;
    // A list instead of recursion, so that a deeply nested tree cannot use up the call stack.
    std::vector<QPDFObjectHandle> open = items_of(source_root.getKey("/K"));
    ObjectSet entered;
    while (!open.empty()) {
        QPDFObjectHandle element = open.back();
        open.pop_back();
        if (!element.isDictionary()) continue;
        // An element that is reached twice, or that holds itself further down, is entered once;
        // else a cycle would never end. Direct objects have no id to remember.
        if (element.isIndirect() && !entered.insert(id_of(element)).second) continue;
        QPDFObjectHandle role = element.getKey("/S");
        const auto entry = role.isName() ? taken.find(role.getName()) : taken.end();
        if (entry != taken.end())
            element.replaceKey("/S", QPDFObjectHandle::newName(entry->second));
        for (const QPDFObjectHandle& item : items_of(element.getKey("/K")))
            open.push_back(item);
    }
}

void import_structure(const Document& target, const Document& source, ObjectImport& import) {
    QPDFObjectHandle source_root = source.catalog().getKey("/StructTreeRoot");
    QPDFObjectHandle root = target.catalog().getKey("/StructTreeRoot");
    const bool is_new = !root.isDictionary();
    // A new structure beside pages that are already there would leave those pages without tags.
    if (!source_root.isDictionary() || (is_new && !read_pages(target, 1).empty())) return;
    if (is_new) {
        root = target.qpdf().makeIndirectObject(
            QPDFObjectHandle::parse("<</Type/StructTreeRoot/K[]>>"));
        target.catalog().replaceKey("/StructTreeRoot", root);
        target.catalog().replaceKey("/MarkInfo", QPDFObjectHandle::parse("<</Marked true>>"));
    }
    settle_roles(root, source_root);
    import.stand_in(root, source_root);
    QPDFObjectHandle elements = QPDFObjectHandle::newArray(items_of(root.getKey("/K")));
    for (const QPDFObjectHandle& element : items_of(source_root.getKey("/K")))
        elements.appendItem(import.copy(element));
    root.replaceKey("/K", elements);
    import.finish();

    // From content to its elements, by numbers that were given out in the source.
    std::vector<NumberedObject> parents = read_number_tree(root.getKey("/ParentTree"));
    // Numbers of the source move up by this much. With 0 to 4 in the target, 2 of the source
    // becomes 7; with none in the target, numbers stay as they are.
    const long long first = parents.empty() ? 0 : parents.back().number + 1;
    QPDFObjectHandle pairs = QPDFObjectHandle::newArray();
    const auto add = [&](long long number, QPDFObjectHandle object) {
        pairs.appendItem(QPDFObjectHandle::newInteger(number));
        pairs.appendItem(object);
    };
    for (const auto& [number, object] : parents)
        add(number, object);
    long long next = first;
    for (const auto& [number, object] : read_number_tree(source_root.getKey("/ParentTree"))) {
        // Entries outside this range are left out, which also keeps the sums below from
        // overflowing.
        if (number < 0 || number > INT_MAX) continue;
        add(first + number, import.copy(object));
        next = first + number + 1;
    }
    QPDFObjectHandle tree = QPDFObjectHandle::newDictionary();
    tree.replaceKey("/Nums", pairs);
    root.replaceKey("/ParentTree", tree);
    root.replaceKey("/ParentTreeNextKey", QPDFObjectHandle::newInteger(next));
    import.finish();
    // Holders point into the list by number, so they need the same shift as the entries above.
    // With only one side moved, content would lead to elements of another document.
    for (const ObjectImport::StructureNumber& entry : import.structure_numbers()) {
        QPDFObjectHandle(entry.holder)
            .replaceKey(entry.key, QPDFObjectHandle::newInteger(first + entry.number));
    }
}

void import_language(const Document& target, const Document& source) {
    QPDFObjectHandle language = source.catalog().getKey("/Lang");
    // The entry in the catalog speaks for the whole document. Set later, it would also claim pages
    // that came from elsewhere.
    if (language.isString() && read_pages(target, 1).empty() && !target.catalog().hasKey("/Lang")) {
        target.catalog().replaceKey("/Lang", language.shallowCopy());
    }
}

}  // namespace

void import_whole_document(const Document& target, const Document& source, ObjectImport& import) {
    import_attachments(target, source, import);
    import_structure(target, source, import);
    import_language(target, source);
}

bool has_structure(const Document& document) {
    return document.catalog().getKey("/StructTreeRoot").isDictionary();
}

// The mark goes along with the tree, since alone it would still declare the content tagged.
void drop_structure(const Document& document) {
    for (const char* key : {"/StructTreeRoot", "/MarkInfo"})
        document.catalog().removeKey(key);
}

}  // namespace orvan::pdfobj
