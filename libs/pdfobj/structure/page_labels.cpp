/*
 * Turns the catalog's /PageLabels number tree into one label for each page, and back. Reading
 * expands each range over its pages by counting up; writing starts a range only where the count
 * doesn't go on by itself. In between, labels can be moved along with their pages.
 */
#include "page_labels.h"

#include <map>

#include "name_tree.h"

namespace orvan::pdfobj {

namespace {

std::map<std::size_t, PageLabel> read_ranges(QPDFObjectHandle tree) {
    std::map<std::size_t, PageLabel> ranges;
    for (const auto& [start, object] : read_number_tree(tree)) {
        QPDFObjectHandle range = object;
        if (start < 0 || !range.isDictionary()) continue;
        PageLabel label;
        if (range.getKey("/S").isName()) label.style = range.getKey("/S").getName();
        if (range.getKey("/P").isString()) label.prefix = range.getKey("/P").getStringValue();
        if (range.getKey("/St").isInteger()) label.number = range.getKey("/St").getIntValue();
        // Where two entries start at the same page, the first one counts.
        ranges.emplace(static_cast<std::size_t>(start), label);
    }
    return ranges;
}

}  // namespace

std::vector<PageLabel> read_page_labels(const Document& document, std::size_t page_count) {
    const std::map<std::size_t, PageLabel> ranges =
        read_ranges(document.catalog().getKey("/PageLabels"));
    if (ranges.empty()) return {};
    std::vector<PageLabel> labels(page_count);
    // Pages before the first range count in decimals from 1: with a first range at page 2, pages 0
    // and 1 get 1 and 2.
    PageLabel label{"/D", "", 1};
    for (std::size_t page = 0; page < page_count; ++page, ++label.number) {
        const auto range = ranges.find(page);
        if (range != ranges.end()) label = range->second;
        labels[page] = label;
    }
    return labels;
}

void write_page_labels(const Document& document,
                       const std::vector<std::optional<PageLabel>>& labels) {
    QPDFObjectHandle ranges = QPDFObjectHandle::newArray();
    // The label that the page would get from the range before it. Labels i, ii, 1, 2 give ranges
    // at pages 0 and 2 only.
    PageLabel expected;
    for (std::size_t page = 0; page < labels.size(); ++page, ++expected.number) {
        const PageLabel label =
            labels[page].value_or(PageLabel{"/D", "", static_cast<long long>(page) + 1});
        // Page 0 begins a range in any case, as the tree has to start there. Without a style no
        // number shows, so a different one needs no new range.
        const bool goes_on = page > 0 && label.style == expected.style &&
                             label.prefix == expected.prefix &&
                             (label.number == expected.number || label.style.empty());
        if (goes_on) continue;
        expected = label;
        QPDFObjectHandle range = QPDFObjectHandle::newDictionary();
        if (!label.style.empty()) range.replaceKey("/S", QPDFObjectHandle::newName(label.style));
        if (!label.prefix.empty()) {
            range.replaceKey("/P", QPDFObjectHandle::newString(label.prefix));
        }
        if (label.number != 1) {
            range.replaceKey("/St", QPDFObjectHandle::newInteger(label.number));
        }
        ranges.appendItem(QPDFObjectHandle::newInteger(static_cast<long long>(page)));
        ranges.appendItem(range);
    }
    document.catalog().replaceKey("/PageLabels",
                                  QPDFObjectHandle::newDictionary({{"/Nums", ranges}}));
}

}  // namespace orvan::pdfobj
