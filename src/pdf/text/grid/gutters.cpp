#include "gutters.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>
#include <numeric>
#include <ranges>
#include <utility>

#include "base/text_order.h"
#include "pdf/text/letters/folding.h"
#include "pdf/text/letters/text_objects.h"
#include "pdf/text/letters/word_gaps.h"
#include "pdf/text/lines/line_shape.h"
#include "text_rows.h"

namespace orvan::pdf {

namespace {

// A title may run into the small print beside it.
bool lies_on(const Word& other, const Word& word) {
    const bool is_beside = word.edges.right > other.edges.right && word.size < 0.6 * other.size;
    return !is_beside && word.edges.left < other.edges.right - 0.5 * word.size;
}

// Dots that lead on from words, all in one or each drawn alone. Three are words that are left out.
bool is_dots(const Word& word) {
    return word.letters.find_first_not_of(U'.') == word.letters.npos && word.letters.size() != 3;
}

// Some programs draw each letter of a word by itself, or leave off where two stand closer together.
// A full stop may be drawn apart from its sentence.
bool goes_on(const Word& word, const Word& next) {
    const double gap = next.edges.left - word.edges.right;
    return gap < widest_kern * word.size && gap > -0.5 * word.size && !next.begins_column &&
           !is_dots(word) && (next.letters.size() == 1 || !is_dots(next));
}

std::vector<WordRow> find_word_rows(std::vector<Word> words) {
    std::vector<TextRoom> rooms;
    for (const Word& word : words) {
        const Rect room{word.edges.left, word.baseline - depth_of_type * word.size,
                        word.edges.right, word.baseline + height_of_type * word.size};
        rooms.push_back({room, word.size, rooms.size()});
    }
    std::vector<WordRow> rows;
    for (const TextRow& found : find_rows(std::move(rooms))) {
        WordRow& row = rows.emplace_back();
        for (const std::size_t place : found) {
            Word& word = words[place];
            const bool is_covered = !row.empty() && lies_on(row.back(), word);
            if (row.empty() || !(is_covered || goes_on(row.back(), word))) {
                row.push_back(std::move(word));
                continue;
            }
            Word& last = row.back();
            last.edges.right = std::max(last.edges.right, word.edges.right);
            last.pieces.push_back(word.pieces.front());
            if (is_covered) continue;
            last.letters += word.letters;
            last.is_figure = content_of(last.letters) == LineContent::Figure;
        }
    }
    return rows;
}

// Before the word; without end at the ends of the row.
Edges gap_before(const WordRow& row, std::size_t word) {
    return {word == 0 ? -INFINITY : row[word - 1].edges.right,
            word == row.size() ? INFINITY : row[word].edges.left};
}

// Programs round the places of words.
bool are_alike(double gap, double other, double size) {
    return std::abs(gap - other) < 0.05 * size;
}

// Of the page's words, in type sizes.
double usual_blank(const std::vector<WordRow>& rows) {
    std::vector<double> gaps;
    for (const WordRow& row : rows) {
        for (std::size_t i = 1; i < row.size(); ++i) {
            const double gap = gap_before(row, i).width() / row[i].size;
            if (gap < 1 && !row[i - 1].is_figure) gaps.push_back(gap);
        }
    }
    if (gaps.empty()) return 0.28;
    return std::clamp(nth_of(gaps, gaps.size() / 2), 0.2, widest_spacing);
}

// Tells how wide the blanks of each text are. Those of a line that is stretched to the edges of its
// column may be as wide as any gap, but then all are alike.
void find_blanks(std::vector<WordRow>& rows) {
    constexpr double most_uneven = 1.5;
    const double usual = usual_blank(rows);
    for (WordRow& row : rows) {
        for (std::size_t first = 0, end = 0; first < row.size(); first = end) {
            double least = unlimited, most = 0;
            while (++end < row.size() && row[end].pieces[0].text == row[first].pieces[0].text) {
                const double gap = gap_before(row, end).width();
                least = std::min(least, gap);
                most = std::max(most, gap);
            }
            const bool is_even =
                end - first > 2 && most < std::min(most_uneven * least, 1.0 * row[first].size);
            for (std::size_t i = first; i < end; ++i) {
                Word& word = row[i];
                if (word.blank == 0) word.blank = usual * word.size;
                word.text_blank = is_even ? most : word.blank;
            }
        }
    }
}

// Of most words on a row.
double blank_between(const WordRow& row) {
    std::vector<double> gaps;
    for (std::size_t i = 1; i < row.size(); ++i) {
        const double gap = gap_before(row, i).width();
        if (gap < widest_gap * row[i].size) gaps.push_back(gap);
    }
    return gaps.size() < 2 ? 0 : nth_of(gaps, (gaps.size() - 1) / 2);
}

// What a row leaves free of a gap above or below it.
struct Opening {
    Edges free;
    std::size_t next = 0;     // the word behind it
    bool is_between = false;  // words of the row
};

Opening opening_in(const WordRow& row, const Edges& gap) {
    Opening widest;
    const auto first = std::ranges::lower_bound(row, gap.left, {},
                                                [](const Word& word) { return word.edges.right; });
    for (auto next = static_cast<std::size_t>(first - row.begin());; ++next) {
        const Edges own = gap_before(row, next);
        const Edges free{std::max(own.left, gap.left), std::min(own.right, gap.right)};
        if (free.width() > widest.free.width())
            widest = {free, next, next > 0 && next < row.size()};
        if (next == row.size() || row[next].edges.left > gap.right) return widest;
    }
}

// How much white goes down the page through the gap before a word: from row to row added up, and in
// none wider than there.
double white_through(const std::vector<WordRow>& rows, std::size_t row, std::size_t word) {
    constexpr double farthest = 8;  // type sizes
    constexpr double wider = 1.2;   // than a blank: words below each other are often as long
    constexpr int most_rows = 50;   // each way; they tell enough
    const Word& own = rows[row][word];
    Edges gap = gap_before(rows[row], word);
    const double width = gap.width();
    if (width < wider * own.text_blank) return 0;
    double white = width;
    for (const int way : {-1, 1}) {
        double last = own.baseline;
        const std::size_t end = row + way * (most_rows + 1);
        for (std::size_t i = row + way; i < rows.size() && i != end; i += way) {
            const Opening opening = opening_in(rows[i], gap);
            const double baseline = rows[i].front().baseline;
            if (std::abs(baseline - last) > farthest * own.size ||
                opening.free.width() < 1.1 * own.blank)
                break;
            if (!opening.is_between) continue;
            if (is_dots(rows[i][opening.next])) break;
            gap = opening.free;
            last = baseline;
            white += std::min(width, gap_before(rows[i], opening.next).width());
        }
    }
    return white;
}

// Programs that draw the blanks between words draw none between cells. Where they leave one out,
// they leave just its room.
bool is_without_blank(const WordRow& row, std::size_t word) {
    constexpr double rounding = 0.01;  // type sizes
    const Word& own = row[word];
    return own.font && own.font == row[word - 1].font && own.blanks_before == 0 &&
           std::abs(gap_before(row, word).width() - own.blank) > rounding * own.size;
}

// Some leave all blanks out of lines that are stretched. Cells are not so evenly spaced.
bool is_spaced_evenly(const WordRow& row, std::size_t word) {
    constexpr int fewest = 4;
    int alike = 0;
    for (std::size_t i = 1; i < row.size(); ++i)
        alike +=
            are_alike(gap_before(row, i).width(), gap_before(row, word).width(), row[word].size);
    return alike >= fewest;
}

// Whether the word and the one before it are cells, however near to each other. The rows around
// tell: no blank is drawn there either, or both have an edge in common with others. Where lines are
// drawn around cells, these part them.
bool are_cells(const std::vector<WordRow>& rows, std::size_t row, std::size_t word) {
    constexpr double farthest = 3;  // from row to row, in type sizes
    const Word &before = rows[row][word - 1], &own = rows[row][word];
    const Edges gap = gap_before(rows[row], word);
    const bool is_blank = own.blanks_before > 0 && gap.width() < 1.2 * own.blank;
    if (own.cell || !u_isalnum(own.letters[0]) || is_blank) return false;
    const bool has_none = is_without_blank(rows[row], word) && !is_spaced_evenly(rows[row], word);
    constexpr int enough = 5;
    const auto are_near = [](double a, double b) { return std::abs(a - b) < same_place; };
    int count = 0;
    for (const int way : {-1, 1}) {
        double last = own.baseline;
        for (std::size_t i = row + way; i < rows.size(); i += way) {
            const WordRow& other = rows[i];
            if (std::abs(other.front().baseline - last) > farthest * own.size) break;
            last = other.front().baseline;
            const Opening opening = opening_in(other, gap);
            if (opening.free.width() <= 0) break;
            if (!opening.is_between) continue;
            const Word &its = other[opening.next - 1], &next = other[opening.next];
            if (is_dots(next)) break;
            const bool are_parted = has_none && is_without_blank(other, opening.next);
            if (!are_parted && (!are_near(next.edges.left, gap.right) ||
                                its.letters == before.letters || next.letters == own.letters))
                continue;
            const bool begins = are_near(its.edges.left, before.edges.left);
            const bool ends = are_near(its.edges.right, before.edges.right);
            // In a text, too, all words end a blank before the next one.
            count += are_parted ? 3 : begins ? 2 : ends ? 1 : 0;
        }
    }
    return count >= enough;
}

// Whether a line of words in the row has the same edges. The first one of a paragraph may stand
// further in.
bool has_line_between(const WordRow& row, const Edges& edges, double size) {
    constexpr double most_indent = 3;  // type sizes
    const double slack = edge_slack * size;
    // In front of a column not yet known, a gap is wide.
    const auto ends = [&](std::size_t word) {
        return word == row.size() || row[word].begins_column ||
               gap_before(row, word).width() > widest_gap * row[word].size;
    };
    double begin = 0;
    for (std::size_t i = 0; i < row.size(); ++i) {
        if (ends(i)) begin = row[i].edges.left;
        if (!row[i].is_figure && ends(i + 1) &&
            std::abs(row[i].edges.right - edges.right) < slack && begin < edges.left + slack &&
            begin > edges.left - most_indent * size)
            return true;
    }
    return false;
}

// Whether the gap before the word is one of a line that is stretched to the edges of its column,
// however wide. Lines near it share these edges, and two of three signs tell of it: its gaps are
// alike, the first word of the next line had no room in it, and most of the others have words where
// the gap is.
bool is_in_stretched_line(const std::vector<WordRow>& rows, std::size_t row, std::size_t word) {
    constexpr double most_uneven = 1.5;  // as in scans
    constexpr double farthest = 2.5;     // from line to line, in type sizes
    constexpr int reach = 4;             // lines each way
    const WordRow& words = rows[row];
    const Edges gap = gap_before(words, word);
    const double width = gap.width(), size = words[word].size;
    const auto goes_on = [&](std::size_t next) {
        return next > 0 && next < words.size() && !words[next].begins_column;
    };
    std::size_t first = word - 1, last = word;
    while (goes_on(first))
        --first;
    while (goes_on(last + 1))
        ++last;
    const Edges edges{words[first].edges.left, words[last].edges.right};
    std::vector<double> gaps;
    for (std::size_t i = first + 1; i <= last; ++i)
        gaps.push_back(gap_before(words, i).width());
    const double usual = nth_of(gaps, (gaps.size() - 1) / 2);
    // What begins a clause, such as "4.1" or "Example 1", stands in front of a tab, which isn't
    // stretched.
    const auto is_tab = [&](std::size_t i) {
        return i <= first + 2 && gaps.size() > 4 &&
               gap_before(words, i).width() > most_uneven * usual;
    };
    // Some programs stretch the blanks behind signs up to three times as far as the others.
    const auto is_behind_sign = [&](std::size_t i) {
        const double own = gap_before(words, i).width();
        const std::u32string& before = words[i - 1].letters;
        return gaps.size() > 2 && u_ispunct(before.back()) && own > usual &&
               own < 3 * usual - words[i].blank + 0.05 * size;
    };
    bool is_even = last > first + 1, is_sentence = is_even;
    double unstretched = 0;
    for (std::size_t i = first; i <= last; ++i) {
        unstretched += words[i].edges.width() + words[i].blank;
        if (i == first) continue;
        if (is_tab(i)) unstretched += gap_before(words, i).width() - words[i].blank;
        is_even &=
            are_alike(gap_before(words, i).width(), usual, size) || is_behind_sign(i) || is_tab(i);
        const bool is_in_text = words[i].pieces[0].text == words[i - 1].pieces.back().text;
        is_sentence &= (words[i].blanks_before == 1 || is_in_text) &&
                       !(words[i].is_figure && words[i - 1].is_figure);
    }
    if (width > most_uneven * usual && !is_behind_sign(word) && !is_tab(word)) return false;
    // Nothing stands there in the lines of its column.
    const Edges beyond{edges.right + edge_slack * size, edges.right + 1.2 * edge_slack * size};
    bool is_full = false, has_edges = false;
    int filled = 0;
    for (const int way : {-1, 1}) {
        double baseline = words[word].baseline;
        int count = 0;
        for (std::size_t i = row + way; i < rows.size() && count < reach; i += way) {
            const WordRow& other = rows[i];
            const auto next = std::ranges::find_if(
                other, [&](const Word& its) { return its.edges.right > edges.left; });
            if (next == other.end() || next->edges.left > edges.right) continue;
            if (std::abs(next->baseline - baseline) > farthest * size) break;
            if (opening_in(other, beyond).free.width() < beyond.width()) break;
            baseline = next->baseline;
            if (++count == 1 && way == 1)
                is_full = unstretched + next->edges.width() + words[last].blank > edges.width();
            has_edges |= has_line_between(other, edges, size);
            const Opening opening = opening_in(other, gap);
            const bool goes_through = opening.is_between &&
                                      other[opening.next].edges.left < edges.right &&
                                      opening.free.width() > 0.5 * width;
            filled += goes_through ? -1 : 1;
        }
    }
    if (is_tab(word) && !is_behind_sign(word)) return is_even && is_full && has_edges && filled > 0;
    // People type several blanks between columns.
    const double blanks = usual / words[word].blank;
    const bool are_typed = std::abs(blanks - std::round(blanks)) < 0.01;
    if (is_sentence && is_even && is_full && !are_typed) return true;
    return (has_edges || is_behind_sign(word)) && is_even + is_full + (filled > 0) >= 2;
}

// In legal papers a column of ")" or "§" parts the sides of the page. Unlike the marks of items,
// many of them have nothing behind them.
bool is_between_sides(const std::vector<WordRow>& rows, const Word& mark) {
    constexpr int fewest = 2;
    return content_of(mark.letters) == LineContent::Mark &&
           std::ranges::count_if(rows, [&](const WordRow& row) {
               return row.back().letters == mark.letters &&
                      std::abs(row.back().edges.left - mark.edges.left) < same_place;
           }) >= fewest;
}

// Marks of items belong to the text behind them. Numbers may as well be a column of a table.
bool is_mark_of(const WordRow& row, std::size_t text) {
    const Word& mark = row[text - 1];
    // Letters side by side are crosses in the cells of a table, or the first ones of months.
    const bool are_letters = u_isalpha(mark.letters.back()) && row[text].letters.size() == 1;
    if (row[text].is_figure || are_letters || !is_item_mark(mark.letters)) return false;
    if (gap_before(row, text - 1).width() <= widest_gap * mark.size) return false;
    const bool is_number = mark.letters.find_first_not_of(U"0123456789.") == mark.letters.npos &&
                           mark.letters.back() != U'.';
    return !is_number || (text == 1 && std::ranges::count_if(row | std::views::drop(2),
                                                             &Word::begins_column) < 2);
}

// What goes through most rows comes first: the columns beside a line tell whether it is
// stretched.
void mark_columns(std::vector<WordRow>& rows, auto begins_column) {
    for (std::size_t row = 0; row < rows.size(); ++row) {
        WordRow& words = rows[row];
        std::vector<std::size_t> order(words.size() - 1);
        std::iota(order.rbegin(), order.rend(), std::size_t{1});
        std::ranges::stable_sort(order, std::greater(), [&](std::size_t word) {
            const double white = words[word].white_before;
            const double width = gap_before(words, word).width();
            return std::pair(white > 0 ? std::round(white / width) : 0, white);
        });
        for (const std::size_t i : order)
            words[i].begins_column = words[i].begins_column || begins_column(row, i);
    }
}

bool is_surely_parted(const std::vector<WordRow>& rows, std::size_t row, std::size_t word,
                      const std::vector<TableGrid::Rule>& rules) {
    const WordRow& words = rows[row];
    const Word &before = words[word - 1], &own = words[word];
    const Edges opening = gap_before(words, word);
    const double gap = opening.width();
    // They stand below those of other lines, however near their words end.
    if (is_dots(own)) return gap > 2 * widest_gap * own.size;
    const double middle = own.baseline + middle_of_type * own.size;
    return gap < -0.5 * own.size || TableGrid::part(rules, opening.left, opening.right, middle) ||
           // People write on it: what follows begins anew.
           (before.letters.ends_with(U"___") && gap > own.blank) ||
           is_between_sides(rows, before) ||
           (are_cells(rows, row, word) && !is_dots(before) && !is_mark_of(words, word));
}

bool has_white_before(const std::vector<WordRow>& rows, std::size_t row, std::size_t word) {
    // In type sizes: what a stripe has in several rows.
    constexpr double enough = 2.05;
    // People write two or three blanks in a sentence.
    constexpr double most_blanks = 4;
    const WordRow& words = rows[row];
    const Word &before = words[word - 1], &own = words[word];
    if (is_dots(own)) return false;
    const double gap = gap_before(words, word).width();
    const double size = std::max(before.size, own.size);
    const bool is_blank = gap < 1.2 * own.drawn_blank;
    // Numbers that stand apart are two. What has signs between its thousands has no blanks.
    const bool are_numbers = u_isdigit(before.letters.back()) && u_isdigit(own.letters[0]);
    const bool has_signs = before.letters.find_first_of(U",.") != before.letters.npos;
    const double farthest = !are_numbers ? widest_gap : has_signs ? 0.4 : 0.6;
    const bool is_far = !is_blank && gap > farthest * size;
    const bool is_wide = !is_blank && gap > most_blanks * std::max(own.blank, blank_between(words));
    // One wide gap alone is no stripe.
    const bool is_on_stripe =
        gap > 1.4 * own.blank && own.white_before > std::max(enough * size, 1.1 * gap);
    return (is_far ||
            ((is_wide || is_on_stripe) && !is_dots(before) && !is_mark_of(words, word))) &&
           !is_in_stretched_line(rows, row, word);
}

}  // namespace

std::vector<WordRow> find_columns(std::vector<Word> words,
                                  const std::vector<TableGrid::Rule>& rules) {
    std::vector<WordRow> rows = find_word_rows(std::move(words));
    find_blanks(rows);
    for (std::size_t row = 0; row < rows.size(); ++row) {
        for (std::size_t i = 1; i < rows[row].size(); ++i)
            rows[row][i].white_before = white_through(rows, row, i);
    }
    // Whether lines are stretched can only be told once the columns beside them are known, and the
    // columns behind a number tell whether it is one as well.
    for (int i = 0; i < 2; ++i) {
        mark_columns(rows, [&](std::size_t row, std::size_t word) {
            return is_surely_parted(rows, row, word, rules);
        });
        mark_columns(rows, [&](std::size_t row, std::size_t word) {
            return has_white_before(rows, row, word);
        });
    }
    return rows;
}

}  // namespace orvan::pdf
