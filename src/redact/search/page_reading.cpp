/*
 * Turns a laid-out page into texts in which words can be found that run over line ends, columns
 * and cells. On construction the blocks' texts are copied without marks, and their lines are
 * joined into reading texts, with a note of where each line begins and each row ends. for_each_way
 * then starts at every row end, follows the ways between lines, nearest first, and hands over each
 * joined text; spacing judges such a text by its blanks. Each code carries its source, which leads
 * a find back to its block. headings_of stands apart and finds what heads a table cell.
 */
#include "page_reading.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <functional>
#include <limits>
#include <optional>
#include <ranges>
#include <utility>
#include <vector>

#include "base/unicode.h"
#include "pdf/text/letters/folding.h"
#include "pdf/text/search/matching.h"
#include "redact/words/spelling.h"

namespace orvan::redact {

namespace {

constexpr std::size_t most_behind = 50;  // the end of a line
constexpr float even_blanks = 0.4F;      // how much those of a line differ, in type sizes
// Stands in places_ for a line that no text has taken in yet.
constexpr std::size_t unread = std::numeric_limits<std::size_t>::max();

// The marks of footnotes and quotes belong to no word.
std::u32string without_marks(const pdf::TextBlock& block) {
    std::u32string text = pdf::block_text(block);
    std::size_t place = 0;
    for (std::size_t run = 0; run < block.runs.size(); ++run) {
        // Counted in code points, since the block's text is UTF-32.
        const std::size_t length = code_points(block.runs[run].text).size();
        // Each code of a mark becomes one blank, so the length stays the same and the character
        // numbers in lines and sources still fit the block.
        if (is_note_mark(block, run)) text.replace(place, length, length, U' ');
        place += length;
    }
    bool begins_line = true;
    for (char32_t& sign : text) {
        if (begins_line && sign == quote_mark) sign = U' ';
        // A blanked mark keeps the line at its beginning, so of two quote marks with a blank
        // between them both go, while one behind a word stays.
        begins_line = sign == U'\n' || (begins_line && sign == U' ');
    }
    return text;
}

std::vector<std::u32string> texts_of(const pdf::PageTextLayout& page) {
    std::vector<std::u32string> texts;
    for (const pdf::TextBlock& block : page)
        texts.push_back(without_marks(block));
    return texts;
}

// Codes and sources are copied in step: the source at some index has to belong to the code at that
// index.
void append(ReadText& text, const ReadText& other, std::size_t begin, std::size_t end) {
    text.codes.append(other.codes, begin, end - begin);
    const auto sources = other.sources.begin();
    text.sources.insert(text.sources.end(), sources + static_cast<std::ptrdiff_t>(begin),
                        sources + static_cast<std::ptrdiff_t>(end));
}

}  // namespace

// lines_ keeps references to the page and to block_texts_, so the page has to outlive this object
// and the texts must not change.
PageReading::PageReading(const pdf::PageTextLayout& page)
    : block_texts_(texts_of(page)),
      lines_(page, block_texts_),
      places_(lines_.all().size(), {unread, 0}) {
    // A text starts only at the first piece of a line, and not at one that an earlier text has
    // gone through.
    for (const PageLine& line : lines_.all())
        if (places_[lines_.index_of(line)].first == unread && !lines_.piece_beside(line, -1))
            read_from(line);
}

// Adds lines to a new text until none follows or the next one is read already. That check also
// ends the loop where lines lead back to each other.
void PageReading::read_from(const PageLine& first) {
    texts_.emplace_back();
    const PageLine* line = &first;
    char32_t joint = U'\n';
    while (line && places_[lines_.index_of(*line)].first == unread) {
        add(*line, joint);
        const PageLine* last = line;
        line = lines_.piece_beside(*last);
        joint = last->is_digit_in_box ? row_gap : U' ';
        // Each piece ends a row, but boxed digits do so only at the last box, as a number must not
        // be left halfway. Rows are added with growing text number and end, the order that the
        // binary search in Walk::go relies on.
        if (!line || !last->is_digit_in_box)
            rows_.push_back({texts_.size() - 1, texts_.back().codes.size(), last});
        if (line) continue;
        joint = U'\n';
        // The next line of the same block comes first. The pieces are tried from the last one
        // back, as those of one line may belong to different blocks.
        for (const PageLine* piece = last; piece && !line;
             piece = lines_.piece_beside(*piece, -1)) {
            const std::size_t next = lines_.index_of(*piece) + 1;
            if (next < lines_.all().size() && lines_.all()[next].block == piece->block &&
                lines_.all()[next].place != piece->place)
                line = &first_piece(lines_.all()[next]);
        }
        // Only without such a line, and outside of cells, does the text follow a way that flows
        // on.
        for (const Way& way : lines_.ways_on(*last))
            if (!line && way.flows_on && last->cell == 0) line = &first_piece(*way.line);
        // All lines of a cell are one text.
        for (const PageLine& other : lines_.all())
            if (!line && last->cell != 0 && !last->is_digit_in_box && other.cell == last->cell &&
                other.column == last->column && places_[lines_.index_of(other)].first == unread)
                line = &other;
    }
}

// Goes back to the start of the line; otherwise the pieces before the given one would be left out
// of the text.
const PageLine& PageReading::first_piece(const PageLine& line) const {
    const PageLine* first = &line;
    while (const PageLine* before = lines_.piece_beside(*first, -1))
        first = before;
    return *first;
}

void PageReading::add(const PageLine& line, char32_t joint) {
    ReadText& text = texts_.back();
    // The joint has no character of its own and borrows the source of the line's first one. With
    // two codes in the text, it becomes code 2 and the line is noted as beginning at 3.
    if (!text.codes.empty()) {
        text.codes += joint;
        text.sources.push_back({line.block, line.begin});
    }
    places_[lines_.index_of(line)] = {texts_.size() - 1, text.codes.size()};
    for (std::uint32_t i = line.begin; i < line.end; ++i) {
        text.codes += block_texts_[line.block][i];
        text.sources.push_back({line.block, i});
    }
}

// All that stands before the end of a row and may tell what it is.
ReadText PageReading::before(const Row& row) const {
    constexpr std::size_t most = 80;
    ReadText text;
    // Gathered from the end of the row backwards, so the last of them is the foremost.
    std::vector<const PageLine*> pieces{row.last};
    // Where a line is stretched, it is so between all of its words.
    std::optional<float> blank = lines_.last_blank(*row.last);
    // Each gap is compared with the one next to it. At type size 10 the slack is 4: after a blank
    // of 12 a gap of 15 is taken, and the one before that may be up to 19. Without a blank in the
    // row's last piece, the first gap is taken however wide it is.
    while (const PageLine* before = lines_.beside(*pieces.back(), -1)) {
        const float gap = pieces.back()->left - before->right;
        const float slack = even_blanks * row.last->place->size;
        if (before->cell != row.last->cell || (blank && std::abs(gap - *blank) > slack)) break;
        blank = gap;
        pieces.push_back(before);
    }
    for (const PageLine* next : pieces | std::views::reverse) {
        const auto [number, begin] = places_[lines_.index_of(*next)];
        if (next != pieces.back()) {
            text.codes += U' ';
            text.sources.push_back(texts_[number].sources[begin]);
        }
        // What stands above the first one.
        const std::size_t first = next == pieces.back() ? begin - std::min(begin, most) : begin;
        append(text, texts_[number], first, begin + next->end - next->begin);
    }
    return text;
}

// From the end of one row, to whatever what is looked for may go over.
class PageReading::Walk {
  public:
    Walk(const PageReading& page, const Sought& sought,
         const std::function<void(const ReadText& text)>& visit)
        : page_(page), sought_(sought), visit_(visit) {}

