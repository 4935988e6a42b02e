/*
 * Tells which layers a document hides, and takes them out together with what they paint.
 * remove_hidden_layers() checks the configurations, gathers the pages and forms, and has LayerScan
 * mark the hidden ranges in each content that can name such a layer. The rewritten contents are
 * handed to RemovedContent, and then the names of the layers are dropped from resources and
 * configuration. A last search through the reachable objects makes sure that no name is left.
 * Whatever can't be followed ends in an AppError, so that doubtful content is not passed over in
 * silence.
 */
#include "layers.h"

#include <algorithm>

#include "base/app_error.h"
#include "finding.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/reachable_objects.h"
#include "pdfobj/resources.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/shown_layers.h"
#include "redact/cutting/content_traces.h"
#include "redact/cutting/remaining_content.h"

namespace orvan::redact {

namespace {

using pdfobj::entry_of;
using pdfobj::id_of;
using pdfobj::ObjectSet;
using pdfobj::Operation;

// A page or form whose content can name layers.
struct LayerHolder {
    QPDFObjectHandle object;      // the page, or the form's stream
    QPDFObjectHandle resources;   // by which its names go
    std::size_t page_number = 0;  // from 1; where it is first drawn
};

[[noreturn]] void refuse_layers(const std::string& reason) {
    // The reason stands between a colon and a full stop, so callers write it in lower case and
    // without an end mark.
    throw AppError("OrvanPDF could not remove the hidden layers: " + reason +
                       ". The document was left unchanged.",
                   AppError::LayersNotRemoved);
}

[[noreturn]] void refuse_unreadable_layers(std::size_t page_number) {
    // Used for pages and forms alike; for a form, the number is that of the page on which it was
    // found first.
    refuse_layers("OrvanPDF could not read the contents of page " + std::to_string(page_number) +
                  ", so it cannot prove which parts of it belong to a layer");
}

// Finds what stands in hidden layers.
class LayerScan {
  public:
    // The three arguments are kept as references and have to outlive the scan.
    LayerScan(const std::string& content, const LayerHolder& holder, const ObjectSet& hidden)
        : content_(content), holder_(holder), hidden_(hidden) {}

    void run() {
        const bool is_whole = pdfobj::for_each_operation(content_, [this](const Operation& next) {
            visit(next);
            return true;
        });
        // Asked after the walk: when the reading broke off, the cuts found so far are incomplete
        // and must not be used.
        if (!is_whole) refuse_unreadable_layers(holder_.page_number);
        // A layer that is never closed has no certain end, so it is refused rather than cut to the
        // end of the content.
        if (!is_hidden_.empty()) refuse_unpaired();
    }

    ContentCuts cuts;  // but for texts
    CutSequences sequences;

  private:
    void visit(const Operation& operation) {
        const std::string_view name = operation.name;
        if (name == "BDC" || name == "BMC") {
            const bool begins_layer = names_hidden_layer(operation);
            // Without the layer's name, as the document forgets it.
            if (begins_layer) cuts.settings[operation.begin] = "/OC BMC";
            // Every opening adds an entry, also one that has nothing to do with layers, because
            // EMC does not say what it closes. A sequence inside a hidden one takes over its
            // state.
            is_hidden_.push_back(begins_layer || is_hidden());
            // The number of a sequence is its place among all openings, from 0. In "/Span BMC EMC
            // /OC /A BDC EMC" with /A hidden, the set holds 1 and not 0.
            if (is_hidden()) sequences.insert(sequence_count_);
            ++sequence_count_;
        } else if (name == "EMC") {
            if (is_hidden_.empty()) refuse_unpaired();
            is_hidden_.pop_back();
        } else if (pdfobj::builds_path(name)) {
            // The smallest offset since the last path ended, which is where the current path
            // begins: for operations at 40, 52 and 60 it stays 40.
            path_begin_ = std::min(path_begin_, operation.begin);
        } else if (name == "W" || name == "W*") {
            // Only noted, as the clip takes effect with the operator that ends the path.
            clips_ = true;
        } else if (pdfobj::ends_path(name) || name == "Do" || name == "sh" || name == "BI") {
            cut_shape(operation);
        }
    }

