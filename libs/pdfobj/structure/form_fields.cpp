#include "form_fields.h"

#include "../text_string.h"

namespace orvan::pdfobj {

namespace {

constexpr int max_depth = 100;

// One pass down the tree, since most documents with fields have hundreds of them.
class Pruning {
  public:
    explicit Pruning(const ObjectSet& widgets) : removed_(widgets) {}

    bool keep_some(QPDFObjectHandle list, int depth = 0) {
        std::vector<QPDFObjectHandle> kept;
        for (QPDFObjectHandle field : list.aitems()) {
            if (keep(field, depth)) kept.push_back(field);
        }
        if (static_cast<int>(kept.size()) < list.getArrayNItems()) list.setArrayFromVector(kept);
        return !kept.empty();
    }

    ObjectSet take_removed() { return std::move(removed_); }

  private:
    // False when nothing is left of the field.
    bool keep(QPDFObjectHandle field, int depth) {
        if (removed_.contains(id_of(field))) return false;
        if (field.isIndirect() && !entered_.insert(id_of(field)).second) return true;
        QPDFObjectHandle kids = field.isDictionary() ? field.getKey("/Kids") : field;
        if (!kids.isArray() || kids.getArrayNItems() == 0 || depth > max_depth) return true;
        if (keep_some(kids, depth + 1)) return true;
        if (field.isIndirect()) removed_.insert(id_of(field));
        return false;
    }

    ObjectSet removed_;
    ObjectSet entered_;
};

}  // namespace

bool is_widget(QPDFObjectHandle annotation) {
    return annotation.isDictionary() && annotation.getKey("/Subtype").isNameAndEquals("/Widget");
}

ObjectSet remove_widgets(const Document& document, const ObjectSet& widgets) {
    QPDFObjectHandle form = document.catalog().getKey("/AcroForm");
    if (!form.isDictionary() || widgets.empty()) return {};
    remove_xfa(form);
    Pruning pruning(widgets);
    for (const char* key : {"/Fields", "/CO"}) {
        QPDFObjectHandle list = form.getKey(key);
        if (list.isArray()) pruning.keep_some(list);
    }
    return pruning.take_removed();
}

void remove_xfa(QPDFObjectHandle form) {
    form.removeKey("/XFA");
}

std::string field_name(QPDFObjectHandle field) {
    QPDFObjectHandle name = field.getKey("/T");
    return name.isString() ? decode_text(name.getStringValue()) : std::string();
}

void set_field_name(QPDFObjectHandle field, const std::string& name) {
    field.replaceKey("/T", QPDFObjectHandle::newString(encode_text(name)));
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
        candidate = name + "_" + std::to_string(++entry->second);
    } while (!taken_.emplace(candidate, 1).second);
    return candidate;
}

void add_copied_fields(const Document& document, const std::vector<CopiedWidget>& widgets) {
    QPDFObjectHandle form = document.catalog().getKey("/AcroForm");
    if (widgets.empty() || !form.isDictionary() || !form.getKey("/Fields").isArray()) return;
    remove_xfa(form);
    std::map<ObjectId, QPDFObjectHandle> copied_fields;  // of fields with several widgets
    std::map<ObjectId, FieldNames> names;                // by parent; {0, 0} for the form itself

    // Puts a new field beside the original one, under a name that is free there.
    const auto place = [&](QPDFObjectHandle original, QPDFObjectHandle copy) {
        QPDFObjectHandle parent = original.getKey("/Parent");
        QPDFObjectHandle siblings =
            parent.isDictionary() ? parent.getKey("/Kids") : form.getKey("/Fields");
        if (!siblings.isArray()) return;
        FieldNames& taken = names.try_emplace(id_of(parent), siblings).first->second;
        set_field_name(copy, taken.take(field_name(original)));
        siblings.appendItem(copy);
    };

    for (const auto& [original, copy] : widgets) {
        QPDFObjectHandle widget = original;
        QPDFObjectHandle field = widget.getKey("/Parent");
        if (widget.hasKey("/T") || !field.isDictionary()) {
            place(widget, copy);
            continue;
        }
        auto entry = copied_fields.find(id_of(field));
        if (entry == copied_fields.end()) {
            QPDFObjectHandle new_field = document.qpdf().makeIndirectObject(field.shallowCopy());
            new_field.replaceKey("/Kids", QPDFObjectHandle::newArray());
            place(field, new_field);
            entry = copied_fields.emplace(id_of(field), new_field).first;
        }
        entry->second.getKey("/Kids").appendItem(copy);
        QPDFObjectHandle(copy).replaceKey("/Parent", entry->second);
    }
}

void prepare_fields(const Document& document) {
    QPDFObjectHandle form = document.catalog().getKey("/AcroForm");
    if (!form.isDictionary()) return;
    form.removeKey("/SigFlags");
    std::vector<QPDFObjectHandle> open{form};  // whose fields are still to be seen
    ObjectSet entered;
    while (!open.empty()) {
        QPDFObjectHandle parent = open.back();
        open.pop_back();
        const bool is_form = parent.isSameObjectAs(form);
        QPDFObjectHandle list = parent.getKey(is_form ? "/Fields" : "/Kids");
        if (!list.isArray()) continue;
        for (QPDFObjectHandle field : list.aitems()) {
            if (!field.isDictionary()) continue;
            if (field.isIndirect() && !entered.insert(id_of(field)).second) continue;
            open.push_back(field);
            if (!is_form && !field.hasKey("/Parent")) field.replaceKey("/Parent", parent);
            const bool is_signed = field.getKey("/V").isDictionary();
            if (!is_signed && !field.getKey("/FT").isNameAndEquals("/Sig")) continue;
            field.removeKey("/V");
            field.removeKey("/Lock");
        }
    }
}

}  // namespace orvan::pdfobj
