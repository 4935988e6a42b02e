/*
 * Walks a page tree from its root to its leaves to list pages, and from a page up through /Parent
 * to find values that it inherits. The list ends as soon as enough pages are found, and comes from
 * the document's known pages when there are any. Boxes and rotation build on the upward walk and
 * replace missing or unusable values by defaults, so that damaged pages get a size and a direction
 * too.
 */
#include "page_tree.h"

#include <algorithm>
#include <set>

#include "base/app_error.h"

namespace orvan::pdfobj {

namespace {

constexpr Rect letter{0, 0, 612, 792};

// A /Pages node whose children are being walked.
struct OpenNode {
    QPDFObjectHandle kids;
    int next = 0;
};

std::optional<Rect> read_box(const Glance& page, const std::string& key) {
    // The file may name the corners in any order, as in [612 792 0 0]; only a box that is still
    // empty once they are sorted counts as absent.
    const Rect box = read_rect(inherited(page, key)).value_or(Rect()).normalised();
    if (box.empty()) return std::nullopt;
    return box;
}

}  // namespace

std::vector<QPDFObjectHandle> read_pages(const Document& document, std::size_t at_most) {
    std::vector<QPDFObjectHandle> pages;
    if (const PageList& known = document.known_pages()) {
        for (std::size_t i = 0; i < std::min(at_most, known->size()); ++i)
            pages.push_back(document.object((*known)[i]));
        return pages;
    }
    QPDFObjectHandle root = document.catalog().getKey("/Pages");
    if (!root.isDictionary()) return pages;
    if (!root.getKey("/Kids").isArray()) {
        if (root.isDictionaryOfType("/Page")) pages.push_back(root);
        return pages;
    }
    // Entering a node only once cuts loops, and trees that multiply by naming a node many times.
    // A page itself may stand in the document twice.
    std::set<ObjectId> entered{id_of(root)};
    std::vector<OpenNode> path{{root.getKey("/Kids")}};
    while (!path.empty() && pages.size() < at_most) {
        OpenNode& node = path.back();
        if (node.next >= node.kids.getArrayNItems()) {
            path.pop_back();
            continue;
        }
        // The index moves on before anything is pushed, since push_back may leave `node` dangling.
        QPDFObjectHandle kid = node.kids.getArrayItem(node.next++);
        const Glance glance(kid, document.stored());
        if (!glance.is_dictionary()) continue;
        QPDFObjectHandle kids = glance.entry("/Kids");
        if (kids.isNull()) {
            pages.push_back(kid);
            continue;
        }
        // A direct object has no number to remember, and a loop cannot close without an indirect
        // one.
        const bool first_visit = !kid.isIndirect() || entered.insert(id_of(kid)).second;
        if (first_visit && kids.isArray()) path.push_back({kids});
    }
    return pages;
}

QPDFObjectHandle page_at(const Document& document, std::size_t index) {
    const PageList& known = document.known_pages();
    if (known && index < known->size()) return document.object((*known)[index]);
    // For the largest index the sum wraps to 0, the list comes back empty and the error below is
    // thrown.
    const std::vector<QPDFObjectHandle> pages = read_pages(document, index + 1);
    if (index < pages.size()) return pages[index];
    throw AppError("Page index " + std::to_string(index) + " is out of range.");
}

QPDFObjectHandle inherited(const Glance& page, const std::string& key, std::size_t most_levels) {
    Glance holder = page;
    for (std::size_t depth = 0; depth < most_levels && holder.is_dictionary(); ++depth) {
        QPDFObjectHandle value = holder.entry(key);
        if (!value.isNull()) return value;
        holder = holder.follow("/Parent");
    }
    return QPDFObjectHandle::newNull();
}

std::optional<Rect> read_rect(QPDFObjectHandle array) {
    if (!array.isArray() || array.getArrayNItems() != 4) return std::nullopt;
    double sides[4];
    for (int i = 0; i < 4; ++i) {
        const std::optional<double> side = number_of(array.getArrayItem(i));
        if (!side) return std::nullopt;
        sides[i] = *side;
    }
    return Rect{sides[0], sides[1], sides[2], sides[3]};
}

Rect media_box(const Glance& page) {
    return read_box(page, "/MediaBox").value_or(letter);
}

Rect visible_box(const Glance& page) {
    const Rect media = media_box(page);
    const std::optional<Rect> crop = read_box(page, "/CropBox");
    if (!crop) return media;
    const Rect visible = media.intersected(*crop);
    // A crop box that lies wholly beside the media box would leave nothing to show, so it is
    // ignored.
    return visible.empty() ? media : visible;
}

int quarter_turns(const Glance& page) {
    const double degrees = number_of(inherited(page, "/Rotate")).value_or(0);
    if (degrees < -1e6 || degrees > 1e6) return 0;
    // -90 gives -1, then 3; 450 gives 5, then 1. What is no multiple of 90 is cut towards zero, so
    // 45 gives 0.
    return (static_cast<int>(degrees) / 90 % 4 + 4) % 4;
}

}  // namespace orvan::pdfobj
