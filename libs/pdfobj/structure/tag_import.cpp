/*
 * Copies the elements of chosen source pages into the target's structure tree. Each one is first
 * changed as a loose copy of its entries, with its kind, shared attributes, names and language
 * made to fit the target, and then goes through the ObjectImport, which knows what it has copied.
 * The steps after the loop rely on that: places in the parent tree and namespaces come along just
 * for copied objects. The top elements end up behind those of the target, and the name tree is
 * written last.
 */
#include "tag_import.h"

#include <algorithm>
#include <map>
#include <set>

#include "../page_tree.h"
#include "dictionary_parts.h"
#include "marked_content.h"
#include "name_tree.h"
#include "tag_order.h"
#include "tag_places.h"

namespace orvan::pdfobj {

namespace {

// What makers call their kinds of elements. A name that the target uses for another kind gives way
// to the kind itself.
class Roles {
  public:
    Roles(QPDFObjectHandle target_root, QPDFObjectHandle source_root)
        : roles_(dictionary_in(target_root, "/RoleMap")),
          source_roles_(source_root.getKey("/RoleMap")) {}

    // Answers the name to use in the target. Say the source has /Heading as /H1. If the target
    // does not know /Heading, it learns the same and the name stays. If /Heading is /P there, the
    // answer is /H1.
    std::string bring(const std::string& name) {
        // Entered under its own name before the recursion, so that roles in a circle, /A to /B to
        // /A, come to an end.
        const auto [entry, is_new] = known_.try_emplace(name, name);
        if (!is_new) return entry->second;
        QPDFObjectHandle role = entry_of(source_roles_, name);
        if (!role.isName()) return name;
        // The role may itself be a name with a role, so it is brought first: with /Title to
        // /Heading to /H1, /Title gets the role /H1 where /Heading means something else in the
        // target.
        const std::string kind = bring(role.getName());
        // Made anew, since no object may belong to two documents.
        if (!roles_.hasKey(name)) roles_.replaceKey(name, QPDFObjectHandle::newName(kind));
        const bool is_same = roles_.getKey(name).isNameAndEquals(kind);
        return known_[name] = is_same ? name : kind;
    }

  private:
    QPDFObjectHandle roles_;
    QPDFObjectHandle source_roles_;
    std::map<std::string, std::string> known_;
};

// By these names parts of a structure find others: the cells of a table their headings. Parts that
// come from another document keep theirs, unless somebody else has the name already.
class TagNames {
  public:
    explicit TagNames(QPDFObjectHandle target_root)
        : root_(target_root), elements_(read_name_tree(target_root.getKey("/IDTree"))) {
        for (const NamedObject& element : elements_)
            taken_.insert(element.name);
    }

    // In an element that comes along: its own name, and those of others that it tells.
    void rename_in(QPDFObjectHandle entries) {
        // Expects entries that are already a copy, since /ID and /A are replaced in them.
        if (QPDFObjectHandle name = entries.getKey("/ID"); name.isString()) {
            entries.replaceKey("/ID", QPDFObjectHandle::newString(new_name(name.getStringValue())));
        }
        std::vector<QPDFObjectHandle> attributes = values_under(entries, "/A");
        bool names_others = false;
        for (QPDFObjectHandle& attribute : attributes) {
            QPDFObjectHandle headings = entry_of(attribute, "/Headers");
            if (!headings.isArray()) continue;
            QPDFObjectHandle renamed = QPDFObjectHandle::newArray();
            for (QPDFObjectHandle name : headings.aitems()) {
                if (!name.isString()) continue;
                renamed.appendItem(QPDFObjectHandle::newString(new_name(name.getStringValue())));
            }
            // The attributes still belong to the source, so the change goes into a copy.
            attribute = attribute.shallowCopy();
            attribute.replaceKey("/Headers", renamed);
            names_others = true;
        }
        // Without headings /A stays as it was, be it one dictionary or a list.
        if (names_others) entries.replaceKey("/A", QPDFObjectHandle::newArray(attributes));
    }

    // By these entries.
    void add(QPDFObjectHandle entries, QPDFObjectHandle element) {
        // Call it after rename_in(), so that the new name is entered.
        QPDFObjectHandle name = entries.getKey("/ID");
        if (name.isString()) elements_.push_back({name.getStringValue(), element});
    }

    // Builds the tree anew from the target's names and the added ones. Without a name the root is
    // left alone.
    void write() {
        if (!elements_.empty()) root_.replaceKey("/IDTree", new_name_tree(elements_));
    }

  private:
    // Where "a" and "a 2" are taken, "a" becomes "a 3". The answer is kept, so a cell and its
    // heading get the same name whichever comes first.
    const std::string& new_name(const std::string& name) {
        const auto [entry, is_new] = new_names_.try_emplace(name, name);
        for (int number = 2; is_new && !taken_.insert(entry->second).second; ++number)
            entry->second = name + " " + std::to_string(number);
        return entry->second;
    }

