/*
 * Keeps a form's tree of fields in step when widgets are removed or copied. Removal works on ids:
 * Pruning extends the set of removed objects upwards to fields left empty, then takes their
 * references out of the arrays. Copying puts each new field beside its original under a free name,
 * and afterwards brings scripts and the calculation order in line. Both drop /XFA first, and both
 * leave a document without a form as it is.
 */
#include "form_fields.h"

#include <algorithm>
#include <map>

#include "../text_string.h"
#include "dictionary_parts.h"
#include "field_scripts.h"
#include "field_tree.h"
#include "page_annotations.h"
#include "widgets.h"

namespace orvan::pdfobj {

namespace {

// Takes objects out of a tree of fields, and with them every field that is left without kids. In
// broken forms one object may hang in several places.
class Pruning {
  public:
    Pruning(QPDFObjectHandle fields, ObjectSet& removed)
        : removed_(removed), nodes_(read_field_tree(fields)) {}

    void run(QPDFObjectHandle form, const char* key) {
        // Has to come first: it counts kids in the arrays that are cleared below, and adds to
        // `removed_` what they are cleared of.
        find_emptied();
        remove_refs_from_array_entry(form, key, removed_);
        for (const FieldNode& node : nodes_)
            remove_refs_from_array_entry(node.object, "/Kids", removed_);
    }

  private:
    // What a removal leaves without kids is removed as well, and so on upwards.
    void find_emptied() {
        // Places of nodes, by the id of each kid. A kid that one field lists twice is entered
        // twice, which matches its share in `kids_left`.
        std::map<ObjectId, std::vector<std::size_t>> holders;
        std::vector<int> kids_left(nodes_.size());
        std::vector<ObjectId> gone;
        for (std::size_t i = 0; i < nodes_.size(); ++i) {
            QPDFObjectHandle kids = entry_of(nodes_[i].object, "/Kids");
            for (int k = 0; kids.isArray() && k < kids.getArrayNItems(); ++k, ++kids_left[i])
                holders[id_of(kids.getArrayItem(k))].push_back(i);
        }
        for (const auto& [id, nodes] : holders) {
            if (removed_.contains(id)) gone.push_back(id);
        }
        while (!gone.empty()) {
            const ObjectId id = gone.back();
            gone.pop_back();
            // A field with two widgets goes from 2 to 1 to 0 as both are removed. Then it is
            // removed itself, and its own holders are counted down in turn. A direct field has no
            // id by which it could be removed, so it stays.
            for (const std::size_t holder : holders[id]) {
                const ObjectId field = id_of(nodes_[holder].object);
                if (--kids_left[holder] > 0 || field == ObjectId{}) continue;
                // An id that is in the set already is not put on the stack again, so trees with
                // loops come to an end, too.
                if (removed_.insert(field).second) gone.push_back(field);
            }
        }
    }

