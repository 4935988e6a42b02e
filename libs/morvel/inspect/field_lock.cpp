/*
 * Settles whether a signature's claim to lock all form fields can be relied on. On construction
 * the form's tree is walked once, each object whose place is ambiguous is dropped, and what
 * remains becomes a map from field or widget to its field. A later query looks up that owner and
 * requires its /Lock and the signature's one /Reference to agree in full. The document is kept by
 * reference and read again in each query, so it must outlive the object.
 */
#include "field_lock.h"

#include <algorithm>
#include <set>
#include <string_view>
#include <vector>

#include "../verify/form_field.h"

namespace morvel {

namespace {

using orvan::pdfobj::Document;
using orvan::pdfobj::id_of;
using orvan::pdfobj::ObjectId;

// The form's field tree as it is written down, with every object that is not clearly in one place.
class FieldTree {
  public:
    // Walks with a stack of its own, so deep nesting cannot exhaust the call stack. Doubt spreads
    // only at the end, once all links between parents and kids are known.
    explicit FieldTree(QPDFObjectHandle fields) {
        if (fields.isArray()) {
            for (const QPDFObjectHandle& field : fields.getArrayAsVector())
                add(field, {});
        } else {
            add(fields, {});
        }
        while (!open_.empty()) {
            // Copied before the pop, because enter() pushes kids onto the same vector.
            const Visit visit = open_.back();
            open_.pop_back();
            enter(visit.node, visit.parent);
        }
        spread_doubt();
    }

    // A pure widget belongs to its parent, any other node to itself: field 5 with pure widgets 6
    // and 7 gives 5→5, 6→5 and 7→5. Doubtful ids are left out, so a lookup finds no owner for
    // them.
    std::map<ObjectId, ObjectId> owners() const {
        std::map<ObjectId, ObjectId> owners;
        for (const auto& [id, node] : nodes_) {
            if (doubtful_.contains(id)) continue;
            owners[id] = node.pure_widget && node.parent ? *node.parent : id;
        }
        return owners;
    }

  private:
    struct Node {
        std::optional<ObjectId> parent;
        bool pure_widget = false;
    };
    struct Visit {
        QPDFObjectHandle node;
        std::optional<ObjectId> parent;
    };

    void add(QPDFObjectHandle node, std::optional<ObjectId> parent) {
        open_.push_back({node, parent});
    }

    void doubt(std::optional<ObjectId> id) {
        if (id) doubtful_.insert(*id);
    }

    void enter(QPDFObjectHandle node, std::optional<ObjectId> parent) {
        // A direct object has no id under which it could be doubted, so its parent takes the
        // doubt.
        if (!node.isIndirect()) return doubt(parent);
        const ObjectId id = id_of(node);
        if (parent) links_.emplace_back(*parent, id);
        if (!node.isDictionary()) {
            doubt(id);
            return doubt(parent);
        }
        const auto [known, is_new] = nodes_.try_emplace(id, Node{parent, is_pure_widget(node)});
        // Reached a second time: the node and both parents become doubtful. Returning before the
        // kids are added also ends the walk when /Kids form a loop.
        if (!is_new) {
            doubt(id);
            doubt(known->second.parent);
            return doubt(parent);
        }
        check_parent(node, id, parent);
        check_kids(node, id);
    }

    // /Parent must point back to the node whose /Kids led here; a root must have none and must not
    // be a bare widget. If 6 is reached through 5 but names 9, then 5, 6 and 9 are all doubted.
    void check_parent(QPDFObjectHandle node, ObjectId id, std::optional<ObjectId> parent) {
        QPDFObjectHandle stated = node.getKey("/Parent");
        const bool agrees = parent ? stated.isIndirect() && id_of(stated) == *parent
                                   : stated.isNull() && !is_pure_widget(node);
        if (agrees) return;
        doubt(id);
        doubt(parent);
        if (stated.isIndirect()) doubt(id_of(stated));
    }

    void check_kids(QPDFObjectHandle node, ObjectId id) {
        QPDFObjectHandle kids = node.getKey("/Kids");
        if (!kids.isArray()) return;
        int pure_widgets = 0;
        for (const QPDFObjectHandle& kid : kids.getArrayAsVector()) {
            if (QPDFObjectHandle(kid).isDictionary() && is_pure_widget(kid)) ++pure_widgets;
            add(kid, id);
        }
        // Kids must be all pure widgets or none: two widgets among three kids leave it open
        // whether the kids are fields.
        if (pure_widgets > 0 && pure_widgets < kids.getArrayNItems()) doubt(id);
    }

