#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <set>

#include "base/unicode.h"
#include "pdf/page_objects.h"
#include "pdf/text/letters/reading_direction.h"
#include "pdf/text/letters/text_objects.h"
#include "pdf/text/paragraphs/paragraphs.h"
#include "text_rows.h"

namespace orvan::pdf {

namespace {

// No blank between words: wider, as far as lines are not stretched to a common edge.
bool is_gap(const PlacedText& before, const PlacedText& next) {
    return next.bounds.left - before.bounds.right > 1.2 * std::max(before.blank, next.blank);
}

bool is_wide_gap(const PlacedText& before, const PlacedText& next) {
    const double height = std::max(before.bounds.height(), next.bounds.height());
    return next.bounds.left - before.bounds.right > 0.8 * height;
}

// Whether they are much further apart than the words in both, as labels side by side are.
bool are_parted(const PlacedText& before, const PlacedText& next) {
    float widest = 0;
    for (const PlacedText* text : {&before, &next}) {
        for (const float gap : text->gaps)
            widest = std::max(widest, gap);
    }
    // People write two or three blanks in a sentence.
    return widest > 0 && next.bounds.left - before.bounds.right > 3.5 * widest;
}

// How often something has to stand below each other, for that not to be chance: words do so now and
// then, amounts seldom, and seldom behind a wide gap.
constexpr std::size_t fewest_words = 6;
constexpr std::size_t fewest_amounts = 3;
constexpr int fewest_wide_gaps = 4;

// The words above and below a column of amounts.
constexpr std::size_t rows_near_by = 2;

// Columns may stand as close to each other as words. What is above and below tells them apart:
// where something begins behind a gap row after row, and where amounts stand below each other.
class ColumnGaps {
  public:
    // All rows of a page.
    explicit ColumnGaps(const std::vector<TextRow>& rows);

    // Whether one text of a row ends a column, and the next one begins another.
    bool part(const PlacedText& before, const PlacedText& next) const;

    // Whether the words begin a column behind one of figures, or are the heading of such a one.
    bool stand_behind_figures(const PlacedText& words) const;

    // Whether the text is a sign between two sides of a page, such as ")" or "§" in legal papers:
    // unlike the marks of items it often has nothing behind it.
    bool is_between_sides(const PlacedText& text) const;

    // Whether the next text is an amount in a column of such, or a word above or below them.
    bool begin_amounts(const PlacedText& before, const PlacedText& next) const;

  private:
    struct Column {
        double edge = 0;
        double left = 0;  // of all that is in it
        double right = 0;
        std::size_t first = 0;  // of its rows
        std::size_t last = 0;
        std::size_t rows = 0;
        std::size_t gaps = 0;  // behind which something begins there
        double top = 0;        // with the rows near by
        double bottom = 0;

        bool begins(const Rect& text) const { return std::abs(edge - text.left) <= same_place; }
        bool is_beside(const Rect& text) const {
            return text.top <= top + same_place && text.bottom >= bottom - same_place;
        }
    };
    using Columns = std::multimap<long, Column>;  // by their edges

    static void add(Columns& columns, double edge, const Rect& text, std::size_t row,
                    std::size_t next_rows, bool is_behind_gap);
    // Those that are no chance, with so many rows above and below.
    static void keep(const Columns& columns, std::size_t fewest_rows, std::size_t fewest_gaps,
                     const std::vector<TextRow>& rows, std::size_t near_by,
                     std::vector<Column>& kept);

    // Figures with words behind them, which begin at one place.
    struct FiguresBefore {
        std::set<long> begins;
        std::set<long> ends;
        std::size_t count = 0;
        std::size_t tables = 0;  // of these, with at least two more columns behind the words

