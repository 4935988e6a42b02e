/*
 * Reads a document's bookmarks into a tree of nodes, picks those that lead to certain pages, and
 * writes an edited tree back. In between, an outline is a flat list of Entry, made by
 * OutlineReader from the document or by flattened() from nodes; later steps rely on parents
 * standing before their children in it. write_outline() checks the pages, looks for the former
 * object of each entry, and then builds a new outline that takes over what those objects held.
 */
#include "outline.h"

#include <algorithm>
#include <deque>
#include <map>
#include <tuple>

#include "../page_tree.h"
#include "../text_string.h"
#include "base/app_error.h"
#include "destinations.h"
#include "dictionary_parts.h"

namespace orvan::pdfobj {

namespace {

constexpr std::size_t most_bookmark_levels = 100;
constexpr std::size_t most_pages = 65536;  // that a bookmark can name

// An outline as a list, parents before their children, so that no depth matters. The first entry
// stands for the outline itself.
struct Entry {
    std::string title;
    // Stays 0 when has_page is false, so it means nothing without that flag.
    std::uint16_t page = 0;
    std::size_t parent = 0;
    std::size_t place = 0;  // among the parent's children
    // Uninitialized in an edited outline until a former object is found; build_outline() makes a
    // new entry where none was.
    QPDFObjectHandle object;
    bool has_page = true;
};

class OutlineReader {
  public:
    explicit OutlineReader(const Document& document)
        : document_(document), destinations_(document) {}

    // Walks depth first: each level on the path remembers its next sibling, and the level below is
    // read to its end before that sibling's turn comes.
    std::vector<Entry> read(QPDFObjectHandle root) {
        std::vector<Entry> entries{{}};
        std::vector<std::size_t> child_counts{0};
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
            // Has to be set before the children are pushed: the push can move the path's storage,
            // after which `next` and `parent` refer to nothing.
            next = item.getKey("/Next");
            const std::optional<std::uint16_t> page = page_of(item);
            entries.push_back({title_of(item), page.value_or(0), parent, child_counts[parent]++,
                               item, page.has_value()});
            child_counts.push_back(0);
            // At the deepest level children are still read, but get the item's own parent. They
            // become its siblings instead of being lost.
            const bool may_nest = path.size() < most_bookmark_levels;
            path.push_back({item.getKey("/First"), may_nest ? entries.size() - 1 : parent});
        }
        return entries;
    }

  private:
    static std::string title_of(QPDFObjectHandle item) {
        QPDFObjectHandle title = item.getKey("/Title");
        return title.isString() ? decode_text(title.getStringValue()) : std::string();
    }

    std::optional<std::uint16_t> page_of(QPDFObjectHandle item) {
        // A count of 0 stands for pages not read yet. A page that is listed twice keeps its first
        // index, while the count goes on for both.
        if (page_count_ == 0) {
            for (const QPDFObjectHandle& page : read_pages(document_))
                pages_.emplace(id_of(page), page_count_++);
        }
        QPDFObjectHandle page = destinations_.page_of(item);
        // Stays out of range unless a page is found, so that the check below answers nothing.
        std::size_t index = most_pages;
        if (page.isInteger()) {  // some files give the number in place of the page
            // Negative numbers become 0. In a document of 10 pages, -3 leads to the first page and
            // 12 to none.
            index = static_cast<std::size_t>(std::max(page.getIntValue(), 0LL));
        } else if (const auto known = pages_.find(id_of(page)); known != pages_.end()) {
            index = known->second;
        }
        // The limit also makes sure that the index fits into 16 bits.
        if (index >= std::min(page_count_, most_pages)) return std::nullopt;
        return static_cast<std::uint16_t>(index);
    }

