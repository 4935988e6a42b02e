/*
 * Tells whether a shape on the page goes along with a set of moving texts. The constructor sorts
 * the texts by baseline, notes the largest type size and collects the tables that the texts stand
 * in. After that a shape is tested against those tables first, then as a line under words and as a
 * mark before a line. The last two tests look through a narrow band of baselines, which works
 * because of the sorting.
 */
#include "drawn_with_text.h"

#include <algorithm>

#include "pdf/text/paragraphs.h"

namespace orvan::edit {

namespace {

constexpr double reach = 3;  // points: rules of one table meet within this

bool touch(const Rect& a, const Rect& b) {
    return a.left <= b.right + reach && b.left <= a.right + reach && a.bottom <= b.top + reach &&
           b.bottom <= a.top + reach;
}

bool holds(const Rect& outer, const Rect& inner) {
    return inner.left >= outer.left - reach && inner.right <= outer.right + reach &&
           inner.bottom >= outer.bottom - reach && inner.top <= outer.top + reach;
}

// All rules that hang together with a cell.
Rect table_around(const pdf::TableGrid& grid, const pdf::TableGrid::Cell& cell) {
    // The cell's rectangle grows by the rules that touch it, pass after pass, until a pass adds
    // none. One pass is not enough: a rule skipped early may touch the table once later rules have
    // widened it.
    Rect table{cell.left, cell.bottom, cell.right, cell.top};
    for (bool grows = true; grows;) {
        grows = false;
        const auto add = [&](const Rect& rule) {
            // Rules already inside must not count as growth, or the loop would never end.
            if (holds(table, rule) || !touch(table, rule)) return;
            table = pdf::united(table, rule);
            grows = true;
        };
        for (const auto& rule : grid.row_rules)
            add({rule.begin, rule.place, rule.end, rule.place});
        for (const auto& rule : grid.column_rules)
            add({rule.place, rule.begin, rule.place, rule.end});
    }
    return table;
}

}  // namespace

DrawnWithText::DrawnWithText(const EditedPage& page, std::vector<TextExtent> moved, double bottom,
                             double top)
    : texts_(std::move(moved)), bottom_(bottom), top_(top) {
    std::ranges::sort(texts_, {}, &TextExtent::baseline);
    for (const TextExtent& text : texts_) {
        largest_ = std::max(largest_, text.size);
        if (page.reading().table) add_table(*page.reading().table, text);
    }
}

void DrawnWithText::add_table(const pdf::TableGrid& grid, const TextExtent& text) {
    // A point inside the letters rather than on the baseline, where a rule may run: size 10 on
    // baseline 100 gives y 103.5.
    const Point middle{(text.start + text.end) / 2, text.baseline + text.size * 0.35};
    const bool is_known = std::ranges::any_of(tables_, [&](const Rect& table) {
        return holds(table, {middle.x, middle.y, middle.x, middle.y});
    });
    if (is_known) return;
    if (const auto cell = grid.cell_at(middle)) tables_.push_back(table_around(grid, *cell));
}

template <typename Test>
bool DrawnWithText::any_near(const Rect& shape, const Test& test) const {
    // The band is measured with the largest size, so no text that a test could accept is left out.
    // With size 12 and a shape from 100 to 101, baselines from 82 to 113 are tried.
    auto text =
        std::ranges::lower_bound(texts_, shape.bottom - 1.5 * largest_, {}, &TextExtent::baseline);
    for (; text != texts_.end() && text->baseline <= shape.top + largest_; ++text) {
        if (test(*text)) return true;
    }
    return false;
}

// The words may be several texts, but a line that goes on beyond them is not theirs.
bool DrawnWithText::is_under_words(const Rect& shape) const {
    // For size 10 on baseline 100 the shape must be less than 2 high, lie between 96.5 and 105,
    // and have the end x at most 3 beyond the text.
    const auto holds_end = [&](double x) {
        return any_near(shape, [&](const TextExtent& text) {
            const double blank = 0.3 * text.size;  // often underlined as well
            return shape.height() < 0.2 * text.size &&
                   shape.top < text.baseline + 0.5 * text.size &&
                   shape.bottom > text.baseline - 0.35 * text.size && x >= text.start - blank &&
                   x <= text.end + blank;
        });
    };
    return holds_end(shape.left) && holds_end(shape.right);
}

bool DrawnWithText::is_beside_line(const Rect& shape) const {
    // For size 10 on baseline 100 the mark is under 12 wide and high, ends less than 30 before the
    // text, and has its middle between 99 and 110.
    return any_near(shape, [&](const TextExtent& text) {
        const double middle = (shape.bottom + shape.top) / 2;
        return shape.width() < 1.2 * text.size && shape.height() < 1.2 * text.size &&
               shape.right <= text.start + 1 && text.start - shape.right < 3 * text.size &&
               middle > text.baseline - 0.1 * text.size && middle < text.baseline + text.size;
    });
}

bool DrawnWithText::is_in_table(const Rect& place) const {
    return std::ranges::any_of(tables_, [&](const Rect& table) {
        // A table that reaches past either limit stays as a whole, but a shape in it may still
        // move as an underline or a list mark.
        return table.top <= top_ && table.bottom >= bottom_ && holds(table, place);
    });
}

bool DrawnWithText::moves(const Rect& shape) const {
    if (shape.top > top_) return false;
    return is_in_table(shape) || is_under_words(shape) || is_beside_line(shape);
}

}  // namespace orvan::edit
