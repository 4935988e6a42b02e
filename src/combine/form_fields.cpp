/*
 * Edits the form of a document in place when its pages are removed, copied or carried elsewhere.
 * Pruning walks the field tree and drops listed widgets, with parents that lose their last kid.
 * add_copied_fields() goes the other way and hangs copied widgets under new fields, whose names
 * come from free_field_name(). clear_signatures() walks the same tree with a stack of its own.
 */
#include "form_fields.h"

#include <map>

#include "pdfobj/text_string.h"

namespace orvan::combine {

using pdfobj::id_of;
using pdfobj::ObjectId;

namespace {

// Bounds the recursion between keep() and keep_some(); what lies deeper is kept unexamined.
constexpr int max_depth = 100;

// One pass down the tree, since most documents with fields have hundreds of them.
class Pruning {
  public:
    explicit Pruning(const ObjectSet& widgets) : widgets_(widgets) {}

    // False when nothing is left of the field.
    bool keep(QPDFObjectHandle field, int depth = 0) {
        if (field.isIndirect()) {
            if (widgets_.contains(id_of(field))) return false;
            // A field met again, through a second reference or a loop, counts as kept here; its
            // kids are dealt with by the visit that entered it first.
            if (!entered_.insert(id_of(field)).second) return true;
        }
        QPDFObjectHandle kids = field.isDictionary() ? field.getKey("/Kids") : field;
        // A field that has no kids to begin with stays. It falls away only when it had some and
        // keep_some() has taken them all.
        if (!kids.isArray() || kids.getArrayNItems() == 0 || depth > max_depth) return true;
        return keep_some(kids, depth);
    }

    bool keep_some(QPDFObjectHandle list, int depth = 0) {
        std::vector<QPDFObjectHandle> kept;
        for (QPDFObjectHandle field : list.aitems()) {
            if (keep(field, depth + 1)) kept.push_back(field);
        }
        // The array is written back only when something dropped out, so untouched lists stay as
        // they are.
        if (static_cast<int>(kept.size()) < list.getArrayNItems()) list.setArrayFromVector(kept);
        return !kept.empty();
    }

  private:
    const ObjectSet& widgets_;
    ObjectSet entered_;
};

std::string field_name(QPDFObjectHandle field) {
    QPDFObjectHandle name = field.getKey("/T");
    return name.isString() ? pdfobj::decode_text(name.getStringValue()) : std::string();
}

}  // namespace

bool is_widget(QPDFObjectHandle annotation) {
    return annotation.isDictionary() && annotation.getKey("/Subtype").isNameAndEquals("/Widget");
}

void remove_widgets(const pdfobj::Document& document, const ObjectSet& widgets) {
    QPDFObjectHandle form = document.catalog().getKey("/AcroForm");
    if (!form.isDictionary() || widgets.empty()) return;
    for (const char* key : {"/Fields", "/CO"}) {
        QPDFObjectHandle list = form.getKey(key);
        if (list.isArray()) Pruning(widgets).keep_some(list);
    }
}

std::set<std::string> field_names(QPDFObjectHandle fields) {
    std::set<std::string> names;
    if (!fields.isArray()) return names;
    for (QPDFObjectHandle field : fields.aitems()) {
        if (field.isDictionary()) names.insert(field_name(field));
    }
    return names;
}

std::string free_field_name(const std::string& name, std::set<std::string>& taken) {
    std::string candidate = name;
    // insert() both tests and reserves the name. With Total and Total_2 taken, Total fails,
    // Total_2 fails and Total_3 is returned, already added for the next call.
    for (int number = 2; !taken.insert(candidate).second; ++number) {
        candidate = name + "_" + std::to_string(number);
    }
    return candidate;
}

void add_copied_fields(const pdfobj::Document& document, const std::vector<CopiedWidget>& widgets) {
    QPDFObjectHandle form = document.catalog().getKey("/AcroForm");
    if (!form.isDictionary() || !form.getKey("/Fields").isArray()) return;
    std::map<ObjectId, QPDFObjectHandle> copied_fields;  // of fields with several widgets

    // Puts a new field beside the original one, under a name that is free there.
    const auto place = [&](QPDFObjectHandle original, QPDFObjectHandle copy) {
        QPDFObjectHandle parent = original.getKey("/Parent");
        QPDFObjectHandle siblings =
            parent.isDictionary() ? parent.getKey("/Kids") : form.getKey("/Fields");
        if (!siblings.isArray()) return;
        // Read anew for each field, so that copies placed a moment ago count as taken too.
        std::set<std::string> taken = field_names(siblings);
        const std::string name = free_field_name(field_name(original), taken);
        copy.replaceKey("/T", QPDFObjectHandle::newString(pdfobj::encode_text(name)));
        siblings.appendItem(copy);
    };

    for (const auto& [original, copy] : widgets) {
        QPDFObjectHandle widget = original;
        // A widget with a /T of its own is field and widget in one, so its copy becomes the new
        // field directly. Otherwise the name belongs to the parent, which needs a copy as well.
        if (widget.hasKey("/T") || !widget.getKey("/Parent").isDictionary()) {
            place(widget, copy);
            continue;
        }
        QPDFObjectHandle field = widget.getKey("/Parent");
        auto entry = copied_fields.find(id_of(field));
        if (entry == copied_fields.end()) {
            QPDFObjectHandle new_field = document.qpdf().makeIndirectObject(field.shallowCopy());
            // The shallow copy still refers to the kids of the original. Without a fresh array,
            // the widgets appended below would land in the original field.
            new_field.replaceKey("/Kids", QPDFObjectHandle::newArray());
            place(field, new_field);
            entry = copied_fields.emplace(id_of(field), new_field).first;
        }
        // Widgets that share a parent also share its copy: three buttons of one field give one new
        // field with three kids.
        entry->second.getKey("/Kids").appendItem(copy);
        QPDFObjectHandle(copy).replaceKey("/Parent", entry->second);
    }
}

void clear_signatures(const pdfobj::Document& document) {
    QPDFObjectHandle form = document.catalog().getKey("/AcroForm");
    if (!form.isDictionary()) return;
    form.removeKey("/SigFlags");
    std::vector<QPDFObjectHandle> open{form.getKey("/Fields")};
    ObjectSet entered;
    while (!open.empty()) {
        QPDFObjectHandle list = open.back();
        open.pop_back();
        if (!list.isArray()) continue;
        for (QPDFObjectHandle field : list.aitems()) {
            if (!field.isDictionary()) continue;
            if (field.isIndirect() && !entered.insert(id_of(field)).second) continue;
            // Kids are queued before the type is tested, as signature fields may sit under a
            // parent that is not one.
            open.push_back(field.getKey("/Kids"));
            if (!field.getKey("/FT").isNameAndEquals("/Sig")) continue;
            field.removeKey("/V");
            field.removeKey("/Lock");
        }
    }
}

}  // namespace orvan::combine
