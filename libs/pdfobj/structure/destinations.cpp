/*
 * Finds the page that a destination, action, link or bookmark leads to, and replaces page numbers
 * by page objects or names by the places they stand for. Lookups of names go through resolve,
 * which works on two maps filled from the document at the first need. They are not read again, so
 * the methods that remove names change the maps along with the document. Handles share their
 * objects, so an array changed through a map changes in the document too.
 */
#include "destinations.h"

#include <vector>

#include "name_tree.h"
#include "outline.h"

namespace orvan::pdfobj {

namespace {

bool goes_to_page(QPDFObjectHandle action) {
    return action.isDictionary() && action.getKey("/S").isNameAndEquals("/GoTo");
}

// All that follow from an annotation or bookmark.
std::vector<QPDFObjectHandle> actions_of(QPDFObjectHandle linking) {
    std::vector<QPDFObjectHandle> open{linking.getKey("/A")};
    if (linking.getKey("/AA").isDictionary()) {
        for (const auto& [event, action] : linking.getKey("/AA").getDictAsMap())
            open.push_back(action);
    }
    std::vector<QPDFObjectHandle> actions;
    // Chains of /Next can lead back to an earlier action. In a file such a loop passes through an
    // indirect object, so remembering those is enough to end it; it also lists an action once that
    // is reached by two ways.
    ObjectSet entered;
    while (!open.empty()) {
        QPDFObjectHandle action = open.back();
        open.pop_back();
        if (action.isIndirect() && !entered.insert(id_of(action)).second) continue;
        // /Next may hold several actions. They are taken from the end of the stack, so the result
        // is not in the order in which a viewer would run them.
        if (action.isArray()) {
            for (QPDFObjectHandle item : action.aitems())
                open.push_back(item);
        }
        if (!action.isDictionary()) continue;
        actions.push_back(action);
        open.push_back(action.getKey("/Next"));
    }
    return actions;
}

}  // namespace

void Destinations::name_page_objects(const std::vector<QPDFObjectHandle>& pages) {
    const auto name_object = [&](QPDFObjectHandle destination) {
        // Actions and some named destinations keep their array under /D. A name found there is
        // passed over, as the array it stands for is reached through the tables.
        if (destination.isDictionary()) destination = destination.getKey("/D");
        if (!destination.isArray() || destination.getArrayNItems() == 0) return;
        QPDFObjectHandle number = destination.getArrayItem(0);
        if (!number.isInteger() || number.getIntValue() < 0) return;
        const auto index = static_cast<std::size_t>(number.getIntValue());
        // With five pages, [2 /Fit] gets the third page's object, while [7 /Fit] stays as it is.
        // An array met again no longer starts with a number, so it is not changed twice. The pages
        // must still be in the order that the numbers refer to.
        if (index < pages.size()) destination.setArrayItem(0, pages[index]);
    };
    const auto name_objects_in = [&](QPDFObjectHandle linking) {
        name_object(linking.getKey("/Dest"));
        for (const QPDFObjectHandle& action : actions_of(linking))
            if (goes_to_page(action)) name_object(action);
    };
    // The loop below uses the maps directly and not through resolve, so they have to be filled
    // here.
    read_names();
    for (const auto* names : {&names_, &name_tree_})
        for (const auto& [name, destination] : *names)
            name_object(destination);
    for (const QPDFObjectHandle& bookmark : read_outline_items(document_))
        name_objects_in(bookmark);
    for (QPDFObjectHandle page : pages) {
        QPDFObjectHandle annotations = page.getKey("/Annots");
        if (!annotations.isArray()) continue;
        for (QPDFObjectHandle annotation : annotations.aitems())
            if (annotation.isDictionary()) name_objects_in(annotation);
    }
    QPDFObjectHandle opening = document_.catalog().getKey("/OpenAction");
    if (opening.isArray() || goes_to_page(opening)) name_object(opening);
}

QPDFObjectHandle Destinations::page_at(QPDFObjectHandle destination) {
    if (goes_to_page(destination)) destination = destination.getKey("/D");
    destination = resolve(destination);
    // An array from resolve has at least one item; null is passed on.
    return destination.isArray() ? destination.getArrayItem(0) : destination;
}

QPDFObjectHandle Destinations::page_of(QPDFObjectHandle linking) {
    // /Dest takes precedence where both keys are present.
    return page_at(linking.getKey(linking.hasKey("/Dest") ? "/Dest" : "/A"));
}

bool Destinations::is_on(QPDFObjectHandle destination, const ObjectSet& pages) {
    // Pages are compared by object, so one that is given by its number is recognised only after
    // name_page_objects has put the object in its place.
    return pages.contains(id_of(page_at(destination)));
}

bool Destinations::leads_to(QPDFObjectHandle linking, const ObjectSet& pages) {
    return pages.contains(id_of(page_of(linking)));
}

void Destinations::state_pages(QPDFObjectHandle annotation) {
    state_page(annotation, "/Dest");
    for (const QPDFObjectHandle& action : actions_of(annotation))
        if (goes_to_page(action)) state_page(action, "/D");
}

void Destinations::state_page_in(QPDFObjectHandle dictionary) {
    state_page(dictionary, "/Dest");
    if (goes_to_page(dictionary)) state_page(dictionary, "/D");
}

void Destinations::state_page(QPDFObjectHandle holder, const std::string& key) {
    QPDFObjectHandle destination = holder.getKey(key);
    if (!destination.isName() && !destination.isString()) return;
    destination = resolve(destination);
    if (destination.isArray()) {
        // A copy, so that later changes to this holder's place do not reach the table or others
        // that used the same name. The page in it remains the same object.
        holder.replaceKey(key, destination.shallowCopy());
    } else {
        // The name leads nowhere here, and left in place it could lead somewhere unintended in
        // another document.
        holder.removeKey(key);
    }
}

QPDFObjectHandle Destinations::resolve(QPDFObjectHandle destination) {
    if (destination.isName() || destination.isString()) {
        read_names();
        const bool is_name = destination.isName();
        // Names and strings are separate sets: the name /Intro and the string (Intro) may lead to
        // different pages. Keys in the first map have their slash, as getName returns it.
        const auto& names = is_name ? names_ : name_tree_;
        const auto entry =
            names.find(is_name ? destination.getName() : destination.getStringValue());
        if (entry == names.end()) return QPDFObjectHandle::newNull();
        destination = entry->second;
    }
    if (destination.isDictionary()) destination = destination.getKey("/D");
    // What stands under /D is not looked up again, so names cannot send this in circles. Callers
    // may rely on a first item.
    const bool is_place = destination.isArray() && destination.getArrayNItems() > 0;
    return is_place ? destination : QPDFObjectHandle::newNull();
}

// The type of each result tells its table, so it can be handed back to is_on as it is.
std::vector<QPDFObjectHandle> Destinations::names() {
    read_names();
    std::vector<QPDFObjectHandle> all;
    for (const auto& [name, destination] : names_)
        all.push_back(QPDFObjectHandle::newName(name));
    for (const auto& [name, destination] : name_tree_)
        all.push_back(QPDFObjectHandle::newString(name));
    return all;
}

void Destinations::remove_names() {
    document_.catalog().removeKey("/Dests");
    write_names(document_, "/Dests", {});
    // Otherwise names already read would still resolve.
    names_.clear();
    name_tree_.clear();
}

void Destinations::remove_names(const ObjectSet& pages) {
    read_names();
    const auto is_gone = [&](const auto& entry) { return is_on(entry.second, pages); };
    QPDFObjectHandle dictionary = document_.catalog().getKey("/Dests");
    // The document's dictionary is cleared first, while the map still has the names to remove.
    for (const auto& entry : names_) {
        if (is_gone(entry)) dictionary.removeKey(entry.first);
    }
    std::erase_if(names_, is_gone);
    // The tree is written anew as a whole, so it is left alone when none of its names went. The
    // map hands the rest over sorted by bytes, the order in which name trees are searched.
    if (std::erase_if(name_tree_, is_gone) == 0) return;
    std::vector<NamedObject> left;
    for (const auto& [name, destination] : name_tree_)
        left.push_back({name, destination});
    write_names(document_, "/Dests", left);
}

void Destinations::read_names() {
    // Set before reading, so that a document without names is not searched again at each lookup.
    if (std::exchange(names_read_, true)) return;
    QPDFObjectHandle catalog = document_.catalog();
    QPDFObjectHandle dictionary = catalog.getKey("/Dests");
    if (dictionary.isDictionary()) names_ = dictionary.getDictAsMap();

    // The prefix picks the free function instead of this method. Where a string occurs twice,
    // emplace keeps the first.
    for (const auto& [name, object] : pdfobj::read_names(document_, "/Dests"))
        name_tree_.emplace(name, object);
}

}  // namespace orvan::pdfobj
