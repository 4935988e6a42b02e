/*
 * Works out which layers the window shows and makes a document's default settings say the same.
 * ShownLayers takes the lists of the configuration in force once, when it is built, but reads the
 * entries of a layer or condition at each question. settle_layers first gives numbers to nested
 * layers and drops expressions, then compares each layer with the settings, and rewrites these
 * only if something differs or is left to viewers.
 */
#include "shown_layers.h"

#include <algorithm>
#include <array>

#include "dictionary_parts.h"

namespace orvan::pdfobj {

namespace {

// `otherwise` decides when there is no /Intent: a layer without one is for the screen, an entry of
// /Configs is not.
bool is_for_screen(QPDFObjectHandle holder, bool otherwise) {
    const auto names_screen = [](QPDFObjectHandle intent) {
        return intent.isNameAndEquals("/View") || intent.isNameAndEquals("/All");
    };
    const auto intents = values_under(holder, "/Intent");
    return intents.empty() ? otherwise : std::ranges::any_of(intents, names_screen);
}

bool is_layer(QPDFObjectHandle object) {
    return entry_of(object, "/Type").isNameAndEquals("/OCG");
}

// Only what has a number can be listed, and not all viewers know conditions on several layers. True
// when there was such a condition: then the window may show something else from now on.
bool settle_mentions(const Document& document, QPDFObjectHandle holder) {
    bool had_condition = false;
    const auto visit = [&](const QPDFObjectHandle& value, const auto& replace) {
        // What is indirect gets its own turn in the loop of settle_layers, so circles of
        // references can't trap the recursion.
        if (value.isIndirect()) return;
        if (is_layer(value))
            replace(document.qpdf().makeIndirectObject(value));
        else
            had_condition |= settle_mentions(document, value);
    };
    if (holder.isStream()) holder = holder.getDict();
    if (holder.isDictionaryOfType("/OCMD")) {
        had_condition = holder.hasKey("/VE");
        // Without its expression, the condition rests on its /OCGs and /P alone.
        holder.removeKey("/VE");
    }
    if (holder.isDictionary()) {
        for (const auto& [key, value] : holder.getDictAsMap())
            visit(value, [&](const auto& layer) { holder.replaceKey(key, layer); });
    }
    for (int i = 0; holder.isArray() && i < holder.getArrayNItems(); ++i)
        visit(holder.getArrayItem(i), [&](const auto& layer) { holder.setArrayItem(i, layer); });
    return had_condition;
}

// Whether the layer itself lets viewers decide, by what they do with it or who looks at it.
bool has_wishes(QPDFObjectHandle layer, bool is_shown) {
    if (!is_for_screen(layer, true)) return true;
    QPDFObjectHandle usage = entry_of(layer, "/Usage");
    for (const std::string use : {"/View", "/Print", "/Export"}) {
        QPDFObjectHandle state = entry_of(entry_of(usage, use), use + "State");
        // A state that agrees with the window is no wish. A shown layer with /PrintState /OFF has
        // one, and so has a hidden layer with /PrintState /ON.
        if (!state.isNull() && state.isNameAndEquals("/OFF") == is_shown) return true;
    }
    return std::ranges::any_of(std::array{"/Zoom", "/Language", "/User"},
                               [&](const char* use) { return !entry_of(usage, use).isNull(); });
}

}  // namespace

bool settle_layers(const Document& document) {
    bool had_condition = false;
    for (const ObjectId id : document.listed())
        had_condition |= settle_mentions(document, document.object(id));
    const ShownLayers shown(document);
    QPDFObjectHandle properties = entry_of(document.catalog(), "/OCProperties");
    QPDFObjectHandle settings = entry_of(properties, "/D");
    const ObjectSet listed = ids_of(values_under(properties, "/OCGs"));
    const ObjectSet off = ids_of(values_under(settings, "/OFF"));
    bool is_settled = !had_condition && !entry_of(settings, "/BaseState").isNameAndEquals("/OFF");
    std::vector<QPDFObjectHandle> layers, hidden;
    for (QPDFObjectHandle& object : document.qpdf().getAllObjects()) {
        if (!is_layer(object)) continue;
        const bool is_shown = shown.contains(object);
        layers.push_back(object);
        if (!is_shown) hidden.push_back(object);
        // Being in /OFF must be the opposite of being shown, and a layer has to be in /OCGs for
        // the lists to apply to it.
        is_settled = is_settled && listed.contains(id_of(object)) &&
                     off.contains(id_of(object)) != is_shown && !has_wishes(object, is_shown);
    }
    if (is_settled) return false;
    // Every layer has been asked by now. Doing this earlier would change the answers, which depend
    // on both entries.
    for (QPDFObjectHandle& layer : layers) {
        layer.removeKey("/Usage");
        layer.removeKey("/Intent");
    }
    properties = dictionary_in(document.catalog(), "/OCProperties");
    properties.removeKey("/Configs");
    properties.replaceKey("/OCGs", QPDFObjectHandle::newArray(layers));
    settings = dictionary_in(properties, "/D");
    // Without /BaseState layers begin as on, so /OFF alone now tells which are hidden.
    for (const char* former : {"/BaseState", "/ON", "/AS", "/Intent"})
        settings.removeKey(former);
    settings.replaceKey("/OFF", QPDFObjectHandle::newArray(hidden));
    return true;
}

ShownLayers::ShownLayers(const Document& document) {
    QPDFObjectHandle properties = entry_of(document.catalog(), "/OCProperties");
    QPDFObjectHandle settings = entry_of(properties, "/D");
    // The first of the other configurations that is meant for the screen replaces /D as a whole,
    // its lists included. The list of layers still comes from the properties.
    for (const QPDFObjectHandle& other : values_under(properties, "/Configs")) {
        if (!is_for_screen(other, false)) continue;
        settings = other;
        break;
    }
    listed_ = ids_of(values_under(properties, "/OCGs"));
    on_ = ids_of(values_under(settings, "/ON"));
    off_ = ids_of(values_under(settings, "/OFF"));
    begin_hidden_ = entry_of(settings, "/BaseState").isNameAndEquals("/OFF");
}

// For a condition, an expression goes before the policy, and one without layers counts as shown.
// With A on and B off, /AnyOff and the default, any on, hold, while /AllOn and /AllOff do not.
bool ShownLayers::contains(QPDFObjectHandle layer) const {
    if (!layer.isDictionaryOfType("/OCMD")) return contains_one(layer);
    QPDFObjectHandle expression = layer.getKey("/VE"), policy = layer.getKey("/P");
    if (expression.isArray()) return meet(expression, 0);
    const std::vector<QPDFObjectHandle> layers = values_under(layer, "/OCGs");
    const auto is_shown = [&](const QPDFObjectHandle& one) { return contains_one(one); };
    if (layers.empty()) return true;
    if (policy.isNameAndEquals("/AllOn")) return std::ranges::all_of(layers, is_shown);
    if (policy.isNameAndEquals("/AllOff")) return std::ranges::none_of(layers, is_shown);
    if (policy.isNameAndEquals("/AnyOff")) return !std::ranges::all_of(layers, is_shown);
    return std::ranges::any_of(layers, is_shown);
}

// The order decides: a layer not meant for the screen is shown, then its own /ViewState overrides
// the lists, and one missing from /OCGs is shown. Only after that do the lists count, where /OFF
// wins over /ON.
bool ShownLayers::contains_one(QPDFObjectHandle layer) const {
    if (!is_for_screen(layer, true)) return true;
    QPDFObjectHandle use = entry_of(entry_of(layer, "/Usage"), "/View");
    QPDFObjectHandle own = entry_of(use, "/ViewState");
    if (!own.isNull()) return !own.isNameAndEquals("/OFF");
    const ObjectId id = id_of(layer);
    if (!listed_.contains(id)) return true;
    return !off_.contains(id) && (!begin_hidden_ || on_.contains(id));
}

// Evaluates an array with an operator first and its operands after it. For [/And A [/Not B]] with
// A on and B off, the inner part is true and so is the whole. Too deep, too short or with an
// unknown operator, a part counts as false, which a /Not around it turns into true.
bool ShownLayers::meet(QPDFObjectHandle expression, int depth) const {
    constexpr int deepest_expression = 32;
    if (depth > deepest_expression || expression.getArrayNItems() < 2) return false;
    const auto is_met = [&](int item) {
        QPDFObjectHandle part = expression.getArrayItem(item);
        return part.isArray() ? meet(part, depth + 1) : contains_one(part);
    };
    QPDFObjectHandle how = expression.getArrayItem(0);
    if (how.isNameAndEquals("/Not")) return !is_met(1);
    const bool needs_all = how.isNameAndEquals("/And");
    if (!needs_all && !how.isNameAndEquals("/Or")) return false;
    for (int item = 1; item < expression.getArrayNItems(); ++item) {
        // The first operand that settles the result ends the loop: a false one makes /And false, a
        // true one makes /Or true. If none does, the result is true for /And and false for /Or.
        if (is_met(item) != needs_all) return !needs_all;
    }
    return needs_all;
}

}  // namespace orvan::pdfobj
