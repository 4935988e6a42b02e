/*
 * Finds the ruled lines of a page and tells between which of them a point lies. detect_table_grid
 * sorts path objects into thin rows, thin columns and stroked rectangles, and turns rectangles
 * that stack into rules too. The pieces are then merged, and the distinct places of the merged
 * rules decide whether there is a table. cell_at searches those same merged rules and relies on
 * their ascending order to stop at the first one beyond the point.
 */
#include "table_grid.h"

#include <algorithm>
#include <cmath>
#include <tuple>
#include <utility>

#include "pdf/page_objects.h"

namespace orvan::pdf {

namespace {

constexpr double thickest_rule = 2;
constexpr double shortest_rule = 6;

using Rules = std::vector<TableGrid::Rule>;

// Pieces of one rule often leave room for what crosses it.
constexpr double widest_crossing = 2 * thickest_rule;

// Rules that are drawn in pieces, or twice, count once.
Rules joined(Rules pieces) {
    // Compares with the first place of a group, not with the previous piece, so that a run of
    // close lines can't drift into one: 10, 11.5 and 12.5 become 10, 10 and 12.5.
    std::ranges::sort(pieces, {}, &TableGrid::Rule::place);
    double border = 0;
    for (std::size_t i = 0; i < pieces.size(); ++i) {
        if (i == 0 || pieces[i].place - border > thickest_rule) border = pieces[i].place;
        pieces[i].place = border;
    }
    std::ranges::sort(pieces);
    Rules rules;
    // Pieces of one place must come in the order of their beginnings here, since only the last
    // rule is compared. If that one runs from 0 to 100, a piece from 103 extends it, while a piece
    // from 105 starts a second rule at the same place.
    for (const TableGrid::Rule& piece : pieces) {
        const bool goes_on = !rules.empty() && rules.back().place == piece.place &&
                             piece.begin <= rules.back().end + widest_crossing;
        if (goes_on) {
            // A piece may lie wholly within the rule so far, which must not get shorter by it.
            rules.back().end = std::max(rules.back().end, piece.end);
        } else {
            rules.push_back(piece);
        }
    }
    return rules;
}

std::vector<double> places_of(const Rules& rules) {
    std::vector<double> places;
    for (const TableGrid::Rule& rule : rules) {
        // Comparing exactly works because joined() gave one value to a whole group.
        if (places.empty() || places.back() != rule.place) places.push_back(rule.place);
    }
    return places;
}

struct Span {
    double begin = 0;
    double end = 0;
};

// The next rules on both sides of a place that are at least as long as `length`.
std::optional<Span> rules_around(const Rules& rules, double place, Span length) {
    std::optional<double> before, after;
    for (const TableGrid::Rule& rule : rules) {
        if (rule.begin > length.begin + widest_crossing || rule.end < length.end - widest_crossing)
            continue;
        // The rules ascend, so the last one passed and the first one beyond are the nearest. A
        // rule exactly at the place counts as the one before it.
        if (rule.place > place) {
            after = rule.place;
            break;
        }
        before = rule.place;
    }
    if (!before || !after) return std::nullopt;
    return Span{*before, *after};
}

// An upright rectangle of which the border is drawn, without the width of its line.
std::optional<Rect> read_frame(FPDF_PAGEOBJECT path) {
    int fill = 0;
    FPDF_BOOL is_stroked = 0;
    const int count = FPDFPath_CountSegments(path);
    // Four segments are a start and three sides; a fifth may draw the last side.
    if (count < 4 || count > 5 || !FPDFPath_GetDrawMode(path, &fill, &is_stroked) || !is_stroked)
        return std::nullopt;
    const std::optional<Matrix> matrix = page_object_matrix(path);
    if (!matrix || matrix->b != 0 || matrix->c != 0) return std::nullopt;
    constexpr int curve = 1;
    std::vector<Point> corners;
    for (int i = 0; i < count; ++i) {
        FPDF_PATHSEGMENT segment = FPDFPath_GetPathSegment(path, i);
        float x = 0, y = 0;
        if (FPDFPathSegment_GetType(segment) == curve || !FPDFPathSegment_GetPoint(segment, &x, &y))
            return std::nullopt;
        corners.push_back({x, y});
        if (i == 0) continue;
        const Point& last = corners[corners.size() - 2];
        if (last.x != x && last.y != y) return std::nullopt;
    }
    // Corners 0 and 2 lie opposite each other, whichever way round the path runs.
    const Point a = matrix->apply(corners[0]);
    const Point b = matrix->apply(corners[2]);
    return Rect{a.x, a.y, b.x, b.y}.normalised();
}

// Some programs draw a table as a frame around each cell. A frame that none like it touches from
// above or below is no cell: it may stand around a word.
void add_cells(std::vector<Rect> frames, Rules& columns, Rules& rows) {
    // Puts frames with the same left and right edges next to each other, from the bottom up, so
    // that the loop below can look at neighbours only. The rounding has to match that in touch().
    const auto key = [](const Rect& frame) {
        return std::tuple(std::lround(frame.left), std::lround(frame.right), frame.bottom);
    };
    std::ranges::sort(frames, {}, key);
    const auto touch = [&](const Rect& lower, const Rect& upper) {
        return std::lround(lower.left) == std::lround(upper.left) &&
               std::lround(lower.right) == std::lround(upper.right) &&
               std::abs(upper.bottom - lower.top) <= thickest_rule;
    };
    for (std::size_t i = 0; i < frames.size(); ++i) {
        const Rect& frame = frames[i];
        const bool is_cell = (i > 0 && touch(frames[i - 1], frame)) ||
                             (i + 1 < frames.size() && touch(frame, frames[i + 1]));
        if (!is_cell) continue;
        for (const double x : {frame.left, frame.right})
            columns.push_back({x, frame.bottom, frame.top});
        for (const double y : {frame.bottom, frame.top})
            rows.push_back({y, frame.left, frame.right});
    }
}

}  // namespace

std::optional<TableGrid::Cell> TableGrid::cell_at(Point point) const {
    // Starts with the rules that pass the point itself, then asks again for rules as long as the
    // cell found. Take borders at 0 and 100 across and 0 and 60 upward, and a short upright line
    // at 40 from 20 to 30. For the point (45, 25) the first search gives 40 to 100, but the line
    // does not span 0 to 60, so the second gives 0 to 100.
    std::optional<Span> across = rules_around(column_rules, point.x, {point.y, point.y});
    if (!across) return std::nullopt;
    std::optional<Span> upward = rules_around(row_rules, point.y, *across);
    if (!upward) return std::nullopt;
    // The side of a box to tick, or a line to write on, is no border of the cell that it stands in.
    across = rules_around(column_rules, point.x, *upward);
    if (!across) return std::nullopt;
    upward = rules_around(row_rules, point.y, *across);
    if (!upward) return std::nullopt;
    return Cell{across->begin, across->end, upward->begin, upward->end};
}

std::optional<TableGrid> detect_table_grid(const Page& page) {
    Rules columns, rows;
    std::vector<Rect> frames;
    const int count = FPDFPage_CountObjects(page.get());
    for (int i = 0; i < count; ++i) {
        FPDF_PAGEOBJECT object = FPDFPage_GetObject(page.get(), i);
        if (FPDFPageObj_GetType(object) != FPDF_PAGEOBJ_PATH) continue;
        const std::optional<Rect> bounds = page_object_quad_bounds(object);
        if (!bounds) continue;
        // The box alone tells a rule, so a thin filled rectangle counts as well as a stroked line.
        if (bounds->width() >= shortest_rule && bounds->height() <= thickest_rule) {
            rows.push_back({(bounds->bottom + bounds->top) / 2, bounds->left, bounds->right});
        } else if (bounds->height() >= shortest_rule && bounds->width() <= thickest_rule) {
            columns.push_back({(bounds->left + bounds->right) / 2, bounds->bottom, bounds->top});
        } else if (const auto frame = read_frame(object)) {
            if (std::min(frame->width(), frame->height()) >= shortest_rule)
                frames.push_back(*frame);
        }
    }
    // Has to come before joined(), since cells that touch bring their common border twice.
    add_cells(std::move(frames), columns, rows);
    TableGrid grid;
    grid.column_rules = joined(std::move(columns));
    grid.row_rules = joined(std::move(rows));
    grid.columns = places_of(grid.column_rules);
    grid.rows = places_of(grid.row_rules);
    if (grid.columns.size() < 2 || grid.rows.size() < 2) return std::nullopt;
    // Two places each way are one box; a third in either direction makes two cells.
    if (grid.columns.size() == 2 && grid.rows.size() == 2) return std::nullopt;
    return grid;
}

}  // namespace orvan::pdf
