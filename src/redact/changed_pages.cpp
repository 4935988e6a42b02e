/*
 * Finds the pages whose resources or contents differ between two documents, matching pages by
 * their position. Each page's two values are walked in pairs, old beside new, down through arrays,
 * dictionaries and streams until something differs or nothing is left. One Comparison serves all
 * pages, so that what they share, such as fonts, need not be walked again for each of them.
 */
#include "changed_pages.h"

#include <algorithm>
#include <set>
#include <utility>

#include "pdfobj/page_tree.h"

namespace orvan::redact {

namespace {

using pdfobj::id_of;
using pdfobj::ObjectId;

class Comparison {
  public:
    bool is_same(const QPDFObjectHandle& before, const QPDFObjectHandle& after) {
        open_.emplace_back(before, after);
        // These pairs are the same only if the whole walk succeeds, so they join `same_` at its
        // end. Until then they stop the walk from going round in circles, as when a child names
        // its parent.
        Pairs met;  // that have come up now
        while (!open_.empty()) {
            auto [old_value, new_value] = std::move(open_.back());
            open_.pop_back();
            const std::pair ids{id_of(old_value), id_of(new_value)};
            // Values with the number 0 stand directly in others and have no identity to remember,
            // so they are compared each time.
            if (ids.first.number != 0 && (same_.contains(ids) || !met.insert(ids).second)) continue;
            if (different_.contains(ids) || !looks_the_same(old_value, new_value)) {
                if (ids.first.number != 0) different_.insert(ids);
                // What is still open belongs to this walk and must not leak into the next one. The
                // pairs in `met` are dropped, as their parts were not all compared.
                open_.clear();
                return false;
            }
        }
        same_.merge(met);
        return true;
    }

  private:
    using Pairs = std::set<std::pair<ObjectId, ObjectId>>;

    // But for what they consist of, which comes later.
    bool looks_the_same(QPDFObjectHandle before, QPDFObjectHandle after) {
        if (before.getTypeCode() != after.getTypeCode()) return false;
        if (before.isStream()) {
            open_.emplace_back(before.getDict(), after.getDict());
            // Those of other data would be among the different ones by now.
            const bool is_known = !read_.emplace(id_of(before), id_of(after)).second;
            // The data of an image is not looked at: with an equal dictionary it counts as the
            // same.
            const bool is_picture = before.getDict().getKey("/Subtype").isNameAndEquals("/Image");
            return is_known || is_picture || has_same_data(before, after);  // without any letters
        }
        if (before.isArray()) {
            const auto items = before.getArrayAsVector(), present = after.getArrayAsVector();
            if (items.size() != present.size()) return false;
            for (std::size_t i = 0; i < items.size(); ++i)
                open_.emplace_back(items[i], present[i]);
            return true;
        }
        if (!before.isDictionary()) return before.unparseResolved() == after.unparseResolved();
        const auto entries = before.getDictAsMap(), present = after.getDictAsMap();
        // Both maps are sorted by key, so equal dictionaries line up entry by entry. Values pushed
        // before a key differs do no harm, since is_same then empties `open_`.
        return std::ranges::equal(entries, present, [&](const auto& one, const auto& other) {
            open_.emplace_back(one.second, other.second);
            return one.first == other.first;
        });
    }

    static bool has_same_data(QPDFObjectHandle before, QPDFObjectHandle after) {
        // Raw data is compared as stored, so the same content compressed in another way counts as
        // changed.
        const auto data = before.getRawStreamData(), present = after.getRawStreamData();
        return std::ranges::equal(std::span(data->getBuffer(), data->getSize()),
                                  std::span(present->getBuffer(), present->getSize()));
    }

    std::vector<std::pair<QPDFObjectHandle, QPDFObjectHandle>> open_;
    Pairs same_, different_;
    Pairs read_;  // streams
};

}  // namespace

std::vector<std::size_t> pages_with_changes(const pdfobj::Document& before,
                                            const pdfobj::Document& after) {
    const auto old_pages = pdfobj::read_pages(before), new_pages = pdfobj::read_pages(after);
    Comparison comparison;
    std::vector<std::size_t> changed;
    // Pages that only one document has count as changed: with 3 before and 5 after, 3 and 4 are
    // always in the result.
    for (std::size_t i = 0; i < std::max(old_pages.size(), new_pages.size()); ++i) {
        const bool is_same = i < old_pages.size() && i < new_pages.size() &&
                             comparison.is_same(pdfobj::inherited(old_pages[i], "/Resources"),
                                                pdfobj::inherited(new_pages[i], "/Resources")) &&
                             comparison.is_same(QPDFObjectHandle(old_pages[i]).getKey("/Contents"),
                                                QPDFObjectHandle(new_pages[i]).getKey("/Contents"));
        if (!is_same) changed.push_back(i);
    }
    return changed;
}

}  // namespace orvan::redact
