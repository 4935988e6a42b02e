#include "outline.h"

#include "../page_tree.h"
#include "../text_string.h"
#include "base/app_error.h"

namespace orvan::pdfobj {

namespace {

void check_bookmark_pages(const std::vector<BookmarkNode>& nodes, std::size_t page_count) {
    for (const BookmarkNode& node : nodes) {
        if (node.page >= page_count) {
            throw AppError("Bookmark page index " + std::to_string(node.page) +
                           " is out of range (document has " + std::to_string(page_count) +
                           " pages).");
        }
        check_bookmark_pages(node.children, page_count);
    }
}

class OutlineBuilder {
  public:
    explicit OutlineBuilder(const Document& document)
        : qpdf_(document.qpdf()), pages_(read_pages(document)) {}

    std::size_t page_count() const { return pages_.size(); }

    QPDFObjectHandle build(const std::vector<BookmarkNode>& nodes) {
        QPDFObjectHandle root = new_object();
        add_level(root, nodes);
        return root;
    }

  private:
    QPDFObjectHandle new_object() {
        return qpdf_.makeIndirectObject(QPDFObjectHandle::newDictionary());
    }

    void add_level(QPDFObjectHandle parent, const std::vector<BookmarkNode>& nodes) {
        QPDFObjectHandle previous;
        for (const BookmarkNode& node : nodes) {
            QPDFObjectHandle entry = add_entry(parent, node);
            if (previous.isInitialized()) {
                entry.replaceKey("/Prev", previous);
                previous.replaceKey("/Next", entry);
            } else {
                parent.replaceKey("/First", entry);
            }
            previous = entry;
        }
        if (nodes.empty()) return;
        parent.replaceKey("/Last", previous);
        parent.replaceKey("/Count",
                          QPDFObjectHandle::newInteger(static_cast<long long>(nodes.size())));
    }

    QPDFObjectHandle add_entry(QPDFObjectHandle parent, const BookmarkNode& node) {
        QPDFObjectHandle entry = new_object();
        QPDFObjectHandle action = new_object();
        action.replaceKey("/S", QPDFObjectHandle::newName("/GoTo"));
        action.replaceKey("/D", QPDFObjectHandle::newArray(
                                    {pages_.at(node.page), QPDFObjectHandle::newName("/Fit")}));
        entry.replaceKey("/Parent", parent);
        entry.replaceKey("/Title", QPDFObjectHandle::newString(encode_text(node.title)));
        entry.replaceKey("/A", action);
        entry.replaceKey("/F", QPDFObjectHandle::newInteger(0));
        entry.replaceKey("/C", QPDFObjectHandle::parse("[0 0 0]"));
        add_level(entry, node.children);
        return entry;
    }

    QPDF& qpdf_;
    std::vector<QPDFObjectHandle> pages_;
};

}  // namespace

void write_outline(const Document& document, const std::vector<BookmarkNode>& nodes) {
    QPDFObjectHandle catalog = document.catalog();
    if (!catalog.isDictionary()) throw AppError("This PDF has no catalog.");
    OutlineBuilder builder(document);
    check_bookmark_pages(nodes, builder.page_count());
    if (nodes.empty()) {
        catalog.removeKey("/Outlines");
    } else {
        catalog.replaceKey("/Outlines", builder.build(nodes));
    }
}

}  // namespace orvan::pdfobj
