#include "table_cells.h"

#include <algorithm>
#include <map>
#include <set>
#include <utility>

#include "drawn_shapes.h"
#include "page_parts.h"
#include "pdf/text/letters/reading_direction.h"
#include "pdf/text/lines/line_shape.h"
#include "pdf/text/search/matching.h"

namespace orvan::pdf {

namespace {

// Rows and columns run through the middles of their shortest texts. Longer ones stand in as many as
// they reach over: not in those whose edge they only touch.
std::vector<TableSpan> span_lines(const std::vector<Extent>& extents) {
    std::vector<Extent> shortest_first = extents;
    std::ranges::stable_sort(shortest_first, {}, [](const Extent& e) { return e.end - e.begin; });
    std::set<double> found;
    for (const auto& [begin, end] : shortest_first) {
        const auto line = found.lower_bound(begin);
        if (line == found.end() || *line > end) found.insert((begin + end) / 2);
    }
    const std::vector<double> lines(found.begin(), found.end());
    std::vector<TableSpan> spans;
    for (const Extent& extent : extents) {
        const auto first = std::ranges::lower_bound(lines, extent.begin);
        const auto behind = std::ranges::upper_bound(lines, extent.end);
        spans.push_back({static_cast<std::uint32_t>(first - lines.begin()),
                         static_cast<std::uint32_t>(behind - lines.begin() - 1)});
    }
    return spans;
}

std::uint32_t count_of(const std::vector<TableSpan>& spans) {
    return std::ranges::max(spans, {}, &TableSpan::last).last + 1;
}

// Short words and figures may stand at different sides of one column. Only what stands side by side
// in some row is in two, and so are those `apart`: figures share an edge of their column, and drawn
// cells tell theirs.
void join_columns(const std::vector<TableSpan>& rows, std::vector<TableSpan>& columns,
                  const std::vector<std::size_t>& figures, const std::vector<std::size_t>& drawn) {
    std::vector<std::vector<std::uint32_t>> ends(count_of(rows));
    for (std::size_t i = 0; i < rows.size(); ++i) {
        for (std::uint32_t row = rows[i].first; row <= rows[i].last; ++row)
            ends[row].push_back(columns[i].last + 1);
    }
    for (std::vector<std::uint32_t>& row : ends)
        std::ranges::sort(row);
    // For each column that something begins in: where the nearest text before it ends.
    std::vector<std::uint32_t> nearest(count_of(columns), 0);
    for (std::size_t i = 0; i < rows.size(); ++i) {
        std::uint32_t& end = nearest[columns[i].first];
        for (std::uint32_t row = rows[i].first; row <= rows[i].last; ++row) {
            const auto next = std::ranges::upper_bound(ends[row], columns[i].first);
            if (next != ends[row].begin()) end = std::max(end, *std::prev(next));
        }
    }
    // From the first to the last row that they stand in, by their columns.
    const auto rows_of = [&](const std::vector<std::size_t>& texts) {
        std::map<std::uint32_t, TableSpan> own;
        for (const std::size_t text : texts) {
            if (columns[text].first != columns[text].last) continue;
            TableSpan& span = own.try_emplace(columns[text].first, rows[text]).first->second;
            span = {std::min(span.first, rows[text].first), std::max(span.last, rows[text].last)};
        }
        return own;
    };
    const std::map<std::uint32_t, TableSpan> apart[] = {rows_of(figures), rows_of(drawn)};
    std::vector<std::uint32_t> joined;
    std::uint32_t begin = 0, end = 0, number = 0;
    for (std::uint32_t column = 0; column < nearest.size(); ++column) {
        end = std::max(end, nearest[column]);
        const bool is_apart = std::ranges::any_of(apart, [&](const auto& own) {
            const auto here = own.find(column);
            return here != own.end() && std::any_of(own.lower_bound(begin), here, [&](auto& other) {
                       return other.second.meets(here->second);
                   });
        });
        if (end > begin || is_apart) {
            begin = column;
            ++number;
        }
        joined.push_back(number);
    }
    for (TableSpan& span : columns)
        span = {joined[span.first], joined[span.last]};
}

// Of texts that follow each other with no running text between them.
class Arrangement {
  public:
    // `is_in_row`: it would be a cell beside one.
    void add(TextBlock& block, bool is_in_row) {
        if (is_in_row) in_rows_.push_back(&block);
        const TextPlace& place = block.place;
        const std::u32string text = block_text(block);
        if (content_of(text) == LineContent::Figure) figures_.push_back(blocks_.size());
        pieces_.push_back(piece_of(place, block.right_to_left, pieces_.size()));
        if (pieces_.back().cell) drawn_.push_back(blocks_.size());
        blocks_.push_back(&block);
        words_ += text;
    }

