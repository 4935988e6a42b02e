#include "revision_changes.h"

#include <algorithm>
#include <array>
#include <set>

#include "annotation_changes.h"
#include "drawn_fields.h"
#include "object_equality.h"

namespace morvel {

using orvan::pdfobj::Document;
using orvan::pdfobj::id_of;

namespace {

bool is_one_of(const std::string& key, std::initializer_list<std::string_view> keys) {
    return std::ranges::find(keys, key) != keys.end();
}

// Nothing goes and nothing changes, but entries may come.
bool may_extend_dictionary(QPDFObjectHandle before, QPDFObjectHandle after) {
    if (!before.isDictionary() || !after.isDictionary()) return before.isNull();
    return std::ranges::all_of(before.getKeys(), [&](const std::string& key) {
        return objects_equal(before.getKey(key), after.getKey(key));
    });
}

// New fields bring their fonts along, one level below the kinds of resource.
bool may_change_form_resources(QPDFObjectHandle before, QPDFObjectHandle after) {
    if (!before.isDictionary() || !after.isDictionary()) return before.isNull();
    return std::ranges::all_of(before.getKeys(), [&](const std::string& key) {
        QPDFObjectHandle old_list = before.getKey(key);
        QPDFObjectHandle new_list = after.getKey(key);
        return objects_equal(old_list, new_list) || may_extend_dictionary(old_list, new_list);
    });
}

bool may_change_form_entry(const std::string& key, QPDFObjectHandle before, QPDFObjectHandle after,
                           AnnotationJudge& annotations) {
    if (objects_equal(before, after) || key == "/SigFlags") return true;
    if (key == "/Fields") return annotations.may_extend_list(before, after);
    if (key == "/DR") return may_change_form_resources(before, after);
    if (!annotations.revision_is_signed()) return false;
    // How fields look that are filled in already is seen to by are_values_drawn_otherwise().
    if (key == "/DA" || key == "/Q") return before.isNull();
    // Fields that say other than they show would then show it.
    if (key == "/NeedAppearances") return !after.isBool() || !after.getBoolValue();
    return key == "/CO";
}

bool may_change_form(QPDFObjectHandle before, QPDFObjectHandle after,
                     AnnotationJudge& annotations) {
    if (before.isNull()) before = QPDFObjectHandle::newDictionary();
    if (!before.isDictionary() || !after.isDictionary()) return false;
    return std::ranges::all_of(keys_of_either(before, after), [&](const std::string& key) {
        return may_change_form_entry(key, before.getKey(key), after.getKey(key), annotations);
    });
}

// Pages and their parents: all stays but for annotations that may be added.
bool may_change_dictionary(QPDFObjectHandle before, QPDFObjectHandle after,
                           AnnotationJudge& annotations) {
    return std::ranges::all_of(keys_of_either(before, after), [&](const std::string& key) {
        QPDFObjectHandle old_value = before.getKey(key);
        QPDFObjectHandle new_value = after.getKey(key);
        return objects_equal(old_value, new_value) ||
               (key == "/Annots" && annotations.may_extend_list(old_value, new_value));
    });
}

// A new form field gets its place in the structure tree; what was there stays as it was.
bool may_extend_tags(QPDFObjectHandle before, QPDFObjectHandle after) {
    const auto as_array = [](QPDFObjectHandle value) {
        return value.isArray() || value.isNull() ? value : QPDFObjectHandle::newArray({value});
    };
    return extends_array(as_array(before), as_array(after), [](QPDFObjectHandle) { return true; });
}

bool may_change_tags(QPDFObjectHandle before, QPDFObjectHandle after) {
    return std::ranges::all_of(keys_of_either(before, after), [&](const std::string& key) {
        QPDFObjectHandle old_value = before.getKey(key);
        QPDFObjectHandle new_value = after.getKey(key);
        if (is_one_of(key, {"/ParentTreeNextKey", "/Limits"})) return true;
        if (key == "/ParentTree" && !new_value.isIndirect() && old_value.isDictionary()) {
            return new_value.isDictionary() && may_change_tags(old_value, new_value);
        }
        return objects_equal(old_value, new_value) ||
               (is_one_of(key, {"/K", "/Kids", "/Nums"}) && may_extend_tags(old_value, new_value));
    });
}

bool may_change_object(QPDFObjectHandle before, QPDFObjectHandle after, std::uint8_t uses,
                       AnnotationJudge& annotations) {
    if (same_object(before, after)) return true;
    if (uses == used_as_annotation && before.isArray()) {
        return annotations.may_extend_list(before, after);
    }
    if (uses == used_as_tags && before.isArray() && annotations.revision_is_signed()) {
        return may_extend_tags(before, after);
    }
    if (!before.isDictionary() || !after.isDictionary()) return false;
    switch (uses) {
        case used_as_annotation:
            return annotations.may_change(before, after);
        case used_as_form:
            return may_change_form(before, after, annotations);
        case used_as_form_resources:
            return may_change_form_resources(before, after);
        case used_as_form_resource_list:
            return may_extend_dictionary(before, after);
        case used_as_tags:
            return annotations.revision_is_signed() && may_change_tags(before, after);
        case used_in_structure:
            return may_change_dictionary(before, after, annotations);
        default:
            return false;
    }
}

class Judge {
  public:
    Judge(const RevisionView& before, const RevisionView& after, const ObjectUses& uses,
          RevisionInfo& info)
        : before_(before),
          after_(after),
          uses_(uses),
          info_(info),
          annotations_(info, after.document) {}

