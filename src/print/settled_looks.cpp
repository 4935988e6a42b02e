#include "settled_looks.h"

#include <algorithm>

#include "pdfobj/full_writer.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/object_set.h"

namespace orvan::print {

namespace {

using pdfobj::entry_of;

bool is_for_screen(QPDFObjectHandle holder, bool otherwise) {
    const auto names_screen = [](QPDFObjectHandle intent) {
        return intent.isNameAndEquals("/View") || intent.isNameAndEquals("/All");
    };
    const auto intents = pdfobj::values_under(holder, "/Intent");
    return intents.empty() ? otherwise : std::ranges::any_of(intents, names_screen);
}

bool is_layer(QPDFObjectHandle object) {
    return entry_of(object, "/Type").isNameAndEquals("/OCG");
}

// Which layers the window shows: as PDFium decides it.
class ShownLayers {
  public:
    explicit ShownLayers(const pdfobj::Document& document) {
        QPDFObjectHandle properties = entry_of(document.catalog(), "/OCProperties");
        QPDFObjectHandle settings = entry_of(properties, "/D");
        for (const QPDFObjectHandle& other : pdfobj::values_under(properties, "/Configs")) {
            if (!is_for_screen(other, false)) continue;
            settings = other;
            break;
        }
        listed_ = layers_under(properties, "/OCGs");
        on_ = layers_under(settings, "/ON");
        off_ = layers_under(settings, "/OFF");
        begin_hidden_ = entry_of(settings, "/BaseState").isNameAndEquals("/OFF");
    }

    bool contains(QPDFObjectHandle layer) const {
        if (!is_for_screen(layer, true)) return true;
        QPDFObjectHandle use = entry_of(entry_of(layer, "/Usage"), "/View");
        QPDFObjectHandle own = entry_of(use, "/ViewState");
        if (!own.isNull()) return !own.isNameAndEquals("/OFF");
        const pdfobj::ObjectId id = pdfobj::id_of(layer);
        if (!listed_.contains(id)) return true;
        return !off_.contains(id) && (!begin_hidden_ || on_.contains(id));
    }

  private:
    static pdfobj::ObjectSet layers_under(QPDFObjectHandle holder, const std::string& key) {
        pdfobj::ObjectSet layers;
        for (const QPDFObjectHandle& layer : pdfobj::values_under(holder, key))
            layers.insert(pdfobj::id_of(layer));
        return layers;
    }

    pdfobj::ObjectSet listed_, on_, off_;
    bool begin_hidden_ = false;
};

// Only what has a number can be listed.
void give_numbers_to_layers(const pdfobj::Document& document, QPDFObjectHandle holder) {
    const auto visit = [&](const QPDFObjectHandle& value, const auto& replace) {
        if (value.isIndirect()) return;
        if (is_layer(value))
            replace(document.qpdf().makeIndirectObject(value));
        else
            give_numbers_to_layers(document, value);
    };
    if (holder.isStream()) holder = holder.getDict();
    if (holder.isDictionary()) {
        for (const auto& [key, value] : holder.getDictAsMap())
            visit(value, [&](const auto& layer) { holder.replaceKey(key, layer); });
    }
    for (int i = 0; holder.isArray() && i < holder.getArrayNItems(); ++i)
        visit(holder.getArrayItem(i), [&](const auto& layer) { holder.setArrayItem(i, layer); });
}

void settle_layers(const pdfobj::Document& document) {
    for (const pdfobj::ObjectId id : document.listed())
        give_numbers_to_layers(document, document.object(id));
    const ShownLayers shown(document);
    std::vector<QPDFObjectHandle> layers, hidden;
    for (QPDFObjectHandle& object : document.qpdf().getAllObjects()) {
        if (!is_layer(object)) continue;
        layers.push_back(object);
        if (!shown.contains(object)) hidden.push_back(object);
    }
    for (QPDFObjectHandle& layer : layers) {
        layer.removeKey("/Usage");
        layer.removeKey("/Intent");
    }
    QPDFObjectHandle properties = QPDFObjectHandle::parse("<</D<</BaseState/ON>>>>");
    properties.replaceKey("/OCGs", QPDFObjectHandle::newArray(layers));
    properties.getKey("/D").replaceKey("/OFF", QPDFObjectHandle::newArray(hidden));
    document.catalog().replaceKey("/OCProperties", properties);
}

// Buttons, links and the signs of notes are there to be clicked on, and may keep off paper. What
// people have written is not, though many programs forget to say that it is to be printed.
bool is_to_be_clicked(QPDFObjectHandle annotation) {
    constexpr long long push_button = 1 << 16;  // no other field has this flag
    QPDFObjectHandle subtype = annotation.getKey("/Subtype"), flags = annotation.getKey("/Ff");
    if (flags.isNull()) flags = entry_of(annotation.getKey("/Parent"), "/Ff");
    return subtype.isNameAndEquals("/Link") || subtype.isNameAndEquals("/Text") ||
           (flags.isInteger() && (flags.getIntValue() & push_button) != 0);
}

void settle_annotations(const pdfobj::Document& document) {
    constexpr long long hidden = 2, printed = 4, not_on_screen = 32;
    for (QPDFObjectHandle page : pdfobj::read_pages(document)) {
        for (QPDFObjectHandle& annotation : pdfobj::values_under(page, "/Annots")) {
            if (!annotation.isDictionary()) continue;
            QPDFObjectHandle entry = annotation.getKey("/F");
            const long long flags = entry.isInteger() ? entry.getIntValue() : 0;
            const bool is_shown = (flags & (hidden | not_on_screen)) == 0 &&
                                  ((flags & printed) != 0 || !is_to_be_clicked(annotation));
            annotation.replaceKey(
                "/F", QPDFObjectHandle::newInteger(is_shown ? flags | printed : hidden));
        }
    }
}

}  // namespace

SharedBytes with_settled_looks(const SharedBytes& file) {
    const auto document = pdfobj::Document::open(file, {.leave_attachments_locked = true});
    if (as_text(*file).find("/OCG") != std::string_view::npos) settle_layers(document);
    settle_annotations(document);
    return share(pdfobj::write_document(document));
}

}  // namespace orvan::print
