/*
 * Groups texts that stand in drawn cells into tables, and moves the rows of a table when its texts
 * grow or shrink. find_drawn_tables joins cells that belong together and notes each table's lines
 * and unusual bands, from which cell_of gives a text its cell. settle_rows works on a table whose
 * cells and lines are already filled in. Heights count upwards, so lines run from high to low and
 * a negative shift goes down.
 */
#include "drawn_tables.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <tuple>

namespace orvan::edit {

namespace {

using Texts = std::vector<const pdf::TextBlock*>;

void find_lines(DrawnTable& table) {
    std::set<double, std::greater<>> edges;
    for (const pdf::TextBlock* text : table.texts)
        edges.insert({text->place.cell->top, text->place.cell->bottom});
    // Each edge is compared with the last line kept, so those within line_width below it become
    // one line at the highest of them.
    for (const double edge : edges) {
        if (table.lines.empty() || table.lines.back() - edge > line_width)
            table.lines.push_back(edge);
    }
}

void find_bands(DrawnTable& table) {
    std::map<std::tuple<double, double, double>, std::uint32_t> rows;
    for (const pdf::TextBlock* text : table.texts) {
        const Rect& cell = *text->place.cell;
        const std::uint32_t row = text->place.in_table ? text->place.in_table->rows.first : 0;
        // The first text of a cell sets its row, and a later one with another row shows that
        // several rows share the cell.
        if (rows.try_emplace({cell.left, cell.top, cell.bottom}, row).first->second != row)
            table.shared.emplace(cell.top, cell.bottom);
    }
    // Here rows were written one after the other, and not cells.
    std::ranges::sort(table.texts, {}, [](const pdf::TextBlock* text) {
        return std::pair(text->id % pdf::next_cell_id, text->id);
    });
    std::map<std::pair<double, double>, std::vector<double>> written;
    for (const pdf::TextBlock* text : table.texts) {
        const Rect& cell = *text->place.cell;
        std::vector<double>& band = written[{cell.top, cell.bottom}];
        if (!band.empty() && band.back() == cell.left) continue;
        // Left edges of 72, 72, 300 are two cells, one after the other. With 72, 300, 72 the
        // writing came back to the first cell, so the band was written across its cells.
        if (std::ranges::find(band, cell.left) != band.end())
            table.bands.emplace(cell.top, cell.bottom);
        band.push_back(cell.left);
    }
}

// Cells that touch, or stand in the same rows of the page, are of one table.
bool join(DrawnTable& table, const DrawnTable& other) {
    const Rect shared = table.place.intersected(other.place);
    const bool are_one = std::min(shared.width(), shared.height()) > -line_width ||
                         table.holds(other.first) || table.holds(other.last) ||
                         other.holds(table.first);
    if (!are_one) return false;
    table.texts.insert(table.texts.end(), other.texts.begin(), other.texts.end());
    table.place = pdf::united(table.place, other.place);
    std::vector<std::uint32_t>&first = table.first, &last = table.last;
    first = std::min(first, other.first);
    last = std::max(last, other.last);
    // Both ends keep the numbers they share and one more, which is where they part: 2, 0, 5 and 2,
    // 3, 1 become 2, 0 and 2, 3.
    const auto differ = std::ranges::mismatch(first, last).in1 - first.begin();
    const auto level = std::min<std::size_t>(differ + 1, std::min(first.size(), last.size()));
    first.resize(level);
    last.resize(level);
    return true;
}

// What the texts of a cell leave free in it.
struct FreeRoom {
    double size = 0;   // of the type
    double above = 0;  // more than others of the table have, which may have pictures there
    double below = 0;
    double spare = 0;  // for further lines