    void run(std::span<const std::uint32_t> changed) {
        check_encryption();
        const QPDFObjectHandle old_catalog = before_.document.catalog();
        const QPDFObjectHandle new_catalog = after_.document.catalog();
        const std::uint32_t old_root = id_of(old_catalog).number;
        const std::uint32_t new_root = id_of(new_catalog).number;
        // Some signing programs write the catalog under a new number each time.
        if (old_root != new_root || std::ranges::binary_search(changed, new_root)) {
            check_catalog(old_catalog, new_catalog);
        }
        for (const std::uint32_t number : changed) {
            if (number != old_root && number != new_root) check_object(number);
        }
        check_unreadable_objects();
        if (are_values_drawn_otherwise(before_.document, after_.document)) {
            object_to("fields show their values in another way");
        }
        if (info_.changes_allowed) annotations_.note_drawn_pages();
    }

  private:
    void object_to(const std::string& what) { info_.object_to(what); }

    // Its dictionary decides how every string and stream is decrypted.
    void check_encryption() {
        if (!before_.document.encrypted() && !after_.document.encrypted()) return;
        QPDFObjectHandle before = before_.document.trailer().getKey("/Encrypt");
        QPDFObjectHandle after = after_.document.trailer().getKey("/Encrypt");
        if (!objects_equal(before, after) || !same_object(before, after)) {
            object_to("the encryption was changed");
        }
    }

    void check_catalog(QPDFObjectHandle before, QPDFObjectHandle after) {
        for (const std::string& key : keys_of_either(before, after)) {
            QPDFObjectHandle old_value = before.getKey(key);
            QPDFObjectHandle new_value = after.getKey(key);
            if (objects_equal(old_value, new_value)) continue;
            auto& keys = old_value.isNull() ? info_.added_catalog_keys : info_.changed_catalog_keys;
            keys.push_back(key.substr(1));
            const bool harmless =
                is_one_of(key, {"/DSS", "/Extensions", "/Metadata", "/Version"}) ||
                (key == "/AcroForm" && may_change_form(old_value, new_value, annotations_));
            if (!harmless) object_to("the catalog's " + key + " was changed");
        }
    }

    void check_object(std::uint32_t number) {
        const std::uint8_t uses = uses_.uses(number);
        if (uses == 0) return;
        if (uses == used_by_field && may_change_value(number)) return;
        const std::string name = "object " + std::to_string(number);
        const auto before = before_.stored.find(number);
        const auto after = after_.stored.find(number);
        if (before.empty()) return object_to(name + ", which was missing, was added");
        if (after.size() != 1 || before.size() != 1 ||
            before[0].generation != after[0].generation) {
            return object_to(name + " was removed");
        }
        QPDFObjectHandle old_value = before_.document.object({number, before[0].generation});
        QPDFObjectHandle new_value = after_.document.object({number, after[0].generation});
        if (new_value.isNull() || !may_change_object(old_value, new_value, uses, annotations_)) {
            object_to(name + " was changed");
        }
    }

    // An appearance, say, that stands in an object of its own.
    bool may_change_value(std::uint32_t number) {
        const auto field = uses_.field_of(number);
        return field && annotations_.may_fill_in(before_.document.object(*field));
    }

    // An object that ran beyond the end of the signed revision can come to life in a longer file.
    void check_unreadable_objects() {
        for (const std::uint32_t number : uses_.unreadable()) {
            for (const StoredObject& object : after_.stored.find(number)) {
                if (after_.document.object({number, object.generation}).isNull()) continue;
                object_to("object " + std::to_string(number) + " has become readable");
            }
        }
    }

    const RevisionView& before_;
    const RevisionView& after_;
    const ObjectUses& uses_;
    RevisionInfo& info_;
    AnnotationJudge annotations_;
};

}  // namespace

void classify_revision(const RevisionView& before, const RevisionView& after,
                       const ObjectUses& uses, std::span<const std::uint32_t> changed,
                       RevisionInfo& info) {
    Judge(before, after, uses, info).run(changed);
    const std::vector<std::string>& added = info.added_catalog_keys;
    info.is_dss_update = info.changes_allowed && info.changed_catalog_keys.empty() &&
                         (added == std::vector<std::string>{"DSS"} ||
                          added == std::vector<std::string>{"DSS", "Extensions"});
}

}  // namespace morvel
