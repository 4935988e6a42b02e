#include "gutters.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <iterator>
#include <optional>
#include <utility>

#include "base/unicode.h"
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

// Some programs draw each letter of a word by itself.
bool goes_on(const Word& word, const Word& next) {
    return next.edges.left - word.edges.right < widest_kern * word.size &&
           are_of_one_size(word.size, next.size) &&
           (is_dots(next) ? is_dots(word) || !word.letters.ends_with(U'.') : !is_dots(word));
}

std::vector<WordRow> find_word_rows(std::vector<Word> words) {
    std::vector<TextRoom> rooms;
    for (const Word& word : words) {
        const Rect room{word.edges.left, word.baseline - depth_of_type * word.size,
                        word.edges.right, word.baseline + height_of_type * word.size};
        rooms.push_back({room, word.size, rooms.size()});
    }
    const auto is_one_letter = [&](std::size_t place) {
        return words[place].letters.size() == 1 && !words[place].begins_column &&
               (place == 0 || words[place - 1].text != words[place].text) &&
               (place + 1 == words.size() || words[place + 1].text != words[place].text);
    };
    std::vector<WordRow> rows;
    for (const TextRow& found : find_rows(std::move(rooms))) {
        WordRow& row = rows.emplace_back();
        bool was_letter = false;
        for (const std::size_t place : found.texts) {
            Word& word = words[place];
            const bool is_letter = is_one_letter(place);
            const bool are_letters = std::exchange(was_letter, is_letter) && is_letter;
            const bool is_covered = !row.empty() && lies_on(row.back(), word);
            if (!is_covered && !(are_letters && goes_on(row.back(), word))) {
                row.push_back(std::move(word));
                continue;
            }
            Word& last = row.back();
            last.edges.right = std::max(last.edges.right, word.edges.right);
            last.covered.push_back(word.text);
            if (is_covered) continue;
            last.letters += word.letters;
            last.is_figure = content_of(last.letters) == LineContent::Figure;
        }
    }
    return rows;
}

// Than a blank: a gap that may part columns.
constexpr double wider = 1.2;

// Before the word; without end at the ends of the row.
Edges gap_before(const WordRow& row, std::size_t word) {
    return {word == 0 ? -INFINITY : row[word - 1].edges.right,
            word == row.size() ? INFINITY : row[word].edges.left};
}

double width_of(const Edges& gap) {
    return gap.right - gap.left;
}

// Of the page's words, in type sizes.
double usual_blank(const std::vector<WordRow>& rows) {
    std::vector<double> gaps;
    for (const WordRow& row : rows) {
        for (std::size_t i = 1; i < row.size(); ++i) {
            const double gap = width_of(gap_before(row, i)) / row[i].size;
            const bool are_figures = row[i - 1].is_figure && row[i].is_figure;
            if (gap > widest_kern && gap < 1 && !are_figures) gaps.push_back(gap);
        }
    }
    if (gaps.empty()) return 0.28;
    const auto middle = gaps.begin() + std::ssize(gaps) / 2;
    std::ranges::nth_element(gaps, middle);
    return std::clamp(*middle, 0.2, widest_spacing);
}

// Whether two gaps are about as wide, as those of one sentence are: uneven ones are from scans.
bool are_alike(double gap, double other) {
    return std::abs(gap - other) < std::max(same_place, 0.3 * gap);
}

// Whether the gap before the word is one of several that are alike.
bool is_one_of_many(const WordRow& row, std::size_t word) {
    constexpr int fewest = 4;
    const double gap = width_of(gap_before(row, word));
    const auto is_one = [&](std::size_t other) {
        return other > 0 && other < row.size() &&
               !(row[other - 1].is_figure && row[other].is_figure) &&
               are_alike(gap, width_of(gap_before(row, other)));
    };
    int count = 1;
    for (std::size_t i = word - 1; count < fewest && is_one(i); --i)
        ++count;
    for (std::size_t i = word + 1; count < fewest && is_one(i); ++i)
        ++count;
    return count == fewest;
}

