#include "layer_import.h"

#include <algorithm>

#include "dictionary_parts.h"
#include "object_set.h"

namespace orvan::pdfobj {

namespace {

void append_copies(QPDFObjectHandle target, QPDFObjectHandle source, const std::string& key,
                   ObjectImport& import) {
    QPDFObjectHandle list = source.getKey(key);
    for (int i = 0; list.isArray() && i < list.getArrayNItems(); ++i)
        if (QPDFObjectHandle copy = import.copy(list.getArrayItem(i)); !copy.isNull())
            array_in(target, key).appendItem(copy);
}

ObjectSet ids_in(QPDFObjectHandle list) {
    return list.isArray() ? ids_of(list.getArrayAsVector()) : ObjectSet();
}

// Lists of layers can have lists below them, each behind its title or with it. Without any layer
// they would only tell of others.
bool drop_mere_titles(QPDFObjectHandle list, int depth = 0) {
    // A list nested deeper than this counts as one without layers and is erased, which also bounds
    // the recursion.
    constexpr int deepest_list = 50;
    bool has_layers = false;
    // Goes from the end, so that erasing an item does not shift those still to be looked at.
    // Titles are neither lists nor layers: they stay, but do not keep their list alive.
    for (int i = list.getArrayNItems(); i > 0; --i) {
        QPDFObjectHandle item = list.getArrayItem(i - 1);
        const bool is_list = item.isArray();
        const bool is_used = item.isDictionary() ||
                             (is_list && depth < deepest_list && drop_mere_titles(item, depth + 1));
        if (is_list && !is_used) list.eraseItem(i - 1);
        has_layers |= is_used;
    }
    return has_layers;
}

bool starts_off(QPDFObjectHandle settings) {
    return settings.getKey("/BaseState").isNameAndEquals("/OFF");
}

}  // namespace

void import_layers(const Document& target, const Document& source, ObjectImport& import) {
    QPDFObjectHandle source_layers = source.catalog().getKey("/OCProperties");
    if (!source_layers.isDictionary() || !source_layers.getKey("/OCGs").isArray()) return;
    const std::vector<QPDFObjectHandle> groups = source_layers.getKey("/OCGs").getArrayAsVector();
    const auto is_used = [&](const QPDFObjectHandle& group) { return import.has_copied(group); };
    if (std::ranges::none_of(groups, is_used)) return;
    for (const QPDFObjectHandle& group : groups)
        if (!is_used(group)) import.stand_in(QPDFObjectHandle::newNull(), group);

    QPDFObjectHandle source_settings = dictionary_in(source_layers, "/D");
    // The list that matters is the one of exceptions to the base state: /ON where layers start
    // off, /OFF otherwise.
    const bool off_unless_named = starts_off(source_settings);
    const ObjectSet named = ids_in(source_settings.getKey(off_unless_named ? "/ON" : "/OFF"));

    QPDFObjectHandle layers = dictionary_in(target.catalog(), "/OCProperties");
    QPDFObjectHandle settings = dictionary_in(layers, "/D");
    const bool target_starts_off = starts_off(settings);
    for (const QPDFObjectHandle& group : groups) {
        QPDFObjectHandle copy = import.copy(group);
        if (copy.isNull()) continue;  // only pages that stay behind use it
        array_in(layers, "/OCGs").appendItem(copy);
        // Source starts off and the layer is in /ON: true != true, so it is on. Not in /ON: false
        // != true, so it is off.
        const bool is_off = named.contains(id_of(group)) != off_unless_named;
        // What agrees with the target's base state needs no entry there.
        if (is_off == target_starts_off) continue;
        array_in(settings, is_off ? "/OFF" : "/ON").appendItem(copy);
    }
    for (const char* key : {"/Order", "/Locked", "/RBGroups", "/AS"})
        append_copies(settings, source_settings, key, import);
    import.finish();
    if (settings.hasKey("/Order")) drop_mere_titles(settings.getKey("/Order"));
}

}  // namespace orvan::pdfobj