    QPDFObjectHandle root_;
    std::vector<NamedObject> elements_;
    std::map<std::string, std::string> new_names_;  // by those in the other document
    std::set<std::string> taken_;
};

// The source lists attributes that many elements share under names of its own.
void state_attributes(QPDFObjectHandle element, QPDFObjectHandle classes) {
    std::vector<QPDFObjectHandle> attributes;
    for (QPDFObjectHandle name : values_under(element, "/C")) {
        if (!name.isName()) continue;
        const auto shared = values_under(classes, name.getName());
        attributes.insert(attributes.end(), shared.begin(), shared.end());
    }
    // The name would mean nothing in the target, or another class there.
    element.removeKey("/C");
    // No class had attributes, so the element's own /A stays as it is.
    if (attributes.empty()) return;
    const auto own = values_under(element, "/A");
    attributes.insert(attributes.end(), own.begin(), own.end());  // the last one counts
    element.replaceKey("/A", QPDFObjectHandle::newArray(attributes));
}

// From content to its elements, by numbers that were given out in the source.
void import_places(QPDFObjectHandle root, QPDFObjectHandle source_root, ObjectImport& import) {
    std::map<long long, QPDFObjectHandle> source_places;
    for (const auto& [number, object] : read_number_tree(source_root.getKey("/ParentTree")))
        source_places.emplace(number, object);
    TagPlaces places(root);
    // Asks first, since copying here would bring along an element that was not imported.
    const auto element_of = [&](QPDFObjectHandle element) {
        return import.has_copied(element) ? import.copy(element) : QPDFObjectHandle::newNull();
    };
    for (const ObjectImport::StructureNumber& entry : import.structure_numbers()) {
        const auto place = source_places.find(entry.number);
        if (place == source_places.end()) continue;
        QPDFObjectHandle elements = place->second;
        if (elements.isArray()) {
            // The position in the list is the number of the marked content, so null stands for an
            // element that stayed behind.
            QPDFObjectHandle list = QPDFObjectHandle::newArray();
            for (const QPDFObjectHandle& element : elements.getArrayAsVector())
                list.appendItem(element_of(element));
            elements = list;
        } else {
            elements = element_of(elements);
        }
        // The handle is a copy but refers to the same object, so the change reaches the holder.
        QPDFObjectHandle(entry.holder).replaceKey(entry.key, places.add(elements));
    }
    places.write();
}

std::string language_of(const Document& document) {
    QPDFObjectHandle language = document.catalog().getKey("/Lang");
    return language.isString() ? language.getUTF8Value() : "";
}

QPDFObjectHandle new_structure(const Document& target) {
    QPDFObjectHandle root =
        target.qpdf().makeIndirectObject(QPDFObjectHandle::parse("<</Type/StructTreeRoot/K[]>>"));
    target.catalog().replaceKey("/StructTreeRoot", root);
    return root;
}

// What kinds of elements mean by newer standards, each once.
void import_namespaces(QPDFObjectHandle root, QPDFObjectHandle source_root, ObjectImport& import) {
    std::vector<QPDFObjectHandle> namespaces = values_under(root, "/Namespaces");
    for (const QPDFObjectHandle& space : values_under(source_root, "/Namespaces")) {
        // Namespaces that did not come along with the import are left behind.
        if (import.has_copied(space)) namespaces.push_back(import.copy(space));
    }
    if (namespaces.empty()) return;
    root.replaceKey("/Namespaces", QPDFObjectHandle::newArray(namespaces));
}

}  // namespace

void import_tags(const Document& target, const Document& source, const PageTags& tags,
                 const std::vector<std::size_t>& pages, ObjectImport& import) {
    const bool is_empty = read_pages(target, 1).empty();
    const std::string language = language_of(source);
    // Stands before the check for a structure: the language comes along from an untagged source as
    // well.
    if (is_empty && !language.empty() && !target.catalog().hasKey("/Lang")) {
        target.catalog().replaceKey("/Lang", QPDFObjectHandle::newUnicodeString(language));
    }
    QPDFObjectHandle source_root = structure_root(source);
    QPDFObjectHandle root = structure_root(target);
    if (source_root.isNull()) return;
    if (root.isNull()) root = new_structure(target);
    gather_in_document(target);
    // Read after /Lang may have been set above: a target that just took over the language agrees
    // with the source, and its elements need none of their own.
    const bool is_of_other_language = !language.empty() && language != language_of(target);
    QPDFObjectHandle classes = source_root.getKey("/ClassMap");
    Roles roles(root, source_root);
    TagNames names(root);
    std::vector<QPDFObjectHandle> first_elements = values_under(root, "/K");
    import.stand_in(root, source_root);
    for (PageTags::Element& element : tags.of_pages(pages)) {
        if (id_of(element.object) == id_of(source_root)) continue;
        QPDFObjectHandle entries = element.object.shallowCopy();
        entries.replaceKey("/K", QPDFObjectHandle::newArray(element.content));
        entries.replaceKey("/P", element.parent);
        if (entries.getKey("/S").isName()) {
            const std::string role = roles.bring(entries.getKey("/S").getName());
            entries.replaceKey("/S", QPDFObjectHandle::newName(role));
        }
        state_attributes(entries, classes);
        names.rename_in(entries);
        if (!element.is_whole) drop_element_descriptions(entries, 1);
        // Language passes down to the elements below, so stating it at the top is enough.
        const bool is_first = id_of(element.parent) == id_of(source_root);
        if (is_first && is_of_other_language && !entries.hasKey("/Lang")) {
            entries.replaceKey("/Lang", QPDFObjectHandle::newUnicodeString(language));
        }
        // Copies the changed entries, but on behalf of the original, which other objects refer to.
        QPDFObjectHandle copy = import.copy_as(entries, element.object);
        names.add(entries, copy);
        if (is_first) first_elements.push_back(copy);
    }
    root.replaceKey("/K", QPDFObjectHandle::newArray(first_elements));
    import.finish();
    // Both ask what has been copied, so they follow the loop.
    import_places(root, source_root, import);
    import_namespaces(root, source_root, import);
    names.write();
}

}  // namespace orvan::pdfobj
