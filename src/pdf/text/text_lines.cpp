#include <algorithm>
#include <cmath>
#include <map>
#include <optional>

#include "base/unicode.h"
#include "paragraphs.h"
#include "reading_direction.h"
#include "text_objects.h"

namespace orvan::pdf {

namespace {

// Texts side by side, from one edge of the page to the other.
struct Row {
    Rect band;
    std::vector<PlacedText> texts;
};

// Finds the first row that a text lies on without looking at all of them: rows are listed by the
// strips of the page that they reach into.
class RowFinder {
  public:
    explicit RowFinder(const std::vector<PlacedText>& texts) {
        bottom_ = texts.front().bounds.bottom;
        double top = texts.front().bounds.top;
        for (const PlacedText& text : texts) {
            bottom_ = std::min(bottom_, text.bounds.bottom);
            top = std::max(top, text.bounds.top);
        }
        strip_height_ = std::max((top - bottom_) / strip_count, 1e-6);
    }

    std::vector<Row> take() { return std::move(rows_); }

    void add(PlacedText text) {
        const Rect bounds = text.bounds;
        const std::optional<std::size_t> found = find(bounds);
        const std::size_t row = found.value_or(rows_.size());
        if (!found) rows_.push_back({bounds, {}});
        const Rect before = rows_[row].band;
        rows_[row].band = united(before, bounds);
        rows_[row].texts.push_back(std::move(text));
        for (std::size_t strip = strip_of(rows_[row].band.bottom);
             strip <= strip_of(rows_[row].band.top); ++strip) {
            const bool is_listed =
                found && strip >= strip_of(before.bottom) && strip <= strip_of(before.top);
            if (!is_listed) strips_[strip].push_back(row);
        }
    }

  private:
    static constexpr std::size_t strip_count = 1024;

    std::size_t strip_of(double y) const {
        return static_cast<std::size_t>(
            std::clamp((y - bottom_) / strip_height_, 0.0, double{strip_count - 1}));
    }

    std::optional<std::size_t> find(const Rect& bounds) const {
        std::optional<std::size_t> first;
        for (std::size_t strip = strip_of(bounds.bottom); strip <= strip_of(bounds.top); ++strip) {
            for (const std::size_t row : strips_[strip]) {
                if (first && row >= *first) continue;
                const Rect& band = rows_[row].band;
                const double overlap =
                    std::min(band.top, bounds.top) - std::max(band.bottom, bounds.bottom);
                if (overlap >= 0.45 * std::min(band.height(), bounds.height())) first = row;
            }
        }
        return first;
    }

    double bottom_;
    double strip_height_;
    std::vector<Row> rows_;
    std::vector<std::vector<std::size_t>> strips_{strip_count};
};

// From left to right as it comes; into reading order when the line is read the other way.
void order_line(TextLine& line) {
    std::vector<PlacedText>& texts = line.texts;
    line.right_to_left = read_right_to_left(texts);
    if (!line.right_to_left) return;
    const auto reads_back = [](const PlacedText& text) { return text.right_to_left; };
    std::ranges::reverse(texts);
    for (auto first = texts.begin(); first != texts.end();) {
        const auto end = std::find_if(first, texts.end(), reads_back);
        std::reverse(first, end);
        first = end == texts.end() ? end : std::next(end);
    }
}

// No blank between words: wider, as far as lines are not stretched to a common edge.
bool is_gap(const PlacedText& before, const PlacedText& next) {
    return next.bounds.left - before.bounds.right > 1.2 * std::max(before.blank, next.blank);
}

// Where columns begin that stand close to their neighbours: row after row, something begins there
// behind a gap. Words of a text do so by chance, but seldom behind a wide gap, or many times in
// succession.
class ColumnBegins {
  public:
    explicit ColumnBegins(const std::vector<Row>& rows) {
        for (std::size_t row = 0; row < rows.size(); ++row) {
            const std::vector<PlacedText>& texts = rows[row].texts;
            for (std::size_t i = 0; i < texts.size(); ++i) {
                const bool is_behind_gap = i > 0 && is_gap(texts[i - 1], texts[i]);
                add(texts[i].bounds.left, row, is_behind_gap);
                if (is_behind_gap && is_wide(texts[i - 1], texts[i]))
                    ++wide_gaps_[std::lround(texts[i].bounds.left)];
            }
        }
    }

