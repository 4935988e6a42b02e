#include "outline.h"

#include <algorithm>
#include <map>

#include "../page_tree.h"
#include "../text_string.h"
#include "base/app_error.h"
#include "destinations.h"
#include "dictionary_parts.h"

namespace orvan::pdfobj {

namespace {

constexpr std::size_t most_levels = 100;
constexpr std::size_t most_pages = 65536;  // that a bookmark can name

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

class OutlineReader {
  public:
    explicit OutlineReader(const Document& document) : destinations_(document) {
        for (const QPDFObjectHandle& page : read_pages(document))
            pages_.emplace(id_of(page), page_count_++);
    }

    std::vector<BookmarkNode> read(QPDFObjectHandle root) {
        // Flat at first, parents before their children, so that no depth matters.
        struct Entry {
            BookmarkNode node;
            std::size_t parent;
        };
        std::vector<Entry> entries{{{}, 0}};
        struct Level {
            QPDFObjectHandle next;
            std::size_t parent;
        };
        std::vector<Level> path{{entry_of(root, "/First"), 0}};
        ObjectSet entered;
        while (!path.empty()) {
            auto& [next, parent] = path.back();
            QPDFObjectHandle item = next;
            // An entry met twice would lead round in circles: the level ends before it.
            const bool is_new = !item.isIndirect() || entered.insert(id_of(item)).second;
            if (!item.isDictionary() || !is_new) {
                path.pop_back();
                continue;
            }
            next = item.getKey("/Next");
            entries.push_back({{title_of(item), page_of(item), {}}, parent});
            const bool may_nest = path.size() < most_levels;
            path.push_back({item.getKey("/First"), may_nest ? entries.size() - 1 : parent});
        }
        for (std::size_t i = entries.size(); i-- > 0;) {
            auto& [node, parent] = entries[i];
            std::ranges::reverse(node.children);
            if (i > 0) entries[parent].node.children.push_back(std::move(node));
        }
        return std::move(entries.front().node.children);
    }

  private:
    static std::string title_of(QPDFObjectHandle item) {
        QPDFObjectHandle title = item.getKey("/Title");
        return title.isString() ? decode_text(title.getStringValue()) : std::string();
    }

    std::uint16_t page_of(QPDFObjectHandle item) {
        QPDFObjectHandle page = destinations_.page_of(item);
        std::size_t index = 0;
        if (page.isInteger()) {  // some files give the number in place of the page
            index = static_cast<std::size_t>(std::max(page.getIntValue(), 0LL));
        } else if (const auto known = pages_.find(id_of(page)); known != pages_.end()) {
            index = known->second;
        }
        return static_cast<std::uint16_t>(index < std::min(page_count_, most_pages) ? index : 0);
    }

    Destinations destinations_;
    std::map<ObjectId, std::size_t> pages_;
    std::size_t page_count_ = 0;
};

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

std::vector<BookmarkNode> read_outline(const Document& document) {
    OutlineReader reader(document);
    return reader.read(document.catalog().getKey("/Outlines"));
}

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