    double all() const { return above + below; }
};

std::vector<FreeRoom> free_rooms(const PagePart& table) {
    std::vector<FreeRoom> rooms;
    for (const PagePart& cell : table.parts) {
        const double size = cell.first_text().place.lines.front().size;
        const double above = cell.cell.top - cell.place.top;
        const double below = cell.place.bottom - pdf::depth_of_type * size - cell.cell.bottom;
        // The margin above, up to half the type size, is kept below as well. Type of size 10 with
        // 4 free above and 30 below has 26 to spare.
        rooms.push_back({size, above, below, below - std::clamp(above, 0.0, 0.5 * size)});
    }
    // What even the fullest cell leaves free is taken as the table's margin and subtracted. The
    // table must have at least one cell.
    const double least_above = std::ranges::min_element(rooms, {}, &FreeRoom::above)->above;
    const double least_below = std::ranges::min_element(rooms, {}, &FreeRoom::below)->below;
    for (FreeRoom& room : rooms) {
        room.above -= least_above;
        room.below -= least_below;
        room.spare += room.above;
    }
    return rooms;
}

// Of the cell's lower edge. One that is high enough for more lines stays as it is, and others grow
// by whole lines.
double needed_shift(const PagePart& table, const std::vector<FreeRoom>& rooms, std::size_t cell) {
    const PagePart& own = table.parts[cell];
    const double top = line_at(table, own.cell.top).shift;
    const double needed = own.end_shift < 0 ? -own.end_shift : rooms[cell].size;
    if (own.end_shift != 0 && rooms[cell].spare >= needed) return top;
    double least = rooms[cell].all();  // that others in its rows have
    for (std::size_t i = 0; i < rooms.size(); ++i) {
        const Rect& other = table.parts[i].cell;
        if (other.top <= own.cell.top && other.bottom >= own.cell.bottom)
            least = std::min(least, rooms[i].all());
    }
    // Room beyond what others in its rows have is used up first. With a growth of 12, 8 free and 3
    // as the least, the edge goes down by 7.
    return top + own.end_shift + rooms[cell].all() - least;
}

// 0 for texts at the top of their cell, 1 at its bottom. Those that fill theirs are like the others
// of their column, or of the table.
double standing(const PagePart& table, const std::vector<FreeRoom>& rooms, std::size_t cell) {
    const double many = static_cast<double>(rooms.size());
    double votes[3] = {};
    for (std::size_t i = 0; i < rooms.size(); ++i) {
        const double free = rooms[i].all(), lower = rooms[i].above - rooms[i].below;
        if (free < 0.5 * rooms[i].size) continue;
        // Room split about evenly means the middle, otherwise the side with less room wins: 2
        // above and 18 below is a text at the top.
        double& vote = votes[std::abs(lower) < 0.5 * free ? 1 : lower < 0 ? 0 : 2];
        const double between = table.parts[i].cell.left - table.parts[cell].cell.left;
        if (i == cell) {
            // The cell itself outvotes all others together, and one of its column outvotes all
            // those outside it. With 4 cells the weights are 16, 4 and 1.
            vote += many * many;
        } else {
            vote += std::abs(between) < line_width ? many : 1;
        }
    }
    // Without any votes the first entry wins, so the text counts as standing at the top.
    return 0.5 * static_cast<double>(std::ranges::max_element(votes) - votes);
}

}  // namespace

bool DrawnTable::holds(const std::vector<std::uint32_t>& part) const {
    const std::vector row(part.begin(), part.begin() + std::min(part.size(), first.size()));
    return first <= row && row <= last;
}

// Between the lines around it.
Rect DrawnTable::cell_of(const PagePart& text) const {
    Rect own = text.text->place.cell.value_or(text.place);
    const std::pair band(own.top, own.bottom);
    if (shared.contains(band)) {
        own.top = text.place.top;
        own.bottom = text.place.bottom;
    }
    Rect cell{own.left, lines.back(), own.right, lines.front()};
    for (const double line : lines) {
        // The lines fall, so the last one that passes is the nearest above. For the bottom,
        // std::max keeps the first that passes.
        if (line > own.top - line_width) cell.top = line;
        if (line < own.bottom + line_width) cell.bottom = std::max(cell.bottom, line);
    }
    if (bands.contains(band)) {
        cell.left = place.left;
        cell.right = place.right;
    }
    return cell;
}

std::vector<DrawnTable> find_drawn_tables(const Texts& texts) {
    std::vector<DrawnTable> tables;
    for (const pdf::TextBlock* text : texts) {
        if (!text->place.cell) continue;
        DrawnTable own{{text}, text->place.part, text->place.part, *text->place.cell};
        const auto is_joined = [&](const DrawnTable& table) { return join(own, table); };
        // Each table taken in makes own larger, so it may now meet one that it missed before. The
        // loop ends when a round takes in none.
        while (std::erase_if(tables, is_joined) > 0) {
        }
        tables.push_back(std::move(own));
    }
    for (DrawnTable& table : tables) {
        find_lines(table);
        find_bands(table);
    }
    return tables;
}

void settle_rows(PagePart& table, double shift) {
    for (PagePart& cell : table.parts)
        settle(cell, 0);  // tells how much it grows
    const std::vector<FreeRoom> rooms = free_rooms(table);
    std::vector<RowLine>& lines = table.lines;
    lines.front().shift = shift;
    // From the top down, as needed_shift reads the shift of the line at the cell's top.
    for (std::size_t i = 1; i < lines.size(); ++i) {
        const double line = lines[i].place;
        double gain = 0;  // where texts get shorter
        for (const PagePart& cell : table.parts) {
            if (cell.cell.bottom == line) gain = std::max(gain, cell.end_shift);
        }
        lines[i].shift = lines[i - 1].shift + gain;
        for (std::size_t j = 0; j < rooms.size(); ++j) {
            const Rect& cell = table.parts[j].cell;
            // A cell that runs past this line has a say only if the line would otherwise rise and
            // take room from it.
            const bool goes_on = cell.bottom < line && cell.top > line;
            if (cell.bottom == line || (goes_on && gain > 0))
                lines[i].shift = std::min(lines[i].shift, needed_shift(table, rooms, j));
        }
    }
    for (std::size_t i = 0; i < rooms.size(); ++i) {
        PagePart& cell = table.parts[i];
        const double top = line_at(table, cell.cell.top).shift;
        // The shift that keeps the text's distance to the lower edge. If the top line stays and
        // the lower one goes down 12, a text of unchanged length in the middle of its cell goes
        // down 6.
        const double bottom = line_at(table, cell.cell.bottom).shift - cell.end_shift;
        settle(cell, top == bottom ? top : std::lerp(top, bottom, standing(table, rooms, i)));
    }
    table.last_line = lines.back().place;
    table.end_shift = lines.back().shift;
}

}  // namespace orvan::edit
