#include "page_order.h"

#include <algorithm>
#include <map>

#include "../page_tree.h"
#include "destinations.h"
#include "object_set.h"
#include "page_copy.h"
#include "page_labels.h"
#include "page_removal.h"
#include "tag_copy.h"
#include "tag_order.h"

namespace orvan::pdfobj {

namespace {

// What pages take from the nodes above them, which they may be about to leave. Each node is asked
// once: from every page up to the root would be a long way in a deep tree.
class Inheritance {
  public:
    explicit Inheritance(const Document& document) : document_(document) {}

    void keep_with(QPDFObjectHandle page) {
        for (const char* key : {"/Resources", "/MediaBox", "/CropBox", "/Rotate"}) {
            if (page.hasKey(key)) continue;
            QPDFObjectHandle value = handed_down(page.getKey("/Parent"), key);
            if (!value.isNull()) page.replaceKey(key, value);
        }
    }

  private:
    QPDFObjectHandle handed_down(QPDFObjectHandle node, const std::string& key) {
        std::map<ObjectId, QPDFObjectHandle>& known = known_[key];
        std::vector<ObjectId> passed;
        QPDFObjectHandle value = QPDFObjectHandle::newNull();
        for (; value.isNull() && node.isDictionary(); node = node.getKey("/Parent")) {
            const auto [entry, is_new] = known.try_emplace(id_of(node), value);
            if (!is_new) {  // a loop leads here as well, and hands down nothing
                value = entry->second;
                break;
            }
            passed.push_back(id_of(node));
            value = own_value(node, key);
        }
        for (const ObjectId& id : passed)
            known[id] = value;
        return value;
    }

    // A dictionary becomes an object, as many pages are going to name it.
    QPDFObjectHandle own_value(QPDFObjectHandle node, const std::string& key) {
        QPDFObjectHandle value = node.getKey(key);
        if (!value.isDictionary() || value.isIndirect()) return value;
        return node.replaceKeyAndGetNew(key, document_.qpdf().makeIndirectObject(value));
    }

    const Document& document_;
    std::map<std::string, std::map<ObjectId, QPDFObjectHandle>> known_;
};

}  // namespace

namespace {

// Which of the pages changed places with others. As few as possible: one page that goes to the end
// has moved, not all others.
std::vector<bool> moved_pages(const std::vector<std::size_t>& order, std::size_t page_count) {
    constexpr std::size_t none = SIZE_MAX;
    std::vector<bool> seen(page_count);
    std::vector<std::size_t> ends;  // of the longest rows that keep their order, by length
    std::vector<std::size_t> before(order.size(), none);
    std::vector<bool> moved(order.size());
    for (std::size_t place = 0; place < order.size(); ++place) {
        if (seen[order[place]]) continue;  // a copy
        seen[order[place]] = moved[place] = true;
        const auto end = std::ranges::lower_bound(ends, order[place], {},
                                                  [&](std::size_t other) { return order[other]; });
        if (end != ends.begin()) before[place] = *std::prev(end);
        if (end == ends.end()) {
            ends.push_back(place);
        } else {
            *end = place;
        }
    }
    for (std::size_t at = ends.empty() ? none : ends.back(); at != none; at = before[at])
        moved[at] = false;
    return moved;
}

}  // namespace

std::vector<QPDFObjectHandle> free_pages(const Document& document) {
    std::vector<QPDFObjectHandle> pages;
    constexpr std::size_t most_copies = 10'000;  // each takes memory of its own
    std::size_t copies = 0;
    ObjectSet seen;
    Inheritance inheritance(document);
    for (QPDFObjectHandle page : read_pages(document)) {
        inheritance.keep_with(page);
        if (!page.isIndirect()) page = document.qpdf().makeIndirectObject(page);
        // Some files list one page object twice.
        if (!seen.insert(id_of(page)).second) {
            if (++copies > most_copies) {
                throw PdfError(PdfError::Kind::Damaged, "the same pages are listed without end");
            }
            page = copy_page(document, page);
        }
        pages.push_back(page);
    }
    Destinations(document).name_page_objects(pages);
    return pages;
}

void set_pages(const Document& document, const std::vector<QPDFObjectHandle>& pages) {
    // A new root: the old one may hand down entries that a page must not have.
    QPDFObjectHandle root = document.qpdf().makeIndirectObject(QPDFObjectHandle::newDictionary());
    root.replaceKey("/Type", QPDFObjectHandle::newName("/Pages"));
    root.replaceKey("/Kids", QPDFObjectHandle::newArray(pages));
    root.replaceKey("/Count", QPDFObjectHandle::newInteger(static_cast<long long>(pages.size())));
    for (QPDFObjectHandle page : pages) {
        page.replaceKey("/Type", QPDFObjectHandle::newName("/Page"));
        page.replaceKey("/Parent", root);
    }
    document.catalog().replaceKey("/Pages", root);
}

void set_page_order(const Document& document, const std::vector<std::size_t>& order) {
    const std::vector<QPDFObjectHandle> pages = free_pages(document);
    const std::vector<PageLabel> labels = read_page_labels(document, pages.size());

    std::vector<bool> used(pages.size());
    std::vector<QPDFObjectHandle> new_pages;
    CopiedPages copies;
    std::vector<std::optional<PageLabel>> new_labels;
    for (const std::size_t index : order) {
        QPDFObjectHandle page = pages.at(index);
        new_pages.push_back(used[index] ? copy_page(document, page) : page);
        if (used[index]) copies.emplace_back(page, new_pages.back());
        used[index] = true;
        if (!labels.empty()) new_labels.emplace_back(labels[index]);
    }
    std::vector<QPDFObjectHandle> removed;
    for (std::size_t i = 0; i < pages.size(); ++i) {
        if (!used[i]) removed.push_back(pages[i]);
    }
    remove_pages(document, new_pages, removed);
    set_pages(document, new_pages);
    const std::vector<bool> moved = moved_pages(order, pages.size());
    if (std::ranges::find(moved, true) != moved.end()) move_tags(document, moved);
    copy_tags(document, copies);
    if (!labels.empty()) write_page_labels(document, new_labels);
}

}  // namespace orvan::pdfobj
