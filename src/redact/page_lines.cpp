/*
 * Cuts the text blocks of a page into lines and works out which others a reader may go on to from
 * each, nearest first. The constructor does this in a fixed order, as later steps read what
 * earlier ones stored: lines, an index by height, neighbours, pieces of one line, heads of
 * columns, and last the ways onward. Lines refer to each other by pointers into one vector, which
 * must not change afterwards. Baselines grow up the page, so what is further down has the smaller
 * one.
 */
#include "page_lines.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <tuple>

#include "pdf/text/search/line_rects.h"

namespace orvan::redact {

namespace {

constexpr float line_distance = 2;  // in type sizes; what is further below is another text

bool is_digit_in_box(const pdf::TextBlock& block, const std::u32string& text) {
    return block.cell && text.size() == 1 && text[0] >= U'0' && text[0] <= U'9';
}

float gap(const PageLine& line, const PageLine& next) {
    return next.place->left - line.place->right;
}

bool overlap(const PageLine& line, const PageLine& other) {
    return other.place->left < line.place->right && line.place->left < other.place->right;
}

}  // namespace

PageLines::PageLines(const pdf::PageTextLayout& page, const std::vector<std::u32string>& texts)
    : page_(page), texts_(texts) {
    // Blocks in one drawn cell share a number, as their corners agree once rounded to four
    // decimals. For a known corner emplace keeps the old entry: corners A, B, A give 1, 2, 1. The
    // 0 is left for blocks without a cell.
    std::map<std::pair<long, long>, std::size_t> cells;
    for (std::size_t block = 0; block < page.size(); ++block) {
        std::size_t cell = 0;
        if (const std::optional<NormRect>& drawn = page[block].cell) {
            const std::pair corner(std::lround(drawn->x * 1e4), std::lround(drawn->y * 1e4));
            cell = cells.emplace(corner, cells.size() + 1).first->second;
        }
        add_lines(block, texts[block], cell);
    }
    // Pointers are taken only now, since adding to lines_ could move its elements. With direction
    // as the first key below() can cut out one range of heights, and the address as the last keeps
    // lines on one baseline in page order.
    for (const PageLine& line : lines_)
        by_height_.push_back(&line);
    std::ranges::sort(by_height_, {}, [&](const PageLine* line) {
        return std::tuple(direction_of(*line), line->place->baseline, line);
    });
    for (const PageLine& line : lines_) {
        next_beside_.push_back(find_beside(line, 1));
        last_beside_.push_back(find_beside(line, -1));
    }
    // Pieces need the neighbours found above, and ways need the heads, so this order has to stay.
    join_pieces();
    find_heads();
    for (const PageLine& line : lines_)
        ways_.push_back(find_ways(line));
}

void PageLines::add_lines(std::size_t block, const std::u32string& text, std::size_t cell) {
    const bool is_in_box = is_digit_in_box(page_[block], text);
    const std::optional<pdf::TableCell>& in_table = page_[block].place.in_table;
    std::size_t begin = 0;
    std::uint32_t number = 0;
    for (const pdf::LinePlace& place : page_[block].place.lines) {
        const std::size_t next = std::min(text.find(U'\n', begin), text.size());
        const std::u32string_view line = std::u32string_view(text).substr(begin, next - begin);
        // For a line of blanks alone find_last_not_of gives npos, which the added 1 wraps to 0, so
        // end equals begin and the line is left out. Its number is still counted.
        const std::size_t end = begin + line.find_last_not_of(U' ') + 1;
        const bool has_words = std::ranges::any_of(
            line, [](char32_t c) { return u_isalpha(static_cast<UChar32>(c)) != 0; });
        if (end > begin)
            lines_.push_back({block, static_cast<std::uint32_t>(begin),
                              static_cast<std::uint32_t>(end), number, &place, cell,
                              in_table ? in_table->columns.first : 0, has_words, is_in_box});
        begin = std::min(next + 1, text.size());
        ++number;
    }
}

// Outside boxes for digits, text is linked only where neither line is in a drawn cell; digits in
// boxes are linked only with their like. At type size 10 the gap has to be under 28 for such
// digits, 11 over an image and 5.5 elsewhere.
void PageLines::join_pieces() {
    next_pieces_.resize(lines_.size());
    last_pieces_.resize(lines_.size());
    for (const PageLine& line : lines_) {
        // Recognition draws a word with the blank behind it, and stretches both over its place.
        const float widest_gap = line.is_digit_in_box           ? 2.8F
                                 : page_[line.block].over_image ? 1.1F
                                                                : 0.55F;  // in type sizes
        const PageLine* next = beside(line);
        // The last test lets the first claimant keep a piece, so that none has two before it and
        // chains can't merge.
        if (!next || line.is_digit_in_box != next->is_digit_in_box ||
            (!line.is_digit_in_box && (line.cell != 0 || next->cell != 0)) ||
            gap(line, *next) >= widest_gap * line.place->size || last_pieces_[index_of(*next)])
            continue;
        next_pieces_[index_of(line)] = next;
        last_pieces_[index_of(*next)] = &line;
    }
}

// A head has no overlapping line of like type from half to two type sizes above it. The search
// runs from the upper lines down and marks what they cover; the rest are heads.
void PageLines::find_heads() {
    std::vector<bool> are_below(lines_.size());
    for (const PageLine& above : lines_)
        for (const PageLine* other : below(above, 0.5F, line_distance))
            if (overlap(above, *other) && are_alike(above, *other))
                are_below[index_of(*other)] = true;
    for (const PageLine& line : lines_)
        if (!are_below[index_of(line)]) heads_.push_back(&line);
}

// Works by bisection, as block and number rise through lines_. The line asked for must be one that
// add_lines kept, not a blank one.
const PageLine& PageLines::line_of(std::size_t block, std::uint32_t number) const {
    return *std::ranges::lower_bound(
        lines_, std::pair(block, number), {},
        [](const PageLine& line) { return std::pair(line.block, line.number); });
}

// Distances are in sizes of the line's type and count downwards, so negative ones reach above.
// With baseline 100 and size 10, 0.5 and 2 give baselines from 80 to 95, ends included; -1 and 1
// give 90 to 110 with the line itself. The lowest line comes first.
std::span<const PageLine* const> PageLines::below(const PageLine& line, float highest,
                                                  float lowest) const {
    const float baseline = line.place->baseline, size = line.place->size;
    const auto height = [&](const PageLine* other) {
        return std::pair(direction_of(*other), other->place->baseline);
    };
    const auto first = std::ranges::lower_bound(
        by_height_, std::pair(direction_of(line), baseline - lowest * size), {}, height);
    const auto last = std::ranges::upper_bound(
        first, by_height_.end(), std::pair(direction_of(line), baseline - highest * size), {},
        height);
    return {first, last};
}

const PageLine* PageLines::find_beside(const PageLine& line, int step) const {
    const float baseline = line.place->baseline, size = line.place->size;
    const auto way = [&](const PageLine& other) {
        return step > 0 ? gap(line, other) : gap(other, line);
    };
    const auto is_further = [&](const PageLine& other) {
        return step > 0 ? other.place->left > line.place->left
                        : other.place->left < line.place->left;
    };
    // The line itself is among the candidates, but is_further drops it. A small overlap is
    // allowed: at size 12 a neighbour may begin almost 3 before this line ends.
    const PageLine* nearest = nullptr;
    for (const PageLine* other : below(line, -1, 1))
        if (is_further(*other) && pdf::are_on_one_line(baseline, other->place->baseline, size) &&
            way(*other) > -size / 4 && (!nearest || way(*other) < way(*nearest)))
            nearest = other;
    return nearest;
}

// Type of one text is of one size, or nearly. Recognition guesses the size of each line.
bool PageLines::are_alike(const PageLine& line, const PageLine& other) const {
    // At 1.25, sizes 10 and 12 are alike and 10 and 13 are not. The limit comes from the first
    // line's block, so the order of the two can matter.
    const float most = page_[line.block].over_image ? 1.5F : 1.25F;
    const float size = line.place->size, next = other.place->size;
    return size < most * next && next < most * size;
}

const pdf::CharacterTable& PageLines::letters_of(const PageLine& line) const {
    letters_.resize(page_.size());
    pdf::CharacterTable& letters = letters_[line.block];
    if (letters.empty()) letters = pdf::build_character_table(page_[line.block].runs);
    return letters;
}

// Stretches the way from the first to the last visible letter over the width of the line's place.
// If the letters reach from 0.1 to 0.5 and the line from 60 to 300, the scale is 600, and a letter
// from 0.2 to 0.21 gets 120 to 126. A character without a visible box gets nothing.
std::optional<pdf::Edges> PageLines::edges_of(const PageLine& line, std::uint32_t character) const {
    const pdf::CharacterTable& letters = letters_of(line);
    const NormRect* letter = pdf::visible_box(letters[character]);
    const NormRect *first = nullptr, *last = nullptr;
    for (std::uint32_t i = line.begin; i < line.end && !first; ++i)
        first = pdf::visible_box(letters[i]);
    for (std::uint32_t i = line.end; i > line.begin && !last; --i)
        last = pdf::visible_box(letters[i - 1]);
    if (!letter || !first || !last) return std::nullopt;
    // The way that the line runs on the paper.
    const bool is_upright = std::abs(last->x - first->x) < std::abs(last->y - first->y);
    const auto edges = [&](const NormRect& box) {
        return is_upright ? pdf::Edges{box.y, box.y + box.height}
                          : pdf::Edges{box.x, box.x + box.width};
    };
    const bool runs_back = edges(*last).left < edges(*first).left;
    const auto [begin, unused] = edges(*first).turned(runs_back);
    const double length = edges(*last).turned(runs_back).right - begin;
    const double scale = length > 0 ? (line.place->right - line.place->left) / length : 0;
    const auto [left, right] = edges(*letter).turned(runs_back);
    return pdf::Edges{line.place->left + (left - begin) * scale,
                      line.place->left + (right - begin) * scale};
}

std::optional<float> PageLines::last_blank(const PageLine& line) const {
    const std::size_t blank = texts_[line.block].rfind(U' ', line.end - 1);
    if (blank == std::u32string::npos || blank <= line.begin) return std::nullopt;
    const auto place = static_cast<std::uint32_t>(blank);
    const std::optional<pdf::Edges> before = edges_of(line, place - 1);
    const std::optional<pdf::Edges> behind = edges_of(line, place + 1);
    if (!before || !behind) return std::nullopt;
    return static_cast<float>(behind->left - before->right);
}

// What stands in the column before may have been taken into the line: "2 Eva-Maria".
std::uint32_t PageLines::word_beneath(const PageLine& line, const PageLine& other) const {
    const float left = line.place->left, slack = line.place->size / 4;
    if (other.place->left > left - slack || beside(line, -1)) return other.begin;
    // With this line at 100 and size 12, the E of "2 Eva-Maria" is taken if it begins between 97
    // and 103, as what stands before it has no visible box. The first character was ruled out
    // above.
    for (std::uint32_t i = other.begin + 1; i < other.end; ++i) {
        if (pdf::visible_box(letters_of(other)[i - 1])) continue;
        const std::optional<pdf::Edges> edges = edges_of(other, i);
        if (edges && std::abs(edges->left - left) < slack) return i;
    }
    return other.begin;
}

std::vector<PageLines::Word> PageLines::words_of(const PageLine& line) const {
    const std::u32string& text = texts_[line.block];
    std::vector<Word> words;
    for (std::uint32_t i = line.begin; i < line.end; ++i) {
        if (text[i] == U' ' || (i > line.begin && text[i - 1] != U' ')) continue;
        if (const std::optional<pdf::Edges> edges = edges_of(line, i))
            words.push_back({i, edges->left});
    }
    return words;
}

// Leads from the words up to `last`, and from lines before on the same height, to words that begin
// right below them. It counts only if a column ends there: with words at 50 and 300, `last` in the
// first, a line below with words at 51 and 301 gives the way to 51, but without the 301 none.
std::vector<Way> PageLines::ways_down(const PageLine& line, std::uint32_t last) const {
    const std::vector<Word> words = words_of(line);
    const auto next = std::ranges::upper_bound(words, last, {}, &Word::begin);
    std::vector<double> begins;
    for (auto word = words.begin(); word != next; ++word)
        begins.push_back(word->left);
    for (const PageLine* before = beside(line, -1); before; before = beside(*before, -1))
        begins.push_back(before->place->left);
    const auto begins_below = [&](const Word& word, double above) {
        return std::abs(word.left - above) < line.place->size / 4;
    };
    std::vector<Way> ways;
    // True from the start if there is no next word, which also keeps `next` from being read at the
    // end of the list.
    bool ends_column = next == words.end();
    for (const PageLine* other : below(line, 0.5F, line_distance)) {
        if (!are_alike(line, *other)) continue;
        const float distance = (line.place->baseline - other->place->baseline) / line.place->size;
        for (const Word& word : words_of(*other)) {
            ends_column = ends_column || begins_below(word, next->left);
            if (std::ranges::any_of(begins,
                                    [&](double above) { return begins_below(word, above); }))
                ways.push_back({other, word.begin, distance});
        }
    }
    return ends_column ? ways : std::vector<Way>();
}

float PageLines::column_end(const PageLine& line) const {
    constexpr float neighbours = 6;  // in type sizes
    float right = 0;
    for (const PageLine* other : below(line, -neighbours, neighbours))
        if (other->cell == line.cell &&
            std::abs(other->place->left - line.place->left) < line.place->size / 2)
            right = std::max(right, other->place->right);
    return right;
}

// Of the pieces of a line, in a column of long ones.
bool PageLines::flows_on(const PageLine& first, const PageLine& last, const PageLine& below) const {
    constexpr float blank = 0.25F, shortest = 10;  // in type sizes
    const std::u32string_view text =
        std::u32string_view(texts_[below.block]).substr(below.begin, below.end - below.begin);
    const float word = (below.place->right - below.place->left) *
                       static_cast<float>(std::min(text.find(U' '), text.size())) /
                       static_cast<float>(text.size());
    const float size = last.place->size, right = column_end(first);
    return last.has_words && right > first.place->left + shortest * size &&
           last.place->right + blank * size + word > right;
}

std::vector<Way> PageLines::find_ways(const PageLine& line) const {
    const pdf::LinePlace& place = *line.place;
    // Lines are stretched as far as their columns need it.
    constexpr float one_blank = 0.25F;
    // The 0.25 is less than the half type size at which lines below begin, so the neighbour is
    // sorted before them, however far off.
    std::vector<Way> ways;
    if (const PageLine* next = beside(line)) ways.push_back({next, next->begin, one_blank, true});
    // The next line may begin below any of the words before, unless it begins right below this one.
    const float slack = place.size / 4;
    const std::size_t next_line = index_of(line) + 1;
    const bool is_column = next_line < lines_.size() && lines_[next_line].block == line.block &&
                           std::abs(lines_[next_line].place->left - place.left) < slack;
    const auto word_above = [&](const PageLine& other) {
        const float left = other.place->left;
        // Goes back along the height to the first line that doesn't begin clearly further right.
        // With lines at 50, 120 and 200 and size 12, one below at 121 finds the 120; one at 90
        // goes back to 50 and finds none.
        const PageLine* before = &line;
        while (before && before->place->left >= left + slack)
            before = is_column ? nullptr : beside(*before, -1);
        return before && before->place->left > left - slack ? before : nullptr;
    };
    const std::size_t first = ways.size();
    // Cleared by a line that overlaps from beneath even if its type is unlike, so that reading
    // does not jump to another column over it.
    bool is_foot = true;
    float top = -INFINITY;
    for (const PageLine* other : below(line, 0.5F, line_distance)) {
        const bool lies_beneath = overlap(line, *other);
        const PageLine* above = word_above(*other);
        is_foot &= !lies_beneath;
        if (!are_alike(line, *other) || !(lies_beneath || above)) continue;
        // Of lines on one height, the nearest is that of the same column.
        const float way_back = std::max(place.left - other->place->left, 0.0F);
        const float distance =
            (place.baseline - other->place->baseline + way_back / 100) / place.size;
        const bool flows =
            line.cell != 0 ? line.cell == other->cell : above && flows_on(*above, line, *other);
        ways.push_back({other, word_beneath(line, *other), distance, false, flows});
        top = std::max(top, other->place->baseline);
    }
    // Keeps the nearest height only: at size 12 with the highest baseline at 188, lines under 185
    // go. Starting from `first` spares the neighbour.
    ways.erase(std::remove_if(ways.begin() + static_cast<std::ptrdiff_t>(first), ways.end(),
                              [&](const Way& way) {
                                  return way.line->place->baseline < top - place.size / 4;
                              }),
               ways.end());
    // From the foot of a column, reading may go on at heads further right and higher up. They
    // share one distance, and the stable sort leaves them in page order.
    for (const PageLine* head : heads_)
        if (is_foot && direction_of(line) == direction_of(*head) && are_alike(line, *head) &&
            head->place->left > place.right && head->place->baseline > place.baseline)
            ways.push_back({head, head->begin, to_next_column});
    std::ranges::stable_sort(ways, {}, &Way::distance);
    return ways;
}

}  // namespace orvan::redact
