#include <algorithm>
#include <cmath>
#include <map>
#include <optional>

#include "base/unicode.h"
#include "paragraphs.h"
#include "reading_direction.h"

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

// Where columns begin that stand close to their neighbours: row after row, something begins there
// behind a gap.
class Gutters {
  public:
    explicit Gutters(const std::vector<Row>& rows) {
        for (const Row& row : rows) {
            for (std::size_t i = 1; i < row.texts.size(); ++i) {
                if (is_gap(row.texts[i - 1].bounds, row.texts[i].bounds))
                    ++begins_[std::lround(row.texts[i].bounds.left)];
            }
        }
    }

    // `line` is what stands before the gap: too short, it is the number of a list's entry.
    bool is_between(const Rect& line, const Rect& before, const Rect& next) const {
        if (!is_gap(before, next) || line.width() < 10 * next.height()) return false;
        int rows = 0;
        const long place = std::lround(next.left);
        for (auto i = begins_.lower_bound(place - 1); i != begins_.end() && i->first <= place + 1;
             ++i)
            rows += i->second;
        return rows >= 4;
    }

  private:
    static bool is_gap(const Rect& before, const Rect& next) {
        return next.left - before.right > 0.8 * std::max(before.height(), next.height());
    }

    std::map<long, int> begins_;
};

// Amounts below each other are a column of their own, however close it stands to its neighbours.
class FigureColumns {
  public:
    explicit FigureColumns(const std::vector<Row>& rows) {
        for (std::size_t row = 0; row < rows.size(); ++row) {
            for (const PlacedText& text : rows[row].texts) {
                if (content_of(code_points(text.run.text)) == LineContent::Words) continue;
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
    bool part(const Rect& before, const Rect& text, std::size_t row) const {
        return std::ranges::any_of(columns_, [&](const Column& column) {
            if (row + 2 < column.first || row > column.last + 2) return false;
            if (text.right <= column.left || text.left >= column.right) return false;
            const bool ends_in_place = std::abs(text.right - column.right) <= same_place ||
                                       std::abs(text.left - column.left) <= same_place;
            const double least_gap = ends_in_place ? 0.1 : 0.5;
            return text.left - before.right > least_gap * text.height() &&
                   before.right <= column.left + same_place;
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

    static constexpr double same_place = 0.5;    // points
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

bool is_sign(const PlacedText& text) {
    return content_of(code_points(text.run.text)) == LineContent::Mark;
}

// The row's texts go from left to right.
void cut_row(Row row, std::size_t index, const Gutters& gutters, const FigureColumns& figures,
             std::vector<TextLine>& lines) {
    const std::size_t first = lines.size();
    const PlacedText* last = nullptr;
    Rect before;
    for (PlacedText& text : row.texts) {
        const Rect bounds = text.bounds;
        // The sign of a currency stands close to its amount.
        const bool is_figure = last && figures.part(before, bounds, index) && !is_sign(*last);
        const double widest_gap = 1.75 * std::max(before.height(), bounds.height());
        const bool is_new = lines.size() == first || bounds.left - before.right > widest_gap ||
                            is_figure || gutters.is_between(lines.back().band, before, bounds);
        if (is_new) {
            lines.push_back({.band = bounds, .size = text.run.size, .row = index});
        }
        TextLine& line = lines.back();
        line.band = united(line.band, bounds);
        line.size = std::max(line.size, text.run.size);
        line.texts.push_back(std::move(text));
        last = &line.texts.back();
        before = bounds;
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
    const Gutters gutters(rows);
    const FigureColumns figures(rows);
    std::vector<TextLine> lines;
    for (std::size_t i = 0; i < rows.size(); ++i)
        cut_row(std::move(rows[i]), i, gutters, figures, lines);
    return lines;
}

}  // namespace orvan::pdf
