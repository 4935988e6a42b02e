#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <cstring>

#include "page_pictures.h"

namespace morvel {

using orvan::Image;

namespace {

// Sizes in points.
constexpr double cell_size = 4;         // less than a letter
constexpr double speck_outline = 6;     // of a dot that stands alone
constexpr double erased_outline = 3;    // of the smallest full stop
constexpr double obscured_outline = 4;  // what stands in a cell for a part of a letter
constexpr double thickest_rule = 2.5;
constexpr double shortest_rule = 36;  // longer than the dashes of any text
constexpr double longest_gap = 6;     // in dotted and dashed ones

// Differences of colour, of 255.
constexpr int visible_step = 32;
constexpr int same_colour = 40;

struct Area {
    int left = 0, top = 0, right = 0, bottom = 0;  // without the last two
    int width() const { return right - left; }
    int height() const { return bottom - top; }
};

using Colour = std::array<int, 3>;

Colour colour_at(const Image& image, int x, int y) {
    const std::uint8_t* pixel =
        &image
             .pixels[(static_cast<std::size_t>(y) * image.width + static_cast<std::size_t>(x)) * 3];
    return {pixel[0], pixel[1], pixel[2]};
}

int distance(const Colour& a, const Colour& b) {
    return std::max({std::abs(a[0] - b[0]), std::abs(a[1] - b[1]), std::abs(a[2] - b[2])});
}

// Where the pictures differ, with as much around it as it takes to see what is a ruled line.
std::optional<Area> differing_area(const Image& a, const Image& b, int margin) {
    const int width = static_cast<int>(a.width), height = static_cast<int>(a.height);
    const std::size_t stride = std::size_t{a.width} * 3;
    Area area{width, height, 0, 0};
    for (int y = 0; y < height; ++y) {
        const std::uint8_t* row_a = &a.pixels[static_cast<std::size_t>(y) * stride];
        const std::uint8_t* row_b = &b.pixels[static_cast<std::size_t>(y) * stride];
        if (std::memcmp(row_a, row_b, stride) == 0) continue;
        const auto first = std::mismatch(row_a, row_a + stride, row_b).first - row_a;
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
    return Area{std::max(area.left - margin, 0), std::max(area.top - margin, 0),
                std::min(area.right + margin, width), std::min(area.bottom + margin, height)};
}

// The outlines in a part of a picture: pixels from which the next one differs.
class Outlines {
  public:
    Outlines(const Image& image, const Area& area, double scale)
        : width_(area.width()), height_(area.height()), scale_(scale) {
        marks_.resize(static_cast<std::size_t>(width_) * static_cast<std::size_t>(height_));
        for (int y = 0; y < height_; ++y) {
            for (int x = 0; x < width_; ++x) {
                const Colour colour = colour_at(image, area.left + x, area.top + y);
                const auto differs = [&](int dx, int dy) {
                    return distance(colour, colour_at(image, area.left + x + dx,
                                                      area.top + y + dy)) >= visible_step;
                };
                at(x, y) = (x + 1 < width_ && differs(1, 0)) || (y + 1 < height_ && differs(0, 1));
            }
        }
    }

    bool has(int x, int y) const { return const_cast<Outlines*>(this)->at(x, y) != 0; }

    // Takes out long thin lines that stand free, dotted ones included.
    void remove_rules() {
        const std::vector<std::uint8_t> lying = find_rules(false);
        const std::vector<std::uint8_t> standing = find_rules(true);
        for (std::size_t i = 0; i < marks_.size(); ++i)
            marks_[i] = marks_[i] && !lying[i] && !standing[i];
    }

  private:
    std::uint8_t& at(int x, int y) {
        return marks_[static_cast<std::size_t>(y) * static_cast<std::size_t>(width_) +
                      static_cast<std::size_t>(x)];
    }

    int pixels(double points) const { return static_cast<int>(std::lround(points * scale_)); }

    // `along` runs with the lines, `across` over them.
    std::vector<std::uint8_t> find_rules(bool standing) const;

    int width_, height_;
    double scale_;
    std::vector<std::uint8_t> marks_;
};

std::vector<std::uint8_t> Outlines::find_rules(bool standing) const {
    const int length = standing ? height_ : width_;
    const int breadth = standing ? width_ : height_;
    const auto index = [&](int along, int across) {
        return standing ? static_cast<std::size_t>(along) * static_cast<std::size_t>(width_) +
                              static_cast<std::size_t>(across)
                        : static_cast<std::size_t>(across) * static_cast<std::size_t>(width_) +
                              static_cast<std::size_t>(along);
    };
    // What stands together across the direction of the lines. Only the thin ones can be a piece of
    // a line; the extent of each is noted at its middle.
    const int thickest = pixels(thickest_rule) + 2;
    std::vector<std::uint8_t> extents(marks_.size());
    for (int along = 0; along < length; ++along) {
        for (int across = 0; across < breadth; ++across) {
            if (!marks_[index(along, across)]) continue;
            int end = across;
            for (int next = across; next < breadth && next - end <= thickest; ++next) {
                if (marks_[index(along, next)]) end = next;
            }
            const int extent = end - across + 1;
            if (extent <= thickest) {
                extents[index(along, (across + end) / 2)] = static_cast<std::uint8_t>(extent);
            }
            across = end;
        }
    }
    std::vector<std::uint8_t> found(marks_.size());
    std::vector<std::uint8_t> visited(marks_.size());
    std::vector<std::pair<int, int>> pieces;
    for (int start = 0; start < length; ++start) {
        for (int from = 0; from < breadth; ++from) {
            if (!extents[index(start, from)] || visited[index(start, from)]) continue;
            pieces.clear();
            // Scanned lines are seldom quite straight.
            int across = from;
            for (int along = start, gap = 0; along < length && gap <= pixels(longest_gap);
                 ++along) {
                int piece = -1;
                bool is_empty = true;
                for (int near = std::max(across - thickest, 0);
                     near <= std::min(across + thickest, breadth - 1); ++near) {
                    is_empty = is_empty && !marks_[index(along, near)];
                    if (std::abs(near - across) <= 1 && extents[index(along, near)]) piece = near;
                }
                if (piece < 0 && !is_empty) break;
                gap = piece < 0 ? gap + 1 : 0;
                if (piece < 0) continue;
                across = piece;
                visited[index(along, piece)] = 1;
                pieces.emplace_back(along, piece);
            }
            if (pieces.back().first - start < pixels(shortest_rule)) continue;
            for (const auto& [along, middle] : pieces) {
                const int half = extents[index(along, middle)] / 2 + 1;
                for (int i = std::max(middle - half, 0); i <= std::min(middle + half, breadth - 1);
                     ++i)
                    found[index(along, i)] = 1;
            }
        }
    }
    return found;
}

// What became of the outlines in a small square of the page.
struct Cell {
    int outline = 0;
    int lost = 0;     // can no longer be seen
    int erased = 0;   // gave way to the ground
    int present = 0;  // outline that is there now
    std::array<int, 3> sum{};
    int count = 0;
    Colour ground{};  // the colour of most of the paper around
};

class Cells {
  public:
    Cells(const Area& area, double scale)
        : size_(std::max(1, static_cast<int>(std::lround(cell_size * scale)))),
          columns_(area.width() / size_ + 1),
          rows_(area.height() / size_ + 1),
          cells_(static_cast<std::size_t>(columns_) * static_cast<std::size_t>(rows_)) {}

    Cell& around(int x, int y) { return at(x / size_, y / size_); }

    // Once the colours are summed up. Among bold letters there is more ink than paper, so this
    // looks further.
    void find_grounds() {
        constexpr int reach = 4;
        for (int row = 0; row < rows_; ++row) {
            for (int column = 0; column < columns_; ++column) {
                std::array<std::int64_t, 3> sum{};
                std::int64_t count = 1;
                for_each_in(column - reach, row - reach, 2 * reach + 1, [&](const Cell& cell) {
                    for (std::size_t i = 0; i < 3; ++i)
                        sum[i] += cell.sum[i];
                    count += cell.count;
                });
                for (std::size_t i = 0; i < 3; ++i)
                    at(column, row).ground[i] = static_cast<int>(sum[i] / count);
            }
        }
    }

    bool any_hidden(double scale) {
        constexpr double most = 0.85;
        for (int row = 0; row < rows_; ++row) {
            for (int column = 0; column < columns_; ++column) {
                const Cell& cell = at(column, row);
                if (cell.lost == 0) continue;
                if (sum(column - 1, row - 1, 3, &Cell::outline) <= speck_outline * scale) continue;
                const double least = obscured_outline * scale;
                // Paint hides a small spot; strokes that cross it do so only where they are dense.
                const bool is_painted = cell.lost >= least && cell.lost > most * cell.outline &&
                                        cell.present < 0.3 * cell.outline;
                const int lost = sum(column, row, 2, &Cell::lost);
                const bool is_scribbled =
                    lost >= 2 * least && lost > most * sum(column, row, 2, &Cell::outline);
                const bool is_erased = sum(column, row, 2, &Cell::erased) >= erased_outline * scale;
                if (is_painted || is_scribbled || is_erased) return true;
            }
        }
        return false;
    }

  private:
    Cell& at(int column, int row) {
        return cells_[static_cast<std::size_t>(row) * static_cast<std::size_t>(columns_) +
                      static_cast<std::size_t>(column)];
    }

    template <typename Visit>
    void for_each_in(int column, int row, int count, const Visit& visit) {
        for (int y = std::max(row, 0); y < std::min(row + count, rows_); ++y) {
            for (int x = std::max(column, 0); x < std::min(column + count, columns_); ++x)
                visit(at(x, y));
        }
    }

    int sum(int column, int row, int count, int Cell::*member) {
        int total = 0;
        for_each_in(column, row, count, [&](const Cell& cell) { total += cell.*member; });
        return total;
    }

    int size_, columns_, rows_;
    std::vector<Cell> cells_;
};

// A step between two pixels that were told apart, and whether they still are.
void count_step(Cell& cell, const std::array<Colour, 2>& before,
                const std::array<Colour, 2>& after) {
    std::size_t channel = 0;
    const auto step = [](const std::array<Colour, 2>& pair, std::size_t i) {
        return pair[1][i] - pair[0][i];
    };
    for (std::size_t i = 1; i < 3; ++i) {
        if (std::abs(step(before, i)) > std::abs(step(before, channel))) channel = i;
    }
    const int former = step(before, channel);
    if (std::abs(former) < visible_step) return;
    ++cell.outline;
    const int present = former > 0 ? step(after, channel) : -step(after, channel);
    if (present * 3 >= std::abs(former)) return;
    ++cell.lost;
    const bool is_first = distance(before[0], cell.ground) < distance(before[1], cell.ground);
    const Colour& ground = before[is_first ? 0 : 1];
    if (distance(after[0], ground) < same_colour && distance(after[1], ground) < same_colour) {
        ++cell.erased;
    }
}

}  // namespace

bool hides_something(const PagePicture& before, const PagePicture& after) {
    const Image& old_image = before.image;
    const Image& new_image = after.image;
    if (old_image.width != new_image.width || old_image.height != new_image.height) return true;
    const double scale = before.scale;
    const auto area =
        differing_area(old_image, new_image, static_cast<int>(std::lround(shortest_rule * scale)));
    if (!area) return false;

    Outlines outlines(old_image, *area, scale);
    outlines.remove_rules();
    Cells cells(*area, scale);
    const auto for_each_pixel = [&](const auto& visit) {
        for (int y = 0; y + 1 < area->height(); ++y) {
            for (int x = 0; x + 1 < area->width(); ++x)
                visit(x, y);
        }
    };
    for_each_pixel([&](int x, int y) {
        Cell& cell = cells.around(x, y);
        const Colour colour = colour_at(old_image, area->left + x, area->top + y);
        for (std::size_t i = 0; i < 3; ++i)
            cell.sum[i] += colour[i];
        ++cell.count;
    });
    cells.find_grounds();
    for_each_pixel([&](int x, int y) {
        const auto pair = [&](const Image& image, int dx, int dy) {
            return std::array{colour_at(image, area->left + x, area->top + y),
                              colour_at(image, area->left + x + dx, area->top + y + dy)};
        };
        Cell& cell = cells.around(x, y);
        for (const auto& [dx, dy] : {std::pair(1, 0), std::pair(0, 1)}) {
            const auto now = pair(new_image, dx, dy);
            if (distance(now[0], now[1]) >= visible_step) ++cell.present;
            if (outlines.has(x, y)) count_step(cell, pair(old_image, dx, dy), now);
        }
    });
    return cells.any_hidden(scale);
}

}  // namespace morvel