    bool part(const PlacedText& before, const PlacedText& next, std::size_t row) const {
        if (!is_gap(before, next)) return false;
        const double place = next.bounds.left;
        const long key = std::lround(place);
        int gaps = 0;
        if (is_wide(before, next)) {
            for (auto i = wide_gaps_.lower_bound(key - 1); i != wide_gaps_.upper_bound(key + 1);
                 ++i)
                gaps += i->second;
        }
        if (gaps >= 4) return true;
        return std::any_of(columns_.lower_bound(key - 1), columns_.upper_bound(key + 1),
                           [&](const auto& near) {
                               const Column& column = near.second;
                               return column.rows >= 6 && column.gaps >= 2 && row >= column.first &&
                                      row <= column.last &&
                                      std::abs(column.place - place) <= same_place;
                           });
    }

  private:
    struct Column {
        double place = 0;
        std::size_t first = 0;  // of its rows
        std::size_t last = 0;
        std::size_t rows = 0;
        std::size_t gaps = 0;  // behind which it begins
    };

    static bool is_wide(const PlacedText& before, const PlacedText& next) {
        const double height = std::max(before.bounds.height(), next.bounds.height());
        return next.bounds.left - before.bounds.right > 0.8 * height;
    }

    void add(double place, std::size_t row, bool is_behind_gap) {
        const long key = std::lround(place);
        for (auto i = columns_.lower_bound(key - 1); i != columns_.end() && i->first <= key + 1;
             ++i) {
            Column& column = i->second;
            if (std::abs(column.place - place) > same_place || row > column.last + 2) continue;
            column.rows += row > column.last;
            column.gaps += is_behind_gap;
            column.last = row;
            return;
        }
        columns_.emplace(key, Column{place, row, row, 1, is_behind_gap});
    }

    std::map<long, int> wide_gaps_;
    std::multimap<long, Column> columns_;
};

// Amounts below each other are a column of their own, however close it stands to its neighbours.
class FigureColumns {
  public:
    explicit FigureColumns(const std::vector<Row>& rows) {
        for (std::size_t row = 0; row < rows.size(); ++row) {
            for (const PlacedText& text : rows[row].texts) {
                if (text.content == LineContent::Words) continue;
                add(lefts_, text.bounds.left, text.bounds, row);
                add(rights_, text.bounds.right, text.bounds, row);
            }
        }
        for (const Columns* columns : {&lefts_, &rights_}) {
            for (const auto& [place, near] : *columns) {
                for (const Column& column : near) {
                    if (column.count >= fewest) columns_.push_back(column);
                }
            }
        }
    }

    // Whether a text is of such a column, and the one before it is not. The words above and below
    // the amounts are of it as well.
    bool part(const PlacedText& last, const PlacedText& next, std::size_t row) const {
        if (!is_gap(last, next)) return false;
        const Rect& before = last.bounds;
        const Rect& text = next.bounds;
        return std::ranges::any_of(columns_, [&](const Column& column) {
            if (row + 2 < column.first || row > column.last + 2) return false;
            if (text.right <= column.left || text.left >= column.right) return false;
            return before.right <= column.left + same_place;
        });
    }

  private:
    struct Column {
        double edge = 0;  // where its amounts begin or end
        double left = 0;
        double right = 0;
        std::size_t first = 0;  // of its rows
        std::size_t last = 0;
        std::size_t count = 0;
    };
    using Columns = std::map<long, std::vector<Column>>;

