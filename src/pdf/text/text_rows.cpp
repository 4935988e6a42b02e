/*
 * Groups the texts of a page into rows, from the top down, with the texts of a row from left to
 * right. Texts come in one by one: each joins the earliest row whose band it overlaps enough, or
 * starts a new one, and the band then grows to take it in. Strips of equal height list the rows
 * that reach into them, so that a text is compared with near rows only. Sorting has to wait until
 * the last text is in, because the strips refer to rows by their index.
 */
#include "text_rows.h"

#include <algorithm>
#include <functional>
#include <optional>

namespace orvan::pdf {

namespace {

// Finds the first row that a text lies on without looking at all of them: rows are listed by the
// strips of the page that they reach into.
class RowFinder {
  public:
    explicit RowFinder(const std::vector<PlacedText*>& texts) {
        bottom_ = texts.front()->bounds.bottom;
        double top = texts.front()->bounds.top;
        for (const PlacedText* text : texts) {
            bottom_ = std::min(bottom_, text->bounds.bottom);
            top = std::max(top, text->bounds.top);
        }
        // A page may have hundreds of cells with a text or two.
        strips_.resize(std::min<std::size_t>(4 * texts.size(), 1024));
        // The least height keeps strip_of from dividing by zero when top and bottom are the same.
        strip_height_ = std::max((top - bottom_) / static_cast<double>(strips_.size()), 1e-6);
    }

    std::vector<TextRow> take() { return std::move(rows_); }

    void add(PlacedText* text) {
        const Rect bounds = text->bounds;
        const std::optional<std::size_t> found = find(bounds);
        const std::size_t row = found.value_or(rows_.size());
        if (!found) rows_.push_back({bounds, {}});
        const Rect before = rows_[row].band;
        rows_[row].band = united(before, bounds);
        rows_[row].texts.push_back(text);
        for (std::size_t strip = strip_of(rows_[row].band.bottom);
             strip <= strip_of(rows_[row].band.top); ++strip) {
            // A band that grows keeps the strips it had. Without this test they would list the row
            // again.
            const bool is_listed =
                found && strip >= strip_of(before.bottom) && strip <= strip_of(before.top);
            if (!is_listed) strips_[strip].push_back(row);
        }
    }

  private:
    std::size_t strip_of(double y) const {
        return static_cast<std::size_t>(std::clamp((y - bottom_) / strip_height_, 0.0,
                                                   static_cast<double>(strips_.size() - 1)));
    }

    std::optional<std::size_t> find(const Rect& bounds) const {
        std::optional<std::size_t> first;
        for (std::size_t strip = strip_of(bounds.bottom); strip <= strip_of(bounds.top); ++strip) {
            for (const std::size_t row : strips_[strip]) {
                // A strip lists a row when the row first reaches it, so the indices are in no
                // order and the smallest has to be looked for.
                if (first && row >= *first) continue;
                const Rect& band = rows_[row].band;
                const double overlap =
                    std::min(band.top, bounds.top) - std::max(band.bottom, bounds.bottom);
                // Measured by the lower of the two: a text 10 high joins a row 20 high from an
                // overlap of 4.5.
                if (overlap >= 0.45 * std::min(band.height(), bounds.height())) first = row;
            }
        }
        return first;
    }

    double bottom_;
    double strip_height_;
    std::vector<TextRow> rows_;
    std::vector<std::vector<std::size_t>> strips_;
};

}  // namespace

std::vector<TextRow> find_rows(const std::vector<PlacedText*>& texts) {
    if (texts.empty()) return {};
    RowFinder finder(texts);
    for (PlacedText* text : texts)
        finder.add(text);
    std::vector<TextRow> rows = finder.take();
    std::ranges::stable_sort(rows, std::greater(), [](const TextRow& row) { return row.band.top; });
    for (TextRow& row : rows)
        std::ranges::stable_sort(row.texts, {}, [](const PlacedText* t) { return t->bounds.left; });
    return rows;
}

}  // namespace orvan::pdf