    void begin_at(const Row& row) {
        // Bounds the work for each row, as ways can branch at every line.
        constexpr std::size_t most_steps = 24;
        texts_.clear();
        steps_.clear();
        add_ways(page_.before(row), *row.last);
        for (std::size_t i = 0; i < most_steps && !steps_.empty(); ++i) {
            std::ranges::pop_heap(steps_, std::greater(), &Step::distance);
            const Step step = steps_.back();
            steps_.pop_back();
            go(step);
        }
    }

  private:
    // The nearest ones are gone first.
    struct Step {
        float distance = 0;
        std::size_t text = 0;  // that was read before
        const Way* way = nullptr;
    };

    // Keeps the text and puts on the heap those ways from its last line that what is sought may
    // take. A way is dropped if it leaves the column, begins a table row, changes the cell or
    // leads to what was read.
    void add_ways(ReadText text, const PageLine& last) {
        for (const Way& way : page_.lines_.ways_on(last)) {
            // The columns of a table have nothing but figures, at their ends as well.
            const bool are_words = last.has_words || way.line->has_words;
            const auto [number, begin] = page_.places_[page_.lines_.index_of(*way.line)];
            const ReadText& next = page_.texts_[number];
            if (way.leaves_column || way.begins_row ||
                (way.distance == to_next_column && !are_words) || last.cell != way.line->cell ||
                is_read(text, next, begin) ||
                !sought_.may_go_on(text.codes,
                                   std::u32string_view(next.codes).substr(begin, most_behind)))
                continue;
            // The text's own number is used before it is stored: it is pushed behind the loop,
            // which still reads it. Distances add up over all ways gone so far.
            steps_.push_back({text.distance + way.distance, texts_.size(), &way});
            std::ranges::push_heap(steps_, std::greater(), &Step::distance);
        }
        texts_.push_back(std::move(text));
    }