        // However near the words are: such figures have a column of their own.
        bool are_column() const {
            return count >= fewest_amounts && ends.size() == 1 &&
                   (begins.size() > 1 || tables == count);
        }
    };
    std::map<long, FiguresBefore> figures_before_;  // by where the words begin
    std::map<long, int> wide_gaps_;
    std::vector<Column> begins_;
    std::vector<Column> marks_;  // gaps: where nothing stands behind them
    std::vector<Column> amounts_;
};

ColumnGaps::ColumnGaps(const std::vector<TextRow>& rows) {
    Columns begins, marks, lefts, rights;
    for (std::size_t row = 0; row < rows.size(); ++row) {
        const std::vector<PlacedText*>& texts = rows[row].texts;
        for (std::size_t i = 0; i < texts.size(); ++i) {
            const Rect& place = texts[i]->bounds;
            const bool is_behind_gap = i > 0 && is_gap(*texts[i - 1], *texts[i]);
            add(begins, place.left, place, row, 2, is_behind_gap);
            if (is_behind_gap && is_wide_gap(*texts[i - 1], *texts[i]))
                ++wide_gaps_[std::lround(place.left)];
            const bool is_behind_figure = i > 0 && texts[i - 1]->content == LineContent::Figure &&
                                          (i == 1 || is_gap(*texts[i - 2], *texts[i - 1]));
            if (is_behind_figure && texts[i]->content == LineContent::Words) {
                FiguresBefore& figures = figures_before_[std::lround(place.left)];
                ++figures.count;
                figures.begins.insert(std::lround(texts[i - 1]->bounds.left));
                figures.ends.insert(std::lround(texts[i - 1]->bounds.right));
                int gaps = 0;
                for (std::size_t next = i + 1; next < texts.size(); ++next)
                    gaps += is_gap(*texts[next - 1], *texts[next]);
                figures.tables += gaps > 1;
            }
            if (texts[i]->content == LineContent::Words) continue;
            if (texts[i]->content == LineContent::Mark)
                add(marks, place.left, place, row, 2, i + 1 == texts.size());
            // The text beside an amount may take some lines.
            add(lefts, place.left, place, row, 4, is_behind_gap);
            add(rights, place.right, place, row, 4, is_behind_gap);
        }
    }
    keep(begins, fewest_words, 2, rows, 0, begins_);
    keep(marks, fewest_amounts, 2, rows, 0, marks_);
    keep(lefts, fewest_amounts, 0, rows, rows_near_by, amounts_);
    keep(rights, fewest_amounts, 0, rows, rows_near_by, amounts_);
}

void ColumnGaps::keep(const Columns& columns, std::size_t fewest_rows, std::size_t fewest_gaps,
                      const std::vector<TextRow>& rows, std::size_t near_by,
                      std::vector<Column>& kept) {
    for (const auto& [place, column] : columns) {
        if (column.rows < fewest_rows || column.gaps < fewest_gaps) continue;
        kept.push_back(column);
        kept.back().top = rows[column.first - std::min(column.first, near_by)].band.top;
        kept.back().bottom = rows[std::min(column.last + near_by, rows.size() - 1)].band.bottom;
    }
}

void ColumnGaps::add(Columns& columns, double edge, const Rect& text, std::size_t row,
                     std::size_t next_rows, bool is_behind_gap) {
    const long key = std::lround(edge);
    const auto end = columns.upper_bound(key + 1);
    auto known = std::find_if(columns.lower_bound(key - 1), end, [&](const auto& near) {
        const Column& column = near.second;
        return std::abs(column.edge - edge) <= same_place && row <= column.last + next_rows;
    });
    if (known == end) known = columns.emplace(key, Column{edge, text.left, text.right, row, row});
    Column& column = known->second;
    column.left = std::min(column.left, text.left);
    column.right = std::max(column.right, text.right);
    column.rows += column.rows == 0 || row > column.last;
    column.gaps += is_behind_gap;
    column.last = row;
}

bool ColumnGaps::part(const PlacedText& before, const PlacedText& next) const {
    if (!is_gap(before, next)) return false;
    if (is_wide_gap(before, next)) {
        const long key = std::lround(next.bounds.left);
        int gaps = 0;
        for (auto i = wide_gaps_.lower_bound(key - 1); i != wide_gaps_.upper_bound(key + 1); ++i)
            gaps += i->second;
        if (gaps >= fewest_wide_gaps) return true;
    }
    return std::ranges::any_of(begins_, [&](const Column& column) {
        return column.begins(next.bounds) && column.is_beside(next.bounds);
    });
}

bool ColumnGaps::stand_behind_figures(const PlacedText& words) const {
    const auto found = figures_before_.find(std::lround(words.bounds.left));
    return found != figures_before_.end() && found->second.are_column() &&
           words.content == LineContent::Words;
}

bool ColumnGaps::is_between_sides(const PlacedText& text) const {
    const auto begins = [&](const Column& column) { return column.begins(text.bounds); };
    return text.content == LineContent::Mark && std::ranges::any_of(marks_, begins);
}

bool ColumnGaps::begin_amounts(const PlacedText& before, const PlacedText& next) const {
    if (!is_gap(before, next)) return false;
    const Rect& text = next.bounds;
    return std::ranges::any_of(amounts_, [&](const Column& column) {
        return column.is_beside(text) && text.right > column.left && text.left < column.right &&
               before.bounds.right <= column.left + same_place;
    });
}

// From left to right as it comes; into reading order when the line is read the other way.
void order_line(TextLine& line) {
    std::vector<PlacedText>& texts = line.texts;
    line.right_to_left = read_right_to_left(texts);
    if (!line.right_to_left) return;
    // In Arabic, the second part of "02-2795" stands left of the hyphen.
    const bool is_arabic = std::ranges::any_of(texts, [](const PlacedText& text) {
        return std::ranges::any_of(code_points(text.run.text),
                                   [](char32_t c) { return c >= 0x620 && c < 0x780; });
    });
    const auto reads_back = [&](const PlacedText& text) {
        return text.right_to_left || (is_arabic && text.run.text == "-");
    };
    // Signs between words or numbers go with them; those at their ends belong to the sentence.
    const auto is_sign = [](const PlacedText& text) {
        return std::ranges::none_of(code_points(text.run.text), u_isalnum);
    };
    std::ranges::reverse(texts);
    for (auto first = texts.begin(); first != texts.end();) {
        const auto end = std::find_if(first, texts.end(), reads_back);
        auto last = end;
        while (first != last && is_sign(*first))
            ++first;
        while (first != last && is_sign(*std::prev(last)))
            --last;
        std::reverse(first, last);
        first = end == texts.end() ? end : std::next(end);
    }
}

// Dots that lead on from words, all in one or each drawn alone. Three are words that are left out.
bool is_leader(const PlacedText& text) {
    const std::string& dots = text.run.text;
    return dots.find_first_not_of(" .") == dots.npos && std::ranges::count(dots, '.') != 3;
}

void cut_row(const TextRow& row, std::size_t index, const ColumnGaps& gaps,
             std::vector<TextLine>& lines) {
    const std::size_t first = lines.size();
    const PlacedText* last = nullptr;
    const auto is_new_column = [&](const PlacedText& text) {
        const double size = std::max(std::abs(last->run.size), std::abs(text.run.size));
        const double gap = text.bounds.left - last->bounds.right;
        // They stand below those of other lines, however near their words end.
        if (is_leader(text)) return gap > 2 * widest_gap * size;
        if (gap > widest_gap * size) return true;
        // A title may run into the small print beside it. Exponents stand within their line.
        const double smaller = std::min(std::abs(last->run.size), std::abs(text.run.size));
        const bool is_beside = text.bounds.right > last->bounds.right;
        if (is_beside && gap < -0.5 * smaller && smaller < 0.6 * size) return true;
        const bool are_cells = text.is_cell && last->id % next_cell_id == text.id % next_cell_id;
        if (are_cells || gaps.is_between_sides(*last) || gaps.stand_behind_figures(text))
            return true;
        // The sign of a currency stands close to its amount.
        if (gaps.begin_amounts(*last, text)) return last->content != LineContent::Mark;
        const bool is_item = lines.size() == first + 1 && lines.back().texts.size() == 1 &&
                             is_item_mark(last->run.text);
        return !is_item && (are_parted(*last, text) || gaps.part(*last, text));
    };
    for (PlacedText* text : row.texts) {
        if (!last || is_new_column(*text)) lines.push_back({.band = text->bounds, .row = index});
        TextLine& line = lines.back();
        line.band = united(line.band, text->bounds);
        line.is_cell |= text->is_cell;
        line.texts.push_back(std::move(*text));
        last = &line.texts.back();
    }
    for (std::size_t i = first; i < lines.size(); ++i) {
        TextLine& line = lines[i];
        order_line(line);
        line.shape = read_line_shape(line.texts, line.band, line.right_to_left);
    }
}

}  // namespace

bool read_right_to_left(const std::vector<PlacedText>& texts) {
    std::u32string words;
    for (const PlacedText& text : texts)
        words += code_points(text.run.text);
    return reads_right_to_left(words);
}

std::vector<std::vector<TextLine>> cut_into_lines(std::vector<PlacedText>& texts,
                                                  const std::optional<TableGrid>& table) {
    std::vector<PlacedText*> all;
    std::map<std::optional<TableGrid::Cell>, std::vector<PlacedText*>> cells;
    for (PlacedText& text : texts) {
        const Rect& b = text.bounds;
        const Point middle{(b.left + b.right) / 2, (b.bottom + b.top) / 2};
        all.push_back(&text);
        cells[table ? table->cell_at(middle) : std::nullopt].push_back(&text);
    }
    const std::vector<TextRow> all_rows = find_rows(all);
    const ColumnGaps gaps(all_rows);
    std::vector<std::vector<TextLine>> lines;
    for (const auto& [cell, inside] : cells) {
        const std::vector<TextRow> rows = cells.size() == 1 ? all_rows : find_rows(inside);
        lines.emplace_back();
        for (std::size_t i = 0; i < rows.size(); ++i)
            cut_row(rows[i], i, gaps, lines.back());
        if (!cell) continue;
        for (TextLine& line : lines.back())
            line.cell = Rect{cell->left, cell->bottom, cell->right, cell->top};
    }
    return lines;
}

}  // namespace orvan::pdf
