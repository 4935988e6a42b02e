/*
 * Finds the rectangle in which two pictures differ, and marks the outlines in such a part of one
 * picture. The constructor of Outlines sets all marks from the pixels first; two passes of Lines,
 * one for each direction, then read them and return masks of the ruled lines, which are cleared at
 * the end. Each pass notes the thin pieces of the whole area before it strings them together into
 * lines.
 */
#include "outlines.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <iterator>
#include <utility>

namespace morvel {

using orvan::Image;

namespace {

// In points.
constexpr double thickest_rule = 2.5;
constexpr double longest_gap = 6;  // in dotted and dashed lines

// Across for each step along. Scanned pages are seldom quite straight, but a stroke that slants
// more crosses something out.
constexpr double largest_slope = 0.05;

}  // namespace

// No bounds are checked: x and y have to lie in the picture. Rows of three-byte pixels follow each
// other without padding.
Colour colour_at(const Image& image, int x, int y) {
    const std::uint8_t* pixel =
        &image
             .pixels[(static_cast<std::size_t>(y) * image.width + static_cast<std::size_t>(x)) * 3];
    return {pixel[0], pixel[1], pixel[2]};
}

int distance(const Colour& a, const Colour& b) {
    return std::max({std::abs(a[0] - b[0]), std::abs(a[1] - b[1]), std::abs(a[2] - b[2])});
}

std::optional<PixelArea> differing_area(const Image& a, const Image& b, int margin) {
    const int width = static_cast<int>(a.width), height = static_cast<int>(a.height);
    const std::size_t stride = std::size_t{a.width} * 3;
    // Starts inside out, so that the first row that differs sets all four sides. The bottom stays
    // 0 only when no row does.
    PixelArea area{width, height, 0, 0};
    for (int y = 0; y < height; ++y) {
        const std::uint8_t* row_a = &a.pixels[static_cast<std::size_t>(y) * stride];
        const std::uint8_t* row_b = &b.pixels[static_cast<std::size_t>(y) * stride];
        if (std::memcmp(row_a, row_b, stride) == 0) continue;
        const auto first = std::mismatch(row_a, row_a + stride, row_b).first - row_a;
        // base() lies one past the last byte that differs. When byte 7 alone does, first is 7 and
        // last is 8, so left becomes 7 / 3 = 2 and right (8 + 2) / 3 = 3: pixel 2 alone.
        const auto last =
            std::mismatch(std::reverse_iterator(row_a + stride), std::reverse_iterator(row_a),
                          std::reverse_iterator(row_b + stride))
                .first.base() -
            row_a;
        area.left = std::min(area.left, static_cast<int>(first / 3));
        area.right = std::max(area.right, static_cast<int>((last + 2) / 3));
        area.top = std::min(area.top, y);
        area.bottom = y + 1;
    }
    if (area.bottom == 0) return std::nullopt;
    return PixelArea{std::max(area.left - margin, 0), std::max(area.top - margin, 0),
                     std::min(area.right + margin, width), std::min(area.bottom + margin, height)};
}

// Finds the ruled lines of one direction. Places are told by how far they are along that direction,
// and across it.
class Outlines::Lines {
  public:
    Lines(const Outlines& outlines, bool standing, double scale)
        : outlines_(outlines),
          standing_(standing),
          length_(standing ? outlines.height_ : outlines.width_),
          breadth_(standing ? outlines.width_ : outlines.height_),
          thickest_(pixels(thickest_rule * scale) + 2),
          longest_gap_(pixels(longest_gap * scale)),
          shortest_(pixels(shortest_rule * scale)),
          extents_(outlines.marks_.size()),
          visited_(outlines.marks_.size()),
          found_(outlines.marks_.size()) {}

    Marks find() {
        for (int along = 0; along < length_; ++along)
            note_pieces(along);
        for (int along = 0; along < length_; ++along) {
            for (int across = 0; across < breadth_; ++across) {
                const std::size_t place = index(along, across);
                if (extents_[place] && !visited_[place]) follow(along, across);
            }
        }
        // The mask is moved out of the member, so find() can be called only once for each object.
        return std::move(found_);
    }