    void go(const Step& step) {
        constexpr std::size_t longest_between = 24;
        const Way& way = *step.way;
        const auto [number, begin] = page_.places_[page_.lines_.index_of(*way.line)];
        const ReadText& next = page_.texts_[number];
        const std::size_t end = std::min(begin + most_behind, next.codes.size());
        const std::u32string_view codes = next.codes;
        // A copy, since several steps may go on from the same text and add_ways lets texts_ grow.
        ReadText text = texts_[step.text];
        text.last_end = text.codes.size();
        // Zero means that no way was gone yet, so first_end stays at the first joint while
        // last_end moves on to the newest.
        if (text.first_end == 0) text.first_end = text.last_end;
        text.distance = step.distance;
        text.goes_beside |= way.is_beside;
        text.codes += way.is_beside ? row_gap : way.flows_on ? U'\n' : text_end;
        text.sources.push_back(next.sources[begin]);
        const ReadText joined = text;
        append(text, next, begin, end);
        visit_(text);
        // The first row of that text that ends behind begin. With begin 10 and rows ending at 18,
        // 30 and 40, the walk may go on from the first two, 8 and 20 codes long; the third has 30,
        // more than 24.
        auto row =
            std::ranges::lower_bound(page_.rows_, std::pair(number, begin + 1), {},
                                     [](const Row& one) { return std::pair(one.text, one.end); });
        for (; row != page_.rows_.end() && row->text == number &&
               row->end - begin <= longest_between &&
               sought_.may_hold(codes.substr(begin, row->end - begin));
             ++row) {
            ReadText further = joined;
            append(further, next, begin, row->end);
            add_ways(std::move(further), *row->last);
        }
    }

    // Whether it is what stands there anyway, or was gone over before.
    static bool is_read(const ReadText& before, const ReadText& next, std::size_t begin) {
        const auto is_same = [&](const ReadText::Source& source) {
            return source.block == next.sources[begin].block &&
                   source.character == next.sources[begin].character;
        };
        const ReadText::Source& last = before.sources.back();
        // The code before the line is the joint, and the one before that ends the previous line.
        // If the text read so far ends there too, the plain text already holds this way.
        const bool is_next_line = begin > 1 && next.codes[begin - 1] == U'\n' &&
                                  next.sources[begin - 2].block == last.block &&
                                  next.sources[begin - 2].character == last.character;
        return is_next_line || std::ranges::any_of(before.sources, is_same);
    }

