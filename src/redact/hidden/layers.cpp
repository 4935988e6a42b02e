#include "layers.h"

#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/object_set.h"
#include "wording.h"

namespace orvan::redact {

namespace {

pdfobj::ObjectSet references_in(QPDFObjectHandle list) {
    pdfobj::ObjectSet references;
    for (int i = 0; list.isArray() && i < list.getArrayNItems(); ++i)
        references.insert(pdfobj::id_of(list.getArrayItem(i)));
    return references;
}

}  // namespace

std::vector<QPDFObjectHandle> hidden_layers(const pdfobj::Document& document) {
    std::vector<QPDFObjectHandle> hidden;
    QPDFObjectHandle properties = pdfobj::entry_of(document.catalog(), "/OCProperties");
    QPDFObjectHandle layers = pdfobj::entry_of(properties, "/OCGs");
    QPDFObjectHandle at_opening = pdfobj::entry_of(properties, "/D");
    if (!layers.isArray() || !at_opening.isDictionary()) return hidden;
    const bool begins_hidden = at_opening.getKey("/BaseState").isNameAndEquals("/OFF");
    const pdfobj::ObjectSet exceptions =
        references_in(at_opening.getKey(begins_hidden ? "/ON" : "/OFF"));
    for (const QPDFObjectHandle& layer : layers.aitems()) {
        const bool is_exception = exceptions.contains(pdfobj::id_of(layer));
        if (layer.isIndirect() && begins_hidden != is_exception) hidden.push_back(layer);
    }
    return hidden;
}

std::string layer_name(QPDFObjectHandle layer) {
    const auto name = readable_text(pdfobj::entry_of(layer, "/Name"));
    return name ? shortened(*name) : "(unnamed layer)";
}

}  // namespace orvan::redact