  private:
    static int pixels(double size) { return static_cast<int>(std::lround(size)); }

    std::size_t index(int along, int across) const {
        return standing_ ? outlines_.index(across, along) : outlines_.index(along, across);
    }

    // What stands together across the lines. Only thin ones can be a piece of a line: the extent of
    // each is noted at its middle.
    void note_pieces(int along) {
        for (int across = 0; across < breadth_; ++across) {
            if (!outlines_.marks_[index(along, across)]) continue;
            int end = across;
            // A stroke is marked only at its edges, so marks up to thickest_ apart are joined
            // across the bare ink between them. At a scale of 2 thickest_ is 5 + 2 = 7: marks at
            // 10 and 14 give an extent of 5, noted at 12.
            for (int next = across; next < breadth_ && next - end <= thickest_; ++next) {
                if (outlines_.marks_[index(along, next)]) end = next;
            }
            const int extent = end - across + 1;
            if (extent <= thickest_) {
                extents_[index(along, (across + end) / 2)] = static_cast<std::uint8_t>(extent);
            }
            across = end;
        }
    }

    void follow(int start, int across) {
        std::vector<std::pair<int, int>> pieces;
        // The first step finds the piece that the search began with, so pieces is never empty. At
        // a scale of 2, 12 bare steps in a row are bridged and the 13th ends the line.
        for (int along = start, gap = 0; along < length_ && gap <= longest_gap_; ++along, ++gap) {
            bool is_empty = true;
            bool goes_on = false;
            const int former = across;
            for (int near = std::max(former - thickest_, 0);
                 near <= std::min(former + thickest_, breadth_ - 1); ++near) {
                // Reads the marks, not the extents: what is too thick to be a piece has no extent,
                // but still has to end the line.
                is_empty = is_empty && !outlines_.marks_[index(along, near)];
                // Scanned lines are seldom quite straight.
                if (std::abs(near - former) > 1 || !extents_[index(along, near)]) continue;
                across = near;
                goes_on = true;
            }
            if (!goes_on && !is_empty) break;  // something else stands there
            if (!goes_on) continue;
            gap = 0;
            // Set even if the line proves too short, so that its pieces do not start another
            // search.
            visited_[index(along, across)] = 1;
            pieces.emplace_back(along, across);
        }
        const int length = pieces.back().first - start;
        const int rise = std::abs(pieces.back().second - pieces.front().second);
        if (length < shortest_ || rise > 1 + largest_slope * length) return;
        for (const auto& [along, middle] : pieces) {
            // An extent of 5 at 12 gives a half of 3 and covers 9 to 15: both edges, at 10 and 14,
            // and one pixel beyond each.
            const int half = extents_[index(along, middle)] / 2 + 1;
            for (int i = std::max(middle - half, 0); i <= std::min(middle + half, breadth_ - 1);
                 ++i)
                found_[index(along, i)] = 1;
        }
    }

    const Outlines& outlines_;
    bool standing_;
    int length_, breadth_, thickest_, longest_gap_, shortest_;
    Marks extents_, visited_, found_;
};

Outlines::Outlines(const Image& image, const PixelArea& area, double scale)
    : width_(area.width()), height_(area.height()) {
    marks_.resize(index(0, height_));
    for (int y = 0; y < height_; ++y) {
        for (int x = 0; x < width_; ++x) {
            const Colour colour = colour_at(image, area.left + x, area.top + y);
            const auto differs = [&](int right, int down) {
                return distance(colour, colour_at(image, area.left + x + right,
                                                  area.top + y + down)) >= visible_step;
            };
            // The mark is on the pixel before the step: a black stroke over pixels 10 to 12 of a
            // white row marks 9 and 12.
            marks_[index(x, y)] =
                (x + 1 < width_ && differs(1, 0)) || (y + 1 < height_ && differs(0, 1));
        }
    }
    // Both passes need the marks whole. Clearing one direction first would break the lines that
    // cross it.
    const Marks lying = Lines(*this, false, scale).find();
    const Marks standing = Lines(*this, true, scale).find();
    for (std::size_t i = 0; i < marks_.size(); ++i)
        marks_[i] = marks_[i] && !lying[i] && !standing[i];
}

}  // namespace morvel
