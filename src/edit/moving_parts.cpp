#include "moving_parts.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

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
    part.end = last.baseline - 0.25 * last.size;
    part.last_line = last.baseline;
    if (place.cell) {
        part.place.left = std::min(part.place.left, place.cell->left);
        part.place.right = std::max(part.place.right, place.cell->right);
        // Its border may be two lines, and its place is that of the lower one.
        part.end = place.cell->bottom + pdf::thickest_rule + 1;
    }
    return part;
}

void add(PagePart& page, const pdf::TextBlock& text) {
    PagePart* part = &page;
    for (const std::uint32_t number : text.place.part) {
        if (part->parts.empty() || part->parts.back().number != number) {
            PagePart next;
            next.number = number;
            next.has_columns = !part->has_columns;
            part->parts.push_back(std::move(next));
        }
        part = &part->parts.back();
    }
    part->has_columns = true;  // what no straight line parts is side by side
    part->parts.push_back(part_of(text));
}

const std::optional<Rect>& cell_of(const PagePart& part) {
    return part.text ? part.text->place.cell : cell_of(part.parts.back());
}

// A cell may reach over several rows: only what is below it follows it. Those that it has a text in
// do as well.
bool is_beside(const PagePart& cell, const PagePart& row) {
    const std::optional<Rect>& place = cell_of(cell);
    return place && place->bottom < row.place.top &&
           std::ranges::find(row.parts, place, cell_of) == row.parts.end();
}

void measure(PagePart& part, std::vector<PagePart*>& texts) {
    if (part.text) return texts.push_back(&part);
    part.place = {unlimited, unlimited, -unlimited, -unlimited};
    for (PagePart& own : part.parts) {
        own.around = &part;
        measure(own, texts);
        part.place = pdf::united(part.place, own.place);
    }
    for (std::size_t i = 1; i < part.parts.size() && !part.has_columns; ++i) {
        PagePart& above = part.parts[i - 1];
        const Rect& row = part.parts[i].place;
        if (above.end >= row.top) continue;
        // One of its cells reaches over both: it ends with the others.
        above.end = unlimited;
        for (const PagePart& cell : above.parts) {
            if (cell.end > row.top) above.end = std::min(above.end, cell.end);
        }
        if (above.end == unlimited) above.end = row.top;
    }
    part.end = std::ranges::min_element(part.parts, {}, &PagePart::end)->end;
}

void settle(PagePart& part, double shift) {
    constexpr double least = 0.5;  // points
    part.shift = std::abs(shift) < least ? 0 : shift;
    part.end_shift = part.shift + part.growth;
    if (part.text) return;
    double before = unlimited, now = unlimited;  // the lowest line above
    std::vector<const PagePart*> beside;         // what may still reach down beside the next row
    const auto pass = [&](auto begin) {
        for (auto own = begin; own != beside.end(); ++own) {
            before = std::min(before, (*own)->last_line);
            now = std::min(now, (*own)->last_line + (*own)->end_shift);
        }
        beside.erase(begin, beside.end());
    };
    for (PagePart& own : part.parts) {
        pass(std::partition(beside.begin(), beside.end(), [&](const PagePart* cell) {
            return part.has_columns || is_beside(*cell, own);
        }));
        settle(own, before == unlimited ? shift : now - before + own.room_given);
        if (own.text) beside.push_back(&own);
        for (const PagePart& cell : own.parts)
            beside.push_back(&cell);
    }
    pass(beside.begin());
    part.last_line = before;
    part.end_shift = now - before;
}

bool moves_as_one(const PagePart& part) {
    return part.end_shift == part.shift && part.line_shifts.empty() &&
           std::ranges::all_of(part.parts, [&](const PagePart& own) {
               return own.shift == part.shift && moves_as_one(own);
           });
}

