#include "line_ends.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "pdf/text/paragraphs.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/page_frame.h"

namespace orvan::edit {

namespace {

constexpr double narrowest_column = 15;  // in ems: closings and addresses are narrower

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

double text_beside(const EditedPage& page, const BlockText& block) {
    const double size = block.pieces[0].size;
    std::optional<Rect> beside;
    for (const pdf::TextBlock& other : page.reading().blocks) {
        const Rect place = place_of(page, block, other.bbox);
        const bool is_beside = place.left >= block.right() &&
                               place.top > block.lines.back().baseline &&
                               place.bottom < block.lines.front().baseline + size;
        if (is_beside && (!beside || place.left < beside->left)) beside = place;
    }
    return beside ? column_beside(page, block, *beside).left - size : unlimited;
}

// Whether lines of the paragraph ended for want of room. Only then do they tell where their column
// ends: those of an address or a list of short items do not.
bool has_full_lines(const EditedPage& page, const pdf::TextBlock& paragraph) {
    if (!paragraph.editable) return true;  // nobody can measure it
    const BlockText block =
        read_block(page, {paragraph.id, paragraph.object_ids, {}, std::nullopt});
    for (std::size_t line = 0; line + 1 < block.lines.size(); ++line) {
        if (block.flows_on(line)) return true;
    }
    return false;
}

// Where the column of a short paragraph ends: its neighbours tell, as it may not reach that far, or
// else the page's margins, taken to be alike.
double column_edge(const EditedPage& page, const BlockText& block) {
    constexpr double least_margin = 36;
    const double size = block.pieces[0].size;
    const double right = block.right();
    const std::uint64_t own = page.reading().text_ids[block.pieces[0].text];
    const Rect paper = block.from_page.bounds(pdfobj::visible_box(page.page()));
    double widest = 0;
    double first = block.left();
    for (const pdf::TextBlock& other : page.reading().blocks) {
        if (std::ranges::find(other.object_ids, own) != other.object_ids.end()) continue;
        const Rect place = place_of(page, block, other.bbox);
        first = std::min(first, place.left);
        const bool has_lines = place.height() > 2 * size;
        const bool is_in_column = std::abs(place.left - block.left()) < 3 * size;
        if (has_lines && is_in_column && place.right > widest && has_full_lines(page, other))
            widest = place.right;
    }
    const double margin = std::max(first - paper.left, least_margin);
    const double limit = std::min(paper.right - margin, text_beside(page, block));
    if (widest > 0) return std::max(std::min(limit, widest), right);
    return block.lines.size() > 1 ? right : std::max(limit, right);
}

double picture_beside(const EditedPage& page, const BlockText& block) {
    const double size = block.pieces[0].size;
    double edge = unlimited;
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

// Between the rules of a table.
std::optional<Column> cell_around(const EditedPage& page, const BlockText& block) {
    constexpr double cell_margin = 3;
    const bool is_upright = block.from_page.a == 1 && block.from_page.d == 1;
    const auto& table = page.reading().table;
    if (!table || !is_upright) return std::nullopt;
    const double middle = block.lines[0].baseline + block.pieces[0].size * 0.35;
    const auto cell = table->cell_at({block.left() + 1, middle});
    if (!cell || has_text_beside(page, block, *cell)) return std::nullopt;
    return Column{std::min(cell->left + cell_margin, block.left()),
                  std::max({cell->right - cell_margin, block.left() + 1, block.right()})};
}

// Where running text around the block would begin and end: the narrowest paragraph that it could
// stand in tells, otherwise the page's margins, taken to be alike.
Column column_around(const EditedPage& page, const BlockText& block) {
    const double size = block.pieces[0].size;
    const Rect paper = block.from_page.bounds(pdfobj::visible_box(page.page()));
    double first = block.left();
    Column column{0, unlimited};
    const std::uint64_t own = page.reading().text_ids[block.pieces[0].text];
    for (const pdf::TextBlock& other : page.reading().blocks) {
        if (std::ranges::find(other.object_ids, own) != other.object_ids.end()) continue;
        const Rect place = place_of(page, block, other.bbox);
        first = std::min(first, place.left);
        const bool is_around = place.left < block.left() + size && place.right >= block.right();
        if (is_around && place.height() > 2 * size && place.width() > narrowest_column * size &&
            place.right < column.right)
            column = {place.left, place.right};
    }
    if (column.right == unlimited)
        column = {first, paper.right - std::max(first - paper.left, 0.0)};
    column.right = std::min({column.right, text_beside(page, block), picture_beside(page, block)});
    return column;
}

// The column that most of the text around the block stands in. Its lines may all end a little
// before its edge.
std::optional<Column> main_column(const EditedPage& page, const BlockText& block) {
    const double size = block.pieces[0].size;
    std::vector<Rect> paragraphs;
    for (const pdf::TextBlock& other : page.reading().blocks) {
        const Rect place = place_of(page, block, other.bbox);
        if (place.height() > 2 * size && place.width() > narrowest_column * size)
            paragraphs.push_back(place);
    }
    const auto is_elsewhere = [&](const Rect& place) {
        return place.left > block.left() + size || place.right < block.left();
    };
    std::erase_if(paragraphs, is_elsewhere);
    if (paragraphs.empty()) return std::nullopt;
    const Rect main = std::ranges::max(paragraphs, {}, &Rect::height);
    Column column{main.left, main.right};
    for (const Rect& place : paragraphs) {
        const bool is_same = std::abs(place.left - main.left) < size / 2 &&
                             place.right < main.right + main.width() / 5;
        if (is_same) column.right = std::max(column.right, place.right);
    }
    return column;
}

// Where a text ends that stands on the same lines before the block.
double text_before(const EditedPage& page, const BlockText& block) {
    const double size = block.pieces[0].size;
    double end = -unlimited;
    for (const pdf::TextBlock& other : page.reading().blocks) {
        const Rect place = place_of(page, block, other.bbox);
        if (place.right <= block.left() && place.top > block.lines.back().baseline &&
            place.bottom < block.lines.front().baseline + 0.6 * size)
            end = std::max(end, place.right);
    }
    return end;
}

// Whether a line goes on in a word, or with a small letter other than below a closing's comma.
bool goes_on_in_sentence(const BlockText& block) {
    for (std::size_t i = 1; i < block.pieces.size(); ++i) {
        const BlockPiece& piece = block.pieces[i];
        if (piece.joint != U"\n" || piece.letters.empty()) continue;
        const std::u32string& before = block.pieces[i - 1].letters;
        const std::size_t last = before.find_last_not_of(U' ');
        const char32_t sign = last == before.npos ? U' ' : before[last];
        const bool is_small = u_islower(static_cast<UChar32>(piece.letters[0])) != 0;
        if (sign == U'-' || (is_small && sign != U',')) return true;
    }
    return false;
}

// In a paragraph as far as its other lines, otherwise as far as there is room.
double right_limit(const EditedPage& page, const BlockText& block) {
    if (block.own_lines_limit) return *block.own_lines_limit;
    if (const auto cell = cell_around(page, block)) return cell->right;
    const double right = block.right();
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
    return {*right, !block.own_lines_limit && is_common_edge(page, block, *right)};
}

Column column_to_align_in(const EditedPage& page, const BlockText& block) {
    const double size = block.pieces[0].size;
    const Column own{block.left(), block.right()};
    const bool is_running_text = block.lines.size() > 2 && own.width() > narrowest_column * size &&
                                 !block.is_right_aligned && !block.is_centred;
    if (is_running_text) return own;
    std::optional<Column> column = cell_around(page, block);
    if (!column) column = main_column(page, block);
    if (!column) column = column_around(page, block);
    column->left = std::max(column->left, text_before(page, block) + size);
    column->right = std::min(column->right, text_beside(page, block));
    return {std::min(column->left, own.left), std::max(column->right, own.right)};
}

std::optional<double> own_lines_limit(const EditedPage& page, const BlockText& block) {
    const std::vector<BlockLine>& lines = block.lines;
    if (lines.size() < 2 || block.is_right_aligned) return std::nullopt;
    const double size = block.pieces[0].size;
    const double left = block.left();
    const bool begin_together = std::ranges::all_of(
        lines, [&](const BlockLine& line) { return line.left - left < 0.5 * size; });
    if (!begin_together || goes_on_in_sentence(block)) return std::nullopt;
    // How many lines the next word had no room on, did they end there.
    const auto count_full = [&](double edge) {
        std::size_t count = 0;
        for (std::size_t i = 1; i < lines.size(); ++i)
            count += edge - lines[i - 1].right < block.first_word_width(i) + 0.5 * size;
        return count;
    };
    // Several lines that are all full at the same edge are a paragraph in a narrow column.
    if (lines.size() > 3 && count_full(block.right()) == lines.size() - 1) return std::nullopt;
    const double cell = cell_around(page, block).value_or(Column{0, unlimited}).right;
    const double edge = std::min(cell, column_around(page, block).right);
    const bool is_short = block.right() - left < 2 * (edge - left) / 3;
    return is_short && count_full(edge) == 0 ? std::optional(edge) : std::nullopt;
}

}  // namespace orvan::edit