// Tells for each word how wide the blank before it would be. Lines are stretched to the edges of
// their column: their blanks are as wide as those beside them.
void find_blanks(std::vector<WordRow>& rows) {
    constexpr double widest_stretched = 0.7;  // type sizes
    const double usual = usual_blank(rows);
    for (WordRow& row : rows) {
        std::vector<double> blanks{0};
        for (std::size_t i = 1; i < row.size(); ++i) {
            const double gap = width_of(gap_before(row, i)), size = row[i].size;
            const bool are_figures = row[i - 1].is_figure && row[i].is_figure;
            const double widest = gap < most_stretched * size && is_one_of_many(row, i) ? gap
                                  : gap < widest_gap * size ? widest_stretched * size
                                                            : 0;
            blanks.push_back(are_figures ? 0 : std::min(gap, widest));
        }
        blanks.push_back(0);
        for (std::size_t i = row.size(); i-- > 0;) {
            const double size = std::max(row[i].size, i > 0 ? row[i - 1].size : 0);
            row[i].least_blank = row[i].blank > 0 ? row[i].blank : usual * size;
            if (i == 0) break;
            row[i].blank = std::max({row[i].least_blank, blanks[i - 1], blanks[i + 1]});
        }
    }
}

// What a row leaves free of a gap above or below it.
struct Opening {
    Edges free;
    std::optional<double> width{};  // of the row's own gap there, if it has words on both sides
    bool is_blank = false;          // between words of one column
    bool is_in_leader = false;      // beside dots, which stand below each other
};

Opening opening_in(const WordRow& row, const Edges& gap) {
    Opening widest;
    const auto first = std::ranges::lower_bound(row, gap.left, {},
                                                [](const Word& word) { return word.edges.right; });
    for (auto next = static_cast<std::size_t>(first - row.begin());; ++next) {
        const Edges own = gap_before(row, next);
        const Edges free{std::max(own.left, gap.left), std::min(own.right, gap.right)};
        if (width_of(free) > width_of(widest.free)) {
            widest = {free};
            if (std::isfinite(width_of(own))) {
                widest.width = width_of(own);
                // One alone ends a sentence.
                widest.is_in_leader = is_dots(row[next]) || (next > 1 && is_dots(row[next - 1]) &&
                                                             is_dots(row[next - 2]));
                widest.is_blank = width_of(own) < row[next].blank + same_place;
            }
        }
        if (next == row.size() || row[next].edges.left > gap.right) return widest;
    }
}

// In type sizes: more white than that parts columns. No sentence has figures side by side.
constexpr double white_of_words = 2.05, white_of_figures = 1.2;

// How much white parts the word from the one before it, together with what the gap goes on through
// in the rows above and below: in type sizes.
double white_before(const std::vector<WordRow>& rows, std::size_t row, std::size_t word) {
    constexpr int most_rows = 3;                      // each way
    constexpr double farthest = 8, narrowest = 0.15;  // type sizes
    Edges gap = gap_before(rows[row], word);
    const double width = width_of(gap), size = rows[row][word].size;
    if (width < wider * rows[row][word].blank) return 0;
    double white = width;
    bool goes_through = false;
    for (const int way : {-1, 1}) {
        double last = rows[row][word].baseline;
        int count = 0;
        for (std::size_t i = row + way; i < rows.size() && count < most_rows; i += way) {
            const double baseline = rows[i].front().baseline;
            const Opening opening = opening_in(rows[i], gap);
            if (std::abs(baseline - last) > farthest * size || opening.is_blank ||
                width_of(opening.free) < narrowest * size)
                break;
            if (!opening.width) continue;
            gap = opening.free;
            last = baseline;
            white += std::min(width, *opening.width);
            ++count;
            goes_through = true;
        }
    }
    return goes_through ? white / size : 0;
}

// Whether a white stripe runs down there through many lines on end, however near columns are. Wide
// blanks of stretched lines don't stand below each other.
bool is_on_stripe(const std::vector<WordRow>& rows, std::size_t row, std::size_t word) {
    constexpr int fewest = 5;
    constexpr double farthest = 4;  // type sizes
    const double least = wider * rows[row][word].least_blank, size = rows[row][word].size;
    Edges stripe = gap_before(rows[row], word);
    int count = width_of(stripe) > least;
    for (const int way : {-1, 1}) {
        double last = rows[row][word].baseline;
        for (std::size_t i = row + way; i < rows.size() && count > 0 && count < fewest; i += way) {
            const Opening opening = opening_in(rows[i], stripe);
            if (std::abs(rows[i].front().baseline - last) > farthest * size ||
                width_of(opening.free) < least || opening.is_in_leader)
                break;
            if (!opening.width) continue;
            stripe = opening.free;
            last = rows[i].front().baseline;
            // The gaps of a table say nothing about a line above it.
            count += *opening.width < widest_gap * size;
        }
    }
    return count >= fewest;
}

