/*
 * Lists, adds and removes the web and mail links of a page by working on its annotation list.
 * Listing and removing both count links with find_links, so an index from a listing means the same
 * link in remove_link as long as the page's annotations stay as they were. Listings take the
 * objects from pdf::read_objects, while the two changes run inside pdf::amend_objects. Addresses
 * are checked when a link is added, not when links are read.
 */
#include "links.h"

#include <algorithm>

#include "base/app_error.h"
#include "base/unicode.h"
#include "pdf/object_edit.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/page_annotations.h"
#include "pdfobj/structure/page_frame.h"

namespace orvan::links {

namespace {

using pdfobj::entry_of;

constexpr const char* read_failure = "Could not read the document.";
constexpr const char* write_failure = "Could not serialize the document.";

// Where one of the page's annotations stands in its list, and the address that it opens.
struct Link {
    int position = 0;
    QPDFObjectHandle annotation;
    std::string url;
};

// Annotations of other kinds are skipped but still count towards the positions: where a note comes
// before two web links, the links get positions 1 and 2. A page without an /Annots array gives an
// empty list.
std::vector<Link> find_links(QPDFObjectHandle page) {
    std::vector<Link> links;
    QPDFObjectHandle annotations = entry_of(page, "/Annots");
    for (int i = 0; annotations.isArray() && i < annotations.getArrayNItems(); ++i) {
        QPDFObjectHandle annotation = annotations.getArrayItem(i);
        if (!entry_of(annotation, "/Subtype").isNameAndEquals("/Link")) continue;
        QPDFObjectHandle action = annotation.getKey("/A");
        if (!entry_of(action, "/S").isNameAndEquals("/URI")) continue;
        QPDFObjectHandle url = action.getKey("/URI");
        if (url.isString()) links.push_back({i, annotation, repaired_utf8(url.getStringValue())});
    }
    return links;
}

std::vector<LinkEntry> read_links(QPDFObjectHandle page) {
    const pdfobj::PageFrame frame = pdfobj::media_frame(page);
    std::vector<LinkEntry> entries;
    for (Link& link : find_links(page)) {
        // A link without a readable /Rect stays in the list with a default rectangle. Leaving it
        // out would shift the indexes after it away from those that remove_link counts.
        const std::optional<Rect> rect = pdfobj::read_rect(link.annotation.getKey("/Rect"));
        entries.push_back({entries.size(),
                           rect ? pdfobj::pdf_rect_to_norm(frame, *rect) : NormRect(),
                           std::move(link.url)});
    }
    return entries;
}

// The address as it is stored. Links are opened outside of this program, so what would run
// something is refused.
std::string checked_url(const std::string& text) {
    std::string url(trimmed(text));
    if (url.empty()) throw AppError("The link URL is empty.");
    std::string lower = url;
    for (char& c : lower) {
        if (c >= 'A' && c <= 'Z') c = static_cast<char>(c - 'A' + 'a');
    }
    const bool is_allowed = lower.starts_with("http://") || lower.starts_with("https://") ||
                            lower.starts_with("mailto:");
    if (!is_allowed) throw AppError("Only http://, https:// and mailto: links are allowed.");
    return url;
}

}  // namespace

std::vector<LinkEntry> list_links(pdf::EngineDocument& document, std::uint16_t page) {
    const auto objects = pdf::read_objects(document, read_failure);
    return read_links(pdfobj::page_at(objects, page));
}

std::vector<PageLinks> list_links_pages(pdf::EngineDocument& document,
                                        const std::vector<std::uint16_t>& pages) {
    std::vector<PageLinks> listed;
    if (pages.empty()) return listed;
    const auto objects = pdf::read_objects(document, read_failure);
    // Pages are read just as far as the highest one asked for: for pages 7 and 2 that is the first
    // 8. The maximum needs a list that isn't empty, hence the early return above.
    const std::vector<QPDFObjectHandle> all =
        pdfobj::read_pages(objects, std::size_t{*std::ranges::max_element(pages)} + 1);
    for (const std::uint16_t page : pages) {
        if (page < all.size()) listed.emplace_back(page, read_links(all[page]));
    }
    return listed;
}

void add_link(pdf::EngineDocument& document, std::uint16_t page_index, const NormRect& rect,
              const std::string& text) {
    // Checked before the change begins, so that a refused address leaves the document as it was.
    const std::string url = checked_url(text);
    pdf::amend_objects(document, write_failure, [&](const pdfobj::Document& objects) {
        QPDFObjectHandle page = pdfobj::page_at(objects, page_index);
        QPDFObjectHandle action = QPDFObjectHandle::newDictionary();
        action.replaceKey("/Type", QPDFObjectHandle::newName("/Action"));
        action.replaceKey("/S", QPDFObjectHandle::newName("/URI"));
        action.replaceKey("/URI", QPDFObjectHandle::newString(url));
        QPDFObjectHandle link = QPDFObjectHandle::newDictionary();
        link.replaceKey("/Type", QPDFObjectHandle::newName("/Annot"));
        link.replaceKey("/Subtype", QPDFObjectHandle::newName("/Link"));
        // The same frame as in read_links, so that the link is listed again where it was put.
        link.replaceKey("/Rect", pdfobj::rect_array_object(
                                     pdfobj::norm_rect_to_pdf(pdfobj::media_frame(page), rect)));
        // The third number is the width of the border: with 0 no frame is drawn around the link.
        link.replaceKey("/Border", QPDFObjectHandle::parse("[0 0 0]"));
        link.replaceKey("/A", action);
        pdfobj::append_page_annots(page, objects.qpdf().makeIndirectObject(link));
    });
}

void remove_link(pdf::EngineDocument& document, std::uint16_t page_index, std::uint16_t index) {
    pdf::amend_objects(document, write_failure, [&](const pdfobj::Document& objects) {
        QPDFObjectHandle page = pdfobj::page_at(objects, page_index);
        const std::vector<Link> links = find_links(page);
        if (index >= links.size()) {
            throw AppError("Link index " + std::to_string(index) + " is out of range.");
        }
        // The index counts links, the array holds annotations of every kind, so the stored
        // position is what must be erased. That a link was found also proves that /Annots is an
        // array.
        page.getKey("/Annots").eraseItem(links[index].position);
        // The handle still leads to the annotation after it has left the array. Number 0 means a
        // direct object, which went with its entry; an indirect one has to be erased by itself.
        const pdfobj::ObjectId link = pdfobj::id_of(links[index].annotation);
        if (link.number != 0) pdfobj::erase_objects(objects, {link});
    });
}

}  // namespace orvan::links
