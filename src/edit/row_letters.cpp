/*
 * Rewrites a drawn text that spans several cells of a table row so that the new words stay in
 * their columns. rewrite_row cuts the old row into cells with read_cells, lets share_out deal the
 * new words to them, and hands them in turn to a RowWriter. The writer follows how far the text
 * has led and puts gaps between cells to reach the next column. A row whose numbers are shown from
 * the right is first turned round, and then takes the same path.
 */
#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>

#include "base/app_error.h"
#include "pdf/text/word_matching.h"
#include "rewriting.h"

// How a text that draws several cells of a table row gets other letters.

namespace orvan::edit {

using pdfobj::TextElement;

namespace {

// All lengths are in text space, from the old text's beginning.
struct RowCell {
    std::size_t begin = 0;  // of its characters, without blanks at the ends
    std::size_t end = 0;
    double left = 0;
    double right = 0;
    std::vector<TextElement> letters{};
    std::vector<TextElement> blank{};  // up to the next cell
    // Stays true until an alphabetic character turns up, so "1,250.00" or a lone dash counts as a
    // number and is lined up on the right.
    bool is_number = true;
};

// Empty when nobody can tell which letters are whose.
std::vector<RowCell> read_cells(const ShownText& row, const pdfobj::GraphicsState& state) {
    const std::vector<DrawnCharacter> characters = characters_of(row, *state.font);
    std::vector<RowCell> cells;
    double x = 0;
    for (std::size_t i = 0; i < characters.size(); ++i) {
        // Blanks before the first cell belong to none, but they still move x, because left and
        // right count from the text's beginning.
        if (cells.empty() && is_blank(row.text[i])) {
            x += advance_of(characters[i].elements, state);
            continue;
        }
        // The search needs the stops in ascending order. Each is the index at which a later cell
        // begins: with stops 4 and 9, characters 4 to 8 make up the second cell.
        if (cells.empty() || std::ranges::binary_search(row.stops, i))
            cells.push_back({.begin = i, .end = i, .left = x});
        RowCell& cell = cells.back();
        if (!is_blank(row.text[i])) cell.end = i + 1;
        cell.is_number &= !u_isalpha(static_cast<UChar32>(row.text[i]));
        // Elements wait in blank until a visible letter takes them along into letters. Gaps inside
        // a cell thus stay with its letters, while what follows the last one remains in blank and
        // does not count towards right.
        for (const TextElement& element : characters[i].elements) {
            cell.blank.push_back(element);
            x += advance_of(element, state);
            if (!element.is_letter || is_blank(element, *state.font)) continue;
            std::ranges::move(cell.blank, std::back_inserter(cell.letters));
            cell.blank.clear();
            cell.right = x;
        }
    }
    return cells;
}

// What a cell shows of the new text.
struct NewCell {
    std::size_t cell = 0;
    std::size_t begin = 0;
    std::size_t end = 0;
};

// Words that are new belong to the cell whose words they replace, or else to the one before them.
std::vector<NewCell> share_out(const ShownText& row, std::u32string_view text,
                               const std::vector<std::size_t>& kept) {
    // Counts the stops at or before the place: with stops 4 and 9, place 3 is in cell 0, place 4
    // in cell 1 and place 9 in cell 2.
    const auto cell_at = [&](std::size_t place) {
        return static_cast<std::size_t>(std::ranges::upper_bound(row.stops, place) -
                                        row.stops.begin());
    };
    std::vector<NewCell> cells;
    std::size_t old_end = 0;  // of the words that have been looked at
    for (std::size_t begin = 0, end = 0; begin < text.size(); begin = end) {
        end = begin + 1;
        if (is_blank(text[begin])) continue;
        while (end < text.size() && !is_blank(text[end]))
            ++end;
        // The search goes on past the word's end, since a kept character further on limits which
        // old words this one can replace.
        auto place = std::find_if(kept.begin() + static_cast<std::ptrdiff_t>(begin), kept.end(),
                                  [](std::size_t old) { return old != pdf::is_new; });
        const std::size_t next = place == kept.end() ? row.text.size() : *place;
        const bool stays = place < kept.begin() + static_cast<std::ptrdiff_t>(end);
        // With "12 34 56", stops 3 and 6, and the new text "12 78 56", old_end is 2 after "12".
        // For "78" old steps over the blank to 3, still before the next kept character, so "78"
        // takes the place of "34" in cell 1.
        std::size_t old = stays ? next : old_end;
        while (!stays && old < next && is_blank(row.text[old]))
            ++old;
        const bool replaces = stays || old < next;
        const std::size_t cell = replaces ? cell_at(old) : cells.empty() ? 0 : cells.back().cell;
        while (replaces && old < row.text.size() && !is_blank(row.text[old]))
            old_end = ++old;
        if (cells.empty() || cells.back().cell != cell) cells.push_back({cell, begin, end});
        cells.back().end = end;
    }
    return cells;
}

// A row of numbers that is read from the right, in the order in which it is drawn.
std::optional<ShownText> numbers_from_left(const ShownText& row, const pdfobj::FontCodes& font) {
    if (!show_numbers_from_right(row.letters, font, row.text)) return std::nullopt;
    ShownText turned{row.letters, words_turned_round(row.text), {}, row.rules};
    // The end of one cell, counted from the right, is where a cell begins in the turned text. For
    // "1 23 456" with stops 2 and 5, the ends 1 and 4 give 7 and 4; inserting at the front leaves
    // them ascending, as 4 and 7.
    for (std::size_t end : row.stops) {
        while (end > 0 && is_blank(row.text[end - 1]))
            --end;
        turned.stops.insert(turned.stops.begin(),
                            static_cast<std::uint32_t>(row.text.size() - end));
    }
    return turned;
}

// Keeps references to the row, the part and the state, which must outlive it. It divides by the
// em, so that must not be zero.
class RowWriter {
  public:
    RowWriter(const ShownText& row, const RowPart& part, const pdfobj::GraphicsState& state)
        : row_(row),
          part_(part),
          state_(state),
          em_(state.font_size * state.scale),
          x_(part.shift) {}

