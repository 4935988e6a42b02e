/*
 * Keeps the elements of the structure tree in the order of the pages. TagOrder works with the page
 * numbers of each element: take_out() collects what has moved, and add_to() puts elements where
 * their first page belongs, inside a group that spans that page if there is one. settle_tags()
 * uses this to merge the root's parts into its first document, move_tags() to follow moved pages.
 * The other functions read or combine the claim to be tagged, tell groups apart and wrap loose
 * elements.
 */
#include "tag_order.h"

#include <algorithm>
#include <set>

#include "../page_tree.h"
#include "dictionary_parts.h"
#include "page_tags.h"

namespace orvan::pdfobj {

namespace {

using Elements = std::vector<QPDFObjectHandle>;

constexpr int deepest_group = 100;

class TagOrder {
  public:
    // The page numbers are those at this time, so the pages must be in their places before.
    explicit TagOrder(const Document& document)
        : tags_(document, read_pages(document)), root_(structure_root(document)) {}

    // An element that says no more than that its parts are a document.
    bool is_mere_document(QPDFObjectHandle element) const {
        // In sorted order, as includes() demands of both. An extra key, such as /Lang, or a part
        // that is no known element makes the document more than a wrapper.
        static const std::set<std::string> needed{"/Type", "/S", "/P", "/Pg", "/K"};
        if (element_kind(root_, element) != "/Document") return false;
        const Elements parts = values_under(element, "/K");
        return std::ranges::includes(needed, element.getKeys()) &&
               std::ranges::all_of(parts, [&](const auto& part) { return tags_.has(id_of(part)); });
    }

    // Each before the first element of the group that begins on a later page.
    void add_to(QPDFObjectHandle group, const Elements& added, int depth = 0) const {
        const Elements present = values_under(group, "/K");
        std::vector<std::size_t> begins;  // the last page on which this one or one before it does
        for (const QPDFObjectHandle& element : present) {
            const std::size_t before = begins.empty() ? 0 : begins.back();
            // A running maximum, since upper_bound() needs ascending values: beginnings 0, 3, 2
            // count as 0, 3, 3. Page 2 then goes behind the first element, page 3 behind the
            // third.
            begins.push_back(std::max(before, tags_.pages_of(element).front()));
        }
        std::vector<Elements> between(present.size() + 1);
        std::vector<Elements> within(present.size());
        for (QPDFObjectHandle element : added) {
            const std::size_t page = tags_.pages_of(element).front();
            const auto place =
                static_cast<std::size_t>(std::ranges::upper_bound(begins, page) - begins.begin());
            // A chapter on pages 0 to 5 takes in an element that begins on page 2, instead of
            // having it behind its end.
            if (place > 0 && depth < deepest_group && goes_on_after(present[place - 1], page)) {
                within[place - 1].push_back(element);
                continue;
            }
            element.replaceKey("/P", group);
            between[place].push_back(element);
        }
        // between[0] precedes the first element present, between[i + 1] follows element i.
        Elements all = between[0];
        for (std::size_t i = 0; i < present.size(); ++i) {
            if (!within[i].empty()) add_to(present[i], within[i], depth + 1);
            all.push_back(present[i]);
            all.insert(all.end(), between[i + 1].begin(), between[i + 1].end());
        }
        group.replaceKey("/K", QPDFObjectHandle::newArray(all));
    }

    Elements take_out(QPDFObjectHandle group, const std::vector<bool>& moved, int depth = 0) const {
        Elements taken;
        Elements staying;
        const auto has_moved = [&](std::size_t page) { return page < moved.size() && moved[page]; };
        for (const QPDFObjectHandle& element : values_under(group, "/K")) {
            // Goes as a whole when each of its pages moves. One that moves in part stays, and if
            // it is a group, its parts are looked at.
            if (std::ranges::all_of(tags_.pages_of(element), has_moved)) {
                taken.push_back(element);
                continue;
            }
            staying.push_back(element);
            if (depth == deepest_group || !is_group(root_, element)) continue;
            const Elements below = take_out(element, moved, depth + 1);
            taken.insert(taken.end(), below.begin(), below.end());
        }
        if (!taken.empty()) group.replaceKey("/K", QPDFObjectHandle::newArray(staying));
        return taken;
    }

