/*
 * Works out in which lines the text of a page stands and where each of them may go on: beside,
 * beneath or at the head of another column. Lines are cut from the blocks, parted where columns
 * stand close together, and joined again where they are pieces of one line. From these follow the
 * ways out of a line, sorted by distance. The steps of the constructor build on one another, since
 * the lists of neighbours, pieces and heads hold pointers into the list of lines, or run parallel
 * to it. Distances are mostly measured in type sizes, so that they suit small and large print
 * alike.
 */
#include "page_lines.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <ranges>
#include <tuple>
#include <utility>

#include "pdf/text/search/line_rects.h"

namespace orvan::redact {

namespace {

constexpr float line_distance = 2;  // in type sizes; what is further below is another text

// Forms often have a box of its own for each digit of a number.
bool is_digit_in_box(const pdf::TextBlock& block, const std::u32string& text) {
    return block.cell && text.size() == 1 && text[0] >= U'0' && text[0] <= U'9';
}

// Negative where the two overlap.
float gap(const PageLine& line, const PageLine& next) {
    return next.left - line.right;
}

bool has_letters(std::u32string_view text) {
    return std::ranges::any_of(text,
                               [](char32_t c) { return u_isalpha(static_cast<UChar32>(c)) != 0; });
}

// The grid may take the lines of an address for rows.
bool are_parted(const PageLine& line, const PageLine& other) {
    // Different cells part two lines only if a frame is drawn around at least one of them; cells
    // that come from the grid alone do not.
    return line.cell != other.cell && (line.has_frame || other.has_frame);
}

bool overlap(const PageLine& line, const PageLine& other) {
    return other.left < line.right && line.left < other.right;
}

// Of each text, from 1 on: the cell that is drawn around it, or that of the page's grid where this
// tells that several lines are one. 0 for all others.
std::vector<std::size_t> number_cells(const pdf::PageTextLayout& page) {
    using Place = std::array<std::uint32_t, 4>;
    // Blocks in one drawn cell are known by its upper left corner, in steps of a ten-thousandth of
    // the page: 0.25 becomes 2501. The 1 that is added keeps a corner that lies just outside the
    // page from turning negative before the cast. The two unused numbers stay 0.
    const auto drawn_place = [](const NormRect& cell) {
        const auto step = [](float place) { return static_cast<std::uint32_t>(1e4F * place + 1); };
        return Place{step(cell.x), step(cell.y)};
    };
    const auto place_in_grid = [](const pdf::TextPlace& place) -> std::optional<Place> {
        if (place.kind != pdf::TextKind::Cell || !place.in_table) return std::nullopt;
        const auto& [rows, columns] = *place.in_table;
        return Place{rows.first, rows.last, columns.first, columns.last};
    };
    std::map<Place, std::size_t> lines, drawn, in_grid;
    // Counted over the whole page beforehand, as the lines of one cell may be spread over several
    // blocks.
    for (const pdf::TextBlock& block : page)
        if (const auto place = place_in_grid(block.place))
            lines[*place] += block.place.lines.size();
    std::vector<std::size_t> cells;
    for (const pdf::TextBlock& block : page) {
        // This number is used up only if the place is new; otherwise emplace gives back the number
        // that the place has already. Both maps count together, so a drawn cell and one of the
        // grid cannot share a number.
        const std::size_t next = drawn.size() + in_grid.size() + 1;
        const auto place = place_in_grid(block.place);
        cells.push_back(block.cell ? drawn.emplace(drawn_place(*block.cell), next).first->second
                        : place && lines[*place] > 1 ? in_grid.emplace(*place, next).first->second
                                                     : 0);
    }
    return cells;
}

}  // namespace

PageLines::PageLines(const pdf::PageTextLayout& page, const std::vector<std::u32string>& texts)
    : page_(page), texts_(texts) {
    const std::vector<std::size_t> cells = number_cells(page);
    for (std::size_t block = 0; block < page.size(); ++block)
        add_lines(block, texts[block], cells[block]);
    // part_columns looks for lines above and beneath, which needs the order by height. It replaces
    // the lines afterwards, so the pointers in that order have to be made anew.
    sort_by_height();
    part_columns();
    sort_by_height();
    for (const PageLine& line : lines_) {
        next_beside_.push_back(find_beside(line, 1));
        last_beside_.push_back(find_beside(line, -1));
    }
    join_pieces();
    find_heads();
    for (const PageLine& line : lines_)
        ways_.push_back(find_ways(line));
}

void PageLines::add_lines(std::size_t block, const std::u32string& text, std::size_t cell) {
    const bool is_in_box = is_digit_in_box(page_[block], text);
    const std::optional<pdf::TableCell>& in_table = page_[block].place.in_table;
    std::size_t begin = 0;
    for (const pdf::LinePlace& place : page_[block].place.lines) {
        const std::size_t next = std::min(text.find(U'\n', begin), text.size());
        const std::u32string_view line = std::u32string_view(text).substr(begin, next - begin);
        // The end leaves out blanks behind the line, and a line of nothing but blanks is dropped.
        // In "Ab  \nCd" the first line runs from 0 to 2 and the second from 5 to 7.
        const std::size_t end = begin + line.find_last_not_of(U' ') + 1;
        if (end > begin)
            lines_.push_back(
                {block, static_cast<std::uint32_t>(begin), static_cast<std::uint32_t>(end), &place,
                 place.left, place.right, cell, page_[block].cell.has_value(),
                 in_table ? in_table->columns.first : 0, has_letters(line), is_in_box});
        begin = std::min(next + 1, text.size());
    }
}

void PageLines::sort_by_height() {
    by_height_.clear();
    for (const PageLine& line : lines_)
        by_height_.push_back(&line);
    // Lines of one direction stand together, from the lowest baseline up; below() searches this
    // order by halves. The pointer settles ties in the order of the lines.
    std::ranges::sort(by_height_, {}, [&](const PageLine* line) {
        return std::tuple(direction_of(*line), line->place->baseline, line);
    });
}

// The first one, and those that are drawn by themselves or behind a wide gap. Some programs draw
// each letter by itself, which tells nothing.
std::vector<PageLines::Word> PageLines::words_apart(const PageLine& line) const {
    constexpr float widest_blank = 0.7F;  // in type sizes; typewriters have 0.6
    std::vector<Word> words{{line.begin, line.left}};
    const std::u32string& text = texts_[line.block];
    const pdf::CharacterTable& letters = letters_of(line);
    // The run changes at the blank, and the next letter still belongs to the new run. That second
    // condition rules out text in which each letter is a run.
    const auto is_drawn_alone = [&](std::uint32_t before, std::uint32_t i) {
        return letters[before].run != letters[i].run && i + 1 < line.end &&
               letters[i + 1].run == letters[i].run;
    };
    std::uint32_t last = line.begin;  // letter before the blank
    for (std::uint32_t i = line.begin + 1; i < line.end; ++i) {
        if (text[i] == U' ') continue;
        const bool begins_word = text[i - 1] == U' ';
        // `last` skips blanks, so that behind several of them `before` is still the last letter of
        // the previous word.
        const std::uint32_t before = std::exchange(last, i);
        if (!begins_word) continue;
        const auto end = edges_of(line, before), begin = edges_of(line, i);
        if (end && begin &&
            (is_drawn_alone(before, i) ||
             begin->left - end->right > widest_blank * line.place->size))
            words.push_back(
                {i, static_cast<float>(begin->left), before + 1, static_cast<float>(end->right)});
    }
    return words;
}

// Columns that stand close beside each other pass for one line. Where another one begins above or
// beneath a word, it may begin a line of its own.
void PageLines::part_columns() {
    // Worked out for all lines before any is cut, since begins_column compares words of other
    // lines by their old index. For the same reason the parts go into a list of their own.
    std::vector<std::vector<Word>> words;
    for (const PageLine& line : lines_)
        words.push_back(words_apart(line));
    const auto begins_column = [&](const PageLine& line, const Word& word) {
        const auto is_beneath = [&](const Word& other) {
            return std::abs(other.left - word.left) < line.place->size / 4;
        };
        return std::ranges::any_of(
            below(line, -line_distance, line_distance), [&](const PageLine* other) {
                return !pdf::are_on_one_line(line.place->baseline, other->place->baseline,
                                             line.place->size) &&
                       std::ranges::any_of(words[index_of(*other)], is_beneath);
            });
    };
    std::vector<PageLine> parts;
    // The parts follow one another in the order of the text. line_of relies on that, as it
    // searches by block and beginning.
    for (const PageLine& line : lines_) {
        parts.push_back(line);
        // The first word begins the line anyway and needs no cut.
        for (const Word& word : words[index_of(line)] | std::views::drop(1)) {
            if (!begins_column(line, word)) continue;
            PageLine& before = parts.back();
            // Copied before the cut, so that the new part keeps the end and right edge of the
            // whole. In "Name   Date" the first part then ends at 4, and the second begins at 7.
            PageLine next = before;
            before.end = word.end_before;
            before.right = word.right_before;
            before.has_words = has_letters(text_of(before));
            next.begin = word.begin;
            next.left = word.left;
            next.has_words = has_letters(text_of(next));
            parts.push_back(next);
        }
    }
    lines_ = std::move(parts);
}

void PageLines::join_pieces() {
    next_pieces_.resize(lines_.size());
    last_pieces_.resize(lines_.size());
    for (const PageLine& line : lines_) {
        // Recognition draws a word with the blank behind it, and stretches both over its place.
        const float widest_gap = line.is_digit_in_box           ? 2.8F
                                 : page_[line.block].over_image ? 1.1F
                                                                : 0.55F;  // in type sizes
        const PageLine* next = beside(line);
        // What follows in the same line is joined however wide the gap is. For other neighbours
        // the gap decides: at size 10, a gap of 5 is joined and one of 6 is not, while over an
        // image anything below 11 is.
        if (is_line_of(line, index_of(line) + 1)) {
            next = &line + 1;
        } else if (!next || line.is_digit_in_box != next->is_digit_in_box ||
                   (!line.is_digit_in_box && (line.cell != 0 || next->cell != 0)) ||
                   gap(line, *next) >= widest_gap * line.place->size ||
                   (!page_[line.block].over_image && begins_column(*next)) ||
                   last_pieces_[index_of(*next)]) {
            continue;
        }
        next_pieces_[index_of(line)] = next;
        last_pieces_[index_of(*next)] = &line;
    }
}

// A title over several columns stands above none of them.
void PageLines::find_heads() {
    const auto is_over_columns = [&](const PageLine& above, const PageLine& line) {
        const PageLine* before = beside(line, -1);
        // The upper line reaches back over the left neighbour of the lower one, and so spans more
        // than its column.
        return before && above.left < before->right;
    };
    std::vector<bool> are_below(lines_.size());
    for (const PageLine& above : lines_)
        for (const PageLine* other : below(above, 0.5F, line_distance))
            if (overlap(above, *other) && are_alike(above, *other) &&
                !is_over_columns(above, *other))
                are_below[index_of(*other)] = true;
    for (const PageLine& line : lines_)
        if (!are_below[index_of(line)]) heads_.push_back(&line);
}

const PageLine* PageLines::line_of(std::size_t block, std::uint32_t character) const {
    // Finds the last line that begins at or before the character, so one in the blanks behind a
    // line still belongs to that line. Before the first line of a block, or in a block without
    // lines, the answer is null.
    const auto next = std::ranges::upper_bound(
        lines_, std::pair(block, character), {},
        [](const PageLine& line) { return std::pair(line.block, line.begin); });
    const bool is_known = next != lines_.begin() && std::prev(next)->block == block;
    return is_known ? &*std::prev(next) : nullptr;
}

std::span<const PageLine* const> PageLines::below(const PageLine& line, float highest,
                                                  float lowest) const {
    // Both limits count downwards in type sizes, and negative ones lie above. With a baseline of
    // 700 and size 10, 0.5 and 2 give the baselines from 680 to 695. From -2 to 2 the line itself
    // is among them. The answer runs from the lowest line to the highest.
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
    // Excludes the line itself, and lets a walk to one side end, as each step goes strictly
    // further.
    const auto is_further = [&](const PageLine& other) {
        return step > 0 ? other.left > line.left : other.left < line.left;
    };
    const PageLine* nearest = nullptr;
    for (const PageLine* other : below(line, -1, 1))
        if (is_further(*other) && pdf::are_on_one_line(baseline, other->place->baseline, size) &&
            way(*other) > -size / 4 && (!nearest || way(*other) < way(*nearest)))
            nearest = other;
    return nearest;
}

// Type of one text is of one size, or nearly. Recognition guesses the size of each line.
bool PageLines::are_alike(const PageLine& line, const PageLine& other) const {
    // Size 10 goes with 12 but not with 13, unless the line stands over an image, where sizes
    // below 15 will do.
    const float most = page_[line.block].over_image ? 1.5F : 1.25F;
    const float size = line.place->size, next = other.place->size;
    return size < most * next && next < most * size;
}

const pdf::CharacterTable& PageLines::letters_of(const PageLine& line) const {
    // Tables are built when a block is first asked for. The list keeps its length after the first
    // call, so references to the tables stay valid. As const methods fill it, one object must not
    // be used by two threads at once without a lock.
    letters_.resize(page_.size());
    pdf::CharacterTable& letters = letters_[line.block];
    if (letters.empty()) letters = pdf::build_character_table(page_[line.block].runs);
    return letters;
}

std::optional<pdf::Edges> PageLines::edges_of(const PageLine& line, std::uint32_t character) const {
    const pdf::CharacterTable& letters = letters_of(line);
    const NormRect* letter = pdf::visible_box(letters[character]);
    // The first and last letters that can be seen mark the ends of the line; blanks at either end
    // have no box to measure by.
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
    // Text that runs towards smaller coordinates is turned, so that the beginning of the line
    // counts as its left.
    const bool runs_back = edges(*last).left < edges(*first).left;
    const auto [begin, unused] = edges(*first).turned(runs_back);
    const double length = edges(*last).turned(runs_back).right - begin;
    // Letters are measured on the page and lines in units of their own, so the place is carried
    // over in proportion. If the letters reach from 0.2 to 0.6 and the line from 100 to 300, the
    // scale is 500, and a letter from 0.30 to 0.32 stands at 150 to 160. Without any length,
    // everything falls on the left edge.
    const double scale = length > 0 ? (line.right - line.left) / length : 0;
    const auto [left, right] = edges(*letter).turned(runs_back);
    return pdf::Edges{line.left + (left - begin) * scale, line.left + (right - begin) * scale};
}

bool PageLines::begin_alike(const PageLine& line, std::uint32_t character, const PageLine& other,
                            std::uint32_t beneath) const {
    const std::optional<pdf::Edges> edges = edges_of(line, character);
    const std::optional<pdf::Edges> next = edges_of(other, beneath);
    // If either letter has no visible box, the two do not count as alike.
    return edges && next && std::abs(edges->left - next->left) < line.place->size / 4;
}

std::optional<float> PageLines::last_blank(const PageLine& line) const {
    const std::size_t blank = texts_[line.block].rfind(U' ', line.end - 1);
    // The search backwards may run into an earlier line of the block, whose blanks do not count.
    if (blank == std::u32string::npos || blank <= line.begin) return std::nullopt;
    const auto place = static_cast<std::uint32_t>(blank);
    const std::optional<pdf::Edges> before = edges_of(line, place - 1);
    const std::optional<pdf::Edges> behind = edges_of(line, place + 1);
    if (!before || !behind) return std::nullopt;
    return static_cast<float>(behind->left - before->right);
}

float PageLines::column_end(const PageLine& line) const {
    constexpr float neighbours = 6;  // in type sizes
    float right = 0;
    // The line itself is among these, so the column ends no further left than the line does.
    for (const PageLine* other : below(line, -neighbours, neighbours))
        if (other->cell == line.cell && std::abs(other->left - line.left) < line.place->size / 2)
            right = std::max(right, other->right);
    return right;
}

// Of the pieces of a line, in a column of long ones.
bool PageLines::flows_on(const PageLine& first, const PageLine& last, const PageLine& below) const {
    constexpr float blank = 0.25F, shortest = 10;  // in type sizes
    const std::u32string_view text = text_of(below);
    const float word = (below.right - below.left) *
                       static_cast<float>(std::min(text.find(U' '), text.size())) /
                       static_cast<float>(text.size());
    const float size = last.place->size, right = column_end(first);
    // A text flows on if that word had no room left in the line above. With size 10 and a column
    // from 100 to 400, a line ending at 370 gives 370 + 2.5 + 40, which is beyond 400. One ending
    // at 340 gives 382.5: the word would have fitted, so the break was meant.
    return last.has_words && right > first.left + shortest * size &&
           last.right + blank * size + word > right;
}

// The closest that lines of one text stand below each other, in this size of type.
float PageLines::leading_of(float size) const {
    constexpr float widest = 1.35F;  // in type sizes, as far as fonts have it
    // Worked out once for each size. Without two such lines on the page, the widest value stands.
    const auto [known, is_new] = leadings_.try_emplace(size, widest * size);
    float& leading = known->second;
    if (!is_new) return leading;
    for (std::size_t i = 1; i < lines_.size(); ++i) {
        const PageLine &above = lines_[i - 1], &line = lines_[i];
        // Parts of one line share their place and would give a distance of 0.
        if (above.block == line.block && above.place != line.place &&
            pdf::are_of_one_size(above.place->size, size) &&
            pdf::are_of_one_size(line.place->size, size))
            leading = std::min(leading, above.place->baseline - line.place->baseline);
    }
    return leading;
}

// The grid may take the lines of a wrapped cell or an address for rows. But these have several
// cells each, and stand further apart than lines do.
bool PageLines::begins_row(const PageLine& line, const PageLine& above) const {
    const pdf::TextPlace &place = page_[line.block].place, &before = page_[above.block].place;
    const auto is_cell = [&](const PageLine& one) {
        const pdf::TextPlace& text = page_[one.block].place;
        return text.kind == pdf::TextKind::Cell && text.in_table &&
               (beside(one) || beside(one, -1)) && !page_[one.block].over_image;
    };
    // The tests for cells come first, as they make sure that both blocks have a place in a table.
    if (!is_cell(line) || !is_cell(above) || place.in_table->rows.meets(before.in_table->rows))
        return false;
    if (!place.in_table->columns.meets(before.in_table->columns)) return begins_column(above);
    // In the same column only the distance tells a new row from a wrapped line: with a leading of
    // 12, it has to be more than 13.2.
    return above.place->baseline - line.place->baseline > 1.1F * leading_of(above.place->size);
}

bool PageLines::begins_column(const PageLine& line) const {
    return std::ranges::any_of(below(line, -line_distance, line_distance),
                               [&](const PageLine* other) {
                                   // Parts of the same line do not count, nor does the line
                                   // itself. Some other line has to begin within a quarter of the
                                   // size of this one's left edge.
                                   return other->place != line.place &&
                                          std::abs(other->left - line.left) < line.place->size / 4;
                               });
}

bool PageLines::goes_on_beneath(const PageLine& line) const {
    const float size = line.place->size;
    return std::ranges::any_of(
        below(line, 0.5F, 1.1F * leading_of(size) / size),
        [&](const PageLine* other) { return std::abs(other->left - line.left) < size / 4; });
}

std::vector<Way> PageLines::find_ways(const PageLine& line) const {
    const pdf::LinePlace& place = *line.place;
    // Lines are stretched as far as their columns need it.
    constexpr float one_blank = 0.25F, to_cell = 1.5F;
    std::vector<Way> ways;
    const PageLine* next = beside(line);
    // A neighbour that is joined as a piece of this line is no way to choose.
    if (next && next != piece_beside(line)) {
        const bool is_column = begins_column(*next);
        // The distance ranks the neighbour among the lines beneath. At 0.25 it comes before a next
        // line that lies 1.2 sizes down, while a neighbour in a column of its own, at 1.5, comes
        // after it.
        ways.push_back({next, is_column ? to_cell : one_blank, true,
                        is_column && (line.has_frame || goes_on_beneath(line))});
    }
    // The next line may begin below any of the words before, unless it begins right below this one.
    const float slack = place.size / 4;
    const std::size_t next_line = index_of(line) + 1;
    // Holds where the next line of the same block begins right below this one, and neither entry
    // next to this one in the list is a part of the same line.
    const bool is_column = next_line < lines_.size() && lines_[next_line].block == line.block &&
                           !is_line_of(line, next_line) && !is_line_of(line, next_line - 2) &&
                           std::abs(lines_[next_line].left - line.left) < slack;
    const auto word_above = [&](const PageLine& other) {
        const PageLine* before = &line;
        // Goes left along the line until a piece begins no further right than the other line, and
        // takes it if the two beginnings agree within a quarter of the size.
        while (before && before->left >= other.left + slack)
            before = beside(*before, -1);
        return before && before->left > other.left - slack ? before : nullptr;
    };
    struct Below {
        const PageLine *above, *line;
    };
    std::vector<Below> lines;  // the nearest one below each of the words, and elsewhere
    bool is_foot = true;
    constexpr float furthest = 4;  // a picture may stand in the next line of a paragraph
    for (const PageLine* other : below(line, 0.5F, furthest)) {
        const bool lies_beneath = overlap(line, *other);
        const PageLine* above = word_above(*other);
        const bool is_near = place.baseline - other->place->baseline < line_distance * place.size;
        // Counted before the filters, so that a near line of another size or cell beneath this one
        // also means that the column goes on.
        is_foot &= !(is_near && lies_beneath);
        if (!are_alike(line, *other) || are_parted(line, *other) || !(lies_beneath || above))
            continue;
        // Of lines on one height, the nearest is that of the same column.
        const float way_back = std::max(line.left - other->left, 0.0F);
        const float distance =
            (place.baseline - other->place->baseline + way_back / 100) / place.size;
        const bool is_in_cell = line.cell != 0 && line.cell == other->cell;
        const bool flows = is_in_cell || (above && flows_on(*above, line, *other));
        // Beyond two type sizes only a text that flows on is followed.
        if (!flows && !is_near) continue;
        const bool leaves_column = is_column && !lies_beneath && above != &line;
        // The loop comes from the lowest line up, so one found later is nearer. It drops those
        // further down that stand below the same word.
        std::erase_if(lines, [&](const Below& known) {
            return known.above == above &&
                   known.line->place->baseline < other->place->baseline - slack;
        });
        lines.push_back({above, other});
        ways.push_back({other, distance, false, false, is_near && flows && !leaves_column,
                        leaves_column, !flows && begins_row(*other, line)});
    }
    // The ways were added before a nearer line showed up, so those whose line was dropped go now.
    // Neighbours beside the line are kept.
    std::erase_if(ways, [&](const Way& way) {
        return !way.is_beside && std::ranges::find(lines, way.line, &Below::line) == lines.end();
    });
    // Of what goes on right beneath this line, nothing flows on in the columns before it.
    const auto goes_on_beneath = [&](const Below& below) {
        return below.above == &line && std::abs(below.line->left - line.left) < slack;
    };
    if (std::ranges::any_of(lines, goes_on_beneath))
        for (Way& way : ways)
            way.flows_on &= std::abs(way.line->left - line.left) < slack;
    // Where something else stands below the column, only typed words are looked for in the next.
    const bool ends_text = next_line == lines_.size() || lines_[next_line].block != line.block;
    std::vector<const PageLine*> next_heads;
    // The next column lies to the right of this line, and its head stands higher than the line
    // does.
    for (const PageLine* head : heads_)
        if ((is_foot || ends_text) && direction_of(line) == direction_of(*head) &&
            are_alike(line, *head) && head->left > line.right &&
            head->place->baseline > place.baseline)
            next_heads.push_back(head);
    // On a plan, each label is one.
    constexpr std::size_t most_heads = 16;
    if (next_heads.size() > most_heads) {
        // Keeps the 16 furthest to the left in no particular order; sorting by pointer then brings
        // back the order of the lines, so that the result does not hang on how the selection
        // shuffles them.
        std::ranges::nth_element(next_heads, next_heads.begin() + most_heads, {}, &PageLine::left);
        next_heads.resize(most_heads);
        std::ranges::sort(next_heads);
    }
    for (const PageLine* head : next_heads)
        ways.push_back({head, to_next_column, false, false, false, !is_foot});
    // At equal distance the order of adding stays: beside, beneath, then other columns.
    std::ranges::stable_sort(ways, {}, &Way::distance);
    return ways;
}

}  // namespace orvan::redact