    // What it cuts off stays away from what comes later.
    void cut_shape(const Operation& operation) {
        // With "n" nothing is painted. Such a path is left in place even in a hidden layer, since
        // its clip can shape what is drawn after the layer.
        if (is_hidden() && operation.name != "n") {
            // The entry marks the operation as cut, and its clip is what has to stay. "0 0 5 5 re
            // W S" keeps "0 0 5 5 re W n"; without W the clip is empty.
            cuts.shapes[operation.begin].clip =
                clips_ ? content_.substr(path_begin_, operation.begin - path_begin_) + "n" : "";
        }
        // Images, forms and shadings end no path, so what is known of the path is kept for them.
        if (!pdfobj::ends_path(operation.name)) return;
        path_begin_ = content_.size();
        clips_ = false;
    }

    bool is_hidden() const { return !is_hidden_.empty() && is_hidden_.back(); }

    bool names_hidden_layer(const Operation& operation) const {
        const auto& operands = operation.operands;
        // Other kinds of marked content are no layers. Inside a hidden range the answer makes no
        // difference, so names there are not looked up and can't cause a refusal.
        if (is_hidden() || operation.name != "BDC" || operands.empty() || operands[0] != "/OC") {
            return false;
        }
        QPDFObjectHandle layer =
            operands.size() < 2 ? QPDFObjectHandle::newNull()
                                : pdfobj::resource(holder_.resources, "/Properties", operands[1]);
        // The set of hidden layers holds object ids, so a layer without one can't be judged. An
        // /OC without a second operand is turned into null above and refused here as well.
        if (!layer.isIndirect() || layer.isNull()) {
            refuse_layers("a marked range on page " + std::to_string(holder_.page_number) +
                          " does not name a layer the page declares, so OrvanPDF cannot tell whose "
                          "it is");
        }
        // A condition that names layers, an /OCMD, is not in the set and counts as shown here;
        // require_forgotten() refuses it later if it names a hidden layer.
        return hidden_.contains(pdfobj::id_of(layer));
    }

    [[noreturn]] void refuse_unpaired() const {
        refuse_layers("the marked-content ranges on page " + std::to_string(holder_.page_number) +
                      " do not pair up, so OrvanPDF cannot tell where a layer ends");
    }

