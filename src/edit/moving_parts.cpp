/*
 * Works out how far each piece of a page moves when texts on it grow or shrink. Blocks go into a
 * tree in which rows and columns alternate, with the cells of drawn tables in between, and the
 * finished tree is measured once. Settling passes the change in height of one row on to the next,
 * and has to be done again after a growth changes. It ends by covering the page with areas of one
 * shift each, in which anything else on the page can be looked up. Negative shifts go down the
 * page.
 */
#include "moving_parts.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>
#include <limits>
#include <ranges>
#include <set>
#include <utility>

#include "drawn_tables.h"
#include "pdf/text/grid/drawn_shapes.h"

namespace orvan::edit {

namespace {

using pdf::TextKind;

constexpr double unlimited = std::numeric_limits<double>::infinity();

PagePart part_of(const pdf::TextBlock& text) {
    const pdf::TextPlace& place = text.place;
    const pdf::LinePlace& first = place.lines.front();
    const pdf::LinePlace& last = place.lines.back();
    const pdf::Edges letters = pdf::edges_of(place.lines).turned(text.right_to_left);
    PagePart part;
    part.text = &text;
    part.place = {letters.left, last.baseline, letters.right,
                  first.baseline + pdf::height_of_type * first.size};
    // A quarter of the type size takes in what hangs below the baseline: with size 12 and a last
    // baseline of 500, the block ends at 497.
    part.end = last.baseline - 0.25 * last.size;
    part.last_line = last.baseline;
    return part;
}

PagePart& part_with(PagePart& around, std::uint32_t number, bool has_columns) {
    // Only the last part is looked at, so the texts of one part have to come one after another; a
    // number that returns later starts a second part.
    if (around.parts.empty() || around.parts.back().number != number) {
        PagePart next;
        next.number = number;
        next.has_columns = has_columns;
        around.parts.push_back(std::move(next));
    }
    return around.parts.back();
}

// Texts between the same lines of the table, one below the other, are in one cell.
PagePart& cell_with(PagePart& table, const Rect& place) {
    const auto is_same = [&](const PagePart& cell) {
        return cell.cell.top == place.top && cell.cell.bottom == place.bottom &&
               !cell.cell.intersected(place).empty();
    };
    auto cell = std::ranges::find_if(table.parts, is_same);
    if (cell == table.parts.end()) {
        cell = table.parts.insert(cell, PagePart());
        cell->cell = place;
    }
    cell->cell = pdf::united(cell->cell, place);
    return *cell;
}

void add(PagePart& page, const pdf::TextBlock& text, const DrawnTable* table) {
    PagePart own = part_of(text);
    PagePart* part = &page;
    // Numbers at even levels count rows and those at odd levels columns: {2, 0, 1} leads to row 2
    // of the page, column 0 in it and row 1 in that. Where the path reaches a drawn table, a part
    // for the table and one for the cell come in between, and the path goes on inside the cell.
    for (std::size_t level = 0; level < text.place.part.size(); ++level) {
        const bool are_columns = level % 2 != 0;
        if (table && level + 1 == table->first.size()) {
            part = &part_with(*part, table->first.back(), true);
            for (std::size_t i = part->lines.size(); i < table->lines.size(); ++i)
                part->lines.push_back({table->lines[i]});
            part = &cell_with(*part, table->cell_of(own));
            part->has_columns = are_columns;
        }
        part = &part_with(*part, text.place.part[level], !are_columns);
    }
    part->has_columns = true;  // what no straight line parts is side by side
    part->parts.push_back(std::move(own));
}

// Rows of labels or cards all have one height, whatever they hold: as much as the highest of them
// there is room for in each.
void find_fixed_rows(std::vector<PagePart>& rows) {
    constexpr std::size_t fewest = 3;
    if (rows.size() < fewest) return;
    const auto pitch = [&](std::size_t row) {
        return rows[row - 1].place.top - rows[row].place.top;
    };
    for (std::size_t row = 2; row < rows.size(); ++row) {
        if (std::abs(pitch(row) - pitch(1)) > pdf::same_place) return;
    }
    const auto height_of = [](const PagePart& row) { return row.place.height(); };
    const auto [lowest, highest] = std::ranges::minmax(rows | std::views::transform(height_of));
    const double size = rows[0].first_text().place.lines.front().size;
    // No fixed height is assumed if the highest row fills the pitch, or if heights differ by no
    // more than one type size. With heights 12, 36 and 24, pitch 50 and size 10, the rows get 24,
    // 0 and 12 of room.
    if (highest >= pitch(1) || highest - lowest <= size) return;
    for (PagePart& row : rows)
        row.room_below = highest - height_of(row);
}

// Children are measured first, since the place and end of a part come from theirs. The pointers
// kept here lead into the vectors of the tree, so no part may be added afterwards. A part without
// text or lines needs at least one child to take its end from.
void measure(PagePart& part, std::vector<PagePart*>& texts, std::vector<const PagePart*>& tables) {
    if (part.text) return texts.push_back(&part);
    if (!part.lines.empty()) tables.push_back(&part);
    part.place = {unlimited, unlimited, -unlimited, -unlimited};
    for (PagePart& own : part.parts) {
        own.around = &part;
        measure(own, texts, tables);
        part.place = pdf::united(part.place, own.place);
        if (part.lines.empty()) continue;
        part.place.left = std::min(part.place.left, own.cell.left);
        part.place.right = std::max(part.place.right, own.cell.right);
    }
    if (!part.has_columns && part.lines.empty()) find_fixed_rows(part.parts);
    part.end = part.lines.empty() ? std::ranges::min_element(part.parts, {}, &PagePart::end)->end
                                  : part.lines.back().place - pdf::thickest_rule;
}

// Whether all its texts stand in one row of a table.
bool stands_in(const PagePart& part, const pdf::TableSpan& row) {
    if (part.text) return part.text->place.in_table && part.text->place.in_table->rows == row;
    return std::ranges::all_of(part.parts,
                               [&](const PagePart& own) { return stands_in(own, row); });
}

// Cells side by side.
bool is_table_row(const PagePart& part) {
    const std::optional<pdf::TableCell>& first = part.first_text().place.in_table;
    return part.has_columns && part.parts.size() > 1 && first && stands_in(part, first->rows) &&
           std::ranges::any_of(part.parts, [](const PagePart& cell) {
               return cell.first_text().place.kind == TextKind::Cell;
           });
}

// Whether two cells of one are set like two of the other.
bool have_same_columns(const PagePart& row, const PagePart& other) {
    const auto are_near = [](double a, double b) { return std::abs(a - b) < pdf::same_place; };
    return std::ranges::count_if(row.parts, [&](const PagePart& cell) {
               return std::ranges::any_of(other.parts, [&](const PagePart& next) {
                   return are_near(cell.place.left, next.place.left) ||
                          are_near(cell.place.right, next.place.right);
               });
           }) > 1;
}

// 0 for texts at the top of their row, 1 at its bottom, as those are that leave room in the rows
// around this one.
double standing_in(const PagePart& row) {
    // Each cell that leaves more than half a type size free has a vote. In size 12, 10 points
    // above and 10 below count as middle, since they differ by less than 3; 2 above and 18 below
    // count as top. A tie goes to the higher position, and without votes the result is 0.
    int votes[3] = {};
    for (const PagePart& other : row.around->parts) {
        if (!is_table_row(other) || !have_same_columns(row, other)) continue;
        const double size = other.first_text().place.lines.front().size;
        for (const PagePart& cell : other.parts) {
            const double above = other.place.top - cell.place.top;
            const double below = cell.place.bottom - other.place.bottom;
            if (above + below > size / 2)
                ++votes[std::abs(above - below) < size / 4 ? 1 : above < below ? 0 : 2];
        }
    }
    return 0.5 * static_cast<double>(std::ranges::max_element(votes) - votes);
}

// Moves the cells of a row that has got higher or lower to where they stand in it.
void settle_cells(PagePart& row) {
    const double standing = row.around ? standing_in(row) : 0;
    if (standing == 0) return;
    const auto height_of = [](const PagePart& cell) {
        return cell.place.height() + cell.shift - cell.end_shift;
    };
    const double height = std::ranges::max(row.parts | std::views::transform(height_of));
    for (PagePart& cell : row.parts) {
        // Only the change in free room counts. A 12 point cell in the middle of a 24 point row had
        // 12 free; when the row gets 48 high it has 36, and the cell goes down by 0.5 * (36 - 12)
        // = 12.
        const double room = height - height_of(cell),
                     former = row.place.height() - cell.place.height();
        settle(cell, row.shift - standing * (room - former));
    }
}

bool moves_as_one(const PagePart& part) {
    return part.end_shift == part.shift && part.line_shifts.empty() &&
           std::ranges::all_of(part.parts, [&](const PagePart& own) {
               return own.shift == part.shift && moves_as_one(own);
           });
}

void add_area(std::vector<MovedArea>& areas, const Rect& place, double shift) {
    // Joining changes only the bottom of the last area, so callers have to go from the top down.
    // Areas of changed texts stay separate even when the shift is the same.
    const bool goes_on = !areas.empty() && areas.back().shift == shift &&
                         areas.back().place.left == place.left &&
                         areas.back().place.right == place.right && !areas.back().is_changed;
    if (goes_on) {
        areas.back().place.bottom = place.bottom;
    } else if (!place.empty()) {
        areas.push_back({place, shift});
    }
}

// What is above this in the area.
Rect cut_off(Rect& area, double end) {
    // An end above the area gives an empty strip and leaves the area as it was; one below it takes
    // everything. Neither turns a rectangle upside down.
    const double bottom = std::clamp(end, area.bottom, area.top);
    return {area.left, bottom, area.right, std::exchange(area.top, bottom)};
}

void find_areas(const PagePart& part, Rect area, std::vector<MovedArea>& areas);

// Texts move in their cells, and all else with the lines between the rows.
void find_table_areas(const PagePart& table, Rect area, std::vector<MovedArea>& areas) {
    std::vector<const PagePart*> cells;
    std::set<double> edges{area.left, area.right};
    for (const PagePart& cell : table.parts) {
        cells.push_back(&cell);
        for (const double edge : {cell.cell.left, cell.cell.right})
            edges.insert(std::clamp(edge, area.left, area.right));
    }
    std::ranges::sort(cells, std::greater(), [](const PagePart* cell) { return cell->cell.top; });
    for (auto right = std::next(edges.begin()); right != edges.end(); ++right) {
        Rect rest{*std::prev(right), area.bottom, *right, area.top};
        const auto cut_rows = [&](double end) {  // of empty cells
            // The ground above a line moves with the line before it. The cut is made one thickest
            // rule above the line, which leaves the line itself to the next area. Lines already
            // passed cut off only empty pieces, so starting from the first again does no harm.
            for (std::size_t i = 1; i < table.lines.size() && table.lines[i].place >= end; ++i)
                add_area(areas, cut_off(rest, table.lines[i].place + pdf::thickest_rule),
                         table.lines[i - 1].shift);
        };
        for (const PagePart* cell : cells) {
            const Rect& place = cell->cell;
            if (place.left >= rest.right || place.right <= rest.left) continue;
            const double white = 0.25 * cell->first_text().place.lines.front().size;
            cut_rows(place.top);
            add_area(areas, cut_off(rest, cell->place.top + white),
                     line_at(table, place.top).shift);
            find_areas(*cell, cut_off(rest, cell->place.bottom - white), areas);
            add_area(areas, cut_off(rest, place.bottom), line_at(table, place.bottom).shift);
        }
        cut_rows(table.lines.back().place);
        add_area(areas, rest, table.end_shift);
    }
}

// From the top down, and side by side.
void find_areas(const PagePart& part, Rect area, std::vector<MovedArea>& areas) {
    if (moves_as_one(part)) return add_area(areas, area, part.shift);
    if (!part.lines.empty()) return find_table_areas(part, area, areas);
    if (part.text) {
        // Some programs draw the marks in front of items.
        for (std::size_t line = 0; line < part.line_shifts.size(); ++line) {
            // Each area reaches down to the old baseline, so `line_shifts` must not have more
            // entries than the block had lines. What is left below moves with the block.
            areas.push_back({cut_off(area, part.text->place.lines[line].baseline),
                             part.shift + part.line_shifts[line], true});
        }
        areas.push_back({area, part.shift, true});
        return;
    }
    if (!part.has_columns) {
        // A gap belongs to the row below it.
        for (const PagePart& row : part.parts)
            find_areas(row, cut_off(area, row.end), areas);
        return add_area(areas, area, part.end_shift);
    }
    std::vector<const PagePart*> columns;
    for (const PagePart& column : part.parts)
        columns.push_back(&column);
    std::ranges::sort(columns, {}, [](const PagePart* column) { return column->place.left; });
    Rect rest = cut_off(area, part.end);
    const auto add_column = [&](const PagePart& column, double right) {
        Rect own{std::exchange(rest.left, right), rest.bottom, right, rest.top};
        // A line above the row stays there when the column moves within it.
        const double white = 0.25 * column.first_text().place.lines.front().size;
        if (column.shift != part.shift)
            add_area(areas, cut_off(own, column.place.top + white), part.shift);
        find_areas(column, own, areas);
    };
    for (std::size_t i = 1; i < columns.size(); ++i) {
        // The gap is shared 40, 20 and 40 percent. If one column ends at 200 and the next begins
        // at 250, the first reaches to 220, the strip up to 230 moves with the row, and the next
        // column takes over there.
        const double end = columns[i - 1]->place.right, gap = columns[i]->place.left - end;
        add_column(*columns[i - 1], end + 0.4 * gap);
        const double left = std::exchange(rest.left, end + 0.6 * gap);
        // A line between them.
        add_area(areas, {left, rest.bottom, rest.left, rest.top}, part.shift);
    }
    add_column(*columns.back(), rest.right);
    add_area(areas, area, part.end_shift);
}

}  // namespace

TextZone zone_of(const pdf::TextPlace& place) {
    constexpr TextKind fixed[] = {TextKind::Note, TextKind::Mark, TextKind::Header,
                                  TextKind::Footer};
    const bool is_fixed = std::ranges::find(fixed, place.kind) != std::end(fixed);
    return {place.direction, is_fixed ? place.kind : TextKind::Running};
}

const RowLine& line_at(const PagePart& table, double place) {
    return *std::ranges::find(table.lines, place, &RowLine::place);
}

void settle(PagePart& part, double shift) {
    constexpr double least = 0.5;  // points
    part.shift = std::abs(shift) < least ? 0 : shift;
    part.end_shift = part.shift + part.growth;
    if (part.text) return;
    if (!part.lines.empty()) return settle_rows(part, part.shift);
    // Of columns that end at 500 and 400, the first can grow by 30 to 470 and nothing below moves,
    // as the lowest line is still at 400. If the second grows by 12, the lowest line goes to 388
    // and what follows moves by -12.
    double before = unlimited, now = unlimited;  // the lowest line above
    for (PagePart& own : part.parts) {
        const bool is_first = part.has_columns || before == unlimited;
        // This has to come before the child's `last_line` and `end_shift` are read, since for a
        // child with parts of its own they are set in this call.
        settle(own, is_first ? shift : now - before + own.room_given);
        before = std::min(before, own.last_line);
        double growth = own.end_shift - own.shift;
        // Room takes up growth first: with 20 of it, 12 more points move nothing and 30 move the
        // rows below by 10. The limit of 0 keeps the height of the row when its text shrinks.
        if (own.room_below) growth = std::min(growth + *own.room_below, 0.0);
        now = std::min(now, own.last_line + own.shift + growth);
    }
    part.last_line = before;
    part.end_shift = now - before;
    if (is_table_row(part) && part.end_shift != part.shift) settle_cells(part);
}

std::vector<PagePart*> rows_below(const PagePart& part) {
    std::vector<PagePart*> rows;
    // Climbs to the page and takes the later rows wherever parts are stacked. Columns alongside
    // are passed over, and so are other cells of a drawn table, whose part is marked as having
    // columns. Addresses tell the order because siblings lie in one vector.
    for (const PagePart* own = &part; own->around; own = own->around) {
        if (own->around->has_columns) continue;
        for (PagePart& row : own->around->parts) {
            if (&row > own) rows.push_back(&row);
        }
    }
    return rows;
}

MovingParts::MovingParts(const pdf::PageTextLayout& layout, const TextZone& zone) : zone_(zone) {
    std::vector<const pdf::TextBlock*> texts;
    for (const pdf::TextBlock& text : layout) {
        const TextZone own = zone_of(text.place);
        // Running text of the same direction joins the tree of notes, marks and headers so that it
        // is pushed along by them. It stays out of a footer's tree.
        const bool makes_way =
            zone.kind != TextKind::Footer && own == TextZone{zone.direction, TextKind::Running};
        if (own == zone || makes_way) texts.push_back(&text);
    }
    if (texts.empty()) return;
    const std::vector<DrawnTable> tables = find_drawn_tables(texts);
    for (const pdf::TextBlock* text : texts) {
        const auto table = std::ranges::find_if(
            tables, [&](const DrawnTable& drawn) { return drawn.holds(text->place.part); });
        add(page_, *text, table == tables.end() ? nullptr : &*table);
    }
    measure(page_, texts_, tables_);
}

PagePart* MovingParts::find(const pdf::TextBlock& text) const {
    const auto found = std::ranges::find(texts_, &text, &PagePart::text);
    return found == texts_.end() ? nullptr : *found;
}

void MovingParts::settle() {
    // The first run tells how far the end would sink. If a footer gets 12 points higher, its end
    // moves by -12; the second run starts at 12, and the last line stays where it was.
    edit::settle(page_, 0);
    // Notes at the foot of the page stand on it, and grow upwards.
    if (zone_.kind == TextKind::Footer) edit::settle(page_, -page_.end_shift);
    areas_.clear();
    find_areas(page_, {-unlimited, -unlimited, unlimited, unlimited}, areas_);
}

double MovingParts::shift_of(const pdf::TextBlock& text) const {
    if (const PagePart* part = find(text)) return part->shift;
    if (zone_of(text.place) != TextZone{zone_.direction, TextKind::Note}) return 0;
    // Goes with what it begins beside.
    const Rect note = part_of(text).place;
    // The point lies half a type size below the top of the note, so it falls on its first line and
    // not in the gap above.
    return shift_at({note.left, note.top - 0.5 * text.place.lines.front().size});
}

double MovingParts::shift_at(Point place) const {
    // Borders belong to both areas that meet there. The first in the list wins, which is the upper
    // of two stacked ones.
    const auto area = std::ranges::find_if(areas_, [&](const MovedArea& one) {
        return place.x >= one.place.left && place.x <= one.place.right &&
               place.y >= one.place.bottom && place.y <= one.place.top;
    });
    return area == areas_.end() ? page_.end_shift : area->shift;  // also what is nowhere
}

// An empty result means that no line of a table is there, while 0 means that there is one and it
// stays.
std::optional<double> MovingParts::line_shift(Point edge) const {
    for (const PagePart* table : tables_) {
        if (edge.x < table->place.left || edge.x > table->place.right) continue;
        for (const RowLine& line : table->lines) {
            if (std::abs(line.place - edge.y) <= line_width) return line.shift;
        }
    }
    return std::nullopt;
}

}  // namespace orvan::edit