    const Document& document_;
    Destinations destinations_;
    std::map<ObjectId, std::size_t> pages_;  // read when the first bookmark is met
    std::size_t page_count_ = 0;
};

// Gives the same order as OutlineReader::read(). The levels refer to the caller's nodes, which
// must not change meanwhile.
std::vector<Entry> flattened(const std::vector<BookmarkNode>& nodes) {
    std::vector<Entry> entries{{}};
    struct Level {
        const std::vector<BookmarkNode>& nodes;
        std::size_t parent;
        std::size_t next = 0;
    };
    std::vector<Level> path{{nodes, 0}};
    while (!path.empty()) {
        Level& level = path.back();
        if (level.next == level.nodes.size()) {
            path.pop_back();
            continue;
        }
        const BookmarkNode& node = level.nodes[level.next];
        entries.push_back({node.title, node.page, level.parent, level.next++, {}});
        path.push_back({node.children, entries.size() - 1});
    }
    return entries;
}

// Finds the entries of the former outline in an edited one, so that they keep what a BookmarkNode
// does not tell: the exact place or web address they lead to, their colour, whether they are shown
// closed.
void find_former_objects(std::vector<Entry>& entries, const std::vector<Entry>& former) {
    // Index 0 is the outline, which is never looked for, so it can stand for "not found".
    constexpr std::size_t unknown = 0;
    std::vector<std::size_t> former_of(entries.size(), unknown);  // the outline itself is 0 in both
    std::vector<bool> is_taken(former.size());
    using Likeness = std::tuple<std::size_t, std::string, std::uint16_t>;
    // One round of matching over what earlier rounds left. Among former entries that look alike,
    // the first one not yet taken is used, so repeated bookmarks keep their order. Parents come
    // first, so a parent found in this round already counts for its children.
    const auto pair_up = [&](auto likeness) {
        std::map<Likeness, std::deque<std::size_t>> candidates;
        for (std::size_t i = 1; i < former.size(); ++i) {
            if (!is_taken[i]) candidates[likeness(former[i], former[i].parent)].push_back(i);
        }
        for (std::size_t i = 1; i < entries.size(); ++i) {
            const std::size_t parent = entries[i].parent;
            if (former_of[i] != unknown) continue;
            const bool has_known_parent = parent == 0 || former_of[parent] != unknown;
            // The entry's parent is given as an index into the former outline, to be comparable.
            // Under a parent with no former entry it is former.size(), which no former entry has
            // as its parent.
            const auto found = candidates.find(
                likeness(entries[i], has_known_parent ? former_of[parent] : former.size()));
            if (found == candidates.end() || found->second.empty()) continue;
            former_of[i] = found->second.front();
            found->second.pop_front();
            is_taken[former_of[i]] = true;
            entries[i].object = former[former_of[i]].object;
        }
    };
    // Untouched, moved, renamed.
    pair_up([](const Entry& entry, std::size_t parent) {
        return Likeness(parent, entry.title, entry.page);
    });
    pair_up([](const Entry& entry, std::size_t) { return Likeness(0, entry.title, entry.page); });
    // Former "Intro" (page 0) and "Body" (page 3), edited to "Start" and "Body": the first round
    // finds "Body", the second nothing, and this one matches "Start" with "Intro", as both are at
    // place 0 of the outline and lead to page 0.
    pair_up([](const Entry& entry, std::size_t parent) {
        return Likeness(parent, std::to_string(entry.place), entry.page);
    });
}

// Leaves out the title and the links to other entries, which build_outline() sets for new and
// former entries alike.
QPDFObjectHandle new_entry(QPDFObjectHandle page, QPDF& qpdf) {
    QPDFObjectHandle action = QPDFObjectHandle::parse("<</S/GoTo>>");
    action.replaceKey("/D", QPDFObjectHandle::newArray({page, QPDFObjectHandle::newName("/Fit")}));
    QPDFObjectHandle entry = QPDFObjectHandle::parse("<</F 0/C[0 0 0]>>");
    entry.replaceKey("/A", qpdf.makeIndirectObject(action));
    return entry;
}

// Answers the outline itself.
QPDFObjectHandle build_outline(QPDF& qpdf, std::vector<Entry>& entries,
                               const std::vector<QPDFObjectHandle>& pages) {
    struct Children {
        QPDFObjectHandle last;
        int count = 0;
        bool are_hidden = false;
    };
    // Has the same indexes as the entries.
    std::vector<Children> children(entries.size());
    entries[0].object = qpdf.makeIndirectObject(QPDFObjectHandle::newDictionary());
    // One pass is enough for the links between entries: the parent's new object is there before
    // its children need it, and each sibling is linked to the one before.
    for (std::size_t i = 1; i < entries.size(); ++i) {
        Entry& entry = entries[i];
        QPDFObjectHandle object;
        if (entry.object.isInitialized()) {
            // A copy, since a damaged outline may name an object that is something else as well.
            object = entry.object.shallowCopy();
            // Read before the loop below removes it: a negative /Count marks an entry that is
            // shown closed.
            children[i].are_hidden = number_of(object.getKey("/Count")).value_or(0) < 0;
            // They lead into the former outline. Left in place, an entry that is now the last one
            // would still have a /Next.
            for (const char* link : {"/Prev", "/Next", "/First", "/Last", "/Count"})
                object.removeKey(link);
        } else {
            object = new_entry(pages[entry.page], qpdf);
        }
        entry.object = object = qpdf.makeIndirectObject(object);
        object.replaceKey("/Title", text_object(entry.title));

        QPDFObjectHandle parent = entries[entry.parent].object;
        Children& siblings = children[entry.parent];
        object.replaceKey("/Parent", parent);
        if (siblings.count++ == 0) {
            parent.replaceKey("/First", object);
        } else {
            object.replaceKey("/Prev", siblings.last);
            siblings.last.replaceKey("/Next", object);
        }
        siblings.last = object;
    }
    // The last child is known only after all entries are linked. Entries without children get
    // neither key, and one that was closed keeps its negative sign.
    for (std::size_t i = 0; i < entries.size(); ++i) {
        auto& [last, count, are_hidden] = children[i];
        if (count == 0) continue;
        entries[i].object.replaceKey("/Last", last);
        entries[i].object.replaceKey("/Count",
                                     QPDFObjectHandle::newInteger(are_hidden ? -count : count));
    }
    return entries[0].object;
}

}  // namespace

