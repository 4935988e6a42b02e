#include "line_ends.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "pdf/text/paragraphs.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/page_frame.h"

namespace orvan::edit {

namespace {

Rect place_of(const EditedPage& page, const BlockText& block, const NormRect& place) {
    const pdfobj::PageFrame frame = pdfobj::displayed_visible_frame(page.page());
    return block.from_page.bounds(norm_rect_to_pdf(frame, place));
}

// A table without rules: the cells above and below the one beside tell how far this one may reach.
Rect column_beside(const EditedPage& page, const BlockText& block, Rect cell) {
    const double near = 3 * block.pieces[0].size;
    constexpr int most_passes = 8;
    bool grows = true;
    for (int pass = 0; grows && pass < most_passes; ++pass) {
        grows = false;
        for (const pdf::TextBlock& other : page.reading().blocks) {
            const Rect place = place_of(page, block, other.bbox);
            const Rect both = pdf::united(cell, place);
            const bool belongs = place.left >= block.right() && place.left < cell.right &&
                                 place.right > cell.left && place.bottom < cell.top + near &&
                                 place.top > cell.bottom - near;
            if (!belongs || both == cell) continue;
            cell = both;
            grows = true;
        }
    }
    return cell;
}

// Whether lines that go on in the next one end exactly there, in a short paragraph also those of
// its neighbours.
bool is_common_edge(const EditedPage& page, const BlockText& block, double edge) {
    const double tolerance = 0.12 * block.pieces[0].size;
    std::size_t count = 0, reaching = 0;
    const auto add = [&](double right) {
        ++count;
        reaching += std::abs(right - edge) < tolerance;
    };
    for (std::size_t i = 0; i + 1 < block.lines.size(); ++i)
        add(block.lines[i].right);
    if (count < 3) {
        const std::uint64_t own = page.reading().text_ids[block.pieces[0].text];
        for (const pdf::TextBlock& other : page.reading().blocks) {
            const Rect place = place_of(page, block, other.bbox);
            const bool is_in_column = place.left < block.right() && place.right > block.left();
            if (!is_in_column || std::ranges::find(other.object_ids, own) != other.object_ids.end())
                continue;
            for (std::size_t i = 0; i + 1 < other.runs.size(); ++i) {
                const std::vector<NormRect>& boxes = other.runs[i].char_boxes;
                const auto seen = std::find_if(boxes.rbegin(), boxes.rend(),
                                               [](const NormRect& box) { return box.width > 0; });
                if (other.runs[i + 1].text.starts_with('\n') && seen != boxes.rend())
                    add(place_of(page, block, *seen).right);
            }
        }
    }
    return reaching >= 2 && 3 * reaching >= 2 * count;
}

// Where the column of a short paragraph ends: its neighbours tell, as it may not reach that far.
double column_edge(const EditedPage& page, const BlockText& block) {
    constexpr double margin = 36;
    const double size = block.pieces[0].size;
    const double right = block.right();
    const double top = block.lines.front().baseline + size;
    const double bottom = block.lines.back().baseline;
    const std::uint64_t own = page.reading().text_ids[block.pieces[0].text];
    double widest = 0;
    double limit = block.from_page.bounds(pdfobj::visible_box(page.page())).right - margin;
    std::optional<Rect> beside;
    for (const pdf::TextBlock& other : page.reading().blocks) {
        if (std::ranges::find(other.object_ids, own) != other.object_ids.end()) continue;
        const Rect place = place_of(page, block, other.bbox);
        const bool is_beside = place.left >= right && place.top > bottom && place.bottom < top;
        if (is_beside && (!beside || place.left < beside->left)) beside = place;
        const bool has_lines = place.height() > 2 * size;
        if (has_lines && std::abs(place.left - block.left()) < 3 * size)
            widest = std::max(widest, place.right);
    }
    if (beside) limit = std::min(limit, column_beside(page, block, *beside).left - size);
    if (widest > 0) {
        limit = std::min(limit, widest);
    } else if (block.lines.size() > 1) {
        return right;
    }
    return std::max(limit, right);
}

double picture_beside(const EditedPage& page, const BlockText& block) {
    const double size = block.pieces[0].size;
    double edge = std::numeric_limits<double>::infinity();
    for (const pdfobj::PaintedShape& shape : page.painting().shapes) {
        const Rect place = block.from_page.bounds(shape.bounds);
        const bool is_beside = shape.name == "Do" && place.left >= block.right() &&
                               place.top > block.lines.back().baseline &&
                               place.bottom < block.lines.front().baseline + size;
        if (is_beside) edge = std::min(edge, place.left - size);
    }
    return edge;
}

// Whether other texts stand to the right in the same cell, as in forms that part columns by blanks.
bool has_text_beside(const EditedPage& page, const BlockText& block,
                     const pdf::TableGrid::Cell& cell) {
    const double top = block.lines.front().baseline + block.pieces[0].size;
    return std::ranges::any_of(page.reading().blocks, [&](const pdf::TextBlock& other) {
        const Rect place = place_of(page, block, other.bbox);
        return place.left >= block.right() && place.left < cell.right &&
               place.top > block.lines.back().baseline && place.bottom < top;
    });
}

// To the next rule of a table, in a paragraph as far as its other lines, otherwise as far as there
// is room.
double right_limit(const EditedPage& page, const BlockText& block) {
    constexpr double cell_margin = 3;
    const double left = block.left();
    const double right = block.right();
    const bool is_upright = block.from_page.a == 1 && block.from_page.d == 1;
    if (const auto& table = page.reading().table; table && is_upright) {
        const double middle = block.lines[0].baseline + block.pieces[0].size * 0.35;
        const auto cell = table->cell_at({left + 1, middle});
        if (cell && !has_text_beside(page, block, *cell)) {
            return std::max({cell->right - cell_margin, left + 1, right});
        }
    }
    if (block.lines.size() > 2) return right;
    const double edge = std::min(column_edge(page, block), picture_beside(page, block));
    // Where the next word would have had room, the text was to end earlier.
    const bool ends_earlier =
        block.lines.size() == 2 &&
        edge - block.lines[0].right > block.first_word_width(1) + 0.5 * block.pieces[0].size;
    return ends_earlier ? right : std::max(edge, right);
}

}  // namespace

LineEnds line_ends(const EditedPage& page, const BlockText& block, std::optional<double> right) {
    if (!right) right = right_limit(page, block);
    return {*right, is_common_edge(page, block, *right)};
}

}  // namespace orvan::edit