    // A whole number ends where the old one ended, so a shorter one begins further right; other
    // text keeps its left edge.
    void add(const RowCell& cell, const RowCell* before, std::vector<TextElement> letters,
             bool is_fragment) {
        const double width = advance_of(letters, state_);
        double left = cell.is_number && !is_fragment ? cell.right - width : cell.left;
        if (!before) {
            // It goes on with the part before, unless its cell begins further on.
            if (part_.continues || (left - x_) / em_ < 0) left = x_;
        } else {
            // Room is measured from the last letter, so the end is noted before the old blank
            // moves x_. Should that blank lead too far, the gap below leads back.
            const double end = x_;
            append(before->blank);
            if ((left - end) / em_ < least_gap || crosses_rule(*before, cell, end, left))
                throw AppError(no_room);
        }
        // Gaps are in thousandths of an em, and a positive one leads back: with an em of 12, x_ at
        // 30 and left at 36, the gap is -500.
        if (std::abs(left - x_) > 1e-6 * std::abs(em_)) append({{.gap = (x_ - left) / em_ * 1000}});
        append(letters);
    }

    void append(const std::vector<TextElement>& letters) {
        letters_.insert(letters_.end(), letters.begin(), letters.end());
        x_ += advance_of(letters, state_);
    }

    std::vector<TextElement> take() { return std::move(letters_); }

  private:
    static constexpr double least_gap = 0.5;  // ems

    // Between two cells that now end and begin here.
    bool crosses_rule(const RowCell& before, const RowCell& cell, double end, double left) const {
        // Only a rule that stood between the two old cells counts. If it is at 50, between 40 and
        // 60, a new end at 52 or a new beginning at 48 crosses it. Dividing by the em keeps this
        // right when the em is negative.
        return std::ranges::any_of(row_.rules, [&](double rule) {
            const auto is_behind = [&](double place) { return (place - rule) / em_ > 0; };
            return is_behind(cell.left) && !is_behind(before.right) &&
                   (is_behind(end) || !is_behind(left));
        });
    }

    const ShownText& row_;
    const RowPart& part_;
    const pdfobj::GraphicsState& state_;
    const double em_;
    double x_;
    std::vector<TextElement> letters_{};
};

}  // namespace

std::vector<TextElement> rewrite_row(const ShownText& row, const pdfobj::GraphicsState& old_state,
                                     std::u32string_view text, const RowPart& part,
                                     const pdfobj::GraphicsState& state) {
    if (const std::optional<ShownText> turned = numbers_from_left(row, *old_state.font))
        return rewrite_row(*turned, old_state, words_turned_round(text), part, state);
    const std::vector<RowCell> cells = read_cells(row, old_state);
    if (cells.empty() || state.font_size * state.scale == 0) return {};
    const bool keeps_font = state.font == old_state.font;
    const std::vector<NewCell> shown = share_out(row, text, find_kept(row, text, *old_state.font));
    // Nothing is shown when the new text is empty or all blanks, so text.back() below has a
    // character to read.
    if (shown.empty()) return {};
    RowWriter writer(row, part, state);
    const RowCell* before = nullptr;
    for (const NewCell& next : shown) {
        const RowCell& cell = cells[next.cell];
        const std::u32string_view words = text.substr(next.begin, next.end - next.begin);
        const ShownText old{cell.letters, row.text.substr(cell.begin, cell.end - cell.begin)};
        // A cell cut by the edge of this part has only some of its letters here, so their width
        // cannot tell where the whole number begins.
        const bool is_fragment =
            (part.continues && &next == &shown.front()) || (part.goes_on && &next == &shown.back());
        writer.add(cell, before,
                   keeps_font ? rewrite_letters(old, words, state, false)
                              : write_letters(words, state, usual_blank, false),
                   is_fragment);
        before = &cell;
    }
    const bool ends_blank = is_blank(text.back());
    // The old blank fits only after the row's last cell, and only if both texts end alike;
    // otherwise a blank at the end is written anew.
    if (before == &cells.back() && ends_blank == is_blank(row.text.back())) {
        writer.append(before->blank);
    } else if (ends_blank) {
        writer.append(write_letters(U" ", state, usual_blank, false));
    }
    return writer.take();
}

}  // namespace orvan::edit
