/*
 * Takes hidden layers out of a document in a fixed order. First it refuses configurations that
 * could show such a layer after all. Then it lists the pages and the forms below them, and
 * rewrites the content of those whose resources name a hidden layer. Only after that are the
 * layers dropped from the resources and from /OCProperties, since the content finds its layers by
 * these names. Last, it searches all reachable objects and refuses if a hidden layer is still
 * named somewhere.
 */
#include "layer_removal.h"

#include <algorithm>

#include "layer_cut.h"
#include "layers.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/reachable_objects.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "wording.h"

namespace orvan::redact {

namespace {

using pdfobj::entry_of;
using pdfobj::id_of;
using pdfobj::ObjectSet;

// A stream keeps its entries in a dictionary beside its data; other objects are given back as they
// are.
QPDFObjectHandle dictionary_of(QPDFObjectHandle object) {
    return object.isStream() ? object.getDict() : object;
}

std::string names_of(const std::vector<QPDFObjectHandle>& layers) {
    std::vector<std::string> names;
    for (const QPDFObjectHandle& layer : layers)
        names.push_back(layer_name(layer));
    // Sorted, so that the message does not depend on the order in which the document lists its
    // layers.
    std::ranges::sort(names);
    return "the layer " + sample_list(names);
}

void check_configurations(const pdfobj::Document& document, const ObjectSet& hidden) {
    QPDFObjectHandle properties = entry_of(document.catalog(), "/OCProperties");
    QPDFObjectHandle others = entry_of(properties, "/Configs");
    // Any alternate configuration is enough to refuse, without a look at whether it shows one of
    // the hidden layers. An empty array is no obstacle.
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
            // A rule that names only layers that are shown does no harm here, as nothing of theirs
            // is cut.
            if (!hidden.contains(id_of(layer))) continue;
            refuse_layers(
                "an automatic-state rule can show one of these layers when the document is printed "
                "or exported");
        }
    }
}

// All pages, and the forms that they draw.
std::vector<LayerHolder> layer_holders(const pdfobj::Document& document) {
    std::vector<LayerHolder> holders;
    // Shared by all pages: a form that pages 1 and 3 draw is listed once, with page number 1, and
    // a form that draws itself does not keep the walk going.
    ObjectSet entered;
    std::size_t page_number = 0;
    for (const QPDFObjectHandle& page : pdfobj::read_pages(document)) {
        holders.push_back({page, pdfobj::inherited(page, "/Resources"), ++page_number});
        // Grows while it is walked.
        for (std::size_t i = holders.size() - 1; i < holders.size(); ++i) {
            // A copy, as push_back() below can move the holders while their resources are still in
            // use.
            const QPDFObjectHandle resources = holders[i].resources;
            QPDFObjectHandle objects = entry_of(resources, "/XObject");
            if (!objects.isDictionary()) continue;
            for (auto& [name, form] : objects.getDictAsMap()) {
                const bool is_new_form =
                    form.isStream() && form.getDict().getKey("/Subtype").isNameAndEquals("/Form") &&
                    entered.insert(id_of(form)).second;
                if (!is_new_form) continue;
                QPDFObjectHandle own = form.getDict().getKey("/Resources");
                // A form without resources of its own goes by those of the page or form through
                // which it was found first.
                holders.push_back({form, own.isDictionary() ? own : resources, page_number});
            }
        }
    }
    return holders;
}

// Looks at the direct values of one array or dictionary only; callers bring the deeper parts
// themselves.
bool names_any(QPDFObjectHandle part, const ObjectSet& layers) {
    return std::ranges::any_of(pdfobj::values_of(part), [&](const QPDFObjectHandle& value) {
        return value.isIndirect() && layers.contains(id_of(value));
    });
}

void forget_layers(QPDFObjectHandle part, const ObjectSet& layers) {
    const auto is_one = [&](const QPDFObjectHandle& value) {
        return value.isIndirect() && layers.contains(id_of(value));
    };
    if (part.isArray()) {
        std::vector<QPDFObjectHandle> items = part.getArrayAsVector();
        // The vector is a copy, so it has to be written back, which is done only when something
        // was taken out.
        if (std::erase_if(items, is_one) > 0) part.setArrayFromVector(items);
    } else if (part.isDictionary()) {
        // The map is a copy as well, so keys can be removed while it is walked.
        for (const auto& [key, value] : part.getDictAsMap())
            if (is_one(value)) part.removeKey(key);
    }
}