    ObjectSet& removed_;
    std::vector<FieldNode> nodes_;
};

std::vector<FieldNode> form_nodes(const Document& document) {
    return read_field_tree(entry_of(document.catalog().getKey("/AcroForm"), "/Fields"),
                           document.stored());
}

bool lacks_parent(const FieldNode& node, const StoredObjects* stored = nullptr) {
    return node.parent && !Glance(node.object, stored).has("/Parent");
}

// The copies of calculated fields are calculated too, in the order of their originals.
void calculate_copies(QPDFObjectHandle order, const std::map<ObjectId, QPDFObjectHandle>& copies) {
    if (!order.isArray()) return;
    // The vector is a snapshot, so the copies appended to `order` are not gone through themselves.
    for (const QPDFObjectHandle& field : order.getArrayAsVector()) {
        const auto copy = copies.find(id_of(field));
        // Direct fields share the empty id, under which the copy of another one may be found.
        if (field.isIndirect() && copy != copies.end()) order.appendItem(copy->second);
    }
}

}  // namespace

ObjectSet remove_widgets(const Document& document, const ObjectSet& widgets) {
    QPDFObjectHandle form = document.catalog().getKey("/AcroForm");
    if (!form.isDictionary() || widgets.empty()) return {};
    remove_xfa(form);
    ObjectSet removed = widgets;
    removed.erase(ObjectId{});  // stands for all that are written into the page itself
    // The order matters. The first pass empties /Kids arrays, so the second could not count them
    // down; it knows the emptied fields by what the first added to `removed`.
    for (const char* key : {"/Fields", "/CO"})
        Pruning(form.getKey(key), removed).run(form, key);
    return removed;
}

void remove_xfa(QPDFObjectHandle form) {
    form.removeKey("/XFA");
}

std::string field_name(QPDFObjectHandle field) {
    QPDFObjectHandle name = field.getKey("/T");
    return name.isString() ? decode_text(name.getStringValue()) : std::string();
}

void set_field_name(QPDFObjectHandle field, const std::string& name) {
    field.replaceKey("/T", text_object(name));
}

FieldNames::FieldNames(QPDFObjectHandle fields) {
    if (!fields.isArray()) return;
    for (QPDFObjectHandle field : fields.aitems()) {
        if (field.isDictionary()) taken_.emplace(field_name(field), 1);
    }
}

std::string FieldNames::take(const std::string& name) {
    const auto [entry, is_free] = taken_.emplace(name, 1);
    if (is_free) return name;
    std::string candidate;
    do {
        // With "Total" and "Total_2" taken, the number goes from 1 to 2, which is not free, and on
        // to 3: "Total_3". The number is kept, so the next call for "Total" begins with 4.
        candidate = name + "_" + std::to_string(++entry->second);
    } while (!taken_.emplace(candidate, 1).second);
    return candidate;
}

void add_copied_fields(const Document& document, const std::vector<CopiedWidget>& widgets) {
    QPDFObjectHandle form = document.catalog().getKey("/AcroForm");
    if (widgets.empty() || !form.isDictionary() || !form.getKey("/Fields").isArray()) return;
    remove_xfa(form);
    std::map<ObjectId, QPDFObjectHandle> copied_fields;  // by their originals
    std::map<ObjectId, FieldNames> names;                // by parent; {0, 0} for the form itself
    RenamedFields renamed;
    std::vector<QPDFObjectHandle> copies;  // widgets and fields

    // Puts a new field beside the original one, under a name that is free there.
    const auto place = [&](QPDFObjectHandle original, QPDFObjectHandle copy) {
        QPDFObjectHandle parent = original.getKey("/Parent");
        QPDFObjectHandle siblings =
            parent.isDictionary() ? parent.getKey("/Kids") : form.getKey("/Fields");
        if (!siblings.isArray()) return;
        // The names of a level are read from its array once; from then on take() keeps them up to
        // date.
        FieldNames& taken = names.try_emplace(id_of(parent), siblings).first->second;
        set_field_name(copy, taken.take(field_name(original)));
        siblings.appendItem(copy);
        // The whole name of the copy has to be read after its own part was set, or both would be
        // the same.
        const auto former = qualified_field_name(original), name = qualified_field_name(copy);
        if (former && name) renamed.emplace(*former, *name);
    };

    for (const auto& [original, copy] : widgets) {
        QPDFObjectHandle widget = original;
        QPDFObjectHandle field = widget.getKey("/Parent");
        copies.push_back(copy);
        // A widget with a name, or with no field above it, is a field itself. It is entered below
        // so that the calculation order can find its copy.
        if (widget.hasKey("/T") || !field.isDictionary()) {
            place(widget, copy);
            if (widget.isIndirect()) copied_fields.emplace(id_of(widget), copy);
            continue;
        }
        // Copied widgets of one field share one new field, so the buttons of a group still belong
        // together.
        auto entry = copied_fields.find(id_of(field));
        if (entry == copied_fields.end()) {
            QPDFObjectHandle new_field = document.qpdf().makeIndirectObject(field.shallowCopy());
            // The shallow copy would go on listing the original widgets as its own.
            new_field.replaceKey("/Kids", QPDFObjectHandle::newArray());
            place(field, new_field);
            copies.push_back(new_field);
            entry = copied_fields.emplace(id_of(field), new_field).first;
        }
        entry->second.getKey("/Kids").appendItem(copy);
        QPDFObjectHandle(copy).replaceKey("/Parent", entry->second);
    }
    // Waits until the last widget is placed, because a script may name a field that is copied
    // after its own.
    follow_renamed_fields(copies, renamed);
    calculate_copies(form.getKey("/CO"), copied_fields);
}

void state_parents(const Document& document) {
    // An object that hangs in several places comes once in `nodes`, so it gets the parent under
    // which it was first met.
    const std::vector<FieldNode> nodes = form_nodes(document);
    for (const FieldNode& node : nodes) {
        if (!lacks_parent(node)) continue;
        QPDFObjectHandle(node.object).replaceKey("/Parent", nodes[*node.parent].object);
    }
}

bool states_parents(const Document& document) {
    return std::ranges::none_of(form_nodes(document), [&](const FieldNode& node) {
        return lacks_parent(node, document.stored());
    });
}

}  // namespace orvan::pdfobj