// From the top down, and side by side.
void find_areas(const PagePart& part, Rect area, std::vector<MovedArea>& areas) {
    const auto add = [&](const Rect& place, double shift) {
        const bool goes_on = !areas.empty() && areas.back().shift == shift &&
                             areas.back().place.left == place.left &&
                             areas.back().place.right == place.right && !areas.back().is_changed;
        if (goes_on) {
            areas.back().place.bottom = place.bottom;
        } else if (!place.empty()) {
            areas.push_back({place, shift});
        }
    };
    const auto cut = [&](double end) {
        const double bottom = std::clamp(end, area.bottom, area.top);
        return Rect{area.left, bottom, area.right, std::exchange(area.top, bottom)};
    };
    if (moves_as_one(part)) return add(area, part.shift);
    if (part.text) {
        // Some programs draw the marks in front of items.
        for (std::size_t line = 0; line < part.line_shifts.size(); ++line) {
            areas.push_back({cut(part.text->place.lines[line].baseline),
                             part.shift + part.line_shifts[line], true});
        }
        areas.push_back({area, part.shift, true});
        return;
    }
    if (!part.has_columns) {
        // A gap belongs to the row below it.
        for (const PagePart& row : part.parts)
            find_areas(row, cut(row.end), areas);
        return add(area, part.end_shift);
    }
    std::vector<const PagePart*> columns;
    for (const PagePart& column : part.parts)
        columns.push_back(&column);
    std::ranges::sort(columns, {}, [](const PagePart* column) { return column->place.left; });
    Rect rest = cut(part.end);
    const auto cut_column = [&](double right) {
        return Rect{std::exchange(rest.left, right), rest.bottom, right, rest.top};
    };
    for (std::size_t i = 1; i < columns.size(); ++i) {
        const double end = columns[i - 1]->place.right, gap = columns[i]->place.left - end;
        find_areas(*columns[i - 1], cut_column(end + 0.4 * gap), areas);
        add(cut_column(end + 0.6 * gap), part.shift);  // a line between them
    }
    find_areas(*columns.back(), rest, areas);
    add(area, part.end_shift);
}

}  // namespace

TextZone zone_of(const pdf::TextPlace& place) {
    constexpr TextKind fixed[] = {TextKind::Note, TextKind::Mark, TextKind::Header,
                                  TextKind::Footer};
    const bool is_fixed = std::ranges::find(fixed, place.kind) != std::end(fixed);
    return {place.direction, is_fixed ? place.kind : TextKind::Running};
}

std::vector<PagePart*> rows_below(const PagePart& part) {
    std::vector<PagePart*> rows;
    for (const PagePart* own = &part; own->around; own = own->around) {
        if (own->around->has_columns) continue;
        for (PagePart& row : own->around->parts) {
            if (&row > own) rows.push_back(&row);
        }
    }
    return rows;
}

MovingParts::MovingParts(const pdf::PageTextLayout& layout, const TextZone& zone) : zone_(zone) {
    for (const pdf::TextBlock& text : layout) {
        const TextZone own = zone_of(text.place);
        const bool makes_way =
            zone.kind != TextKind::Footer && own == TextZone{zone.direction, TextKind::Running};
        if (own == zone || makes_way) add(page_, text);
    }
    if (page_.parts.empty()) return;
    measure(page_, texts_);
}

PagePart* MovingParts::find(const pdf::TextBlock& text) const {
    const auto found = std::ranges::find(texts_, &text, &PagePart::text);
    return found == texts_.end() ? nullptr : *found;
}

// A cell may be high enough for more lines: one that reaches over several rows often is. Others
// grow by whole lines, or not at all.
void MovingParts::lengthen(PagePart& text, double growth) const {
    text.growth = growth;
    const pdf::TextPlace& own = text.text->place;
    if (!own.cell || !own.in_table || growth > 0) return;
    const bool has_others_below = std::ranges::any_of(rows_below(text), [&](const PagePart* row) {
        return cell_of(*row) == own.cell ||
               std::ranges::find(row->parts, own.cell, cell_of) != row->parts.end();
    });
    if (has_others_below) return;
    const double size = own.lines.front().size;
    const double above = std::clamp(own.cell->top - text.place.top, 0.0, 0.5 * size);
    const double lowest = own.cell->bottom + above + pdf::depth_of_type * size;
    const double last_line = text.last_line + growth;
    if (last_line < lowest && own.in_table->rows.first == own.in_table->rows.last) return;
    text.last_line = std::min(text.last_line, lowest);
    text.growth = std::min(last_line, lowest) - text.last_line;
}

void MovingParts::settle() {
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
    return shift_at({note.left, note.top - 0.5 * text.place.lines.front().size});
}

double MovingParts::shift_at(Point place) const {
    const auto area = std::ranges::find_if(areas_, [&](const MovedArea& one) {
        return place.x >= one.place.left && place.x <= one.place.right &&
               place.y >= one.place.bottom && place.y <= one.place.top;
    });
    return area == areas_.end() ? page_.end_shift : area->shift;  // also what is nowhere
}

}  // namespace orvan::edit
