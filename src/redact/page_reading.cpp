/*
 * Puts the lines of a page in reading order and gives them as texts, with the source of each
 * character. PageLines finds the neighbours; the Reader follows them from line to line, marks what
 * it has read and chooses the character that joins two lines, which tells flowing text from a gap
 * or an end. After these texts it adds rows, made of lines that stand near each other or go on in
 * figures. Rows ignore the marks, so they repeat lines that the texts hold already.
 */
#include "page_reading.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "base/unicode.h"
#include "page_lines.h"
#include "pdf/text/search/matching.h"
#include "spelling.h"

namespace orvan::redact {

namespace {

// The rules of a table may part its rows only, or its columns.
bool are_in_one_cell(const pdf::TextBlock& one, const pdf::TextBlock& other) {
    constexpr float rounding = 1e-4F;
    const std::optional<pdf::TableCell>&place = one.place.in_table, &next = other.place.in_table;
    // A block without a place in a table is not held apart by its column; the corner of the drawn
    // cell then decides alone.
    const bool is_same_column = !place || !next || place->columns == next->columns;
    return is_same_column && one.cell && other.cell &&
           std::abs(one.cell->x - other.cell->x) < rounding &&
           std::abs(one.cell->y - other.cell->y) < rounding;
}

bool is_figure(char32_t code) {
    return code >= U'0' && code <= U'9';
}

// The mark of a footnote belongs to no word.
std::u32string without_note_marks(const pdf::TextBlock& block) {
    // Marks are replaced by as many blanks, not cut out, so that the indices of the characters
    // behind them still fit the block's text.
    std::u32string text = pdf::block_text(block);
    std::size_t place = 0;
    for (std::size_t run = 0; run < block.runs.size(); ++run) {
        const std::size_t length = code_points(block.runs[run].text).size();
        if (is_note_mark(block, run)) text.replace(place, length, length, U' ');
        place += length;
    }
    return text;
}

std::vector<std::u32string> texts_of(const pdf::PageTextLayout& page) {
    std::vector<std::u32string> texts;
    for (const pdf::TextBlock& block : page)
        texts.push_back(without_note_marks(block));
    return texts;
}

// Puts the lines of a page behind each other.
class Reader {
  public:
    // Members are built in the order of their declaration, which has to stay: lines_ needs texts_,
    // and are_read_ needs the count of lines_.
    explicit Reader(const pdf::PageTextLayout& page)
        : page_(page),
          texts_(texts_of(page)),
          lines_(page, texts_),
          are_read_(lines_.all().size()) {}

    std::vector<ReadText> read() {
        std::vector<ReadText> readings;
        // A text begins only at the first piece of a line, or it would lack the words before.
        for (const PageLine& line : lines_.all())
            if (!is_read(line) && !lines_.piece_beside(line, -1))
                readings.push_back(read_from(line));
        add_rows(readings);
        return readings;
    }

  private:
    struct Next {
        const PageLine* line = nullptr;
        char32_t joint = text_end;
    };

    bool is_read(const PageLine& line) const { return are_read_[lines_.index_of(line)]; }

    // Stops at a line that was read before, so that none gets into two of these texts and a loop
    // of lines comes to an end.
    ReadText read_from(const PageLine& first) {
        ReadText reading;
        for (Next next{&first}; next.line && !is_read(*next.line); next = next_of(*next.line)) {
            are_read_[lines_.index_of(*next.line)] = true;
            add(reading, *next.line, next.joint);
        }
        return reading;
    }

    // Keeps one source for each code. A joint has no place of its own and takes that of the first
    // character behind it.
    void add(ReadText& reading, const PageLine& line, char32_t joint) const {
        if (!reading.codes.empty()) {
            reading.codes += joint;
            reading.sources.push_back({line.block, line.begin, line.number});
        }
        for (std::uint32_t i = line.begin; i < line.end; ++i) {
            reading.codes += texts_[line.block][i];
            reading.sources.push_back({line.block, i, line.number});
        }
    }