    // Counts on from the rows and columns that there are already.
    void tell(TableSpan& counted) {
        if (blocks_.size() < 2) return;
        const bool right_to_left = reads_right_to_left(words_);
        std::vector<Extent> across, down;
        for (const PagePiece& piece : pieces_)
            across.push_back(width_of(piece));
        find_rows(PagePieces(pieces_), 0);
        for (const PagePiece& piece : pieces_)
            down.push_back(height_of(piece));
        const std::vector<TableSpan> rows = span_lines(down);
        std::vector<TableSpan> columns = span_lines(across);
        join_columns(rows, columns, figures_, drawn_);
        const std::uint32_t last = count_of(columns) - 1;
        auto& [row, column] = counted;
        for (std::size_t i = 0; i < blocks_.size(); ++i) {
            const TableSpan& own = columns[i];
            const TableSpan read =
                right_to_left ? TableSpan{last - own.last, last - own.first} : own;
            blocks_[i]->place.in_table = TableCell{{row + rows[i].first, row + rows[i].last},
                                                   {column + read.first, column + read.last}};
        }
        mark_cells();
        mark_headings();
        mark_words(rows, columns);
        row += count_of(rows);
        column += last + 1;
    }

  private:
    // What stands beside a cell is one as well. A number alone may stand in front of a paragraph.
    void mark_cells() const {
        std::vector<TextBlock*> others;
        for (TextBlock* block : in_rows_) {
            const TableCell& own = *block->place.in_table;
            const bool is_cell = std::ranges::any_of(blocks_, [&](const TextBlock* other) {
                const TextPlace& place = other->place;
                return place.kind == TextKind::Cell && place.in_table->rows.meets(own.rows) &&
                       !place.in_table->columns.meets(own.columns) &&
                       (!holds_sentences(block->place.kind) ||
                        own.columns.first < place.in_table->columns.first);
            });
            if (is_cell) others.push_back(block);
        }
        for (TextBlock* block : others)
            block->place.kind = TextKind::Cell;
    }

    // They stand in the row above the first cells, with one above each of these.
    void mark_headings() const {
        const auto row_of = [](const TextBlock* block) {
            return block->place.in_table->rows.first;
        };
        std::vector<TextBlock*> cells, headings;
        for (TextBlock* block : blocks_) {
            if (block->place.kind != TextKind::Cell) continue;
            if (!cells.empty() && row_of(block) < row_of(cells.front())) cells.clear();
            if (cells.empty() || row_of(block) == row_of(cells.front())) cells.push_back(block);
        }
        for (TextBlock* block : blocks_) {
            const bool is_above =
                !cells.empty() && block->place.in_table->rows.last + 1 == row_of(cells.front());
            if (is_above && block->place.kind == TextKind::Label) headings.push_back(block);
        }
        constexpr std::size_t most_lines = 2;  // addresses have more
        const bool are_short = std::ranges::all_of(headings, [](const TextBlock* heading) {
            return heading->place.lines.size() <= most_lines;
        });
        const bool have_all = std::ranges::all_of(cells, [&](const TextBlock* cell) {
            return std::ranges::any_of(headings, [&](const TextBlock* heading) {
                return heading->place.in_table->columns.meets(cell->place.in_table->columns);
            });
        });
        if (headings.size() < 2 || !are_short || !have_all) return;
        for (TextBlock* heading : headings)
            heading->place.kind = TextKind::Cell;
    }

    // A table may hold nothing but words, and have empty cells: each of its columns has an edge or
    // the middles of its texts in common.
    void mark_words(const std::vector<TableSpan>& rows,
                    const std::vector<TableSpan>& columns) const {
        constexpr std::uint32_t fewest = 3;
        if (count_of(rows) < fewest || count_of(columns) < fewest) return;
        std::map<std::uint32_t, std::vector<Rect>> texts;
        for (std::size_t i = 0; i < blocks_.size(); ++i) {
            const bool is_word = blocks_[i]->place.kind == TextKind::Label;
            if (!is_word || columns[i].first != columns[i].last) return;
            texts[columns[i].first].push_back(pieces_[i].bounds);
        }
        const auto have_in_common = [](const std::vector<Rect>& column, auto place) {
            const auto [first, last] = std::ranges::minmax(column, {}, place);
            return place(last) - place(first) < 2 * same_place;
        };
        const bool are_columns = std::ranges::all_of(texts, [&](const auto& column) {
            return column.second.size() > 1 &&
                   (have_in_common(column.second, [](const Rect& r) { return r.left; }) ||
                    have_in_common(column.second, [](const Rect& r) { return r.right; }) ||
                    have_in_common(column.second, [](const Rect& r) { return r.left + r.right; }));
        });
        for (TextBlock* block : blocks_)
            if (are_columns) block->place.kind = TextKind::Cell;
    }

