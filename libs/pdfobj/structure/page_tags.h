#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "object_set.h"

namespace orvan::pdfobj {

// The root of the document's structure, as an object that its elements can name; else null.
QPDFObjectHandle structure_root(const Document& document);

// What an element is ("/P"), whatever its maker calls that.
std::string element_kind(QPDFObjectHandle root, QPDFObjectHandle element);

// The document's structure, which screen readers follow, by the pages that it describes: what some
// pages need of it is found without a walk over that of all others. Pages that leave and pages that
// stay when others go get their parts of it by the same rule.
class PageTags {
  public:
    PageTags(const Document& document, const std::vector<QPDFObjectHandle>& pages);

    struct Element {
        QPDFObjectHandle object;
        QPDFObjectHandle parent;
        std::vector<QPDFObjectHandle> content;  // that belongs to the pages
        bool is_whole = true;                   // false when some of its content belongs to others
    };
    // The elements that tell of these pages, from the root on, each behind its parent. One without
    // any content, like the empty cell of a table, belongs to the page of what stands before it.
    std::vector<Element> of_pages(const std::vector<std::size_t>& pages) const;

    bool has(ObjectId element) const { return places_.contains(element); }

    // That the element tells of, ascending; never none: one behind all others stands for unknown
    // ones.
    const std::vector<std::size_t>& pages_of(QPDFObjectHandle element) const;

    // Takes the structure of all pages but these out of the document. What belongs to no page that
    // is known stays.
    void keep_only(const Document& document, const std::vector<std::size_t>& pages) const;

  private:
    struct Node {
        QPDFObjectHandle object;
        std::size_t parent = 0;
        std::vector<QPDFObjectHandle> content;
        std::vector<std::size_t> pages;  // ascending
    };
    using Pages = std::vector<std::size_t>;

    void read(std::size_t place, std::size_t page, int depth);
    Pages pages_of(QPDFObjectHandle& item, std::size_t parent, std::size_t page, int depth);
    std::size_t page_named_by(QPDFObjectHandle item, std::size_t otherwise) const;

    std::map<ObjectId, std::size_t> page_numbers_;
    std::size_t no_page_;  // the number that stands for content of no known page
    Pages unknown_{no_page_};
    std::size_t last_page_ = 0;
    std::vector<Node> nodes_;  // the root first, each behind its parent
    std::map<ObjectId, std::size_t> places_;
    // For each page: the elements that tell of it, with the places in their content.
    std::vector<std::vector<std::pair<std::size_t, std::size_t>>> content_of_page_;
};

}  // namespace orvan::pdfobj
