/*
 * Decides which part of a block stays in place when its length changes, its left edge, its middle
 * or its right edge, and how much longer it may get. The other texts of the page are measured in
 * the block's turned lengths and joined into lines. Lines beside the block limit its room, and
 * those above and below count for the edge or middle that they share with it. A table cell around
 * an upright block can settle the matter first. The result then goes to line_ends, which gives the
 * limits for setting the text.
 */
#include "standing_alignment.h"

#include <algorithm>
#include <cmath>

#include "letters.h"
#include "pdfobj/page_tree.h"
#include "text_extent.h"

namespace orvan::edit {

namespace {

// Sums of two edges are compared with twice this, since they differ by twice the distance of the
// middles.
constexpr double same_place = 0.6;  // points

struct Line {
    double left = 0;
    double right = 0;
    double baseline = 0;
};

// Parts of one line that stand apart are lines of their own here.
std::vector<Line> lines_around(const EditedPage& page, const BlockText& block) {
    std::vector<Line> lines;
    for (const pdfobj::PaintedText& text : page.painting().texts) {
        const TextExtent extent = measure_text(text, block.from_page);
        // A font that is not known gives no letters from which to measure the blank at the end.
        if (extent.size <= 0 || !extent.runs_along || !text.state->font->is_known()) continue;
        const std::vector<pdfobj::TextElement> letters =
            text_elements(text.operand, *text.state->font);
        // Blanks at the end would put the right edge beyond what is seen, and lines that end
        // together would not be found.
        const double hang = hanging_blank(letters, *text.state) * extent.unit;
        if (extent.end - hang <= extent.start) continue;
        lines.push_back({extent.start, extent.end - hang, extent.baseline});
    }
    // Baselines are rounded because a comparison with a tolerance would be no consistent order,
    // which sorting needs.
    std::ranges::sort(lines, [](const Line& a, const Line& b) {
        return std::pair(std::round(a.baseline), a.left) <
               std::pair(std::round(b.baseline), b.left);
    });
    // At a size of 10, a gap of 9 joins two parts and a gap of 12 keeps them apart.
    const double apart = block.pieces[0].size;
    std::vector<Line> joined;
    for (const Line& line : lines) {
        const bool continues = !joined.empty() &&
                               std::abs(joined.back().baseline - line.baseline) < 1 &&
                               line.left - joined.back().right < apart;
        if (continues) {
            joined.back().right = std::max(joined.back().right, line.right);
        } else {
            joined.push_back(line);
        }
    }
    return joined;
}

// The longest line of a column is in the middle of its cell however it is aligned. Then it has
// little room, or others of the column begin or end with it.
bool is_centred_in(const pdf::TableGrid::Cell& cell, const BlockText& block,
                   const std::vector<Line>& lines) {
    // In a cell from 100 to 200, a block from 130 to 170 has 30 on both sides. Another line from
    // 130 to 150 shares just one edge with it, so the column is not centred.
    const double before = block.left() - cell.left;
    const double behind = cell.right - block.right();
    if (std::abs(before - behind) > 2 * same_place || before < block.pieces[0].size) return false;
    return std::ranges::none_of(lines, [&](const Line& line) {
        const bool begins = std::abs(line.left - block.left()) < same_place;
        const bool ends = std::abs(line.right - block.right()) < same_place;
        return line.left > cell.left && line.right < cell.right && begins != ends;
    });
}

}  // namespace

StandingAlignment standing_alignment(const EditedPage& page, const BlockText& block) {
    const bool is_column = block.is_right_aligned;
    const bool is_title = block.is_centred;
    if ((block.lines.size() != 1 && !is_column && !is_title) || block.right_to_left) return {};
    const double size = block.pieces[0].size;
    const Rect paper = block.from_page.bounds(pdfobj::visible_box(page.page()));

    // It stays infinite when nothing stands before the block, which is_centred below relies on.
    double next = -INFINITY;  // what stands before it
    std::size_t left = 0, right = 0, centre = 0;
    Line widest{block.left(), block.right(), 0};
    const std::vector<Line> lines = lines_around(page, block);
    for (const Line& line : lines) {
        const auto beside = std::ranges::find_if(block.lines, [&](const BlockLine& own) {
            // Lines at the block's own height, itself among them, say nothing about alignment.
            return std::abs(line.baseline - own.baseline) < 0.5 * size;
        });
        if (beside != block.lines.end()) {
            if (line.right <= beside->left + 0.1) next = std::max(next, line.right);
            continue;
        }
        widest.left = std::min(widest.left, line.left);
        widest.right = std::max(widest.right, line.right);
        const bool begins = std::abs(line.left - block.left()) < same_place;
        const bool ends = std::abs(line.right - block.right()) < same_place;
        // A line from 150 to 351 and a block from 200 to 300 give 1, so their middles are half a
        // point apart.
        const double middles = line.left + line.right - block.left() - block.right();
        left += begins && !ends;
        right += ends && !begins;
        centre += !begins && !ends && std::abs(middles) < 2 * same_place;
    }
    const BlockLine& first = block.lines[0];
    const bool is_upright = block.from_page.a == 1 && block.from_page.d == 1;
    if (const auto& table = page.reading().table; table && is_upright) {
        const auto cell =
            table->cell_at({(first.left + first.right) / 2, first.baseline + 0.35 * size});
        if (cell && !is_column && is_centred_in(*cell, block, lines)) {
            // A centred line grows on both sides, so the room is twice what is free before it.
            const double before = block.left() - std::max(next, cell->left) - 0.3 * size;
            return {StandingAlignment::Kind::Centre, 2 * std::max(before, 0.0)};
        }
        if (cell) next = std::max(next, cell->left);
    }
    const double room =
        std::max(block.left() - std::max(next + 0.3 * size, paper.left + size), 0.0);

    // A short line that only the end of its column can have drawn there.
    const bool is_at_end =
        left == 0 && right > 0 && block.left() - widest.left > 2 * (block.right() - block.left());
    // One line that ends with an amount is enough, while other texts need two.
    if (is_column || is_at_end || (right > left && (block.is_amount() || right >= 2)))
        return {StandingAlignment::Kind::Right, room};
    const bool is_centred =
        is_title || (left == 0 && right == 0 && centre > 0 && next == -INFINITY);
    if (is_centred) {
        // Not beyond the other lines of the page.
        const double before = std::min(room, block.left() - widest.left);
        // The nearer side decides. A block that is itself the widest line gets no room.
        const double behind = std::min(paper.right - size, widest.right) - block.right();
        return {StandingAlignment::Kind::Centre, 2 * std::max(std::min(before, behind), 0.0)};
    }
    return {};
}

LineEnds line_ends(const EditedPage& page, const BlockText& block,
                   const StandingAlignment& alignment) {
    // The room may lie to the left, but it is handed on as length beyond the right edge.
    if (alignment.kind == StandingAlignment::Kind::Left) return line_ends(page, block);
    return line_ends(page, block, block.right() + alignment.room);
}

}  // namespace orvan::edit