    void sort(Elements& elements) const {
        // Elements that begin on the same page keep their order. add_to() puts those with the same
        // place one after another as they come, so they must come by page.
        std::ranges::stable_sort(elements, {}, [&](const QPDFObjectHandle& element) {
            return tags_.pages_of(element).front();
        });
    }

  private:
    bool goes_on_after(QPDFObjectHandle element, std::size_t page) const {
        return tags_.pages_of(element).back() > page && is_group(root_, element);
    }

    PageTags tags_;
    QPDFObjectHandle root_;
};

}  // namespace

bool is_group(QPDFObjectHandle root, QPDFObjectHandle element) {
    static const std::set<std::string> groups{"/Document", "/Part", "/Art", "/Sect", "/Div"};
    // A group with a language of its own is left closed, since elements that enter or leave it
    // could be read in another.
    return groups.contains(element_kind(root, element)) && !element.hasKey("/Lang");
}

Tagged is_tagged(const Document& document) {
    QPDFObjectHandle claims = document.catalog().getKey("/MarkInfo");
    const auto says = [&](const char* key) {
        QPDFObjectHandle value = entry_of(claims, key);
        return value.isBool() && value.getBoolValue();
    };
    if (structure_root(document).isNull() || !says("/Marked")) return Tagged::No;
    return says("/Suspects") ? Tagged::InPart : Tagged::Wholly;
}

Tagged together(Tagged one, Tagged other) {
    // Tagged and untagged content together is tagged in part.
    return one == other ? one : Tagged::InPart;
}

void gather_in_document(const Document& document) {
    QPDFObjectHandle root = structure_root(document);
    const std::vector<QPDFObjectHandle> elements = values_under(root, "/K");
    // A document that comes first is taken as the one to hold the rest, which settle_tags() merges
    // into it.
    if (elements.empty() || element_kind(root, elements[0]) == "/Document") return;
    QPDFObjectHandle whole = document.qpdf().makeIndirectObject(
        QPDFObjectHandle::parse("<</Type/StructElem/S/Document>>"));
    whole.replaceKey("/P", root);
    whole.replaceKey("/K", QPDFObjectHandle::newArray(elements));
    for (QPDFObjectHandle element : elements)
        if (element.isDictionary()) element.replaceKey("/P", whole);
    root.replaceKey("/K", whole);
}

void settle_tags(const Document& document, Tagged tagged) {
    QPDFObjectHandle root = structure_root(document);
    if (root.isNull()) return;
    // An unchanged claim leaves /MarkInfo alone.
    if (tagged != is_tagged(document)) {
        QPDFObjectHandle claims = dictionary_in(document.catalog(), "/MarkInfo");
        claims.replaceKey("/Marked", QPDFObjectHandle::newBool(tagged != Tagged::No));
        claims.replaceKey("/Suspects", QPDFObjectHandle::newBool(tagged == Tagged::InPart));
    }

    const Elements parts = values_under(root, "/K");
    if (parts.size() < 2 || element_kind(root, parts[0]) != "/Document") return;
    const TagOrder order(document);
    // One part after another, as add_to() reads the group anew and so finds what earlier rounds
    // put there. A mere wrapper is dropped and its elements go in singly.
    for (std::size_t i = 1; i < parts.size(); ++i) {
        const bool is_mere_document = order.is_mere_document(parts[i]);
        order.add_to(parts[0],
                     is_mere_document ? values_under(parts[i], "/K") : Elements{parts[i]});
    }
    root.replaceKey("/K", QPDFObjectHandle::newArray({parts[0]}));
}

void move_tags(const Document& document, const std::vector<bool>& moved) {
    QPDFObjectHandle root = structure_root(document);
    if (root.isNull()) return;
    const TagOrder order(document);
    Elements taken = order.take_out(root, moved);
    if (taken.empty()) return;
    order.sort(taken);
    const Elements parts = values_under(root, "/K");
    order.add_to(parts.size() == 1 && is_group(root, parts[0]) ? parts[0] : root, taken);
}

}  // namespace orvan::pdfobj
