#include "form_names.h"

#include <map>
#include <set>

#include "pdfobj/reachable_objects.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/field_tree.h"
#include "pdfobj/structure/form_fields.h"

namespace orvan::redact {

namespace {

using Change = std::function<std::optional<std::string>(const std::string&)>;

void change_field_names(QPDFObjectHandle top, const Change& change) {
    const std::vector<pdfobj::FieldNode> fields = pdfobj::read_field_tree(top);
    std::map<std::optional<std::size_t>, pdfobj::FieldNames> levels;
    for (const pdfobj::FieldNode& field : fields) {
        if (pdfobj::entry_of(field.object, "/T").isNull()) continue;
        const auto name = change(pdfobj::field_name(field.object));
        if (!name) continue;
        auto level = levels.find(field.parent);
        if (level == levels.end()) {
            QPDFObjectHandle siblings =
                field.parent ? pdfobj::entry_of(fields[*field.parent].object, "/Kids") : top;
            level = levels.emplace(field.parent, siblings).first;
        }
        pdfobj::set_field_name(field.object, level->second.take(*name));
    }
}

class States {
  public:
    explicit States(const Change& change) : change_(change) {}

    void change_in(QPDFObjectHandle field) {
        for (const char* key : {"/AS", "/V", "/DV"}) {
            QPDFObjectHandle state = field.getKey(key);
            if (!state.isName()) continue;
            const std::string name = changed(state.getName());
            if (name != state.getName()) field.replaceKey(key, QPDFObjectHandle::newName(name));
        }
        for (const char* key : {"/N", "/R", "/D"}) {
            QPDFObjectHandle pictures = pdfobj::entry_of(field.getKey("/AP"), key);
            if (!pictures.isDictionary()) continue;
            for (const auto& [state, picture] : pictures.getDictAsMap()) {
                const std::string name = changed(state);
                if (name == state) continue;
                pictures.removeKey(state);
                pictures.replaceKey(name, picture);
            }
        }
    }

  private:
    const std::string& changed(const std::string& state) {
        const auto [entry, is_new] = names_.emplace(state, state);
        const auto other = is_new && state != "/Off" ? change_(state) : std::nullopt;
        if (other) {
            entry->second = *other;
            while (!taken_.insert(entry->second).second)
                entry->second += '_';
        }
        return entry->second;
    }

    const Change& change_;
    std::map<std::string, std::string> names_;
    std::set<std::string> taken_;
};

}  // namespace

void change_form_names(const pdfobj::Document& document, const Change& change) {
    QPDFObjectHandle form = pdfobj::entry_of(document.catalog(), "/AcroForm");
    change_field_names(pdfobj::entry_of(form, "/Fields"), change);
    States states(change);
    for (QPDFObjectHandle object : pdfobj::reachable_objects(document)) {
        const bool is_field =
            object.isDictionary() && (object.hasKey("/FT") || object.hasKey("/AS"));
        if (is_field) states.change_in(object);
    }
}

}  // namespace orvan::redact
