/*
 * Brings all pages of one document into another, together with their form fields and layer
 * settings. import_pages() first prepares the source in memory, making links explicit and
 * detaching the pages, and then requests copies through one shared ObjectImport. Form and layers
 * go through the same import, so a field or layer used by a page is the same copy in the page and
 * in the catalog. The returned pages are filled, but the caller still has to place them in the
 * target's page tree.
 */
#include "page_import.h"

#include <string_view>

#include "destinations.h"
#include "form_fields.h"
#include "object_import.h"
#include "page_order.h"
#include "pdfobj/text_string.h"

namespace orvan::combine {

namespace {

QPDFObjectHandle dictionary_in(QPDFObjectHandle parent, const std::string& key) {
    QPDFObjectHandle value = parent.getKey(key);
    if (value.isDictionary()) return value;
    // A missing value or one of another type is replaced. What is returned sits in `parent`, so
    // entries added to it later show up there.
    return parent.replaceKeyAndGetNew(key, QPDFObjectHandle::newDictionary());
}

QPDFObjectHandle array_in(QPDFObjectHandle parent, const std::string& key) {
    QPDFObjectHandle value = parent.getKey(key);
    if (value.isArray()) return value;
    return parent.replaceKeyAndGetNew(key, QPDFObjectHandle::newArray());
}

// Names mean something else in the target, so every link states its page itself.
void make_links_explicit(const pdfobj::Document& source,
                         const std::vector<QPDFObjectHandle>& pages) {
    Destinations destinations(source);
    for (QPDFObjectHandle page : pages) {
        QPDFObjectHandle annotations = page.getKey("/Annots");
        if (!annotations.isArray()) continue;
        for (QPDFObjectHandle annotation : annotations.aitems()) {
            if (!annotation.isDictionary()) continue;
            if (!annotation.getKey("/Subtype").isNameAndEquals("/Link")) continue;
            QPDFObjectHandle destination = destinations.of(annotation);
            // Links that lead outside the document or to an unknown name come back as null and
            // keep their action.
            if (!destination.isArray()) continue;
            // Several links may resolve to the same array in the name table, so each gets its own.
            annotation.replaceKey("/Dest", destination.shallowCopy());
            annotation.removeKey("/A");
        }
    }
}

// Entries that the form hands down to its fields, which now get another form.
void keep_form_defaults(QPDFObjectHandle form, QPDFObjectHandle field) {
    for (const char* key : {"/DA", "/Q"}) {
        // A field's own value wins. Setting it on the top field is enough, as the kids inherit
        // from there.
        if (!field.hasKey(key) && form.hasKey(key)) field.replaceKey(key, form.getKey(key));
    }
}

void add_missing_entries(QPDFObjectHandle target, QPDFObjectHandle source, ObjectImport& import) {
    for (const auto& [key, value] : source.getDictAsMap()) {
        // What the target already has under this name stays, and the source's object is then not
        // copied for it.
        if (!target.hasKey(key)) target.replaceKey(key, import.copy(value));
    }
}

void import_form(const pdfobj::Document& target, const pdfobj::Document& source,
                 ObjectImport& import) {
    QPDFObjectHandle source_form = source.catalog().getKey("/AcroForm");
    if (!source_form.isDictionary()) return;
    QPDFObjectHandle source_fields = source_form.getKey("/Fields");
    // Leaving here keeps the target from getting an empty form.
    if (!source_fields.isArray() || source_fields.getArrayNItems() == 0) return;

    QPDFObjectHandle form = dictionary_in(target.catalog(), "/AcroForm");
    QPDFObjectHandle fields = array_in(form, "/Fields");
    // free_field_name() adds to this set, so the imported fields are told apart from each other as
    // well as from those of the target.
    std::set<std::string> taken = field_names(fields);
    for (QPDFObjectHandle field : source_fields.aitems()) {
        if (!field.isDictionary()) continue;
        keep_form_defaults(source_form, field);
        if (field.getKey("/T").isString()) {
            const std::string name = pdfobj::decode_text(field.getKey("/T").getStringValue());
            // If the target has Name, the imported field becomes Name_2. Full names are built from
            // the top down, so renaming the top field separates everything below it too.
            const std::string free_name = free_field_name(name, taken);
            if (free_name != name) {
                field.replaceKey("/T", QPDFObjectHandle::newString(pdfobj::encode_text(free_name)));
            }
        }
        fields.appendItem(import.copy(field));
    }
    QPDFObjectHandle resources = source_form.getKey("/DR");
    if (resources.isDictionary()) {
        QPDFObjectHandle target_resources = dictionary_in(form, "/DR");
        for (const auto& [kind, list] : resources.getDictAsMap()) {
            if (!QPDFObjectHandle(list).isDictionary()) continue;
            add_missing_entries(dictionary_in(target_resources, kind), list, import);
        }
    }
    QPDFObjectHandle order = source_form.getKey("/CO");
    // array_in() is called inside the loop, so an empty or missing order creates no /CO in the
    // target. Fields copied above are found again by their ids.
    for (int i = 0; order.isArray() && i < order.getArrayNItems(); ++i)
        array_in(form, "/CO").appendItem(import.copy(order.getArrayItem(i)));
    // Only ever switched on: a source without the flag must not take it from fields already in the
    // target.
    if (source_form.getKey("/NeedAppearances").isBool() &&
        source_form.getKey("/NeedAppearances").getBoolValue()) {
        form.replaceKey("/NeedAppearances", QPDFObjectHandle::newBool(true));
    }
}

void import_layer_list(QPDFObjectHandle target, QPDFObjectHandle source, const std::string& key,
                       ObjectImport& import) {
    QPDFObjectHandle list = source.getKey(key);
    for (int i = 0; list.isArray() && i < list.getArrayNItems(); ++i)
        array_in(target, key).appendItem(import.copy(list.getArrayItem(i)));
}

// Without this, layers that were switched off would show.
void import_layers(const pdfobj::Document& target, const pdfobj::Document& source,
                   ObjectImport& import) {
    QPDFObjectHandle layers = source.catalog().getKey("/OCProperties");
    if (!layers.isDictionary()) return;
    QPDFObjectHandle settings = layers.getKeyIfDict("/D");
    QPDFObjectHandle target_layers = dictionary_in(target.catalog(), "/OCProperties");
    QPDFObjectHandle target_settings = dictionary_in(target_layers, "/D");
    // Comes before the settings are looked at, as the layers must be listed even if the source has
    // no defaults for them.
    import_layer_list(target_layers, layers, "/OCGs", import);
    if (!settings.isDictionary()) return;
    for (const char* key : {"/OFF", "/Order", "/Locked", "/RBGroups", "/AS"})
        import_layer_list(target_settings, settings, key, import);
    if (!settings.getKey("/BaseState").isNameAndEquals("/OFF")) return;

    // All off but those that are named, where the target's rule is the other way round.
    std::set<pdfobj::ObjectId> on;
    QPDFObjectHandle named = settings.getKey("/ON");
    for (int i = 0; named.isArray() && i < named.getArrayNItems(); ++i)
        on.insert(pdfobj::id_of(named.getArrayItem(i)));
    QPDFObjectHandle all = layers.getKey("/OCGs");
    for (int i = 0; all.isArray() && i < all.getArrayNItems(); ++i) {
        // With layers A, B, C and only B named in /ON, A and C are added to the target's /OFF.
        if (on.contains(pdfobj::id_of(all.getArrayItem(i)))) continue;
        array_in(target_settings, "/OFF").appendItem(import.copy(all.getArrayItem(i)));
    }
}

}  // namespace

std::vector<QPDFObjectHandle> import_pages(const pdfobj::Document& target,
                                           const pdfobj::Document& source) {
    const std::vector<QPDFObjectHandle> pages = free_pages(source);
    // Changes the annotations of the source, so it has to come before their contents are copied.
    make_links_explicit(source, pages);
    reduce_to_pages(source);

    // Every page has its copy before the first is filled, so that links find theirs.
    ObjectImport import(target, source);
    std::vector<QPDFObjectHandle> copies;
    for (QPDFObjectHandle page : pages) {
        // ObjectImport stops at the catalog and the root of the page tree only, so a /Parent
        // naming another node would pull that in. /StructParents is a key into the source's
        // structure tree and means nothing in the target.
        for (const char* key : {"/Parent", "/StructParents", "/B"})
            page.removeKey(key);
        copies.push_back(import.copy(page));
    }
    // Both must run before finish(). They queue more objects, and the names and defaults that
    // import_form() sets on source fields reach the copies because those are filled only then.
    import_form(target, source, import);
    import_layers(target, source, import);
    import.finish();
    return copies;
}

}  // namespace orvan::combine