    const std::string& content_;
    const LayerHolder& holder_;
    const ObjectSet& hidden_;
    // Each entry already covers the sequences around it, so the last one is enough to know the
    // state.
    std::vector<bool> is_hidden_;  // of the sequences that are open
    std::size_t sequence_count_ = 0;
    // The size of the content means that no path is open. It is read from content_, which
    // therefore has to be declared first.
    std::size_t path_begin_ = content_.size();
    bool clips_ = false;  // the path does
};

// The content without what hidden layers paint, as it looks the same. Adds the numbers that the
// document's structure has for these parts. Throws AppError when one can't be taken out alone.
std::string without_hidden_layers(const std::string& content, const LayerHolder& holder,
                                  const ObjectSet& hidden, pdfobj::FontTable& fonts,
                                  std::set<long long>& numbers) {
    LayerScan scan(content, holder, hidden);
    scan.run();
    // Reading a painting takes something with /Resources; this gives it the names the holder goes
    // by, also when a page inherits them or a form borrows them.
    QPDFObjectHandle named = QPDFObjectHandle::newDictionary({{"/Resources", holder.resources}});
    const pdfobj::PagePainting painting = pdfobj::read_painting(named, content, fonts);
    for (std::size_t i = 0; i < painting.texts.size(); ++i)
        if (scan.sequences.contains(static_cast<std::size_t>(painting.texts[i].mark)))
            scan.cuts.texts[i] = {};
    // Hidden ranges that paint nothing still count as cuts, because their openings were noted in
    // the settings.
    if (scan.cuts.empty()) return content;
    // merge() leaves entries that exist, so the openings already set to "/OC BMC" are not
    // overwritten.
    scan.cuts.settings.merge(silent_openings(named, content, scan.sequences, numbers));
    // Works on the unchanged content, to which all offsets in the cuts refer.
    return remaining_content(named, content, painting, scan.cuts, fonts);
}

std::string names_of(const std::vector<QPDFObjectHandle>& layers) {
    std::vector<std::string> names;
    for (const QPDFObjectHandle& layer : layers)
        names.push_back(layer_name(layer));
    // Puts the names into a fixed order for the message, of which sample_list() shows at most
    // four.
    std::ranges::sort(names);
    return "the layer " + sample_list(names);
}

void check_configurations(const pdfobj::Document& document, const ObjectSet& hidden) {
    QPDFObjectHandle properties = entry_of(document.catalog(), "/OCProperties");
    QPDFObjectHandle others = entry_of(properties, "/Configs");
    // Refused without reading them: each could turn on a layer that the default one turns off.
    if (others.isArray() && others.getArrayNItems() > 0) {
        refuse_layers(
            "the document carries alternate layer configurations, and a layer this one hides may "
            "be shown by another");
    }
    QPDFObjectHandle rules = entry_of(entry_of(properties, "/D"), "/AS");
    // Without such rules nothing switches layers by itself, and the check is done.
    if (!rules.isArray()) return;
    for (const QPDFObjectHandle& rule : rules.aitems()) {
        QPDFObjectHandle layers = entry_of(rule, "/OCGs");
        if (!layers.isArray()) continue;
        for (const QPDFObjectHandle& layer : layers.aitems()) {
            // Only rules for hidden layers matter; the others may stay.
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
    // Lasts for all pages, so each form is cut once, however many pages draw it, and forms that
    // draw each other end the walk.
    ObjectSet entered;
    std::size_t page_number = 0;
    for (const QPDFObjectHandle& page : pdfobj::read_pages(document)) {
        // The number is raised here and then used for all forms found below this page.
        holders.push_back({page, pdfobj::inherited(page, "/Resources"), ++page_number});
        // Grows while it is walked.
        for (std::size_t i = holders.size() - 1; i < holders.size(); ++i) {
            // Copied out of the vector, which can move when a form is added below.
            const QPDFObjectHandle resources = holders[i].resources;
            QPDFObjectHandle objects = entry_of(resources, "/XObject");
            if (!objects.isDictionary()) continue;
            for (auto& [name, form] : objects.getDictAsMap()) {
                if (!form.isFormXObject() || !entered.insert(id_of(form)).second) continue;
                QPDFObjectHandle own = form.getDict().getKey("/Resources");
                // Own resources come first; without them the form goes by those of its holder,
                // which may have been handed down in the same way.
                holders.push_back({form, own.isDictionary() ? own : resources, page_number});
            }
        }
    }
    return holders;
}

bool names_any(QPDFObjectHandle part, const ObjectSet& layers) {
    return std::ranges::any_of(pdfobj::values_of(part), [&](const QPDFObjectHandle& value) {
        // Only references count: a layer is the object itself, not a dictionary that looks like
        // it.
        return value.isIndirect() && layers.contains(id_of(value));
    });
}

void forget_layers(QPDFObjectHandle part, const ObjectSet& layers) {
    const auto is_one = [&](const QPDFObjectHandle& value) {
        return value.isIndirect() && layers.contains(id_of(value));
    };
    if (part.isArray()) {
        std::vector<QPDFObjectHandle> items = part.getArrayAsVector();
        // Changes were made to a copy of the items, so the array is set again, but only if one of
        // them was a layer.
        if (std::erase_if(items, is_one) > 0) part.setArrayFromVector(items);
    } else if (part.isDictionary()) {
        // The loop runs over a copy of the entries, which makes it possible to remove keys on the
        // way.
        for (const auto& [key, value] : part.getDictAsMap())
            if (is_one(value)) part.removeKey(key);
    }
}

// The document's own list of layers, with all that it is made of.
void forget_in_configuration(const pdfobj::Document& document, const ObjectSet& layers) {
    ObjectSet entered;
    pdfobj::enter_objects({document.catalog().getKey("/OCProperties")}, entered,
                          [&](QPDFObjectHandle object) {
                              // From a page or the catalog the walk would get to the whole
                              // document and take out names that require_forgotten() is meant to
                              // refuse.
                              const bool leads_away = object.isDictionaryOfType("/Page") ||
                                                      object.isDictionaryOfType("/Pages") ||
                                                      object.isDictionaryOfType("/Catalog");
                              if (!leads_away) forget_layers(object, layers);
                              return !leads_away;
                          });
    // Looked up again after the walk. If no layer is left in the list, the configuration has
    // nothing to speak of and is removed whole.
    QPDFObjectHandle left = entry_of(document.catalog().getKey("/OCProperties"), "/OCGs");
    if (!left.isArray() || left.getArrayNItems() == 0)
        document.catalog().removeKey("/OCProperties");
}

// Whatever else names a layer could show it in a way that is not followed here.
void require_forgotten(const pdfobj::Document& document, const ObjectSet& layers,
                       const std::string& names) {
    // Taken only now, after the cleaning, so that a name found here is one that no earlier step
    // knew of.
    const std::vector<QPDFObjectHandle> objects = pdfobj::reachable_objects(document);
    for (const QPDFObjectHandle& object : objects) {
        pdfobj::for_each_part(object, [&](const QPDFObjectHandle& part) {
            // Such a name belongs to the resources of content that was not among the holders, like
            // a pattern or the appearance of an annotation.
            if (!names_any(entry_of(part, "/Properties"), layers)) return;
            refuse_layers(
                names +
                " is named from a stream OrvanPDF does not rewrite, so it cannot prove the "
                "ranges that stream opens were cut");
        });
    }
    // Starts over with all objects, so that the message about /Properties comes first even if
    // another kind of name stands in an earlier object.
    for (const QPDFObjectHandle& object : objects) {
        pdfobj::for_each_part(object, [&](const QPDFObjectHandle& part) {
            if (!names_any(part, layers)) return;
            const bool is_condition = pdfobj::entries_of(object).isDictionaryOfType("/OCMD");
            const bool is_optional = !entry_of(pdfobj::entries_of(object), "/OC").isNull() ||
                                     !entry_of(part, "/OC").isNull();
            // The kinds are tried in this order, and the last one takes whatever is left; each of
            // them refuses.
            refuse_layers(names + " is named by " +
                          (is_condition  ? "a layer visibility expression, whose policy OrvanPDF "
                                           "does not read"
                           : is_optional ? "an object that is itself marked as optional content"
                                         : "a place OrvanPDF does not know how to rewrite"));
        });
    }
}

std::string content_of(const LayerHolder& holder) {
    // Pages are dictionaries and forms are streams, which decides how the content is read.
    if (!QPDFObjectHandle(holder.object).isStream()) {
        pdfobj::PageContent content = pdfobj::page_content(holder.object);
        // Content that was read in part could hide the beginning or the end of a layer, so it is
        // refused.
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

std::vector<QPDFObjectHandle> hidden_layers(const pdfobj::Document& document) {
    std::vector<QPDFObjectHandle> hidden;
    const pdfobj::ShownLayers shown(document);
    QPDFObjectHandle properties = pdfobj::entry_of(document.catalog(), "/OCProperties");
    for (const QPDFObjectHandle& layer : pdfobj::values_under(properties, "/OCGs")) {
        // Keeps the order of /OCGs. Layers without an object id are passed over, as nothing else
        // could refer to them and the cutting goes by ids.
        if (layer.isIndirect() && !shown.contains(layer)) hidden.push_back(layer);
    }
    return hidden;
}

std::string layer_name(QPDFObjectHandle layer) {
    const auto name = readable_text(pdfobj::entry_of(layer, "/Name"));
    // A name that is missing or all white space gets the substitute, so a report never shows an
    // empty place.
    return name ? shortened(*name) : "(unnamed layer)";
}

void remove_hidden_layers(const pdfobj::Document& document, RemovedContent& removed,
                          pdfobj::FontTable& fonts) {
    const std::vector<QPDFObjectHandle> layers = hidden_layers(document);
    // Nothing is checked or changed for a document that hides no layer, even if it has alternate
    // configurations.
    if (layers.empty()) return;
    const ObjectSet hidden = pdfobj::ids_of(layers);
    const std::string names = names_of(layers);
    // Stands before all changes, since the configuration alone can rule the removal out.
    check_configurations(document, hidden);
    const std::vector<LayerHolder> holders = layer_holders(document);
    for (const LayerHolder& holder : holders) {
        // Content finds layers only through /Properties of its resources, so the other holders
        // need not be read or cut.
        if (!names_any(entry_of(holder.resources, "/Properties"), hidden)) continue;
        std::set<long long> numbers;
        const std::string content = content_of(holder);
        const std::string shown = without_hidden_layers(content, holder, hidden, fonts, numbers);
        // Equal content means that no cut was made, and the holder keeps the content it has.
        if (shown != content) removed.replace_content(holder.object, shown, numbers);
    }
    // Waits until all holders are rewritten: pages and forms may share one dictionary, and a name
    // taken out too early would make the scan refuse the next of them.
    for (const LayerHolder& holder : holders) {
        QPDFObjectHandle own = pdfobj::entries_of(holder.object).getKey("/Resources");
        for (const QPDFObjectHandle& resources : {holder.resources, own})
            forget_layers(entry_of(resources, "/Properties"), hidden);
    }
    forget_in_configuration(document, hidden);
    // Comes after everything that forgets names, as it takes any that is left as a reason to
    // refuse.
    require_forgotten(document, hidden, names);
}

}  // namespace orvan::redact