    // As wide as its cell, unless others stand beside it there.
    Extent width_of(const PagePiece& piece) const {
        const bool shares_cell = std::ranges::any_of(pieces_, [&](const PagePiece& other) {
            return piece.index != other.index && other.cell == piece.cell &&
                   other.bounds.bottom < piece.bounds.top && other.bounds.top > piece.bounds.bottom;
        });
        if (!piece.cell || shares_cell) return {piece.bounds.left, piece.bounds.right};
        return {piece.cell->left + thickest_rule, piece.cell->right - thickest_rule};
    }

    // As high as its cell, unless that holds others.
    Extent height_of(const PagePiece& piece) const {
        const bool shares_cell = std::ranges::any_of(pieces_, [&](const PagePiece& other) {
            return piece.index != other.index && other.cell == piece.cell;
        });
        if (!piece.cell || shares_cell) return {-piece.bounds.top, -piece.bounds.bottom};
        return {thickest_rule - piece.cell->top, -piece.cell->bottom - thickest_rule};
    }

    // A cell may hold several texts, and be as high as its row for that. In all else that stands
    // side by side, each text has a row of its own.
    void find_rows(const PagePieces& pieces, std::size_t level) {
        const std::vector<PagePieces> parts = parts_at(level, pieces);
        const bool is_row =
            level % 2 != 0 && parts.size() > 1 &&
            std::ranges::any_of(parts, [](const auto& part) { return part.size() == 1; }) &&
            std::ranges::all_of(pieces, [&](const PagePiece& piece) {
                return blocks_[piece.index]->place.kind == TextKind::Cell;
            });
        if (!is_row) {
            for (const PagePieces& part : parts)
                find_rows(part, level + 1);
            return;
        }
        const Rect row = around(pieces);
        for (const PagePiece& piece : pieces)
            pieces_[piece.index].bounds = row;
    }

    PagePieces pieces_;
    std::vector<TextBlock*> blocks_, in_rows_;
    std::vector<std::size_t> figures_, drawn_;  // which of the blocks hold one, or are in a cell
    std::u32string words_;
};

// Around the drawn cells that touch each other. The border between two may be two lines.
std::vector<Rect> drawn_tables(const PageTextLayout& layout, std::uint16_t direction) {
    std::vector<Rect> cells;
    for (const TextBlock& block : layout) {
        if (block.place.cell && block.place.direction == direction)
            cells.push_back(*block.place.cell);
    }
    return joined_areas(cells, 2 * thickest_rule);
}

// Running text is of a table where it stands in a row with others, each of them alone in its
// column. Whole columns are no cells.
bool stands_in_row(const TextPlace& text, const PageTextLayout& layout) {
    const std::size_t level = text.part.size();
    return level % 2 == 0 && std::ranges::none_of(layout, [&](const TextBlock& block) {
               const TextPlace& other = block.place;
               return other.direction == text.direction && other.part.size() > level &&
                      std::equal(text.part.begin(), text.part.end() - 1, other.part.begin());
           });
}

// The one that the text is in or stands beside.
std::optional<Rect> table_around(const TextPlace& place, const std::vector<Rect>& tables) {
    const auto table = std::ranges::find_if(tables, [&](const Rect& drawn) {
        return place.cell ? place.cell->intersected(drawn) == *place.cell
                          : place.lines.back().baseline < drawn.top &&
                                place.lines.front().baseline > drawn.bottom;
    });
    return table == tables.end() ? std::nullopt : std::optional(*table);
}

}  // namespace

void find_table_cells(PageTextLayout& layout) {
    TableSpan counted;
    Arrangement arrangement;
    std::uint16_t direction = 0;
    std::vector<Rect> tables = drawn_tables(layout, direction);
    std::optional<Rect> table;        // that the last ones stand in
    TextKind edge = TextKind::Label;  // of the page, that the last ones stand at
    const auto end = [&] { std::exchange(arrangement, {}).tell(counted); };
    for (TextBlock& block : layout) {
        const TextPlace& place = block.place;
        const bool is_at_edge = place.kind == TextKind::Header || place.kind == TextKind::Footer;
        const bool is_in_row =
            place.kind != TextKind::Cell && !is_at_edge && stands_in_row(place, layout);
        const bool is_text = holds_sentences(place.kind) && !is_in_row;
        if (is_text || place.direction != direction) end();
        if (std::exchange(direction, place.direction) != place.direction)
            tables = drawn_tables(layout, direction);
        if (place.kind == TextKind::Note || place.kind == TextKind::Mark) continue;
        const TextKind own_edge = is_at_edge ? place.kind : TextKind::Label;
        if (std::exchange(edge, own_edge) != own_edge) end();
        if (is_text) continue;
        // Drawn tables end where their lines do: what stands above, below or in another one has
        // columns of its own.
        const std::optional<Rect> own_table = table_around(place, tables);
        if (std::exchange(table, own_table) != own_table) end();
        arrangement.add(block, is_in_row);
    }
    end();
}

}  // namespace orvan::pdf
