/*
 * Finds the pages whose resources or contents differ between two states of a document, following
 * references to whatever they lead to. One Comparison serves all pages and remembers its verdicts,
 * so a font that many pages share is walked once if it is unchanged. Objects are matched by id, so
 * both documents have to number them alike.
 */
#include "changed_pages.h"

#include <algorithm>
#include <map>

#include "pdfobj/object_comparison.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/reachable_objects.h"
#include "pdfobj/structure/object_set.h"

namespace orvan::redact {

namespace {

using pdfobj::id_of;
using pdfobj::ObjectSet;

class Comparison {
  public:
    Comparison(const pdfobj::Document& before, const pdfobj::Document& after)
        : before_(before), after_(after) {}

    // Whether both say the same, and so does all that they lead to.
    bool is_same(const QPDFObjectHandle& before, const QPDFObjectHandle& after) {
        if (!pdfobj::is_same_object(before, after)) return false;
        ObjectSet met;  // that have come up now
        std::vector<QPDFObjectHandle> open{after};
        while (!open.empty()) {
            const QPDFObjectHandle object = open.back();
            open.pop_back();
            const pdfobj::ObjectId id = id_of(object);
            // Number 0 marks a direct object, which cannot be looked up by id but may hold
            // references, so it is walked. For the others, `met` ends cycles and `same_` skips
            // what an earlier call has cleared.
            if (id.number != 0 && (same_.contains(id) || !met.insert(id).second)) continue;
            if (id.number != 0 && is_changed(id)) return false;
            for (const QPDFObjectHandle& value : pdfobj::values_of(object))
                open.push_back(value);
        }
        // Only after the whole walk: when it stops at a change, objects met before may lead to
        // that change, so none of them may be kept as the same.
        same_.merge(met);
        return true;
    }

  private:
    bool is_changed(const pdfobj::ObjectId& id) {
        const auto [known, is_new] = changed_.try_emplace(id);
        if (is_new) {
            QPDFObjectHandle before = before_.object(id), after = after_.object(id);
            // With false, stencil masks count as pictures too.
            const bool are_pictures = before.isImage(false) && after.isImage(false);  // no letters
            known->second = !are_pictures && !pdfobj::is_same_object(before, after);
        }
        return known->second;
    }

    const pdfobj::Document& before_;
    const pdfobj::Document& after_;
    std::map<pdfobj::ObjectId, bool> changed_;
    ObjectSet same_;  // with all that they lead to
};

}  // namespace

std::vector<std::size_t> pages_with_changes(const pdfobj::Document& before,
                                            const pdfobj::Document& after) {
    const auto old_pages = pdfobj::read_pages(before), new_pages = pdfobj::read_pages(after);
    Comparison comparison(before, after);
    std::vector<std::size_t> changed;
    // Runs to the longer list, so a page that only one document has counts as changed. The tests
    // of `i` come first and guard the access to both lists.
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
