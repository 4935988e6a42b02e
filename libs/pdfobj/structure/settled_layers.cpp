/*
 * Compares what the window shows with the plain on and off lists, and can replace the layer
 * settings by ones that say just that. Both entry points first make each directly nested layer an
 * indirect object, because layers are told apart and listed by id. Only then do they build a
 * ShownLayers, which answers whether a layer is shown, and go through all objects for layers.
 */
#include "settled_layers.h"

#include <algorithm>

#include "dictionary_parts.h"
#include "object_set.h"
#include "shown_layers.h"

namespace orvan::pdfobj {

namespace {

bool is_layer(QPDFObjectHandle object) {
    return entry_of(object, "/Type").isNameAndEquals("/OCG");
}

// Only what has a number can be listed.
void give_numbers_to_layers(const Document& document, QPDFObjectHandle holder) {
    // Indirect values are not followed, as the callers go through the listed objects one by one.
    // This also keeps references that form a circle from leading to endless recursion.
    const auto visit = [&](const QPDFObjectHandle& value, const auto& replace) {
        if (value.isIndirect()) return;
        if (is_layer(value))
            replace(document.qpdf().makeIndirectObject(value));
        else
            give_numbers_to_layers(document, value);
    };
    if (holder.isStream()) holder = holder.getDict();
    if (holder.isDictionary()) {
        // The map is a copy, so replacing keys of the holder does not disturb the loop.
        for (const auto& [key, value] : holder.getDictAsMap())
            visit(value, [&](const auto& layer) { holder.replaceKey(key, layer); });
    }
    for (int i = 0; holder.isArray() && i < holder.getArrayNItems(); ++i)
        visit(holder.getArrayItem(i), [&](const auto& layer) { holder.setArrayItem(i, layer); });
}

}  // namespace

bool are_layers_settled(const Document& document) {
    for (const ObjectId id : document.listed())
        give_numbers_to_layers(document, document.object(id));
    QPDFObjectHandle settings = entry_of(entry_of(document.catalog(), "/OCProperties"), "/D");
    const bool begin_hidden = entry_of(settings, "/BaseState").isNameAndEquals("/OFF");
    const auto lists = [&](const char* key, QPDFObjectHandle layer) {
        return std::ranges::any_of(values_under(settings, key), [&](const auto& listed) {
            return id_of(listed) == id_of(layer);
        });
    };
    const ShownLayers shown(document);
    return std::ranges::all_of(document.qpdf().getAllObjects(), [&](QPDFObjectHandle object) {
        if (!is_layer(object)) return true;
        // /OFF wins over /ON, and /ON matters only where layers begin hidden. With /BaseState
        // /OFF, a layer in neither list is off, one in /ON alone is on, and one in both is off.
        const bool is_on = !lists("/OFF", object) && (!begin_hidden || lists("/ON", object));
        return is_on == shown.contains(object);
    });
}

void settle_layers(const Document& document) {
    for (const ObjectId id : document.listed())
        give_numbers_to_layers(document, document.object(id));
    const ShownLayers shown(document);
    std::vector<QPDFObjectHandle> layers, hidden;
    for (QPDFObjectHandle& object : document.qpdf().getAllObjects()) {
        if (!is_layer(object)) continue;
        layers.push_back(object);
        // This has to be asked before /Usage and /Intent are removed below, since the answer
        // depends on them.
        if (!shown.contains(object)) hidden.push_back(object);
    }
    for (QPDFObjectHandle& layer : layers) {
        layer.removeKey("/Usage");
        layer.removeKey("/Intent");
    }
    // The properties are built anew, so other configurations and automatic states go with the
    // former ones. With A shown and B hidden, /OCGs holds both, /OFF holds B, and /BaseState turns
    // A on.
    QPDFObjectHandle properties = QPDFObjectHandle::parse("<</D<</BaseState/ON>>>>");
    properties.replaceKey("/OCGs", QPDFObjectHandle::newArray(layers));
    properties.getKey("/D").replaceKey("/OFF", QPDFObjectHandle::newArray(hidden));
    QPDFObjectHandle former = entry_of(document.catalog(), "/OCProperties");
    QPDFObjectHandle names = entry_of(entry_of(former, "/D"), "/Order");  // as people find them
    if (!names.isNull()) properties.getKey("/D").replaceKey("/Order", names);
    document.catalog().replaceKey("/OCProperties", properties);
}

}  // namespace orvan::pdfobj
