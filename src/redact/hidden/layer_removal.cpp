#include "layer_removal.h"

#include <algorithm>

#include "layer_cut.h"
#include "layers.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/reachable_objects.h"
#include "pdfobj/resources.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "wording.h"

namespace orvan::redact {

namespace {

using pdfobj::entry_of;
using pdfobj::id_of;
using pdfobj::ObjectSet;

QPDFObjectHandle dictionary_of(QPDFObjectHandle object) {
    return object.isStream() ? object.getDict() : object;
}

std::string names_of(const std::vector<QPDFObjectHandle>& layers) {
    std::vector<std::string> names;
    for (const QPDFObjectHandle& layer : layers)
        names.push_back(layer_name(layer));
    std::ranges::sort(names);
    return "the layer " + sample_list(names);
}

void check_configurations(const pdfobj::Document& document, const ObjectSet& hidden) {
    QPDFObjectHandle properties = entry_of(document.catalog(), "/OCProperties");
    QPDFObjectHandle others = entry_of(properties, "/Configs");
    if (others.isArray() && others.getArrayNItems() > 0) {
        refuse_layers(
            "the document carries alternate layer configurations, and a layer this one hides may "
            "be shown by another");
    }
    QPDFObjectHandle rules = entry_of(entry_of(properties, "/D"), "/AS");
    if (!rules.isArray()) return;
    for (const QPDFObjectHandle& rule : rules.aitems()) {
        QPDFObjectHandle layers = entry_of(rule, "/OCGs");
        if (!layers.isArray()) continue;
        for (const QPDFObjectHandle& layer : layers.aitems()) {
            if (!hidden.contains(id_of(layer))) continue;
            refuse_layers(
                "an automatic-state rule can show one of these layers when the document is printed "
                "or exported");
        }
    }
}

// Finds out who names hidden layers. Allowed are the document's list of layers, and the lists by
// which contents name them.
class LayerReferences {
  public:
    LayerReferences(const pdfobj::Document& document, const ObjectSet& hidden)
        : document_(document), hidden_(hidden) {
        enter_configuration();
        for (const pdfobj::ObjectId& id : document.listed()) {
            pdfobj::for_each_part(document.object(id), [&](QPDFObjectHandle part) {
                QPDFObjectHandle list = entry_of(part, "/Properties");
                if (list.isIndirect() && list.isDictionary()) lists_.insert(id_of(list));
            });
        }
    }

    // The objects that hold lists with a hidden layer. Refuses all other mentions.
    ObjectSet naming_lists(const std::string& names) {
        ObjectSet naming;
        for (const pdfobj::ObjectId& id : document_.listed()) {
            if (configuration_.contains(id)) continue;
            QPDFObjectHandle object = document_.object(id);
            if (lists_.contains(id) && names_hidden(object)) naming.insert(id);
            pdfobj::for_each_part(object, [&](QPDFObjectHandle part) {
                if (lists_.contains(id) && id_of(part) == id) return;
                QPDFObjectHandle list = entry_of(part, "/Properties");
                if (!list.isIndirect() && names_hidden(list)) {
                    naming.insert(id);
                    own_lists_.push_back(list);
                }
                if (!names_hidden(part) || is_own_list(part)) return;
                refuse_layers(names + " is named by " + place_of(object, part));
            });
        }
        return naming;
    }

  private:
    void enter_configuration() {
        std::vector<QPDFObjectHandle> open{entry_of(document_.catalog(), "/OCProperties")};
        while (!open.empty()) {
            QPDFObjectHandle object = open.back();
            open.pop_back();
            const bool leads_away = object.isDictionaryOfType("/Page") ||
                                    object.isDictionaryOfType("/Pages") ||
                                    object.isDictionaryOfType("/Catalog");
            if (leads_away) continue;
            if (object.isIndirect() && !configuration_.insert(id_of(object)).second) continue;
            pdfobj::for_each_part(object, [&](QPDFObjectHandle part) {
                for (const QPDFObjectHandle& value : pdfobj::values_of(part))
                    if (value.isIndirect()) open.push_back(value);
            });
        }
    }

    bool names_hidden(QPDFObjectHandle part) const {
        const auto is_hidden = [&](const QPDFObjectHandle& item) {
            return item.isIndirect() && hidden_.contains(id_of(item));
        };
        if (part.isArray()) return std::ranges::any_of(part.getArrayAsVector(), is_hidden);
        return part.isDictionary() &&
               std::ranges::any_of(part.getDictAsMap(),
                                   [&](const auto& entry) { return is_hidden(entry.second); });
    }

    bool is_own_list(const QPDFObjectHandle& part) const {
        return std::ranges::any_of(
            own_lists_, [&](QPDFObjectHandle list) { return list.isSameObjectAs(part); });
    }

    static std::string place_of(QPDFObjectHandle object, QPDFObjectHandle part) {
        QPDFObjectHandle dictionary = dictionary_of(object);
        if (dictionary.isDictionaryOfType("/OCMD")) {
            return "a layer visibility expression, whose policy OrvanPDF does not read";
        }
        if (!entry_of(dictionary, "/OC").isNull() || !entry_of(part, "/OC").isNull()) {
            return "an object that is itself marked as optional content";
        }
        return "a place OrvanPDF does not know how to rewrite";
    }

