/*
 * Walks the outline depth first and takes out the entries that lead to removed pages, changing the
 * dictionaries in place. What lies below an entry is pruned before the entry itself is judged,
 * because one with something left below it stays as a heading. A level's links are rewritten only
 * if something in it changed, its count in either case. The set of entries already met is kept for
 * the whole walk, so an object of this class serves one pass.
 */
#include "outline_pruning.h"

namespace orvan::pdfobj {

namespace {

constexpr int deepest_bookmark = 100;

class OutlinePruning {
  public:
    OutlinePruning(Destinations& destinations, const ObjectSet& removed_pages)
        : destinations_(destinations), removed_pages_(removed_pages) {}

    // How many entries below `parent` are seen when it is open.
    int prune(QPDFObjectHandle parent, int depth = 0) {
        int visible = 0;
        bool changed = false;
        std::vector<QPDFObjectHandle> kept;
        for (QPDFObjectHandle item = parent.getKey("/First"); item.isDictionary();
             item = item.getKey("/Next")) {
            // An entry met twice would lead round in circles: the level ends before it.
            if (!entered_.insert(id_of(item)).second) {
                // Makes relink() cut the /Next of the last kept entry, which would otherwise still
                // lead back into the circle.
                changed = true;
                break;
            }
            const bool can_enter = depth < deepest_bookmark;
            // Has to be read before the recursion, which takes /First away once nothing is left
            // below. A heading that had nothing below it from the start is thus not taken for an
            // emptied one.
            const bool is_mere_heading = can_enter && item.getKey("/First").isDictionary() &&
                                         !item.hasKey("/Dest") && !item.hasKey("/A");
            const int below = can_enter ? prune(item, depth + 1) : 0;
            if (destinations_.leads_to(item, removed_pages_) || (is_mere_heading && below == 0)) {
                changed = true;
                if (below == 0) continue;
                item.removeKey("/Dest");
                item.removeKey("/A");
            }
            kept.push_back(item);
            // An open entry with 3 visible below it adds 4, a closed one with the same adds 1.
            const bool is_open = number_of(item.getKey("/Count")).value_or(0) > 0;
            visible += 1 + (is_open ? below : 0);
        }
        if (changed) relink(parent, kept);
        set_count(parent, visible, depth == 0);
        return visible;
    }

  private:
    static void relink(QPDFObjectHandle parent, std::vector<QPDFObjectHandle>& items) {
        if (items.empty()) {
            parent.removeKey("/First");
            parent.removeKey("/Last");
            return;
        }
        parent.replaceKey("/First", items.front());
        parent.replaceKey("/Last", items.back());
        for (std::size_t i = 0; i < items.size(); ++i) {
            if (i > 0) items[i].replaceKey("/Prev", items[i - 1]);
            if (i + 1 < items.size()) items[i].replaceKey("/Next", items[i + 1]);
        }
        items.front().removeKey("/Prev");
        items.back().removeKey("/Next");
    }

    // A negative count says that the entry is closed.
    static void set_count(QPDFObjectHandle parent, int visible, bool is_root) {
        // The old sign is kept: an entry at -5 with 2 left below it gets -2. One without a count
        // is taken as closed.
        const bool open = is_root || number_of(parent.getKey("/Count")).value_or(0) > 0;
        if (visible == 0) {
            parent.removeKey("/Count");
        } else {
            parent.replaceKey("/Count", QPDFObjectHandle::newInteger(open ? visible : -visible));
        }
    }

    Destinations& destinations_;
    const ObjectSet& removed_pages_;
    ObjectSet entered_;
};

}  // namespace

void remove_bookmarks(const Document& document, Destinations& destinations,
                      const ObjectSet& removed_pages) {
    QPDFObjectHandle outlines = document.catalog().getKey("/Outlines");
    if (outlines.isDictionary()) OutlinePruning(destinations, removed_pages).prune(outlines);
}

}  // namespace orvan::pdfobj