    // Doubt about one node is doubt about its whole tree.
    void spread_doubt() {
        std::multimap<ObjectId, ObjectId> neighbours;
        for (const auto& [parent, kid] : links_) {
            neighbours.emplace(parent, kid);
            neighbours.emplace(kid, parent);
        }
        std::vector<ObjectId> open(doubtful_.begin(), doubtful_.end());
        while (!open.empty()) {
            const auto [first, last] = neighbours.equal_range(open.back());
            open.pop_back();
            for (auto link = first; link != last; ++link) {
                // Only an id that is new to the set is queued, so this ends even on loops. Doubt
                // about kid 7 reaches its parent 5, and from there its sibling 6.
                if (doubtful_.insert(link->second).second) open.push_back(link->second);
            }
        }
    }

    std::vector<Visit> open_;
    std::map<ObjectId, Node> nodes_;
    std::vector<std::pair<ObjectId, ObjectId>> links_;
    std::set<ObjectId> doubtful_;
};

// The fixed form, digit, point, digit, lets versions be compared as strings; "1.10" is refused.
bool is_version(std::string_view text) {
    const auto digit = [](char c) { return c >= '0' && c <= '9'; };
    return text.size() == 3 && digit(text[0]) && text[1] == '.' && digit(text[2]);
}

// The higher of the header's version and the catalog's /Version counts: 1.4 with /1.7 gives 1.7.
// If either is malformed, no lock is recognised.
bool has_field_locks(const Document& document) {
    std::string version = document.qpdf().getPDFVersion();
    if (!is_version(version)) return false;
    QPDFObjectHandle newer = document.catalog().getKey("/Version");
    if (!newer.isNull()) {
        if (!newer.isName() || !is_version(newer.getName().substr(1))) return false;
        version = std::max(version, newer.getName().substr(1));
    }
    return version >= "1.5";
}

bool says(QPDFObjectHandle dictionary, const std::string& key, const std::string& name) {
    return dictionary.getKey(key).isNameAndEquals(name);
}

}  // namespace

FieldLocks::FieldLocks(const Document& document)
    : document_(document), recognised_(has_field_locks(document)) {
    QPDFObjectHandle form = document.catalog().getKey("/AcroForm");
    if (form.isDictionary()) owners_ = FieldTree(form.getKey("/Fields")).owners();
}

std::optional<ObjectId> FieldLocks::owner_of(QPDFObjectHandle node) const {
    const auto owner = owners_.find(id_of(node));
    if (owner == owners_.end()) return std::nullopt;
    return owner->second;
}

bool FieldLocks::locks_all(QPDFObjectHandle node, QPDFObjectHandle signature) const {
    const std::optional<ObjectId> owner = owner_of(node);
    if (!recognised_ || !owner) return false;
    // Read from the owner, since `node` may be only a widget of the field.
    QPDFObjectHandle lock = document_.object(*owner).getKey("/Lock");
    if (!lock.isDictionary() || !says(lock, "/Type", "/SigFieldLock") ||
        !says(lock, "/Action", "/All")) {
        return false;
    }
    QPDFObjectHandle references = signature.getKey("/Reference");
    // Exactly one reference: a second one, even a sound /DocMDP, makes the answer false.
    if (!references.isArray() || references.getArrayNItems() != 1) return false;
    QPDFObjectHandle reference = references.getArrayItem(0);
    if (!reference.isDictionary() || !says(reference, "/Type", "/SigRef") ||
        !says(reference, "/TransformMethod", "/FieldMDP")) {
        return false;
    }
    QPDFObjectHandle parameters = reference.getKey("/TransformParams");
    if (!parameters.isDictionary() || !says(parameters, "/Type", "/TransformParams") ||
        !says(parameters, "/Action", "/All") || !says(parameters, "/V", "/1.2")) {
        return false;
    }
    QPDFObjectHandle data = reference.getKey("/Data");
    return data.isNull() || (data.isIndirect() && id_of(data) == id_of(document_.catalog()));
}

}  // namespace morvel
