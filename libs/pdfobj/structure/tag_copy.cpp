/*
 * Gives copied pages a structure of their own. For each page, the elements that have content on it
 * are copied first and linked afterwards, through a map from originals to copies that holds the
 * page as well. Copies whose parent was not copied go to the end of the root's /K, from where
 * settle_tags() sorts them into the document. New places in the parent tree lead from the copied
 * content back to the copied elements.
 */
#include "tag_copy.h"

#include "../page_tree.h"
#include "dictionary_parts.h"
#include "marked_content.h"
#include "page_tags.h"
#include "tag_order.h"
#include "tag_places.h"

namespace orvan::pdfobj {

namespace {

using Copies = std::map<ObjectId, QPDFObjectHandle>;  // by the originals

QPDFObjectHandle copy_in(const Copies& copies, QPDFObjectHandle original) {
    const auto copy = copies.find(id_of(original));
    return copy == copies.end() ? QPDFObjectHandle::newNull() : copy->second;
}

// What the copy of an element holds: the same sequences of content, on the other page. Links and
// fields of that page are not told of.
QPDFObjectHandle content_for(const std::vector<QPDFObjectHandle>& original, const Copies& copies) {
    QPDFObjectHandle content = QPDFObjectHandle::newArray();
    for (QPDFObjectHandle item : original) {
        if (item.isDictionary() && item.hasKey("/MCID")) {
            item = item.shallowCopy();
            QPDFObjectHandle page = copy_in(copies, item.getKey("/Pg"));
            if (!page.isNull()) item.replaceKey("/Pg", page);
        } else if (!item.isInteger()) {
            // Elements become their copies. What has none, such as a reference to a link, turns
            // null and is left out below.
            item = copy_in(copies, item);
        }
        if (!item.isNull()) content.appendItem(item);
    }
    return content;
}

}  // namespace

void copy_tags(const Document& document, const CopiedPages& copied_pages) {
    QPDFObjectHandle root = structure_root(document);
    if (root.isNull() || copied_pages.empty()) return;
    // Before the tags are read, since it may put a new element between the root and the others.
    gather_in_document(document);
    const std::vector<QPDFObjectHandle> pages = read_pages(document);
    std::map<ObjectId, std::size_t> numbers;
    for (std::size_t number = 0; number < pages.size(); ++number)
        numbers.emplace(id_of(pages[number]), number);
    const PageTags tags(document, pages);
    TagPlaces places(root);
    std::vector<QPDFObjectHandle> top = values_under(root, "/K");
    for (auto [page, copied_page] : copied_pages) {
        Copies copies{{id_of(page), copied_page}};
        std::vector<PageTags::Element> elements = tags.of_pages({numbers.at(id_of(page))});
        for (PageTags::Element& element : elements) {
            // Chapters that go on elsewhere hold the copy as well.
            const bool is_above = !element.is_whole && is_group(root, element.object);
            if (is_above || id_of(element.object) == id_of(root)) continue;
            QPDFObjectHandle copy =
                document.qpdf().makeIndirectObject(element.object.shallowCopy());
            // An /ID must be unique in the document, and the original keeps it.
            copy.removeKey("/ID");
            copies.emplace(id_of(element.object), copy);
        }
        // A second pass, since content and parents may refer to copies made later in the first.
        for (const PageTags::Element& element : elements) {
            QPDFObjectHandle copy = copy_in(copies, element.object);
            if (copy.isNull()) continue;
            copy.replaceKey("/K", content_for(element.content, copies));
            if (copy.hasKey("/Pg")) copy.replaceKey("/Pg", copied_page);
            if (!element.is_whole) drop_element_descriptions(copy, 1);
            QPDFObjectHandle parent = copy_in(copies, element.parent);
            copy.replaceKey("/P", parent.isNull() ? root : parent);
            if (parent.isNull()) top.push_back(copy);
        }
        QPDFObjectHandle told = places.at(page.getKey("/StructParents"));
        if (!told.isArray()) continue;
        QPDFObjectHandle elements_by_content = QPDFObjectHandle::newArray();
        // A sequence finds its element by its position here, so null holds the place of one that
        // was not copied.
        for (const QPDFObjectHandle& element : told.aitems())
            elements_by_content.appendItem(copy_in(copies, element));
        copied_page.replaceKey("/StructParents", places.add(elements_by_content));
    }
    places.write();
    root.replaceKey("/K", QPDFObjectHandle::newArray(top));
    // The claims are passed on as they stand: this call is for the order alone.
    settle_tags(document, is_tagged(document));
}

}  // namespace orvan::pdfobj
