#include <algorithm>
#include <iterator>
#include <optional>
#include <set>
#include <span>
#include <utility>

#include "page_parts.h"

namespace orvan::pdf {

namespace {

constexpr std::size_t most_lines = 2;  // of a text beside cells or above them: addresses have more

std::uint32_t count_of(const std::vector<TableSpan>& spans) {
    return std::ranges::max(spans, {}, &TableSpan::last).last + 1;
}

// Some cells are hardly wider than the lines around them, and some texts reach around others.
Extent between(double one, double other) {
    return {std::min(one, other), std::max(one, other)};
}

// As few lines as possible that go through all texts, ascending: one for each row, or column.
std::vector<double> lines_through(std::vector<Extent> texts) {
    std::ranges::stable_sort(texts, {}, [](const Extent& text) { return text.end - text.begin; });
    std::set<double> found;
    for (const auto& [begin, end] : texts) {
        const auto line = found.lower_bound(begin);
        if (line == found.end() || *line > end) found.insert((begin + end) / 2);
    }
    return {found.begin(), found.end()};
}

std::vector<TableSpan> span_lines(const std::vector<Extent>& texts,
                                  const std::vector<double>& lines) {
    std::vector<TableSpan> spans;
    for (const Extent& text : texts) {
        const auto first = std::ranges::lower_bound(lines, text.begin);
        const auto behind = std::ranges::upper_bound(lines, text.end);
        spans.push_back({static_cast<std::uint32_t>(first - lines.begin()),
                         static_cast<std::uint32_t>(behind - lines.begin() - 1)});
    }
    return spans;
}

// Up to what stands beside each in its rows.
std::vector<Extent> rooms_on(const std::vector<TableSpan>& rows, const std::vector<Extent>& texts) {
    std::vector<std::vector<Extent>> all(count_of(rows));
    for (std::size_t i = 0; i < texts.size(); ++i) {
        for (std::uint32_t row = rows[i].first; row <= rows[i].last; ++row)
            all[row].push_back(texts[i]);
    }
    std::vector<Extent> rooms;
    for (std::size_t i = 0; i < texts.size(); ++i) {
        Extent& room = rooms.emplace_back(Extent{-unlimited, unlimited});
        for (std::uint32_t row = rows[i].first; row <= rows[i].last; ++row) {
            for (const Extent& other : all[row]) {
                if (other.end <= texts[i].begin) room.begin = std::max(room.begin, other.end);
                if (other.begin >= texts[i].end) room.end = std::min(room.end, other.begin);
            }
        }
    }
    return rooms;
}

// What stands below each other, and has a line for itself.
struct CellColumn {
    double line = 0;
    Extent texts{unlimited, -unlimited};
    Extent room{-unlimited, unlimited};  // that all of them have
    // From the first to the last of the rows whose texts tell the edges of their column.
    std::optional<TableSpan> told{};

    // Words may stand at any side of their column.
    bool may_be_of(const CellColumn& other) const {
        return room.begin < other.line && other.line < room.end &&
               !(told && other.told && told->meets(*other.told));
    }
    double distance(const CellColumn& other) const {
        return std::max(texts.begin - other.line, other.line - texts.end);
    }
};

class ColumnSearch {
  public:
    // `are_told`: figures share an edge of their column, and drawn cells are as wide as it.
    ColumnSearch(std::vector<Extent> texts, const std::vector<TableSpan>& rows,
                 const std::vector<bool>& are_told)
        : texts_(std::move(texts)),
          rows_(rows),
          are_told_(are_told),
          lines_(lines_through(texts_)) {}

    std::vector<TableSpan> run() {
        std::vector<CellColumn> columns = read();
        for (std::size_t i = 0; i < columns.size();) {
            const CellColumn* nearest = nullptr;
            for (const std::size_t other : {i + 1, i - 1}) {
                const bool fits = other < columns.size() && columns[i].may_be_of(columns[other]);
                if (fits && (!nearest ||
                             columns[i].distance(columns[other]) < columns[i].distance(*nearest)))
                    nearest = &columns[other];
            }
            if (nearest) {
                join(i, nearest->line);
                columns = read();
            } else {
                ++i;
            }
        }
        return span_lines(texts_, lines_);
    }

  private:
    void join(std::size_t column, double line) {
        const std::vector<TableSpan> spans = span_lines(texts_, lines_);
        for (std::size_t i = 0; i < texts_.size(); ++i) {
            if (spans[i].first == column && spans[i].last == column)
                texts_[i] = {std::min(texts_[i].begin, line), std::max(texts_[i].end, line)};
        }
        lines_.erase(lines_.begin() + static_cast<std::ptrdiff_t>(column));
    }

