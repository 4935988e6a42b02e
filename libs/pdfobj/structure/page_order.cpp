#include "page_order.h"

#include "../page_tree.h"
#include "object_set.h"
#include "page_copy.h"
#include "page_labels.h"
#include "page_removal.h"

namespace orvan::pdfobj {

namespace {

constexpr int max_tree_depth = 500;

// The entries that a page takes from the nodes above it, which it may be about to leave.
void keep_inherited_entries(const Document& document, QPDFObjectHandle page) {
    for (const char* key : {"/Resources", "/MediaBox", "/CropBox", "/Rotate"}) {
        if (page.hasKey(key)) continue;
        QPDFObjectHandle node = page;
        for (int depth = 0; depth < max_tree_depth; ++depth) {
            node = node.getKey("/Parent");
            if (!node.isDictionary()) break;
            QPDFObjectHandle value = node.getKey(key);
            if (value.isNull()) continue;
            // Shared by many pages, so it becomes an object that all of them can name.
            if (value.isDictionary() && !value.isIndirect()) {
                value = document.qpdf().makeIndirectObject(value);
                node.replaceKey(key, value);
            }
            page.replaceKey(key, value);
            break;
        }
    }
}

}  // namespace

std::vector<QPDFObjectHandle> free_pages(const Document& document) {
    std::vector<QPDFObjectHandle> pages;
    ObjectSet seen;
    for (QPDFObjectHandle page : read_pages(document)) {
        keep_inherited_entries(document, page);
        if (!page.isIndirect()) page = document.qpdf().makeIndirectObject(page);
        // Some files list one page object twice.
        if (!seen.insert(id_of(page)).second) page = copy_page(document, page);
        pages.push_back(page);
    }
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
    std::vector<std::optional<PageLabel>> new_labels;
    for (const std::size_t index : order) {
        QPDFObjectHandle page = pages.at(index);
        new_pages.push_back(used[index] ? copy_page(document, page) : page);
        used[index] = true;
        if (!labels.empty()) new_labels.emplace_back(labels[index]);
    }
    std::vector<QPDFObjectHandle> removed;
    for (std::size_t i = 0; i < pages.size(); ++i) {
        if (!used[i]) removed.push_back(pages[i]);
    }
    remove_pages(document, new_pages, removed);
    set_pages(document, new_pages);
    if (!labels.empty()) write_page_labels(document, new_labels);
}

}  // namespace orvan::pdfobj