    static constexpr std::size_t next_rows = 4;  // the text beside an amount may take some lines
    static constexpr std::size_t fewest = 3;     // two may stand below each other by chance

    static void add(Columns& columns, double edge, const Rect& text, std::size_t row) {
        for (long key = std::lround(edge) - 1; key <= std::lround(edge) + 1; ++key) {
            const auto found = columns.find(key);
            if (found == columns.end()) continue;
            for (Column& column : found->second) {
                if (std::abs(column.edge - edge) > same_place || row > column.last + next_rows)
                    continue;
                column.left = std::min(column.left, text.left);
                column.right = std::max(column.right, text.right);
                column.count += row > column.last;
                column.last = row;
                return;
            }
        }
        columns[std::lround(edge)].push_back({edge, text.left, text.right, row, row, 1});
    }

    Columns lefts_, rights_;
    std::vector<Column> columns_;
};

// "1.", "(b)", a bullet: it belongs to the text behind it.
bool is_item_mark(const PlacedText& text) {
    const std::string_view mark = trimmed(text.run.text);
    if (code_points(mark).size() <= 1) return true;
    const bool is_closed = mark.back() == '.' || mark.back() == ')';
    return mark.size() <= 6 && (is_closed || text.content == LineContent::Figure);
}

// The row's texts go from left to right.
void cut_row(Row row, std::size_t index, const ColumnBegins& columns, const FigureColumns& figures,
             std::vector<TextLine>& lines) {
    const std::size_t first = lines.size();
    const PlacedText* last = nullptr;
    const auto is_new_column = [&](const PlacedText& text) {
        const double size = std::max(std::abs(last->run.size), std::abs(text.run.size));
        if (text.bounds.left - last->bounds.right > widest_gap * size) return true;
        // The sign of a currency stands close to its amount.
        if (figures.part(*last, text, index)) return last->content != LineContent::Mark;
        const bool is_item = lines.size() == first + 1 && lines.back().texts.size() == 1 &&
                             is_item_mark(*last);
        return !is_item && columns.part(*last, text, index);
    };
    for (PlacedText& text : row.texts) {
        const Rect bounds = text.bounds;
        if (!last || is_new_column(text))
            lines.push_back({.band = bounds, .size = text.run.size, .row = index});
        TextLine& line = lines.back();
        line.band = united(line.band, bounds);
        line.size = std::max(line.size, text.run.size);
        line.texts.push_back(std::move(text));
        last = &line.texts.back();
    }
    for (std::size_t i = first; i < lines.size(); ++i) {
        TextLine& line = lines[i];
        order_line(line);
        line.shape = read_line_shape(line.texts, line.band, line.size, line.right_to_left);
    }
}

}  // namespace

Rect united(const Rect& a, const Rect& b) {
    return {std::min(a.left, b.left), std::min(a.bottom, b.bottom), std::max(a.right, b.right),
            std::max(a.top, b.top)};
}

bool read_right_to_left(const std::vector<PlacedText>& texts) {
    std::u32string words;
    for (const PlacedText& text : texts)
        words += code_points(text.run.text);
    return reads_right_to_left(words);
}

std::vector<TextLine> cut_into_lines(std::vector<PlacedText> texts) {
    if (texts.empty()) return {};
    RowFinder finder(texts);
    for (PlacedText& text : texts)
        finder.add(std::move(text));
    std::vector<Row> rows = finder.take();
    std::ranges::stable_sort(rows, std::greater(), [](const Row& row) { return row.band.top; });
    for (Row& row : rows)
        std::ranges::stable_sort(row.texts, {}, [](const PlacedText& t) { return t.bounds.left; });
    const ColumnBegins columns(rows);
    const FigureColumns figures(rows);
    std::vector<TextLine> lines;
    for (std::size_t i = 0; i < rows.size(); ++i)
        cut_row(std::move(rows[i]), i, columns, figures, lines);
    return lines;
}

}  // namespace orvan::pdf