    // Tries in turn the next piece of the line, the next line of a block that one of the pieces
    // belongs to, the rest of a drawn cell, a line below and the next column. What the blocks say
    // of their own lines thus comes before a guess from places.
    Next next_of(const PageLine& last) const {
        if (const PageLine* piece = lines_.piece_beside(last))
            return {piece, last.is_digit_in_box ? text_gap : U' '};
        const PageLine& first = first_piece(last);
        for (const PageLine* piece = &first; piece; piece = lines_.piece_beside(*piece)) {
            const std::size_t next = lines_.index_of(*piece) + 1;
            if (next < lines_.all().size() && lines_.all()[next].block == piece->block)
                return {&first_piece(lines_.all()[next]), U'\n'};
        }
        // From a cell reading goes to unread text of that cell or ends; it does not try the lines
        // below or the next column.
        if (last.is_in_cell) {
            for (const PageLine& line : lines_.all())
                if (!is_read(line) && are_in_one_cell(page_[last.block], page_[line.block]))
                    return {&line, text_gap};
            return {};
        }
        if (const PageLine* below = line_below(first, last))
            return {below, flows_on(first, last, *below) ? U'\n' : text_end};
        return {next_column(last)};
    }

    const PageLine& first_piece(const PageLine& line) const {
        const PageLine* first = &line;
        while (const PageLine* before = lines_.piece_beside(*first, -1))
            first = before;
        return *first;
    }

    // `first` and `last` are pieces of one line.
    const PageLine* line_below(const PageLine& first, const PageLine& last) const {
        constexpr float lowest = 2.25F;  // in type sizes
        // Recognition guesses the size of each line.
        const float most = page_[last.block].over_image ? 1.25F : 1 + float{pdf::same_size};
        // Of the lines that overlap the whole line, from its first piece to its last, the highest
        // wins. Over an image sizes 10 and 12 pass for one type, 10 and 13 do not.
        const PageLine* nearest = nullptr;
        for (const PageLine* line : lines_.below(last, lowest)) {
            const pdf::LinePlace& place = *line->place;
            const bool is_below =
                place.left < last.place->right && first.place->left < place.right &&
                place.size < most * last.place->size && last.place->size < most * place.size;
            if (is_below && (!nearest || place.baseline > nearest->place->baseline)) nearest = line;
        }
        return nearest ? &first_piece(*nearest) : nullptr;
    }

    // Whether the first word below had no room behind the last one, in a column of long lines.
    bool flows_on(const PageLine& first, const PageLine& last, const PageLine& below) const {
        constexpr float blank = 0.25F, shortest = 15, neighbours = 6;  // in type sizes
        if (lines_.is_full(last)) return true;
        const pdf::LinePlace &place = *last.place, &next = *below.place;
        const float left = first.place->left, size = place.size;
        float right = 0;
        for (const PageLine* line : lines_.around(last, neighbours))
            if (!line->is_in_cell && std::abs(line->place->left - left) < size / 2)
                right = std::max(right, line->place->right);
        const std::u32string_view text = text_of(below);
        const float word = (next.right - next.left) *
                           static_cast<float>(std::min(text.find(U' '), text.size())) /
                           static_cast<float>(text.size());
        return last.has_words && below.has_words && std::abs(next.left - left) < size / 2 &&
               right > left + shortest * size && place.right + blank * size + word > right;
    }

    std::u32string_view text_of(const PageLine& line) const {
        return std::u32string_view(texts_[line.block]).substr(line.begin, line.end - line.begin);
    }

    bool is_running(const PageLine& line) const {
        return !line.is_in_cell &&
               (pdf::holds_sentences(page_[line.block].place.kind) || lines_.is_full(line));
    }

    const PageLine* next_column(const PageLine& last) const {
        if (!is_running(last)) return nullptr;
        // Only the first running line behind this one in page order is judged: if it does not
        // begin further right and higher up, there is no next column.
        for (std::size_t next = lines_.index_of(last) + 1; next < lines_.all().size(); ++next) {
            const PageLine& top = lines_.all()[next];
            if (!is_running(top)) continue;
            const bool is_beside =
                page_[top.block].place.direction == page_[last.block].place.direction &&
                top.place->left > last.place->left && top.place->baseline > last.place->baseline;
            return is_beside ? &top : nullptr;
        }
        return nullptr;
    }