    std::vector<CellColumn> read() const {
        std::vector<CellColumn> columns;
        for (const double line : lines_)
            columns.push_back({line});
        const std::vector<TableSpan> spans = span_lines(texts_, lines_);
        const std::vector<Extent> rooms = rooms_on(rows_, texts_);
        for (std::size_t i = 0; i < texts_.size(); ++i) {
            if (spans[i].first != spans[i].last) continue;
            CellColumn& own = columns[spans[i].first];
            own.texts = {std::min(own.texts.begin, texts_[i].begin),
                         std::max(own.texts.end, texts_[i].end)};
            own.room = {std::max(own.room.begin, rooms[i].begin),
                        std::min(own.room.end, rooms[i].end)};
            if (!are_told_[i]) continue;
            if (!own.told) own.told = rows_[i];
            own.told->last = std::max(own.told->last, rows_[i].last);
        }
        return columns;
    }

    std::vector<Extent> texts_;
    const std::vector<TableSpan>& rows_;
    const std::vector<bool>& are_told_;
    std::vector<double> lines_;  // one for each column, through its texts
};

// Of texts that follow each other with no running text between them.
class Arrangement {
  public:
    // `is_in_row`: it would be a cell beside one.
    void add(const PagePiece& piece, const Paragraph& paragraph, TextPlace& place, bool is_in_row) {
        if (is_in_row) in_rows_.push_back(&place);
        are_told_.push_back(paragraph.lines.front().shape.content == LineContent::Figure);
        pieces_.push_back(piece);
        pieces_.back().index = places_.size();
        places_.push_back(&place);
    }

    // Counts on from the rows and columns that there are already.
    void tell(bool right_to_left, TableSpan& counted) {
        if (places_.size() < 2) return;
        std::vector<Extent> across, down;
        for (const PagePiece& piece : pieces_) {
            const bool fills_cell = piece.cell && !shares_row(piece);
            across.push_back(fills_cell ? between(piece.cell->left + thickest_rule,
                                                  piece.cell->right - thickest_rule)
                                        : between(piece.bounds.left, piece.bounds.right));
            if (fills_cell) are_told_[piece.index] = true;
        }
        find_rows(PagePieces(pieces_), 0);
        for (const PagePiece& piece : pieces_)
            down.push_back(height_of(piece));
        const std::vector<TableSpan> rows = span_lines(down, lines_through(down));
        const std::vector<TableSpan> columns = ColumnSearch(across, rows, are_told_).run();
        const std::uint32_t last = count_of(columns) - 1;
        auto& [row, column] = counted;
        for (std::size_t i = 0; i < places_.size(); ++i) {
            const TableSpan& own = columns[i];
            const TableSpan read =
                right_to_left ? TableSpan{last - own.last, last - own.first} : own;
            places_[i]->in_table = TableCell{{row + rows[i].first, row + rows[i].last},
                                             {column + read.first, column + read.last}};
        }
        mark_cells();
        mark_headings();
        row += count_of(rows);
        column += last + 1;
    }

  private:
    // What stands beside a cell is one as well. A number alone may stand in front of a paragraph.
    void mark_cells() const {
        for (TextPlace* place : in_rows_) {
            const TableCell& own = *place->in_table;
            const bool is_cell = std::ranges::any_of(places_, [&](const TextPlace* other) {
                return other->kind == TextKind::Cell && other->in_table->rows.meets(own.rows) &&
                       (!holds_sentences(place->kind) ||
                        own.columns.first < other->in_table->columns.first);
            });
            if (is_cell) place->kind = TextKind::Cell;
        }
    }

    // They stand in the row above the first cells, with one above each of these.
    void mark_headings() const {
        const auto row_of = [](const TextPlace* place) { return place->in_table->rows.first; };
        std::vector<TextPlace*> cells, headings;
        for (TextPlace* place : places_) {
            if (place->kind != TextKind::Cell) continue;
            if (cells.empty() || row_of(place) == row_of(cells.front())) cells.push_back(place);
        }
        if (cells.empty()) return;
        for (TextPlace* place : places_) {
            const bool is_above = place->in_table->rows.last + 1 == row_of(cells.front());
            if (is_above && place->kind == TextKind::Label) headings.push_back(place);
        }
        const bool are_short = std::ranges::all_of(
            headings, [](const TextPlace* heading) { return heading->lines.size() <= most_lines; });
        const bool have_all = std::ranges::all_of(cells, [&](const TextPlace* cell) {
            return std::ranges::any_of(headings, [&](const TextPlace* heading) {
                return heading->in_table->columns.meets(cell->in_table->columns);
            });
        });
        if (headings.size() < 2 || !are_short || !have_all) return;
        for (TextPlace* heading : headings)
            heading->kind = TextKind::Cell;
    }

    // Whether others stand beside it in its cell.
    bool shares_row(const PagePiece& piece) const {
        return std::ranges::any_of(pieces_, [&](const PagePiece& other) {
            return piece.index != other.index && other.cell == piece.cell &&
                   other.bounds.bottom < piece.bounds.top && other.bounds.top > piece.bounds.bottom;
        });
    }

