/*
 * Carries fields that `import` has already copied into the target's form. Names that are taken
 * there get a number, and scripts and fonts follow. The steps depend on each other: calculations
 * are checked while scripts still use the source's names, and the form's defaults are written into
 * the fields before fonts are renamed, since those defaults name fonts.
 */
#include "form_import.h"

#include "dictionary_parts.h"
#include "field_scripts.h"
#include "field_tree.h"
#include "form_fields.h"
#include "script_import.h"

namespace orvan::pdfobj {

namespace {

using FontNames = std::map<std::string, std::string>;  // in the source, in the target

// Entries that the form hands down to its fields, which now get another form.
void keep_form_defaults(QPDFObjectHandle form, QPDFObjectHandle field) {
    // A field's own entry wins. What it lacks has to be written into it now, because from the
    // target's form it would inherit other values.
    for (const char* key : {"/DA", "/Q"}) {
        if (!field.hasKey(key) && form.hasKey(key)) {
            field.replaceKey(key, form.getKey(key).shallowCopy());
        }
    }
}

bool is_same_font(QPDFObjectHandle a, QPDFObjectHandle b) {
    return a.isDictionary() && b.isDictionary() &&
           a.getKey("/BaseFont").unparse() == b.getKey("/BaseFont").unparse();
}

// Answers the fonts that had to take another name.
FontNames import_fonts(QPDFObjectHandle fonts, QPDFObjectHandle source_fonts,
                       ObjectImport& import) {
    FontNames new_names;
    for (const auto& [name, font] : source_fonts.getDictAsMap()) {
        std::string free_name = name;
        // Stops at a free name or at one that holds the same font. If /F1 is Courier in the target
        // and Times-Roman in the source, /F1_2 is tried next, and a Times-Roman already there is
        // used without another copy.
        for (int number = 2; fonts.hasKey(free_name); ++number) {
            if (is_same_font(fonts.getKey(free_name), font)) break;
            free_name = name + "_" + std::to_string(number);
        }
        if (!fonts.hasKey(free_name)) fonts.replaceKey(free_name, import.copy(font));
        if (free_name != name) new_names.emplace(name, free_name);
    }
    return new_names;
}

FontNames import_resources(QPDFObjectHandle form, QPDFObjectHandle source_form,
                           ObjectImport& import) {
    FontNames new_names;
    QPDFObjectHandle source_resources = source_form.getKey("/DR");
    if (!source_resources.isDictionary()) return new_names;
    QPDFObjectHandle resources = dictionary_in(form, "/DR");
    for (const auto& [kind, const_list] : source_resources.getDictAsMap()) {
        QPDFObjectHandle list = const_list;
        if (!list.isDictionary()) continue;
        QPDFObjectHandle target_list = dictionary_in(resources, kind);
        if (kind == "/Font") {
            new_names = import_fonts(target_list, list, import);
            continue;
        }
        // Unlike fonts, these are not renamed: where a name is taken, the target's entry stays.
        for (const auto& [name, value] : list.getDictAsMap()) {
            if (!target_list.hasKey(name)) target_list.replaceKey(name, import.copy(value));
        }
    }
    return new_names;
}

// "/F1 12 Tf 0 g": the font stands before its size.
std::string with_new_font(const std::string& appearance, const FontNames& new_names) {
    const std::size_t start = appearance.find('/');
    if (start == std::string::npos) return appearance;
    // With /F1 now /F1_2, the example has its name from 0 to 3 and becomes "/F1_2 12 Tf 0 g". The
    // slash belongs to the keys of the map. Where no blank follows, the name reaches to the end.
    const std::size_t end = std::min(appearance.find_first_of(" \t\r\n", start), appearance.size());
    const auto entry = new_names.find(appearance.substr(start, end - start));
    if (entry == new_names.end()) return appearance;
    return appearance.substr(0, start) + entry->second + appearance.substr(end);
}

// The fields with all that hangs below them.
std::vector<QPDFObjectHandle> with_kids(const std::vector<QPDFObjectHandle>& fields) {
    std::vector<QPDFObjectHandle> all;
    // The walk begins at a list such as /Fields, so the fields are put into a temporary array.
    for (const FieldNode& node : read_field_tree(QPDFObjectHandle::newArray(fields)))
        all.push_back(node.object);
    return all;
}

void rename_fonts(const std::vector<QPDFObjectHandle>& fields, const FontNames& new_names) {
    // Kids may have a /DA of their own, which names fonts of the source as well.
    for (QPDFObjectHandle field : with_kids(fields)) {
        QPDFObjectHandle appearance = field.getKey("/DA");
        if (!appearance.isString()) continue;
        field.replaceKey("/DA", QPDFObjectHandle::newString(
                                    with_new_font(appearance.getStringValue(), new_names)));
    }
}

}  // namespace

void import_form(const Document& target, const Document& source,
                 const std::vector<QPDFObjectHandle>& source_fields, ObjectImport& import) {
    QPDFObjectHandle source_form = source.catalog().getKey("/AcroForm");
    if (!source_form.isDictionary()) return;
    std::vector<QPDFObjectHandle> fields;
    for (QPDFObjectHandle original : source_fields) {
        // copy() is asked just for what has been copied before, so this brings no further fields
        // into the target.
        if (!original.isDictionary() || !import.has_copied(original)) continue;
        fields.push_back(import.copy(original));
    }
    // The target's form has not been touched yet, so without fields to add it stays as it was.
    if (fields.empty()) return;

    std::vector<QPDFObjectHandle> calculated;
    for (const QPDFObjectHandle& field : values_under(source_form, "/CO"))
        if (import.has_copied(field)) calculated.push_back(import.copy(field));
    if (!calculated.empty()) {
        // Names of source fields that do not come along. A calculation that reads one of them
        // ends, and its field leaves `calculated`.
        std::set<std::string> staying;
        for (const auto& [id, name] : field_names_by_object(source_form))
            if (!import.has_copied(source.object(id))) staying.insert(name);
        end_calculations(calculated, staying);
    }

    QPDFObjectHandle form = dictionary_in(target.catalog(), "/AcroForm");
    remove_xfa(form);
    QPDFObjectHandle target_fields = array_in(form, "/Fields");
    FieldNames names(target_fields);
    RenamedFields new_field_names;  // fields of one name stay one field
    for (QPDFObjectHandle field : fields) {
        keep_form_defaults(source_form, field);
        const std::string name = field_name(field);
        // Two source fields named "Sum" get one new name: the first takes "Sum_2", and the second
        // finds that in the map instead of taking "Sum_3".
        const auto [entry, is_first] = new_field_names.try_emplace(name);
        if (is_first) entry->second = names.take(name);
        if (entry->second != name) set_field_name(field, entry->second);
        target_fields.appendItem(field);
    }
    // Names that stayed the same need no change, so an import without clashes leaves the map empty
    // and skips the renaming in scripts.
    std::erase_if(new_field_names, [](const auto& entry) { return entry.first == entry.second; });
    if (!new_field_names.empty()) follow_renamed_fields(with_kids(fields), new_field_names);
    import_scripts(target, source, with_kids(fields), new_field_names, calculated, import);
    const FontNames new_names = import_resources(form, source_form, import);
    if (!new_names.empty()) rename_fonts(fields, new_names);

    // Calculations run in the order of /CO, so the imported ones come after the target's and keep
    // their own sequence.
    for (const QPDFObjectHandle& field : calculated)
        array_in(form, "/CO").appendItem(field);
    QPDFObjectHandle needs_appearances = source_form.getKey("/NeedAppearances");
    // This is only ever switched on: without a true value in the source, the target keeps its own
    // setting.
    if (needs_appearances.isBool() && needs_appearances.getBoolValue()) {
        form.replaceKey("/NeedAppearances", QPDFObjectHandle::newBool(true));
    }
    import.finish();
}

}  // namespace orvan::pdfobj
