#include "text_rows.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>

namespace orvan::pdf {

namespace {

bool share_height(const Rect& a, const Rect& b) {
    const double overlap = std::min(a.top, b.top) - std::max(a.bottom, b.bottom);
    return overlap >= 0.45 * std::min(a.height(), b.height());
}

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
                if (first && row >= *first) continue;
                const Rect& band = rows_[row].band;
                if (share_height(band, bounds)) first = row;
            }
        }
        return first;
    }

    double bottom_;
    double strip_height_;
    std::vector<TextRow> rows_;
    std::vector<std::vector<std::size_t>> strips_;
};

bool share_width(const Rect& a, const Rect& b) {
    const double overlap = std::min(a.right, b.right) - std::max(a.left, b.left);
    return overlap >= 0.5 * std::min(a.width(), b.width());
}

// Whether one stands above the other, so that nobody reads them as one line.
bool are_stacked(const Rect& a, const Rect& b) {
    return share_width(a, b) && !share_height(a, b);
}

bool has_stacked_texts(const TextRow& row) {
    const auto bounds = [](const PlacedText* text) { return text->bounds; };
    const double top = bounds(*std::ranges::min_element(row.texts, {}, [&](const PlacedText* t) {
                           return bounds(t).top;
                       })).top;
    // Mostly there is a height that all have in common.
    if (std::ranges::all_of(row.texts, [&](const PlacedText* t) { return bounds(t).bottom < top; }))
        return false;
    for (auto one = row.texts.begin(); one != row.texts.end(); ++one) {
        for (auto other = one + 1; other != row.texts.end(); ++other) {
            if (bounds(*other).left >= bounds(*one).right) break;
            if (are_stacked(bounds(*one), bounds(*other))) return true;
        }
    }
    return false;
}

// Texts of about one size that follow each other on one base line.
std::vector<TextRow> find_base_lines(const std::vector<PlacedText*>& texts) {
    std::vector<TextRow> lines;
    for (PlacedText* text : texts) {
        const Rect& bounds = text->bounds;
        const auto distance = [&](const TextRow& line) {
            const Rect& last = line.texts.back()->bounds;
            return std::max(std::abs(last.bottom - bounds.bottom), std::abs(last.top - bounds.top));
        };
        const auto nearest = std::ranges::min_element(lines, {}, distance);
        if (nearest != lines.end() && distance(*nearest) <= 0.25 * bounds.height()) {
            nearest->band = united(nearest->band, bounds);
            nearest->texts.push_back(text);
        } else {
            lines.push_back({bounds, {text}});
        }
    }
    return lines;
}

// Smaller and raised or lowered, such as an exponent: it stands within the line that it belongs to.
// What is smaller by far only lies on it, as a form does on the word "DRAFT".
bool is_script_of(const Rect& script, const Rect& line) {
    const double size = script.height() / line.height();
    return size < 0.9 && size > 0.4 && script.left >= line.left &&
           script.right <= line.right + line.height() && share_height(script, line);
}

// Beside a tall text, such as a title or an initial, there is room for several lines. The first of
// them takes it along.
std::vector<TextRow> part_lines(const TextRow& row) {
    const std::vector<TextRow> all = find_base_lines(row.texts);
    std::vector<TextRow> lines, scripts;
    for (const TextRow& line : all) {
        const bool is_script = std::ranges::any_of(
            all, [&](const TextRow& other) { return is_script_of(line.band, other.band); });
        (is_script ? scripts : lines).push_back(line);
    }
    std::ranges::stable_sort(lines, std::greater(), [](const TextRow& l) { return l.band.top; });
    std::vector<TextRow> rows;
    std::vector<std::vector<Rect>> bands;  // of the lines in each row
    const auto add = [&](const TextRow& line, auto has_room) {
        const auto place =
            static_cast<std::size_t>(std::ranges::find_if(bands, has_room) - bands.begin());
        if (place == rows.size()) {
            rows.push_back({line.band, {}});
            bands.emplace_back();
        }
        rows[place].band = united(rows[place].band, line.band);
        rows[place].texts.insert(rows[place].texts.end(), line.texts.begin(), line.texts.end());
        return place;
    };
    for (const TextRow& line : lines) {
        const std::size_t place = add(line, [&](const std::vector<Rect>& others) {
            const auto is_above = [&](const Rect& band) { return share_width(band, line.band); };
            const auto is_beside = [&](const Rect& band) { return share_height(band, line.band); };
            return std::ranges::none_of(others, is_above) && std::ranges::any_of(others, is_beside);
        });
        bands[place].push_back(line.band);
    }
    // One may stand at another.
    std::ranges::stable_sort(scripts, std::greater(),
                             [](const TextRow& script) { return script.band.height(); });
    for (const TextRow& script : scripts) {
        const std::size_t place = add(script, [&](const std::vector<Rect>& others) {
            return std::ranges::any_of(
                others, [&](const Rect& band) { return is_script_of(script.band, band); });
        });
        bands[place].push_back(script.band);
    }
    return rows;
}

void sort_row(TextRow& row) {
    std::ranges::stable_sort(row.texts, {}, [](const PlacedText* t) { return t->bounds.left; });
}

}  // namespace

std::vector<TextRow> find_rows(const std::vector<PlacedText*>& texts) {
    if (texts.empty()) return {};
    RowFinder finder(texts);
    for (PlacedText* text : texts)
        finder.add(text);
    std::vector<TextRow> rows;
    for (TextRow& row : finder.take()) {
        sort_row(row);
        if (has_stacked_texts(row)) {
            for (TextRow& part : part_lines(row)) {
                sort_row(part);
                rows.push_back(std::move(part));
            }
        } else {
            rows.push_back(std::move(row));
        }
    }
    std::ranges::stable_sort(rows, std::greater(), [](const TextRow& row) { return row.band.top; });
    return rows;
}

}  // namespace orvan::pdf
