/*
 * Sorts the structure tree by page in one walk, made by the constructor, and answers later
 * questions from the tables it fills. read() goes through the content of an element and asks the
 * private pages_of() where each item belongs; that one adds a node for each new element and calls
 * read() for it. A node's place in nodes_ is its order in the walk, so parents have smaller places
 * than their children. content_of_page_ holds pairs of such a place and an index in the node's
 * content, from which of_pages() and keep_only() work.
 */
#include "page_tags.h"

#include <algorithm>

#include "dictionary_parts.h"
#include "marked_content.h"
#include "name_tree.h"

namespace orvan::pdfobj {

namespace {

constexpr int deepest_element = 200;

}  // namespace

// Ids are what elements are told apart by here, so a root written directly into the catalog is
// first made an object of its own. The document changes in that case.
QPDFObjectHandle structure_root(const Document& document) {
    QPDFObjectHandle catalog = document.catalog();
    QPDFObjectHandle root = catalog.getKey("/StructTreeRoot");
    if (!root.isDictionary()) return QPDFObjectHandle::newNull();
    if (root.isIndirect()) return root;
    return catalog.replaceKeyAndGetNew("/StructTreeRoot", document.qpdf().makeIndirectObject(root));
}

// Follows /RoleMap from name to name: with /Heading mapped to /H1, and /H1 not mapped, the result
// is "/H1". Names that lead round in a circle end after most_names steps. Empty when /S is no
// name.
std::string element_kind(QPDFObjectHandle root, QPDFObjectHandle element) {
    constexpr int most_names = 20;  // that lead from one to the next
    QPDFObjectHandle roles = entry_of(root, "/RoleMap");
    QPDFObjectHandle kind = entry_of(element, "/S");
    for (int i = 0; i < most_names && kind.isName(); ++i) {
        QPDFObjectHandle role = entry_of(roles, kind.getName());
        if (!role.isName()) break;
        kind = role;
    }
    return kind.isName() ? kind.getName() : "";
}

// Known pages have the numbers from 0 on, and no_page_ is the one after them: with 3 pages it is
// 3, and content_of_page_ has 4 lists. A page that is listed twice keeps its first number.
PageTags::PageTags(const Document& document, const std::vector<QPDFObjectHandle>& pages)
    : no_page_(pages.size()), content_of_page_(pages.size() + 1) {
    QPDFObjectHandle root = structure_root(document);
    if (root.isNull()) return;
    for (std::size_t i = 0; i < pages.size(); ++i)
        page_numbers_.emplace(id_of(pages[i]), i);
    nodes_.push_back({root, 0, {}, {}});
    places_.emplace(id_of(root), 0);
    read(0, no_page_, 0);
}

// Content names its page, or leaves that to the elements above it.
std::size_t PageTags::page_named_by(QPDFObjectHandle item, std::size_t otherwise) const {
    QPDFObjectHandle page = item.getKey("/Pg");
    if (page.isNull()) page = entry_of(item.getKey("/Obj"), "/P");  // of a link or a field
    if (page.isNull()) return otherwise;
    const auto entry = page_numbers_.find(id_of(page));
    // A page that was not among those given to the constructor counts as unknown, not as the page
    // of the elements above.
    return entry == page_numbers_.end() ? no_page_ : entry->second;
}

void PageTags::read(std::size_t place, std::size_t page, int depth) {
    // A local copy, stored in the node only at the end: pages_of() appends to nodes_, which can
    // move the nodes while this loop runs.
    std::vector<QPDFObjectHandle> content = values_under(nodes_[place].object, "/K");
    Pages pages;
    for (std::size_t i = 0; i < content.size(); ++i) {
        for (const std::size_t of_item : pages_of(content[i], place, page, depth)) {
            content_of_page_[of_item].emplace_back(place, i);
            pages.push_back(of_item);
        }
    }
    std::ranges::sort(pages);
    pages.erase(std::unique(pages.begin(), pages.end()), pages.end());
    nodes_[place].content = std::move(content);
    nodes_[place].pages = std::move(pages);
}

PageTags::Pages PageTags::pages_of(QPDFObjectHandle& item, std::size_t parent, std::size_t page,
                                   int depth) {
    // Each piece of content leaves its page in last_page_, for empty elements that follow it.
    if (!item.isDictionary()) return {last_page_ = page};  // a number of marked content
    page = page_named_by(item, page);
    if (item.hasKey("/MCID") || item.hasKey("/Obj")) return {last_page_ = page};
    // Since `item` is a reference, the parent's content list names the new object from here on.
    if (!item.isIndirect()) item = nodes_[0].object.getOwningQPDF()->makeIndirectObject(item);
    const std::size_t place = nodes_.size();
    // An element that is too deep, or was met before, is not walked again, which also ends
    // circles. As content of no known page it stays in keep_only().
    if (depth > deepest_element || !places_.emplace(id_of(item), place).second) return {no_page_};
    nodes_.push_back({item, parent, {}, {}});
    read(place, page, depth + 1);
    if (!nodes_[place].content.empty()) return nodes_[place].pages;
    // Index 0 is beyond the empty content, so of_pages() lists the element and adds no content to
    // it.
    nodes_[place].pages = {item.hasKey("/Pg") ? page : last_page_};
    content_of_page_[nodes_[place].pages[0]].emplace_back(place, 0);
    return nodes_[place].pages;
}

std::vector<PageTags::Element> PageTags::of_pages(const Pages& pages) const {
    std::vector<std::pair<std::size_t, std::size_t>> wanted;
    for (const std::size_t page : pages) {
        const auto& content = content_of_page_[page];
        wanted.insert(wanted.end(), content.begin(), content.end());
    }
    std::ranges::sort(wanted);
    wanted.erase(std::unique(wanted.begin(), wanted.end()), wanted.end());
    std::vector<Element> elements;
    std::size_t last = SIZE_MAX;
    for (const auto& [place, item] : wanted) {
        const Node& node = nodes_[place];
        if (std::exchange(last, place) != place) {
            // Both lists have to be ascending for this. The root is its own parent.
            const bool is_whole = std::ranges::includes(pages, node.pages);
            elements.push_back({node.object, nodes_[node.parent].object, {}, is_whole});
        }
        if (item < node.content.size()) elements.back().content.push_back(node.content[item]);
    }
    return elements;
}

const PageTags::Pages& PageTags::pages_of(QPDFObjectHandle element) const {
    const auto entry = places_.find(id_of(element));
    if (entry == places_.end() || nodes_[entry->second].pages.empty()) return unknown_;
    return nodes_[entry->second].pages;
}

void PageTags::keep_only(const Document& document, const Pages& pages) const {
    if (nodes_.empty()) return;
    Pages staying = pages;
    // Larger than all page numbers, so the list stays ascending if `pages` was.
    staying.push_back(no_page_);
    ObjectSet gone;
    for (const auto& [id, place] : places_)
        gone.insert(id);
    // The root stays even when none of its content does. of_pages() does not list it then, so its
    // /K is removed below.
    gone.erase(id_of(nodes_[0].object));
    for (Element& element : of_pages(staying)) {
        gone.erase(id_of(element.object));
        if (element.is_whole) continue;
        element.object.replaceKey("/K", QPDFObjectHandle::newArray(element.content));
        // These stand for all that was there.
        drop_element_descriptions(element.object, 1);
    }
    QPDFObjectHandle root = nodes_[0].object;
    if (gone.size() + 1 == places_.size()) root.removeKey("/K");
    std::vector<NamedObject> names = read_name_tree(root.getKey("/IDTree"));
    const auto is_gone = [&](const NamedObject& named) {
        return gone.contains(id_of(named.object));
    };
    if (std::erase_if(names, is_gone) > 0) root.replaceKey("/IDTree", new_name_tree(names));
    erase_objects(document, gone);  // other tables still name them
}

}  // namespace orvan::pdfobj