// The document's own list of layers, with all that it is made of.
void forget_in_configuration(const pdfobj::Document& document, const ObjectSet& layers) {
    std::vector<QPDFObjectHandle> open{document.catalog().getKey("/OCProperties")};
    ObjectSet entered;
    while (!open.empty()) {
        QPDFObjectHandle object = open.back();
        open.pop_back();
        // Pages and the catalog lead to the rest of the document. Going on from there would drop
        // names that require_forgotten() has to find and refuse.
        const bool leads_away = object.isDictionaryOfType("/Page") ||
                                object.isDictionaryOfType("/Pages") ||
                                object.isDictionaryOfType("/Catalog");
        // Only indirect objects can be met twice or form a cycle; direct ones have no id of their
        // own to remember.
        if (leads_away || (object.isIndirect() && !entered.insert(id_of(object)).second)) continue;
        // Before the values are read, so that the hidden layers themselves are not entered from
        // here.
        forget_layers(object, layers);
        for (const QPDFObjectHandle& value : pdfobj::values_of(object))
            open.push_back(value);
    }
    // With A and B listed and A hidden, /OCProperties stays for B. If both are hidden, nothing is
    // left to configure and the entry goes as a whole.
    QPDFObjectHandle left = entry_of(document.catalog().getKey("/OCProperties"), "/OCGs");
    if (!left.isArray() || left.getArrayNItems() == 0)
        document.catalog().removeKey("/OCProperties");
}

// Whatever else names a layer could show it in a way that is not followed here.
void require_forgotten(const pdfobj::Document& document, const ObjectSet& layers,
                       const std::string& names) {
    // Listed after the resources and the configuration were cleaned, so a hit is a name that
    // neither step has reached.
    const std::vector<QPDFObjectHandle> objects = pdfobj::reachable_objects(document);
    for (const QPDFObjectHandle& object : objects) {
        pdfobj::for_each_part(object, [&](const QPDFObjectHandle& part) {
            if (!names_any(entry_of(part, "/Properties"), layers)) return;
            refuse_layers(
                names +
                " is named from a stream OrvanPDF does not rewrite, so it cannot prove the "
                "ranges that stream opens were cut");
        });
    }
    // A second pass over all objects, so that a name below /Properties gets the more exact message
    // above, whichever object comes first.
    for (const QPDFObjectHandle& object : objects) {
        pdfobj::for_each_part(object, [&](const QPDFObjectHandle& part) {
            if (!names_any(part, layers)) return;
            // The condition is tested first: one that also has an /OC entry is still reported as a
            // condition.
            const bool is_condition = dictionary_of(object).isDictionaryOfType("/OCMD");
            const bool is_optional =
                !entry_of(dictionary_of(object), "/OC").isNull() || !entry_of(part, "/OC").isNull();
            refuse_layers(names + " is named by " +
                          (is_condition  ? "a layer visibility expression, whose policy OrvanPDF "
                                           "does not read"
                           : is_optional ? "an object that is itself marked as optional content"
                                         : "a place OrvanPDF does not know how to rewrite"));
        });
    }
}

std::string content_of(const LayerHolder& holder) {
    // A holder that is no stream is a page, whose content is put together by page_content().
    if (!QPDFObjectHandle(holder.object).isStream()) {
        pdfobj::PageContent content = pdfobj::page_content(holder.object);
        // Partly read content is refused as well, since a layer could begin or end in what is
        // lacking.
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
    // Without hidden layers the document is not touched, and none of the checks below can refuse
    // it.
    if (layers.empty()) return;
    ObjectSet hidden;
    for (const QPDFObjectHandle& layer : layers)
        hidden.insert(id_of(layer));
    const std::string names = names_of(layers);
    // Before the first change, as these refusals need nothing but the configuration.
    check_configurations(document, hidden);
    const std::vector<LayerHolder> holders = layer_holders(document);
    for (const LayerHolder& holder : holders) {
        // A holder whose resources name no hidden layer is not even read, so content that can't be
        // read does no harm there.
        if (!names_any(entry_of(holder.resources, "/Properties"), hidden)) continue;
        std::set<long long> numbers;
        const std::string content = content_of(holder);
        const std::string shown = without_hidden_layers(content, holder, hidden, fonts, numbers);
        // Replaced only when something was cut; the numbers go along to tell which parts of the
        // structure lost their content.
        if (shown != content) removed.replace_content(holder.object, shown, numbers);
    }
    // A loop of its own, as holders can share resources: the names must last until the last
    // content has been read.
    for (const LayerHolder& holder : holders) {
        QPDFObjectHandle own = dictionary_of(holder.object).getKey("/Resources");
        for (const QPDFObjectHandle& resources : {holder.resources, own})
            forget_layers(entry_of(resources, "/Properties"), hidden);
    }
    forget_in_configuration(document, hidden);
    // Must come last, as the names taken out just above would be found otherwise.
    require_forgotten(document, hidden, names);
}

}  // namespace orvan::redact