std::vector<BookmarkNode> read_outline(const Document& document) {
    std::vector<Entry> entries =
        OutlineReader(document).read(document.catalog().getKey("/Outlines"));
    std::vector<BookmarkNode> nodes(entries.size());
    // Goes from the end, so that a node has all its children before it is moved into its parent.
    // They arrive last one first: for A, its child A1, and B, the outline receives B, then A, and
    // is reversed once at the end.
    for (std::size_t i = entries.size(); i-- > 1;) {
        nodes[i].title = std::move(entries[i].title);
        nodes[i].page = entries[i].page;
        nodes[i].has_page = entries[i].has_page;
        std::ranges::reverse(nodes[i].children);
        nodes[entries[i].parent].children.push_back(std::move(nodes[i]));
    }
    std::ranges::reverse(nodes[0].children);
    return std::move(nodes[0].children);
}

std::vector<BookmarkNode> bookmarks_among(const std::vector<BookmarkNode>& nodes,
                                          const PagePlaces& places) {
    std::vector<BookmarkNode> kept;
    for (const BookmarkNode& node : nodes) {  // as deep as read_outline() lets them be
        std::vector<BookmarkNode> children = bookmarks_among(node.children, places);
        const auto place = node.has_page ? places.find(node.page) : places.end();
        // A bookmark whose own page is not among these stays for the sake of those below it.
        if (place == places.end() && children.empty()) continue;
        // It then leads where its first kept child does. With page 5 now at 0, a chapter on page 2
        // with a section on page 5 is kept and leads to 0.
        const std::size_t page = place != places.end() ? place->second : children.front().page;
        kept.push_back({node.title, static_cast<std::uint16_t>(page), std::move(children)});
    }
    return kept;
}

// In reading order, each item before those below it.
std::vector<QPDFObjectHandle> read_outline_items(const Document& document) {
    std::vector<QPDFObjectHandle> items;
    for (const Entry& entry : OutlineReader(document).read(document.catalog().getKey("/Outlines")))
        items.push_back(entry.object);
    items.erase(items.begin());  // stands for the outline itself
    return items;
}

void write_outline(const Document& document, const std::vector<BookmarkNode>& nodes) {
    QPDFObjectHandle catalog = document.catalog();
    if (!catalog.isDictionary()) throw AppError("This PDF has no catalog.");
    const std::vector<QPDFObjectHandle> pages = read_pages(document);
    std::vector<Entry> entries = flattened(nodes);
    // Checked before anything is changed, so that the document is as it was when this throws.
    // build_outline() relies on it when it looks up pages by index.
    for (std::size_t i = 1; i < entries.size(); ++i) {
        if (entries[i].page < pages.size()) continue;
        throw AppError("Bookmark page index " + std::to_string(entries[i].page) +
                       " is out of range (document has " + std::to_string(pages.size()) +
                       " pages).");
    }
    if (nodes.empty()) return catalog.removeKey("/Outlines");
    // The former outline has to be read while the catalog still leads to it.
    find_former_objects(entries, OutlineReader(document).read(catalog.getKey("/Outlines")));
    catalog.replaceKey("/Outlines", build_outline(document.qpdf(), entries, pages));
}

}  // namespace orvan::pdfobj