// The widest gap between words that stand nearer to each other than to what is beside them.
double widest_within(const WordRow& row, std::size_t first, std::size_t last) {
    double widest = 0;
    for (std::size_t i = first + 1; i <= last; ++i)
        widest = std::max(widest, width_of(gap_before(row, i)));
    const double beside =
        std::min(width_of(gap_before(row, first)), width_of(gap_before(row, last + 1)));
    return 2 * beside > widest ? widest : unlimited;
}

// Whether the gap before the word is one of a line that is stretched to the edges of its column,
// which those above or below it keep, too.
bool is_in_stretched_line(const std::vector<WordRow>& rows, std::size_t row, std::size_t word) {
    const WordRow& words = rows[row];
    const double own = width_of(gap_before(words, word));
    const auto is_alike = [&](std::size_t other) {
        const double gap = width_of(gap_before(words, other));
        // Many people type two blanks behind a sentence.
        const auto ends_sentence = [&](std::size_t i) {
            return words[i - 1].letters.ends_with(U'.');
        };
        return gap < widest_kern * words[other].size || are_alike(own, gap) ||
               (ends_sentence(word) && are_alike(own, 2 * gap)) ||
               (ends_sentence(other) && are_alike(own, gap / 2));
    };
    std::size_t first = word - 1, last = word;
    while (first > 0 && is_alike(first))
        --first;
    while (last + 1 < words.size() && is_alike(last + 1))
        ++last;
    const std::size_t count = last - first + 1;
    const double size = words[word].size, slack = std::max(same_place, edge_slack * size);
    const Edges edges{words[first].edges.left, words[last].edges.right};
    // Few words may stand apart alike in a table as well.
    const bool are_few = count < 4 && !is_long_line(width_of(edges), size);
    if (are_few || (count == 2 && own > most_stretched * size) ||
        widest_within(words, first, last) == unlimited)
        return false;
    // The first line of a paragraph may stand further in. So may figures below a longer word.
    const bool is_text =
        count >= 4 && std::none_of(words.begin() + static_cast<std::ptrdiff_t>(first),
                                   words.begin() + static_cast<std::ptrdiff_t>(last) + 1,
                                   [](const Word& figure) { return figure.is_figure; });
    const double indent = is_text ? most_stretched * size : 0;
    const auto is_like = [&](const WordRow& beside) {
        const auto begins_behind = [&](const Word& other) {
            return other.edges.left > edges.left + slack;
        };
        const auto ends_there = [&](const Word& other) {
            return std::abs(other.edges.right - edges.right) < slack;
        };
        const auto next = std::ranges::find_if(beside, begins_behind);
        const auto end = std::ranges::find_if(beside, ends_there);
        if (next == beside.begin() || end == beside.end() || end < std::prev(next) ||
            edges.left - std::prev(next)->edges.left > slack + indent ||
            widest_within(beside, static_cast<std::size_t>(next - beside.begin()) - 1,
                          static_cast<std::size_t>(end - beside.begin())) > most_stretched * size)
            return false;
        // In a table white goes on through the rows.
        double white = 0, free = 0;
        for (std::size_t i = first + 1; i <= last; ++i) {
            const Edges gap = gap_before(words, i);
            white += width_of(gap);
            free += width_of(opening_in(beside, gap).free);
        }
        return free < 0.5 * white;
    };
    // Other columns have their lines between.
    const auto is_beside = [&](const WordRow& other) {
        return std::ranges::any_of(other, [&](const Word& next) {
            return next.edges.left < edges.right && next.edges.right > edges.left;
        });
    };
    for (const int way : {-1, 1}) {
        std::size_t other = row + way;
        while (other < rows.size() && !is_beside(rows[other]))
            other += way;
        if (other < rows.size() && is_like(rows[other])) return true;
    }
    return false;
}