    const PageReading& page_;
    const Sought& sought_;
    const std::function<void(const ReadText& text)>& visit_;
    std::vector<ReadText> texts_;
    std::vector<Step> steps_;  // a heap
};

// Only texts that went over at least one way are handed over, and the same passage can come up
// from several rows.
void PageReading::for_each_way(const Sought& sought,
                               const std::function<void(const ReadText& text)>& visit) const {
    Walk walk(*this, sought, visit);
    for (const Row& row : rows_)
        walk.begin_at(row);
}

// Nothing if the blanks within one line differ too much; otherwise the widest blank that stands
// alone in its line, in type sizes, or 0 if there is none.
std::optional<float> PageReading::spacing(const ReadText& text, std::size_t begin,
                                          std::size_t end) const {
    const auto ends_line = [&](std::size_t i) {
        return text.codes[i] == U'\n' || text.codes[i] == text_end;
    };
    const auto blank_at = [&](std::size_t i) -> std::optional<double> {
        const auto edges_of = [&](std::size_t place) {
            const auto [block, character] = text.sources[place];
            return lines_.edges_of(*lines_.line_of(block, character), character);
        };
        if (i == 0 || i + 1 >= text.codes.size() ||
            (text.codes[i] != U' ' && text.codes[i] != row_gap))
            return std::nullopt;
        // Measured between the neighbours, as a joined blank has no edges. Next to another blank
        // there is nothing to measure.
        const std::optional<pdf::Edges> before = edges_of(i - 1), behind = edges_of(i + 1);
        if (!before || !behind) return std::nullopt;
        return behind->left - before->right;
    };
    const auto [block, character] = text.sources[begin];
    const double size = lines_.line_of(block, character)->place->size;
    double alone = 0;
    for (std::size_t first = begin; first < end;) {
        std::size_t last = first;
        while (last < end && !ends_line(last))
            ++last;
        double narrowest = INFINITY, widest = 0;
        int count = 0;
        // Also looks at the code before and the one behind the part, so that a single blank within
        // can be compared with its neighbours.
        for (std::size_t i = first - std::min<std::size_t>(first, 1); i <= last; ++i) {
            const std::optional<double> blank = blank_at(i);
            if (!blank) continue;
            ++count;
            narrowest = std::min(narrowest, *blank);
            if (i >= first && i < last) widest = std::max(widest, *blank);
        }
        // At type size 10, blanks of 3 and 8 are too uneven, as 8 is more than 3 + 4; 3 and 6
        // pass. A lone blank of 12 passes too and gives 1.2.
        if (widest > narrowest + even_blanks * size) return std::nullopt;
        if (count == 1) alone = std::max(alone, widest);
        first = last + 1;
    }
    return static_cast<float>(alone / size);
}

TableHeadings headings_of(const pdf::PageTextLayout& page, const pdf::TextBlock& text) {
    if (!text.place.in_table) return {};
    const auto& [rows, columns] = *text.place.in_table;
    struct {
        std::string words;
        std::uint32_t place = 0;
    } above, left;
    std::vector<std::uint32_t> values;  // the rows of others in the column
    for (const pdf::TextBlock& other : page) {
        const std::optional<pdf::TableCell>& cell = other.place.in_table;
        if (!cell) continue;
        const bool is_above = cell->columns.meets(columns) && cell->rows.last < rows.first;
        const bool is_left = cell->rows.meets(rows) && cell->columns.last < columns.first;
        const bool is_beneath = cell->columns.meets(columns) && cell->rows.first > rows.last;
        if (!is_above && !is_left && !is_beneath) continue;
        std::string words;
        for (const pdf::TextRun& run : other.runs)
            words += run.text;
        constexpr std::size_t longest = 60;  // others are texts of their own
        // Cells with a digit or more than 60 bytes count as values, so they are never taken for
        // headings.
        const bool is_value =
            words.find_first_of("0123456789") != words.npos || words.size() > longest;
        if (is_value && !is_left) values.push_back(cell->rows.last);
        if (is_beneath) continue;
        auto& nearest = is_above ? above : left;
        const std::uint32_t place = (is_above ? cell->rows : cell->columns).last;
        // The heading nearest to the cell wins, and among equally near ones the later in the
        // page's order.
        if (!is_value && (nearest.words.empty() || place >= nearest.place))
            nearest = {std::move(words), place};
    }
    // True if a value stands in the column below the heading. With the heading in row 1 and the
    // text in row 4, a value in row 2 or 5 is enough. Without a heading above, place is 0 and
    // values past row 0 count.
    const bool heads_list =
        std::ranges::any_of(values, [&](std::uint32_t row) { return row > above.place; });
    return {above.words, left.words, heads_list};
}

}  // namespace orvan::redact
