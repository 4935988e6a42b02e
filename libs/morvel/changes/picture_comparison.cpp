#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>

#include "outlines.h"
#include "page_pictures.h"

namespace morvel {

using orvan::Image;

namespace {

// Sizes in points.
constexpr double cell_size = 4;         // less than a letter
constexpr double speck_outline = 6;     // of a dot that stands alone
constexpr double erased_outline = 3;    // of the smallest full stop
constexpr double obscured_outline = 4;  // what stands in a cell for a part of a letter

// Differences of colour, of 255.
constexpr int same_colour = 40;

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
    Cells(const PixelArea& area, double scale)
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
    // Under a stroke of the same colour the ink is still there.
    const std::size_t ink = is_first ? 1 : 0;
    if (distance(before[ink], after[ink]) < visible_step) return;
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

    const Outlines outlines(old_image, *area, scale);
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