    // Figures with those that stand near them, or that the next line begins with.
    void add_rows(std::vector<ReadText>& readings) const {
        // A row begins at a line that has a next one and that no other leads to. Two lines may
        // lead to the same one, which then stands in both rows.
        std::vector<Next> next;
        std::vector<bool> go_on(lines_.all().size());  // what another line has begun
        for (const PageLine& line : lines_.all()) {
            next.push_back(next_in_row(line));
            if (next.back().line) go_on[lines_.index_of(*next.back().line)] = true;
        }
        for (const PageLine& first : lines_.all()) {
            if (!next[lines_.index_of(first)].line || go_on[lines_.index_of(first)]) continue;
            ReadText& row = readings.emplace_back();
            row.is_row = true;
            // Slanting lines can lead back to where they began.
            std::size_t steps = 0;
            for (Next last{&first}; last.line && steps < next.size(); ++steps) {
                add(row, *last.line, last.joint);
                last = next[lines_.index_of(*last.line)];
            }
        }
    }

    // Pieces of one line come first, then a near neighbour, then figures below, and last a
    // neighbour far off if both have words. At size 10 a gap under 28 is near; under 11 it gives
    // text_gap if the blocks were drawn together, else text_end.
    Next next_in_row(const PageLine& line) const {
        constexpr float widest_gap = 2.8F, blank = 1.1F;  // in type sizes
        if (line.is_in_cell) return {};
        const PageLine* beside = lines_.piece_beside(line);
        if (beside) return {beside, line.is_digit_in_box ? text_gap : U' '};
        beside = lines_.beside(line);
        if (beside && !PageLines::are_of_one_kind(line, *beside)) beside = nullptr;
        // Without a neighbour the gap is infinite, so the test below fails and `beside` is not
        // followed while null.
        const float gap = beside ? PageLines::gap(line, *beside) : INFINITY;
        if (gap < widest_gap * line.place->size) {
            const bool is_drawn_together = page_[line.block].id % pdf::next_cell_id ==
                                           page_[beside->block].id % pdf::next_cell_id;
            return {beside,
                    is_drawn_together && gap < blank * line.place->size ? text_gap : text_end};
        }
        const PageLine* below = figures_below(line);
        if (!below && beside && line.has_words && beside->has_words) return {beside};
        return {below};
    }

    bool begins_with_figures(const PageLine& line) const {
        const std::size_t first = text_of(line).find_first_not_of(U'(');
        return first != std::u32string_view::npos && is_figure(text_of(line)[first]);
    }

    // Whether a number may go on behind it.
    bool ends_in_figures(const PageLine& line) const {
        // Passes over closing marks, so "0170/" and "(030)" both end in figures.
        const std::size_t last = text_of(line).find_last_not_of(U"-/)");
        return last != std::u32string_view::npos && is_figure(text_of(line)[last]);
    }

    // The next line begins below a word of this one: the nearest on the left that figures begin.
    const PageLine* figures_below(const PageLine& last) const {
        if (!ends_in_figures(last)) return nullptr;
        const pdf::LinePlace& place = *last.place;
        const PageLine* next = nullptr;
        // Each line that passes begins further right than the one kept before, so the rightmost
        // stays. A line that itself begins with figures goes on only to one clearly further left:
        // at size 12 and a left edge of 100, one at 98 is the next item of a list, one at 96 may
        // go on.
        for (const PageLine* line : lines_.below(last, 2)) {
            const float left = line->place->left;
            // Numbers below each other are those of a list.
            const bool is_list = begins_with_figures(last) && left > place.left - place.size / 4;
            if (line->is_in_cell || !begins_with_figures(*line) || left >= place.right || is_list ||
                (next && left <= next->place->left))
                continue;
            // Looks back along the height for a line that begins within a quarter of a type size
            // of the one below; without such a line it is no continuation.
            const PageLine* above = &last;
            while (above && std::abs(above->place->left - left) >= place.size / 4)
                above = lines_.beside(*above, -1);
            if (above) next = line;
        }
        return next;
    }

    const pdf::PageTextLayout& page_;
    const std::vector<std::u32string> texts_;  // of the blocks
    const PageLines lines_;
    std::vector<bool> are_read_;
};

}  // namespace

// The sources hold indices and no pointers, so the texts outlive the Reader.
std::vector<ReadText> read_on(const pdf::PageTextLayout& page) {
    return Reader(page).read();
}

}  // namespace orvan::redact