    const pdfobj::Document& document_;
    const ObjectSet& hidden_;
    ObjectSet configuration_;
    ObjectSet lists_;                          // that are objects of their own
    std::vector<QPDFObjectHandle> own_lists_;  // those that stand in the resources themselves
};

// All pages, and the forms that they draw.
class Holders {
  public:
    explicit Holders(const pdfobj::Document& document) {
        std::size_t page_number = 0;
        for (const QPDFObjectHandle& page : pdfobj::read_pages(document)) {
            add({page, pdfobj::inherited(page, "/Resources"), ++page_number});
            add_resource_owners(page);
            // Grows while it is walked.
            for (std::size_t i = holders_.size() - 1; i < holders_.size(); ++i)
                add_forms(LayerHolder(holders_[i]));
        }
    }

    const std::vector<LayerHolder>& all() const { return holders_; }
    // Objects that can hold a list which goes for one of these.
    const ObjectSet& owners() const { return owners_; }

  private:
    void add(const LayerHolder& holder) {
        holders_.push_back(holder);
        for (const QPDFObjectHandle& owner :
             {holder.object, holder.resources, entry_of(holder.resources, "/Properties")})
            owners_.insert(id_of(owner));
    }

    // A page can have its resources from any node above it.
    void add_resource_owners(QPDFObjectHandle node) {
        for (int level = 0; level < 500 && node.isDictionary() && !node.hasKey("/Resources");
             ++level) {
            node = node.getKey("/Parent");
        }
        owners_.insert(id_of(node));
    }

    void add_forms(const LayerHolder& outer) {
        QPDFObjectHandle objects = entry_of(outer.resources, "/XObject");
        if (!objects.isDictionary()) return;
        for (const auto& [name, object] : objects.getDictAsMap()) {
            QPDFObjectHandle form = object;
            if (!form.isStream() || !form.getDict().getKey("/Subtype").isNameAndEquals("/Form") ||
                !entered_.insert(id_of(form)).second) {
                continue;
            }
            QPDFObjectHandle own = form.getDict().getKey("/Resources");
            add({form, own.isDictionary() ? own : outer.resources, outer.page_number});
        }
    }

    std::vector<LayerHolder> holders_;
    ObjectSet owners_;
    ObjectSet entered_;
};

// Takes every mention of the layers out of lists and dictionaries.
void forget_layers(const pdfobj::Document& document, const ObjectSet& hidden) {
    const auto is_hidden = [&](const QPDFObjectHandle& item) {
        return item.isIndirect() && hidden.contains(id_of(item));
    };
    const auto forget = [&](QPDFObjectHandle part) {
        if (part.isArray()) {
            std::vector<QPDFObjectHandle> items = part.getArrayAsVector();
            if (std::erase_if(items, is_hidden) > 0) part.setArrayFromVector(items);
            return;
        }
        for (const auto& [key, value] : part.getDictAsMap()) {
            if (is_hidden(value)) part.removeKey(key);
        }
    };
    pdfobj::for_each_part(document.catalog().getKey("/OCProperties"), forget);
    for (const pdfobj::ObjectId& id : document.listed())
        pdfobj::for_each_part(document.object(id), forget);
    QPDFObjectHandle layers = entry_of(entry_of(document.catalog(), "/OCProperties"), "/OCGs");
    if (!layers.isArray() || layers.getArrayNItems() == 0) {
        document.catalog().removeKey("/OCProperties");
    }
}

std::string content_of(const LayerHolder& holder) {
    if (!QPDFObjectHandle(holder.object).isStream()) {
        pdfobj::PageContent content = pdfobj::page_content(holder.object);
        if (!content.whole) refuse_unreadable_layers(holder.page_number);
        return std::move(content.text);
    }
    Bytes content;
    if (!pdfobj::append_decoded_data(content, holder.object)) {
        refuse_unreadable_layers(holder.page_number);
    }
    return std::string(as_text(content));
}

}  // namespace

void remove_hidden_layers(const pdfobj::Document& document, RemovedContent& removed,
                          pdfobj::FontTable& fonts) {
    const std::vector<QPDFObjectHandle> layers = hidden_layers(document);
    if (layers.empty()) return;
    ObjectSet hidden;
    for (const QPDFObjectHandle& layer : layers)
        hidden.insert(id_of(layer));
    const std::string names = names_of(layers);
    check_configurations(document, hidden);
    // An object of its own is told apart from the rest of the catalog.
    QPDFObjectHandle catalog = document.catalog();
    QPDFObjectHandle configuration = catalog.getKey("/OCProperties");
    if (!configuration.isIndirect()) {
        catalog.replaceKey("/OCProperties", document.qpdf().makeIndirectObject(configuration));
    }

    const ObjectSet naming = LayerReferences(document, hidden).naming_lists(names);
    const Holders holders(document);
    if (!std::ranges::includes(holders.owners(), naming)) {
        refuse_layers(names +
                      " is named from a stream OrvanPDF does not rewrite, so it cannot prove the "
                      "ranges that stream opens were cut");
    }
    for (const LayerHolder& holder : holders.all()) {
        QPDFObjectHandle list = entry_of(holder.resources, "/Properties");
        if (!list.isDictionary()) continue;
        const auto entries = list.getDictAsMap();
        const bool names_hidden = std::ranges::any_of(
            entries, [&](const auto& entry) { return hidden.contains(id_of(entry.second)); });
        if (!names_hidden) continue;
        std::set<long long> numbers;
        const std::string content = content_of(holder);
        const std::string shown = without_hidden_layers(content, holder, hidden, fonts, numbers);
        if (shown != content) removed.replace_content(holder.object, shown, numbers);
    }
    forget_layers(document, hidden);
}

}  // namespace orvan::redact
