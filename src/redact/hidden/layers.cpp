#include "layers.h"

#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/shown_layers.h"
#include "wording.h"

namespace orvan::redact {

std::vector<QPDFObjectHandle> hidden_layers(const pdfobj::Document& document) {
    std::vector<QPDFObjectHandle> hidden;
    const pdfobj::ShownLayers shown(document);
    QPDFObjectHandle properties = pdfobj::entry_of(document.catalog(), "/OCProperties");
    for (const QPDFObjectHandle& layer : pdfobj::values_under(properties, "/OCGs")) {
        if (layer.isIndirect() && !shown.contains(layer)) hidden.push_back(layer);
    }
    return hidden;
}

std::string layer_name(QPDFObjectHandle layer) {
    const auto name = readable_text(pdfobj::entry_of(layer, "/Name"));
    return name ? shortened(*name) : "(unnamed layer)";
}

}  // namespace orvan::redact