// Whether the words of the next rows begin there as well, or their amounts end there, behind white:
// however wide its blanks are, no sentence does that.
bool is_below_others(const std::vector<WordRow>& rows, std::size_t row, std::size_t word) {
    constexpr int fewest = 2;
    constexpr double narrowest = 1, farthest = 8;  // type sizes
    const Word& own = rows[row][word];
    const auto is_behind_white = [&](const WordRow& words, std::size_t i) {
        return width_of(gap_before(words, i)) > narrowest * own.size;
    };
    if (!is_behind_white(rows[row], word)) return false;
    int count = 0;
    for (const int way : {-1, 1}) {
        double last = own.baseline;
        for (std::size_t i = row + way; i < rows.size(); i += way) {
            const auto other = std::ranges::find_if(rows[i], [&](const Word& next) {
                return next.edges.right > own.edges.left && next.edges.left < own.edges.right;
            });
            if (other == rows[i].end()) continue;
            const bool is_there =
                std::abs(other->edges.left - own.edges.left) < same_place ||
                (other->is_figure && std::abs(other->edges.right - own.edges.right) < same_place);
            if (!is_there || std::abs(other->baseline - last) > farthest * own.size ||
                !is_behind_white(rows[i], static_cast<std::size_t>(other - rows[i].begin())))
                break;
            last = other->baseline;
            ++count;
        }
    }
    return count >= fewest;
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
bool is_mark_of(const WordRow& row, std::size_t text, std::size_t columns_behind) {
    const Word& mark = row[text - 1];
    if (row[text].is_figure || !is_item_mark(utf8_of(mark.letters))) return false;
    if (text > 1 && width_of(gap_before(row, text - 1)) <= widest_gap * mark.size) return false;
    const bool is_number = mark.letters.find_first_not_of(U"0123456789.") == mark.letters.npos &&
                           mark.letters.back() != U'.';
    return !is_number || (text == 1 && columns_behind < 2);
}

// Numbers that stand apart are two. What has signs between its thousands doesn't go on behind a
// blank.
bool are_two_numbers(const Word& before, const Word& next, double gap) {
    const bool has_signs = before.letters.find_first_of(U",.") != before.letters.npos;
    return u_isdigit(before.letters.back()) && u_isdigit(next.letters.front()) &&
           gap > std::max((has_signs ? 0.4 : 0.6) * next.size, 1.5 * next.blank);
}

}  // namespace

std::vector<WordRow> find_columns(std::vector<Word> words,
                                  const std::vector<TableGrid::Rule>& rules) {
    // People write two or three blanks in a sentence.
    constexpr double most_blanks = 4;
    std::vector<WordRow> rows = find_word_rows(std::move(words));
    find_blanks(rows);
    for (std::size_t row = 0; row < rows.size(); ++row) {
        std::size_t columns = 0;  // behind the word
        for (std::size_t i = rows[row].size(); i-- > 1;) {
            const Word& before = rows[row][i - 1];
            Word& word = rows[row][i];
            const Edges opening = gap_before(rows[row], i);
            const double gap = width_of(opening);
            const double middle = word.baseline + middle_of_type * word.size;
            const double size = std::max(before.size, word.size);
            // They stand below those of other lines, however near their words end.
            if (is_dots(word)) {
                word.begins_column = gap > 2 * widest_gap * size;
                continue;
            }
            // Three blanks of a typewriter are no column, nor is one of a stretched line.
            const double blanks =
                std::max(1.5 * word.blank, std::min(3.5 * word.blank, white_of_words * size));
            const double widest =
                std::max(widest_gap * size, before.text == word.text ? blanks : 0);
            const bool is_on_edge = is_on_stripe(rows, row, i);
            const bool is_blank = !is_on_edge && is_in_stretched_line(rows, row, i);
            const bool are_parted = word.begins_column || gap < -0.5 * word.size ||
                                    TableGrid::part(rules, opening.left, opening.right, middle) ||
                                    (gap > widest && !is_blank) ||
                                    // People write on it: what follows begins anew.
                                    (before.letters.ends_with(U"___") && gap > word.blank) ||
                                    (!is_blank && are_two_numbers(before, word, gap)) ||
                                    is_between_sides(rows, before);
            const double enough =
                before.is_figure && word.is_figure ? white_of_figures : white_of_words;
            const bool may_be_parted = is_on_edge || is_below_others(rows, row, i) ||
                                       (!is_blank && (gap > most_blanks * word.blank ||
                                                      white_before(rows, row, i) > enough));
            word.begins_column =
                are_parted || (may_be_parted && !is_dots(before) && !is_dots(word) &&
                               !is_mark_of(rows[row], i, columns));
            columns += word.begins_column;
        }
    }
    return rows;
}

}  // namespace orvan::pdf
