/*
 * Works out the visible box and rotation of each page from the PDF page tree, and places a
 * normalized signature rectangle inside such a box. Each page is followed from its own node up to
 * the catalog root, and the chain of nodes found on the way is where the boxes and the rotation
 * are then looked up. Structural defects throw AppError; only a missing CropBox or Rotate has a
 * default. A caller collects the frames first and then passes the frame of the page to be signed
 * together with the rectangle.
 */
#include "page_geometry.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <set>

#include "base/app_error.h"
#include "pdfobj/page_tree.h"

namespace orvan::sign {

namespace {

using pdfobj::ObjectId;
using Box = std::array<float, 4>;  // x0 y0 x1 y1

// The page and the nodes above it, up to the root.
using PageChain = std::vector<QPDFObjectHandle>;

void check_type(QPDFObjectHandle node, const char* expected) {
    if (!node.hasKey("/Type")) throw AppError("A PDF page-tree node has no Type.");
    QPDFObjectHandle type = node.getKey("/Type");
    if (!type.isName()) throw AppError("A PDF page-tree Type is malformed.");
    if (type.getName() != expected) {
        throw AppError("A PDF page-tree node has an unexpected Type.");
    }
}

// Compares object ids and not contents, so a second tree that merely looks like the catalog's own
// does not pass.
void check_root(const pdfobj::Document& document, ObjectId top) {
    QPDFObjectHandle pages = document.catalog().getKey("/Pages");
    if (!pages.isIndirect()) {
        throw AppError("The PDF catalog has no valid root Pages reference.");
    }
    if (pdfobj::id_of(pages) != top) {
        throw AppError("The PDF page parent chain does not reach the catalog root.");
    }
}

// The chain is ordered from the page upwards, which inherited() relies on, and holds at least two
// nodes when it is returned. Only the first node may be a Page; every node above it must be a
// Pages node.
PageChain read_page_chain(const pdfobj::Document& document, QPDFObjectHandle page) {
    PageChain chain;
    std::set<ObjectId> visited;
    QPDFObjectHandle node = page;
    while (true) {
        // The id is recorded before the node is read, so a Parent that leads back to a node
        // already passed ends in an error instead of an endless loop.
        if (!visited.insert(pdfobj::id_of(node)).second) {
            throw AppError("The PDF page tree contains a parent cycle.");
        }
        if (!node.isDictionary()) throw AppError("A PDF page-tree node is not a dictionary.");
        check_type(node, chain.empty() ? "/Page" : "/Pages");
        chain.push_back(node);
        if (!node.hasKey("/Parent")) break;
        node = node.getKey("/Parent");
        if (!node.isIndirect()) {
            throw AppError("A PDF page-tree Parent is not an indirect reference.");
        }
    }
    if (chain.size() == 1) throw AppError("A PDF page has no parent page-tree node.");
    check_root(document, pdfobj::id_of(chain.back()));
    return chain;
}

// The nearest node with the key wins, so a page's own entry hides those above it. A malformed
// value is returned too and makes the caller throw; the search does not go on to a better one
// higher up.
std::optional<QPDFObjectHandle> inherited(const PageChain& chain, const char* key) {
    for (QPDFObjectHandle node : chain) {
        if (node.hasKey(key)) return node.getKey(key);
    }
    return std::nullopt;
}

std::optional<Box> read_inherited_box(const PageChain& chain, const char* key) {
    std::optional<QPDFObjectHandle> array = inherited(chain, key);
    if (!array) return std::nullopt;
    if (!array->isArray()) throw AppError("An inherited PDF page box is not an array.");
    if (array->getArrayNItems() != 4) {
        throw AppError("An inherited PDF page box must have four coordinates.");
    }
    Box box{};
    for (int i = 0; i < 4; ++i) {
        const auto coordinate = pdfobj::number_of(array->getArrayItem(i));
        if (!coordinate) throw AppError("An inherited PDF page-box coordinate is not numeric.");
        box.at(static_cast<std::size_t>(i)) = static_cast<float>(*coordinate);
    }
    const auto [x0, y0, x1, y1] = box;
    const bool finite = std::ranges::all_of(box, [](float side) { return std::isfinite(side); });
    // The corners must come in ascending order: [0 0 612 792] passes, while [612 792 0 0] is
    // refused and not swapped. NaN makes both comparisons false, so it needs the separate test.
    if (!finite || x1 <= x0 || y1 <= y0) {
        throw AppError("An inherited PDF page box is empty or non-finite.");
    }
    return box;
}

int read_quarter_turns(const PageChain& chain) {
    std::optional<QPDFObjectHandle> rotate = inherited(chain, "/Rotate");
    if (!rotate) return 0;
    if (!rotate->isInteger()) {
        throw AppError("An inherited PDF page rotation is not an integer.");
    }
    // In C++ the remainder of a negative number is negative, hence the added 360: -90 becomes 270
    // and gives three quarter turns, while 450 becomes 90 and gives one.
    const auto rotation = static_cast<int>((rotate->getIntValue() % 360 + 360) % 360);
    if (rotation % 90 != 0) {
        throw AppError("A PDF page rotation is not a multiple of 90 degrees.");
    }
    return rotation / 90;
}

pdfobj::PageFrame resolve_page_frame(const pdfobj::Document& document, QPDFObjectHandle page) {
    const PageChain chain = read_page_chain(document, page);
    const std::optional<Box> media_box = read_inherited_box(chain, "/MediaBox");
    if (!media_box) throw AppError("The page tree has no MediaBox.");
    auto [x0, y0, x1, y1] = *media_box;
    if (const std::optional<Box> crop_box = read_inherited_box(chain, "/CropBox")) {
        const auto [cx0, cy0, cx1, cy1] = *crop_box;
        // Only the part inside both boxes counts. A MediaBox of 0 0 600 800 with a CropBox of 50
        // -10 700 700 gives 50 0 600 700.
        x0 = std::max(x0, cx0);
        y0 = std::max(y0, cy0);
        x1 = std::min(x1, cx1);
        y1 = std::min(y1, cy1);
        if (x0 >= x1 || y0 >= y1) {
            throw AppError("The PDF CropBox does not intersect its MediaBox.");
        }
    }
    return {{x0, y0, x1, y1}, read_quarter_turns(chain)};
}

}  // namespace

std::vector<pdfobj::PageFrame> collect_page_frames(const pdfobj::Document& document) {
    std::vector<pdfobj::PageFrame> frames;
    // The frames keep the order of the pages, so a page index also finds its frame. One malformed
    // page refuses the whole document, even if the signature lies on another.
    for (const QPDFObjectHandle& page : pdfobj::read_pages(document))
        frames.push_back(resolve_page_frame(document, page));
    if (frames.empty()) throw AppError("The PDF has no pages.");
    return frames;
}

morvel::RectPlacement normalize_signature_rect(const pdfobj::PageFrame& page,
                                               const NormRect& rect) {
    // A NaN or infinity in any field makes one of these sums non-finite, so the range tests below
    // see real numbers only. With x 0.8 and width 0.3 the right side is 1.1, and the rectangle is
    // refused.
    const float right = rect.x + rect.width, bottom = rect.y + rect.height;
    const bool finite = std::isfinite(right) && std::isfinite(bottom);
    if (!finite || rect.x < 0 || rect.y < 0 || rect.width <= 0 || rect.height <= 0 || right > 1 ||
        bottom > 1) {
        throw AppError("The normalized signature rectangle is invalid.");
    }
    // A box at the page's edge may have been rounded beyond it.
    const Rect box = pdfobj::norm_rect_to_pdf(page, rect).intersected(page.box);
    const morvel::RectPlacement placed{static_cast<float>(box.left), static_cast<float>(box.bottom),
                                       static_cast<float>(box.right), static_cast<float>(box.top)};
    // Tested on the floats that are returned, since clipping and conversion may have left no area.
    if (placed.x2 <= placed.x1 || placed.y2 <= placed.y1) {
        throw AppError("The signature rectangle is outside the effective page box.");
    }
    return placed;
}

}  // namespace orvan::sign