    // As high as its cell, unless that holds others.
    Extent height_of(const PagePiece& piece) const {
        const bool shares_cell = std::ranges::any_of(pieces_, [&](const PagePiece& other) {
            return piece.index != other.index && other.cell == piece.cell;
        });
        if (!piece.cell || shares_cell) return between(-piece.bounds.top, -piece.bounds.bottom);
        return between(thickest_rule - piece.cell->top, -piece.cell->bottom - thickest_rule);
    }

    // A cell may hold several texts, and be as high as its row for that. In all else that stands
    // side by side, each text has a row of its own.
    void find_rows(const PagePieces& pieces, std::size_t level) {
        const std::vector<PagePieces> parts = parts_at(level, pieces);
        const auto is_cell = [&](const PagePiece& piece) {
            return places_[piece.index]->kind == TextKind::Cell;
        };
        const auto may_be_cell = [&](const PagePiece& piece) {
            return is_cell(piece) || (!piece.is_running && piece.lines <= most_lines);
        };
        const auto is_alone = [level](const PagePieces& part) {
            return part.size() == 1 && part.front().part.size() == level + 1;
        };
        const bool is_row =
            level % 2 != 0 && parts.size() > 1 && std::ranges::any_of(parts, is_alone) &&
            std::ranges::any_of(pieces, is_cell) && std::ranges::all_of(pieces, may_be_cell);
        if (!is_row) {
            for (const PagePieces& part : parts)
                find_rows(part, level + 1);
            return;
        }
        Rect row = around(pieces);
        for (const PagePiece& piece : pieces) {  // some may reach over several
            if (piece.cell) row.bottom = std::max(row.bottom, piece.cell->bottom);
        }
        for (const PagePiece& piece : pieces) {
            pieces_[piece.index].bounds = row;
            places_[piece.index]->kind = TextKind::Cell;
        }
    }

    PagePieces pieces_;
    std::vector<TextPlace*> places_, in_rows_;
    std::vector<bool> are_told_;
};

// Running text is of a table where it stands in a row with others, each of them alone in its
// column. Whole columns are no cells.
bool is_alone(const std::vector<TextPlace>& places, std::size_t text) {
    const std::span part = places[text].part;
    const auto is_alike = [&](std::size_t beside) {
        const std::span other = beside < places.size() ? places[beside].part : part;
        return other.size() == part.size() ||
               std::ranges::mismatch(part, other).in1 < std::prev(part.end());
    };
    return !part.empty() && part.size() % 2 == 0 && is_alike(text - 1) && is_alike(text + 1);
}

// The drawn one that the text is in or stands beside.
std::optional<Rect> table_around(const PagePiece& piece, const std::vector<Rect>& tables) {
    const auto table = std::ranges::find_if(tables, [&](const Rect& drawn) {
        return piece.cell ? piece.cell->intersected(drawn) == *piece.cell
                          : piece.bounds.bottom < drawn.top && piece.bounds.top > drawn.bottom;
    });
    return table == tables.end() ? std::nullopt : std::optional(*table);
}

}  // namespace

void find_table_cells(const PagePieces& pieces, const std::vector<Paragraph>& paragraphs,
                      bool right_to_left, std::vector<TextPlace>& places, TableSpan& counted) {
    std::vector<Rect> cells;
    for (const PagePiece& piece : pieces)
        if (piece.cell) cells.push_back(*piece.cell);
    const std::vector<Rect> tables = joined_areas(cells, 2 * thickest_rule);
    Arrangement arrangement;
    std::optional<Rect> table;        // that the last ones stand in
    TextKind edge = TextKind::Label;  // of the page, that the last ones stand at
    const auto end = [&] { std::exchange(arrangement, {}).tell(right_to_left, counted); };
    for (std::size_t i = 0; i < places.size(); ++i) {
        TextPlace& place = places[i];
        const bool is_at_edge = place.kind == TextKind::Header || place.kind == TextKind::Footer;
        const bool is_in_row = is_alone(places, i);
        const bool is_text = holds_sentences(place.kind) && !is_in_row;
        if (is_text) end();
        if (place.kind == TextKind::Note || place.kind == TextKind::Mark) continue;
        const TextKind own_edge = is_at_edge ? place.kind : TextKind::Label;
        if (std::exchange(edge, own_edge) != own_edge) end();
        if (is_text) continue;
        // Drawn tables end where their lines do: what stands above, below or in another one has
        // columns of its own.
        const std::optional<Rect> own = table_around(pieces[i], tables);
        if (std::exchange(table, own) != own) end();
        arrangement.add(pieces[i], paragraphs[i], place, is_in_row);
    }
    end();
}

}  // namespace orvan::pdf
