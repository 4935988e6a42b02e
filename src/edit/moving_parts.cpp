#include "moving_parts.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>
#include <map>
#include <span>

#include "pdf/text/grid/drawn_shapes.h"

namespace orvan::edit {

namespace {

constexpr double unlimited = std::numeric_limits<double>::infinity();

// Around the lines of a table: a cell's border may be two, and its place is that of the lower one.
constexpr double border = pdf::thickest_rule + 1;

bool is_fixed(pdf::TextKind kind) {
    constexpr pdf::TextKind fixed[] = {pdf::TextKind::Note, pdf::TextKind::Mark,
                                       pdf::TextKind::Header, pdf::TextKind::Footer};
    return std::ranges::find(fixed, kind) != std::end(fixed);
}

Edges united(const Edges& a, const Edges& b) {
    return {std::min(a.left, b.left), std::max(a.right, b.right)};
}

PagePart part_of(const pdf::TextBlock& text, bool ends_cell = false) {
    const pdf::TextPlace& place = text.place;
    const pdf::LinePlace& first = place.lines.front();
    const pdf::LinePlace& last = place.lines.back();
    const Edges letters = pdf::edges_of(place.lines).turned(text.right_to_left);
    const Edges column =
        place.cell ? Edges{place.cell->left, place.cell->right}
                   : Edges{place.column_left, place.column_right}.turned(text.right_to_left);
    PagePart part;
    part.text = &text;
    part.place = {letters.left, last.baseline, letters.right,
                  first.baseline + pdf::height_of_type * first.size};
    part.column = united(letters, {column.left - 1, column.right + 1});
    if (ends_cell) part.cell = place.cell;
    part.end = part.cell ? part.cell->bottom - border : last.baseline - 0.25 * last.size;
    part.foot = part.cell ? part.cell->bottom + border : part.end;
    part.last_line = part.new_last_line = last.baseline;
    return part;
}

void add(PagePart& page, const pdf::TextBlock& text, bool ends_cell) {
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
    part->has_columns = false;  // no straight line parts several texts
    part->parts.push_back(part_of(text, ends_cell));
}

void measure(PagePart& part);

// A cell may reach over several rows. It stands beside these, and only what is below it follows.
void part_high_cells(PagePart& page) {
    std::vector<PagePart>& rows = page.parts;
    for (std::size_t i = 0; i + 1 < rows.size(); ++i) {
        const auto is_beside = [](const PagePart& cell, const PagePart& row) {
            return cell.cell && cell.cell->bottom < row.place.bottom;
        };
        std::vector<PagePart>& cells = rows[i].parts;
        const auto high = std::ranges::stable_partition(
            cells, [&](const PagePart& cell) { return !is_beside(cell, rows[i + 1]); });
        if (high.empty()) continue;
        const auto begin = rows.begin() + static_cast<std::ptrdiff_t>(i);
        const auto end = std::find_if(begin + 1, rows.end(), [&](const PagePart& row) {
            return std::ranges::none_of(high,
                                        [&](const PagePart& cell) { return is_beside(cell, row); });
        });
        PagePart beside, all;
        all.has_columns = true;
        all.parts.emplace_back();
        std::ranges::move(high, std::back_inserter(all.parts));
        cells.erase(high.begin(), high.end());
        std::move(cells.empty() ? begin + 1 : begin, end, std::back_inserter(all.parts[0].parts));
        rows.erase(begin + 1, end);
        measure(all);
        rows[i] = std::move(all);
    }
}

void measure(PagePart& part) {
    if (part.text) return;
    for (PagePart& own : part.parts)
        measure(own);
    if (!part.has_columns) part_high_cells(part);
    const PagePart& first = part.parts.front();
    part.place = first.place;
    part.column = first.column;
    part.cell = part.parts.back().cell;
    part.end = first.end;
    part.foot = first.foot;
    for (const PagePart& own : part.parts) {
        part.place = pdf::united(part.place, own.place);
        part.column = united(part.column, own.column);
        part.end = std::min(part.end, own.end);
        part.foot = std::min(part.foot, own.foot);
    }
}

// What is drawn beside a column belongs to it when it is nearer than the next one. A rule in the
// middle stays.
void part_drawings(PagePart& part, std::vector<PagePart*>& texts) {
    constexpr double nearer = 0.4;  // of the way
    if (part.text) texts.push_back(&part);
    for (PagePart& own : part.parts) {
        own.around = &part;
        own.reach = part.reach;
        for (const PagePart& other : part.parts) {
            if (!part.has_columns) break;
            const Rect& beside = other.place;
            if (beside.left >= own.place.right) {
                const double edge = std::min(own.column.right, beside.left);
                own.reach.right = std::min(own.reach.right, edge + nearer * (beside.left - edge));
            } else if (beside.right <= own.place.left) {
                const double edge = std::max(own.column.left, beside.right);
                own.reach.left = std::max(own.reach.left, edge - nearer * (edge - beside.right));
            }
        }
        part_drawings(own, texts);
    }
}

struct Line {
    double before = 0;
    double now = 0;
};

// It comes no closer to any line above it than the nearest of them was.
double shift_below(std::span<const Line> above, const PagePart& row, double least) {
    double gap = unlimited;
    for (const Line& line : above) {
        if (line.before > row.place.top) gap = std::min(gap, line.before - row.place.top);
    }
    double top = unlimited;
    for (const Line& line : above) {
        const double distance = line.before - row.place.top;
        // Where no straight line parts texts, some stand beside each other.
        if (row.text && line.before <= row.text->place.lines.front().baseline) continue;
        top = std::min(top, line.now - std::min(distance, gap));
    }
    return top == unlimited ? least : top - row.place.top;
}

void settle(PagePart& part, double shift, std::vector<Line>& lines) {
    const std::size_t first = lines.size();
    part.shift = std::abs(shift) < least_shift ? 0 : shift;
    if (part.text) lines.push_back({part.last_line, part.new_last_line + part.shift});
    for (PagePart& own : part.parts) {
        const bool is_below = !part.has_columns && &own != &part.parts.front();
        const std::span<const Line> above(lines.begin() + static_cast<std::ptrdiff_t>(first),
                                          lines.end());
        settle(own, is_below ? shift_below(above, own, shift) + own.room_given : shift, lines);
    }
    const std::span<const Line> own(lines.begin() + static_cast<std::ptrdiff_t>(first),
                                    lines.end());
    part.end_shift =
        std::ranges::min(own, {}, &Line::now).now - std::ranges::min(own, {}, &Line::before).before;
}

double shift_in(const PagePart& part, Point place) {
    if (place.y < part.foot) return part.end_shift;
    for (const PagePart& own : part.parts) {
        if (part.has_columns ? own.reaches(place.x) : place.y > own.end)
            return shift_in(own, place);
    }
    // Some programs draw the marks in front of items.
    for (std::size_t line = 0; line < part.line_shifts.size(); ++line) {
        if (place.y > part.text->place.lines[line].baseline)
            return part.shift + part.line_shifts[line];
    }
    return part.shift;
}

}  // namespace

bool TextZone::holds(const pdf::TextPlace& place) const {
    const bool is_in = is_fixed(place.kind) ? place.kind == kind : kind != pdf::TextKind::Footer;
    return is_in && place.direction == direction;
}

TextZone zone_of(const pdf::TextPlace& place) {
    return {place.direction, is_fixed(place.kind) ? place.kind : pdf::TextKind::Running};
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
    std::map<std::pair<double, double>, const pdf::TextBlock*> last_texts;  // of cells
    const auto last_text_beside = [&](const pdf::TextBlock& text) -> const pdf::TextBlock*& {
        return last_texts[{text.place.cell->left, text.place.cell->bottom}];
    };
    for (const pdf::TextBlock& text : layout) {
        if (text.place.cell) last_text_beside(text) = &text;
    }
    for (const pdf::TextBlock& text : layout) {
        const bool ends_cell = text.place.cell && last_text_beside(text) == &text;
        if (zone.holds(text.place)) add(page_, text, ends_cell);
    }
    if (page_.parts.empty()) return;
    measure(page_);
    part_drawings(page_, texts_);
}

PagePart* MovingParts::find(const pdf::TextBlock& text) const {
    const auto found = std::ranges::find(texts_, &text, &PagePart::text);
    return found == texts_.end() ? nullptr : *found;
}

// A cell may be high enough for more lines: one that reaches over several rows often is. Others
// grow by whole lines, or not at all.
void MovingParts::lengthen(PagePart& text, double growth) const {
    text.new_last_line = text.last_line + growth;
    const pdf::TextPlace& place = text.text->place;
    const bool has_others_below = std::ranges::any_of(texts_, [&](const PagePart* other) {
        return other->text->place.cell == place.cell && other->place.top < text.place.bottom &&
               other->place.left < text.place.right && other->place.right > text.place.left;
    });
    if (!place.cell || !place.in_table || growth > 0 || has_others_below) return;
    const double size = place.lines.front().size;
    const double above = std::clamp(place.cell->top - text.place.top, 0.0, 0.5 * size);
    const double lowest = place.cell->bottom + above + pdf::depth_of_type * size;
    if (text.new_last_line < lowest && place.in_table->rows.first == place.in_table->rows.last)
        return;
    text.last_line = std::min(text.last_line, lowest);
    text.new_last_line = std::min(text.new_last_line, lowest);
}

void MovingParts::settle() {
    std::vector<Line> lines;
    edit::settle(page_, 0, lines);
    // Notes at the foot of the page stand on it, and grow upwards.
    if (zone_.kind != pdf::TextKind::Footer) return;
    lines.clear();
    edit::settle(page_, -page_.end_shift, lines);
}

bool MovingParts::have_moved() const {
    const auto has_moved = [](const PagePart* text) {
        return text->shift != 0 || text->end_shift != 0;
    };
    return std::ranges::any_of(texts_, has_moved);
}

double MovingParts::shift_of(const pdf::TextBlock& text) const {
    if (const PagePart* part = find(text)) return part->shift;
    if (text.place.kind != pdf::TextKind::Note || text.place.direction != zone_.direction) return 0;
    // Goes with what it begins beside.
    const PagePart note = part_of(text);
    return shift_at({note.place.left, note.place.top - 0.5 * text.place.lines.front().size});
}

double MovingParts::shift_at(Point place) const {
    return shift_in(page_, place);
}

}  // namespace orvan::edit
