/*
 * Reorders, repeats and drops the pages of a PDF, and strips a document down to its pages. A new
 * order is applied in stages: free_pages makes the pages independent of their old place in the
 * tree, indexes listed again get copies, remove_pages clears away what refers to the dropped
 * pages, and set_pages hangs the rest under a new, flat root. Page labels are read by old index
 * before this and written back at the end. Pages and annotations are told apart by object id, so a
 * page has to be an indirect object before it is compared.
 */
#include "page_order.h"

#include <algorithm>
#include <map>

#include "destinations.h"
#include "form_fields.h"
#include "outline_pruning.h"
#include "page_labels.h"
#include "pdfobj/page_tree.h"

namespace orvan::combine {

using pdfobj::id_of;
using pdfobj::ObjectId;

namespace {

// Ends the climb through /Parent in damaged files whose nodes point at each other in a circle.
constexpr int max_tree_depth = 500;

std::vector<QPDFObjectHandle> annotations_of(QPDFObjectHandle page) {
    QPDFObjectHandle list = page.getKey("/Annots");
    return list.isArray() ? list.getArrayAsVector() : std::vector<QPDFObjectHandle>();
}

// The entries that a page takes from the nodes above it, which it may be about to leave.
void keep_inherited_entries(const pdfobj::Document& document, QPDFObjectHandle page) {
    for (const char* key : {"/Resources", "/MediaBox", "/CropBox", "/Rotate"}) {
        if (page.hasKey(key)) continue;
        QPDFObjectHandle node = page;
        for (int depth = 0; depth < max_tree_depth; ++depth) {
            node = node.getKey("/Parent");
            if (!node.isDictionary()) break;
            QPDFObjectHandle value = node.getKey(key);
            // The nearest node that has the entry wins: with /Rotate 90 on the parent and 0 on the
            // node above it, the page gets 90 and the climb stops.
            if (value.isNull()) continue;
            // Shared by many pages, so it becomes an object that all of them can name.
            if (value.isDictionary() && !value.isIndirect()) {
                // Written back to the node as well, so the next page below it finds the indirect
                // object instead of making another.
                value = document.qpdf().makeIndirectObject(value);
                node.replaceKey(key, value);
            }
            page.replaceKey(key, value);
            break;
        }
    }
}

// A second page with the same look. Annotations belong to one page, so it gets its own.
QPDFObjectHandle copy_page(const pdfobj::Document& document, QPDFObjectHandle page) {
    // Only the page dictionary itself is duplicated; indirect contents, fonts and pictures stay
    // shared with the original.
    QPDFObjectHandle copy = document.qpdf().makeIndirectObject(page.shallowCopy());
    copy.removeKey("/StructParents");  // the structure tree describes the original
    copy.removeKey("/B");
    const std::vector<QPDFObjectHandle> originals = annotations_of(page);
    if (originals.empty()) return copy;

    std::map<ObjectId, QPDFObjectHandle> copies;
    std::vector<QPDFObjectHandle> annotations;
    std::vector<CopiedWidget> widgets;
    for (QPDFObjectHandle original : originals) {
        if (!original.isDictionary()) continue;
        QPDFObjectHandle annotation = document.qpdf().makeIndirectObject(original.shallowCopy());
        annotation.replaceKey("/P", copy);
        annotation.removeKey("/StructParent");
        copies.emplace(id_of(original), annotation);
        annotations.push_back(annotation);
        if (is_widget(original)) widgets.push_back({original, annotation});
    }
    // Notes point at their pop-ups and answers at what they answer.
    for (QPDFObjectHandle annotation : annotations) {
        // This needs a second pass, because an annotation may refer to one further down the list,
        // whose copy has to exist first. A /Parent that is no annotation of this page, such as the
        // field above a widget, keeps its value here.
        for (const char* key : {"/Popup", "/IRT", "/Parent"}) {
            const auto copied = copies.find(id_of(annotation.getKey(key)));
            // The map holds direct annotations too, so only an indirect value counts as a
            // reference to one of them.
            if (annotation.getKey(key).isIndirect() && copied != copies.end()) {
                annotation.replaceKey(key, copied->second);
            }
        }
    }
    // A new array leaves the original page's list untouched, even where that list is an indirect
    // object.
    copy.replaceKey("/Annots", QPDFObjectHandle::newArray(annotations));
    add_copied_fields(document, widgets);
    return copy;
}

void remove_links(const std::vector<QPDFObjectHandle>& pages, Destinations& destinations,
                  const ObjectSet& removed_pages) {
    for (QPDFObjectHandle page : pages) {
        std::vector<QPDFObjectHandle> annotations = annotations_of(page);
        // remove_if moves the annotations that stay to the front, in their order, and returns the
        // leftover tail, which is cut off below. Anything that is not a link with a destination
        // array starting with a removed page stays.
        const auto dead = std::ranges::remove_if(annotations, [&](QPDFObjectHandle annotation) {
            if (!annotation.isDictionary()) return false;
            if (!annotation.getKey("/Subtype").isNameAndEquals("/Link")) return false;
            QPDFObjectHandle destination = destinations.of(annotation);
            return destination.isArray() &&
                   removed_pages.contains(id_of(destination.getArrayItem(0)));
        });
        if (dead.empty()) continue;
        annotations.erase(dead.begin(), dead.end());
        page.replaceKey("/Annots", QPDFObjectHandle::newArray(annotations));
    }
}

// Whatever still refers to a removed page (the structure tree, articles, actions) finds null there,
// so none of its content stays in the file.
void remove_pages(const pdfobj::Document& document, const std::vector<QPDFObjectHandle>& kept,
                  const std::vector<QPDFObjectHandle>& removed) {
    ObjectSet removed_pages;
    ObjectSet doomed;
    ObjectSet widgets;
    for (QPDFObjectHandle page : removed) {
        removed_pages.insert(id_of(page));
        for (QPDFObjectHandle annotation : annotations_of(page)) {
            if (!annotation.isIndirect()) continue;
            doomed.insert(id_of(annotation));
            if (is_widget(annotation)) widgets.insert(id_of(annotation));
        }
    }
    // An annotation listed on both a removed and a kept page must survive: if object 12 stands on
    // both, the loop above adds it and this one takes it out again.
    for (QPDFObjectHandle page : kept) {
        for (QPDFObjectHandle annotation : annotations_of(page)) {
            doomed.erase(id_of(annotation));
            widgets.erase(id_of(annotation));
        }
    }
    Destinations destinations(document);
    remove_links(kept, destinations, removed_pages);
    remove_bookmarks(document, destinations, removed_pages);
    remove_widgets(document, widgets);
    // Empties removed_pages by moving its ids over, so it has to come after the calls above that
    // are given this set.
    doomed.merge(removed_pages);
    for (const ObjectId& id : doomed) {
        document.qpdf().replaceObject(static_cast<int>(id.number), id.generation,
                                      QPDFObjectHandle::newNull());
    }
}

}  // namespace

std::vector<QPDFObjectHandle> free_pages(const pdfobj::Document& document) {
    std::vector<QPDFObjectHandle> pages;
    ObjectSet seen;
    for (QPDFObjectHandle page : pdfobj::read_pages(document)) {
        // Comes before any copying, so that a copy made below carries the inherited entries too.
        keep_inherited_entries(document, page);
        // A direct page dictionary has no object id of its own, which the check for repeats and
        // later references to the page rely on. With page objects 5, 7, 5 the result is 5, 7 and a
        // copy of 5.
        if (!page.isIndirect()) page = document.qpdf().makeIndirectObject(page);
        // Some files list one page object twice.
        if (!seen.insert(id_of(page)).second) page = copy_page(document, page);
        pages.push_back(page);
    }
    return pages;
}

void set_pages(const pdfobj::Document& document, const std::vector<QPDFObjectHandle>& pages) {
    // A new root: the old one may hand down entries that a page must not have.
    QPDFObjectHandle root = document.qpdf().makeIndirectObject(QPDFObjectHandle::newDictionary());
    root.replaceKey("/Type", QPDFObjectHandle::newName("/Pages"));
    root.replaceKey("/Kids", QPDFObjectHandle::newArray(pages));
    // /Count is the number of leaf pages below a node; in this flat tree that equals the number of
    // kids.
    root.replaceKey("/Count", QPDFObjectHandle::newInteger(static_cast<long long>(pages.size())));
    for (QPDFObjectHandle page : pages) {
        page.replaceKey("/Type", QPDFObjectHandle::newName("/Page"));
        page.replaceKey("/Parent", root);
    }
    document.catalog().replaceKey("/Pages", root);
}

// With four pages and the order 2, 0, 2, the new pages are page 2, page 0 and a copy of page 2,
// and pages 1 and 3 are removed.
void set_page_order(const pdfobj::Document& document, const std::vector<std::size_t>& order) {
    const std::vector<QPDFObjectHandle> pages = free_pages(document);
    const std::vector<PageLabel> labels = read_page_labels(document, pages.size());

    std::vector<bool> used(pages.size());
    std::vector<QPDFObjectHandle> new_pages;
    std::vector<std::optional<PageLabel>> new_labels;
    for (const std::size_t index : order) {
        // at() throws std::out_of_range for an index past the last page, before any page is
        // removed or the tree is replaced.
        QPDFObjectHandle page = pages.at(index);
        new_pages.push_back(used[index] ? copy_page(document, page) : page);
        used[index] = true;
        // Runs parallel to new_pages, so a copy takes the label of its original.
        if (!labels.empty()) new_labels.emplace_back(labels[index]);
    }
    std::vector<QPDFObjectHandle> removed;
    for (std::size_t i = 0; i < pages.size(); ++i) {
        if (!used[i]) removed.push_back(pages[i]);
    }
    // Gets the new list with its copies, so links to removed pages also disappear from the copies.
    if (!removed.empty()) remove_pages(document, new_pages, removed);
    set_pages(document, new_pages);
    if (!labels.empty()) write_page_labels(document, new_labels);
}

void reduce_to_pages(const pdfobj::Document& document) {
    clear_signatures(document);
    QPDFObjectHandle catalog = document.catalog();
    // Links by name need the table of names; the other names (attachments, scripts) go.
    QPDFObjectHandle named = catalog.getKeyIfDict("/Names").getKeyIfDict("/Dests");
    // getKeys returns a set of its own, so removing entries does not disturb the loop. /Names goes
    // here as well, which is why its /Dests was fetched beforehand.
    for (const std::string& key : catalog.getKeys()) {
        // /Dests is the older place for named destinations, directly in the catalog, and
        // /OCProperties holds the state of the layers.
        if (key != "/Type" && key != "/Pages" && key != "/Version" && key != "/AcroForm" &&
            key != "/OCProperties" && key != "/Dests" && key != "/Lang") {
            catalog.removeKey(key);
        }
    }
    if (!named.isNull()) {
        QPDFObjectHandle names = QPDFObjectHandle::newDictionary();
        names.replaceKey("/Dests", named);
        catalog.replaceKey("/Names", names);
    }
    // The second form of the same fields, which holds the values of all pages in one.
    QPDFObjectHandle form = catalog.getKey("/AcroForm");
    if (form.isDictionary()) form.removeKey("/XFA");
    // The document properties hang on the trailer and not on the catalog, so the loop above does
    // not reach them.
    document.trailer().removeKey("/Info");
}

}  // namespace orvan::combine
