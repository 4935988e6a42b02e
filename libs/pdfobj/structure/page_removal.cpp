/*
 * Strips pages of what belongs to them and, for a full removal, takes away what leads to them from
 * elsewhere. remove_pages() first lets clear_pages() deal with resources, annotations, attachments
 * and tags and empty the page objects; then it drops links, bookmarks, the open action and names
 * that lead there, and erases the objects last. This second half tells pages by their object ids,
 * which stay good after a page is emptied. An annotation that a kept page lists as well is spared,
 * so `kept` must be complete.
 */
#include "page_removal.h"

#include <numeric>

#include "destinations.h"
#include "dictionary_parts.h"
#include "drawn_resources.h"
#include "field_scripts.h"
#include "form_fields.h"
#include "outline_pruning.h"
#include "page_attachments.h"
#include "page_tags.h"
#include "widgets.h"

namespace orvan::pdfobj {

namespace {

std::vector<QPDFObjectHandle> annotations_of(QPDFObjectHandle page) {
    QPDFObjectHandle list = page.getKey("/Annots");
    return list.isArray() ? list.getArrayAsVector() : std::vector<QPDFObjectHandle>();
}

void remove_annotations(const Document& document, const std::vector<QPDFObjectHandle>& kept,
                        const std::vector<QPDFObjectHandle>& removed) {
    ObjectSet annotations;
    ObjectSet widgets;
    for (QPDFObjectHandle page : removed) {
        for (QPDFObjectHandle annotation : annotations_of(page)) {
            // A direct annotation has no number of its own; it goes when clear_pages() empties the
            // page.
            if (!annotation.isIndirect()) continue;
            annotations.insert(id_of(annotation));
            if (is_widget(annotation)) widgets.insert(id_of(annotation));
        }
    }
    if (annotations.empty()) return;
    // Some files have one annotation on several pages.
    for (QPDFObjectHandle page : kept) {
        for (QPDFObjectHandle annotation : annotations_of(page)) {
            annotations.erase(id_of(annotation));
            widgets.erase(id_of(annotation));
        }
    }
    QPDFObjectHandle form = document.catalog().getKey("/AcroForm");
    std::vector<QPDFObjectHandle> calculated = values_under(form, "/CO");
    std::map<ObjectId, std::string> names;
    // Read before the widgets go, as afterwards the form may no longer hold these fields.
    if (!calculated.empty()) names = field_names_by_object(form);
    // What remove_widgets() returns counts as gone as well, both for the calculation order and for
    // the erasing at the end.
    annotations.merge(remove_widgets(document, widgets));
    std::set<std::string> gone_fields;
    for (const auto& [id, name] : names)
        if (annotations.contains(id)) gone_fields.insert(name);
    if (!gone_fields.empty()) {
        std::erase_if(calculated,
                      [&](const auto& field) { return annotations.contains(id_of(field)); });
        end_calculations(calculated, gone_fields);
        form.replaceKey("/CO", QPDFObjectHandle::newArray(calculated));
    }
    erase_objects(document, annotations);
}

void remove_tags(const Document& document, const std::vector<QPDFObjectHandle>& kept,
                 const std::vector<QPDFObjectHandle>& removed) {
    std::vector<QPDFObjectHandle> pages = kept;
    pages.insert(pages.end(), removed.begin(), removed.end());
    // The kept pages come first in `pages`, so with 3 kept and 2 removed the staying ones are 0, 1
    // and 2.
    std::vector<std::size_t> staying(kept.size());
    std::iota(staying.begin(), staying.end(), std::size_t{0});
    PageTags(document, pages).keep_only(document, staying);
}

void remove_links(const std::vector<QPDFObjectHandle>& pages, Destinations& destinations,
                  const ObjectSet& removed_pages) {
    for (QPDFObjectHandle page : pages) {
        std::vector<QPDFObjectHandle> annotations = annotations_of(page);
        const std::size_t dead = std::erase_if(annotations, [&](QPDFObjectHandle annotation) {
            return annotation.isDictionary() &&
                   annotation.getKey("/Subtype").isNameAndEquals("/Link") &&
                   destinations.leads_to(annotation, removed_pages);
        });
        // The page gets a new array, so one that other pages share isn't changed.
        if (dead > 0) page.replaceKey("/Annots", QPDFObjectHandle::newArray(annotations));
    }
}

}  // namespace

void clear_pages(const Document& document, const std::vector<QPDFObjectHandle>& kept,
                 const std::vector<QPDFObjectHandle>& cleared) {
    if (cleared.empty()) return;
    // These steps need the entries of the cleared pages, so they have to run before the keys go.
    drop_resources_of(cleared, kept);
    remove_annotations(document, kept, cleared);
    remove_attachments(document, kept, cleared);
    remove_tags(document, kept, cleared);
    for (QPDFObjectHandle page : cleared) {
        // getKeys() gives a copy, so keys can go while the loop runs.
        for (const std::string& key : page.getKeys())
            page.removeKey(key);
    }
}

void remove_pages(const Document& document, const std::vector<QPDFObjectHandle>& kept,
                  const std::vector<QPDFObjectHandle>& removed) {
    if (removed.empty()) return;
    clear_pages(document, kept, removed);
    const ObjectSet pages = ids_of(removed);
    Destinations destinations(document);
    remove_links(kept, destinations, pages);
    remove_bookmarks(document, destinations, pages);
    QPDFObjectHandle catalog = document.catalog();
    if (destinations.is_on(catalog.getKey("/OpenAction"), pages)) catalog.removeKey("/OpenAction");
    // Links, bookmarks and the open action may state a name instead of a page, so the names go
    // after them.
    destinations.remove_names(pages);
    erase_objects(document, pages);
}

}  // namespace orvan::pdfobj
