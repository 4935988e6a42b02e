/*
 * Finds the places where a page has come apart after its lines and shapes were shifted up or down.
 * torn_places drops the lines that are gone and hands the rest to Judge, whose checks compare
 * shifts, old places and new ones and gather a rectangle around whatever no longer fits. An empty
 * result means that the page passed them all. share_row, the test for words read across, serves
 * two of these checks. Heights grow upwards, so a negative shift moves something down.
 */
#include "whole_page.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>

#include "pdf/text/grid/drawn_shapes.h"

namespace orvan::edit {

namespace {

constexpr double unseen = 0.3;  // points
constexpr double touching = pdf::thickest_rule;

// Shifts that are 0.3 points or less apart count as equal, so small rounding differences tear
// nothing.
bool differ(double one, double other) {
    return std::abs(one - other) > unseen;
}

// Compares only the sides, so one may lie far above the other. Sides that merely meet do not
// count.
bool is_beside(const Rect& one, const Rect& other) {
    return one.left < other.right && one.right > other.left;
}

// Where lines must not run, and other words must not stand.
Rect letters_of(const Rect& line, double size) {
    // At size 10 and baseline 100 this runs from 99.5 to 106, which leaves out most of the tails
    // below the baseline.
    return {line.left, line.bottom - 0.05 * size, line.right, line.bottom + 0.6 * size};
}

bool overlap(const Rect& one, const Rect& other) {
    const Rect shared = one.intersected(other);
    return shared.width() > unseen && shared.height() > unseen;
}

// The upper or lower edge of a shape. That of an upright line is a point.
struct Edge {
    double y = 0;
    double left = 0;
    double right = 0;
    double shift = 0;
    bool is_upper = false;
    bool is_whole = false;  // of what never stretches
};

// Holds only a reference to the page, which must outlive it. run() moves the findings out, so a
// Judge serves for one run.
class Judge {
  public:
    explicit Judge(const StandingPage& page) : page_(page) {}

    std::vector<Rect> run() {
        check_rows();
        check_sentences();
        check_edges();
        check_places();
        check_neighbours();
        check_rows_of_shapes();
        return std::move(torn_);
    }

  private:
    // Several checks can report the same pair, and nothing removes the repeats. check_places and
    // check_neighbours pass places after the move, the other checks those before it.
    void report(const Rect& one, const Rect& other) { torn_.push_back(pdf::united(one, other)); }

    // Old lines that were read across as one row must have moved alike. New lines are left out
    // because they stood in no row before.
    void check_rows() {
        std::vector<const StandingLine*> lines;
        for (const StandingLine& line : page_.lines) {
            if (!line.is_new) lines.push_back(&line);
        }
        std::ranges::sort(lines, std::greater(),
                          [](const auto* line) { return line->place.bottom; });
        for (auto line = lines.begin(); line != lines.end(); ++line) {
            // The lines come from the top down, so the search stops at the first one a full type
            // size lower: at 90 for a baseline of 100 and size 10.
            const double end = (*line)->place.bottom - (*line)->size;
            for (auto next = line + 1; next != lines.end() && (*next)->place.bottom > end; ++next) {
                if (differ((*line)->shift, (*next)->shift) && share_row(**line, **next))
                    report((*line)->place, (*next)->place);
            }
        }
    }

    // Relies on the page listing its lines block by block. Lines that are gone have been removed
    // already, so the lines on both sides of such a gap are neighbours here.
    void check_sentences() {
        for (std::size_t i = 1; i < page_.lines.size(); ++i) {
            const StandingLine &before = page_.lines[i - 1], &line = page_.lines[i];
            if (before.block == line.block && before.flows_on && !line.is_new &&
                differ(before.shift, line.shift))
                report(before.place, line.place);
        }
    }

    void check_edges() {
        std::vector<Edge> edges;
        for (const StandingShape& shape : page_.shapes) {
            const Rect& place = shape.place;
            if (shape.is_whole && differ(shape.top_shift, shape.bottom_shift)) report(place, place);
            edges.push_back(
                {place.top, place.left, place.right, shape.top_shift, true, shape.is_whole});
            edges.push_back(
                {place.bottom, place.left, place.right, shape.bottom_shift, false, shape.is_whole});
        }
        std::ranges::sort(edges, {}, &Edge::y);
        // This must run before check_joints, which sorts the edges again by their left sides.
        // Erasing in between keeps the order by height that both start from.
        check_order(edges);
        std::erase_if(edges, &Edge::is_whole);
        check_joints(edges);
    }

    void report(const Edge& one, const Edge& other) {
        report(Rect{one.left, one.y, one.right, one.y},
               Rect{other.left, other.y, other.right, other.y});
    }

    // No edge has passed another one, and arrows end at their boxes.
    void check_order(const std::vector<Edge>& edges) {
        if (edges.empty()) return;
        const auto [least, most] = std::ranges::minmax(edges, {}, &Edge::shift);
        // An edge can overtake another only if they start no farther apart than the shifts differ.
        // With shifts from -12 to 0, edges 15 points apart need no test. The lower limit keeps
        // edges that touch within the search.
        const double farthest = std::max(most.shift - least.shift, touching);
        for (auto edge = edges.begin(); edge != edges.end(); ++edge) {
            for (auto next = edge + 1; next != edges.end() && next->y <= edge->y + farthest;
                 ++next) {
                if (next->left >= edge->right || next->right <= edge->left ||
                    !differ(edge->shift, next->shift))
                    continue;
                // next starts no lower than edge, so it has passed once it ends up below: from 110
                // down by 12 to 98, under an edge that stays at 100.
                const bool has_passed = next->y + next->shift < edge->y + edge->shift;
                // At about one height, an upper edge that meets a lower one must move with it if
                // either belongs to something whole.
                const bool end_there =
                    edge->is_upper != next->is_upper && (edge->is_whole || next->is_whole);
                if (next->y > edge->y + touching ? has_passed : end_there) report(*edge, *next);
            }
        }
    }

    // What touches at one height is one line, the corner of a frame or the border of two cells.
    void check_joints(std::vector<Edge>& edges) {
        // Each group is measured from its lowest edge, so a chain of small steps cannot join edges
        // that lie farther apart than touching.
        for (auto first = edges.begin(); first != edges.end();) {
            const auto end = std::find_if(
                first, edges.end(), [&](const Edge& edge) { return edge.y - first->y > touching; });
            std::sort(first, end, [](const Edge& a, const Edge& b) { return a.left < b.left; });
            const Edge* longest = &*first;
            for (auto next = first + 1; next != end; ++next) {
                if (next->left < longest->right + touching && differ(next->shift, longest->shift))
                    report(*longest, *next);
                // The edge that reaches farthest right is kept, not the previous one. With edges
                // from 0 to 100, 20 to 40 and 90 to 150, the third is held against the first,
                // which it meets, and not against the second.
                if (next->right > longest->right) longest = &*next;
            }
            first = end;
        }
    }

    // Boxes and pictures side by side; fields, ticks and bullets beside their words.
    void check_rows_of_shapes() {
        std::vector<const StandingShape*> boxes;
        for (const StandingShape& shape : page_.shapes) {
            if (std::min(shape.place.width(), shape.place.height()) > touching)
                boxes.push_back(&shape);
        }
        // Rounding to whole points makes tops of 699.8 and 700.2 equal. Sorting then puts boxes of
        // one row next to each other, so each is held against the one before it.
        const auto height_of = [](const StandingShape* box) {
            return std::pair(std::lround(box->place.top), std::lround(box->place.bottom));
        };
        std::ranges::sort(boxes, {}, height_of);
        for (std::size_t i = 1; i < boxes.size(); ++i) {
            const StandingShape &one = *boxes[i - 1], &other = *boxes[i];
            if (height_of(&one) == height_of(&other) &&
                (differ(one.top_shift, other.top_shift) ||
                 differ(one.bottom_shift, other.bottom_shift)))
                report(one.place, other.place);
        }
        for (const StandingLine& line : page_.lines) {
            const double middle = line.place.bottom + 0.3 * line.size;
            for (const StandingShape* box : boxes) {
                if (!differ(box->top_shift, line.shift)) continue;
                const Rect& place = box->place;
                const double gap =
                    std::max(place.left - line.place.right, line.place.left - place.right);
                // At size 10 a sign is less than 25 points high, stands less than 40 points to
                // either side of the words, and is whole or less than 20 wide. Its centre must
                // also lie within 5 points of the middle of the letters.
                const bool is_sign = place.height() < 2.5 * line.size && gap > 0 &&
                                     gap < 4 * line.size &&
                                     (box->is_whole || place.width() < 2 * line.size);
                const double off = std::abs((place.bottom + place.top) / 2 - middle);
                if (is_sign && !line.is_new && off < 0.5 * line.size) report(line.place, place);
            }
        }
    }

    // Between the same edges as before, and on the same pictures.
    void check_places() {
        for (const StandingLine& line : page_.lines) {
            const Rect letters = letters_of(line.place, line.size);
            const Rect now = letters_of(line.now(), line.size);
            for (const StandingShape& shape : page_.shapes) {
                // A shape whose two edges moved with the line needs no test. A new line has no
                // earlier place to compare, so it is tested whatever the shifts are.
                if (!is_beside(line.place, shape.place) ||
                    (!differ(shape.top_shift, line.shift) &&
                     !differ(shape.bottom_shift, line.shift) && !line.is_new))
                    continue;
                const Rect there = shape.now();
                // A new line must only keep edges out of its letters. An old one must keep both
                // edges of the shape where they were, and stay on a picture that it lay on.
                const bool has_left =
                    line.is_new ? cuts(there, now)
                                : !is_beside_as_before(shape.place, letters, there, now) ||
                                      (shape.is_whole && overlap(shape.place, letters) &&
                                       !overlap(there, now));
                if (has_left) report(line.now(), there);
            }
        }
    }

    // Above the letters, through them or below. Where nobody can tell, it is in two of these
    // places.
    static int place_among(double y, const Rect& letters) {
        // The result is a set of bits: 1 above, 2 through, 4 below. For letters from 99.5 to 106,
        // an edge at 107 gives 1, one at 104 gives 2, and one at 106 gives 3.
        constexpr double slack = 0.5;  // points
        const bool is_above = y > letters.top - slack, is_below = y < letters.bottom + slack;
        const bool is_through = y < letters.top + slack && y > letters.bottom - slack;
        return is_above | is_through << 1 | is_below << 2;
    }
    static bool is_beside_as_before(const Rect& shape, const Rect& letters, const Rect& shape_now,
                                    const Rect& letters_now) {
        // One shared bit is enough for each edge. Going from 106 to 104 beside the same letters is
        // accepted, as 3 and 2 share a bit; going from 107 to 104 is not.
        return (place_among(shape.top, letters) & place_among(shape_now.top, letters_now)) != 0 &&
               (place_among(shape.bottom, letters) & place_among(shape_now.bottom, letters_now)) !=
                   0;
    }
    static bool cuts(const Rect& shape, const Rect& letters) {
        // An edge within the slack of the letters' top or bottom carries a second bit, so it does
        // not count as cutting them.
        constexpr int through = 2;
        return place_among(shape.top, letters) == through ||
               place_among(shape.bottom, letters) == through;
    }

    // Nothing lies on what it did not lie on.
    void check_neighbours() {
        std::vector<const StandingLine*> lines;
        for (const StandingLine& line : page_.lines)
            lines.push_back(&line);
        std::ranges::sort(lines, std::greater(),
                          [](const auto* line) { return line->now().bottom; });
        for (auto line = lines.begin(); line != lines.end(); ++line) {
            const Rect own = letters_of((*line)->now(), (*line)->size);
            for (auto next = line + 1;
                 next != lines.end() && (*next)->now().top > own.bottom - (*line)->size; ++next) {
                const StandingLine &one = **line, &other = **next;
                const bool is_new = one.is_new || other.is_new;
                if (one.block == other.block || (!is_new && !differ(one.shift, other.shift)))
                    continue;
                // Words that overlapped before the edit may go on doing so. For a new line there
                // is no before, so its overlap with another block counts.
                const bool lay_there = !is_new && overlap(letters_of(one.place, one.size),
                                                          letters_of(other.place, other.size));
                if ((overlap(own, letters_of(other.now(), other.size)) && !lay_there) ||
                    (is_new && joins_row(one.is_new ? one : other, one.is_new ? other : one)))
                    report(one.now(), other.now());
            }
        }
    }

    // A new line would be read with a row below the text that it belongs to.
    bool joins_row(const StandingLine& line, const StandingLine& other) const {
        if (other.is_new || !other.begins_block) return false;
        if (line.rows && other.rows && line.rows->meets(*other.rows)) return false;
        // The copy stands where the other line is now. Without its rows, share_row cannot decide
        // by the table and goes on to the kinds and the gap.
        StandingLine there = other;
        there.place = other.now();
        there.rows.reset();
        // Becomes the lowest baseline among the block's remaining old lines. If there are none it
        // stays infinite, and share_row alone decides.
        double last = std::numeric_limits<double>::infinity();
        for (const StandingLine& own : page_.lines) {
            if (own.block == line.block && !own.is_new) last = std::min(last, own.place.bottom);
        }
        return share_row(line, there) && last > other.place.top;
    }

    const StandingPage& page_;
    std::vector<Rect> torn_;
};

}  // namespace

// The index must be valid for the block's lines. The block number, the shifts and the marks for
// new and gone lines keep their defaults, so the caller has to set them.
StandingLine standing_line(const pdf::TextBlock& block, std::size_t index) {
    const pdf::LinePlace& line = block.place.lines[index];
    const pdf::Edges sides = pdf::Edges{line.left, line.right}.turned(block.right_to_left);
    StandingLine standing;
    standing.place = {sides.left, line.baseline, sides.right,
                      line.baseline + pdf::height_of_type * line.size};
    standing.size = line.size;
    standing.begins_block = index == 0;
    standing.flows_on = line.flows_on;
    standing.kind = block.place.kind;
    if (block.place.in_table) standing.rows = block.place.in_table->rows;
    return standing;
}

bool is_thin(const Rect& shape) {
    // The braces make minmax return copies. With two plain arguments it would return references to
    // temporaries that are already gone.
    const auto [thickness, length] = std::minmax({shape.width(), shape.height()});
    // Between one and two times the limit, a shape must also be long: at 1.5 times the limit,
    // longer than 6 times.
    return thickness <= pdf::thickest_rule ||
           (thickness < 2 * pdf::thickest_rule && length > 4 * thickness);
}

// At size 10 the shape may stick out less than 3 points at either side, and less than 4 below the
// baseline or above the line's top. It must be wider than 3 points and than half its height.
bool marks(const Rect& shape, const StandingLine& line) {
    const double slack = 0.3 * line.size;
    const bool is_level = 2 * shape.width() > shape.height() && shape.width() > slack;
    return is_level && shape.left > line.place.left - slack &&
           shape.right < line.place.right + slack &&
           shape.bottom > line.place.bottom - 0.4 * line.size &&
           shape.top < line.place.top + 0.4 * line.size;
}

bool share_row(const StandingLine& one, const StandingLine& other) {
    constexpr double widest_number = 4, widest_gap = 5;  // type sizes
    if (!pdf::are_on_one_line(one.place.bottom, other.place.bottom, std::min(one.size, other.size)))
        return false;
    // A note in the margin goes with what it begins beside.
    if (one.kind == pdf::TextKind::Note || other.kind == pdf::TextKind::Note) return true;
    if (one.rows && other.rows) return one.rows->meets(*other.rows);
    // If neither holds running text, a shared baseline is enough. Otherwise the gap decides.
    if (!pdf::holds_sentences(one.kind) && !pdf::holds_sentences(other.kind)) return true;
    const auto [left, right] = std::minmax(
        one, other, [](const auto& a, const auto& b) { return a.place.left < b.place.left; });
    const double gap = right.place.left - left.place.right;
    if (left.flows_on) return false;  // in the next line
    // At size 10, a number 15 wide and 30 away from the start of a block shares its row, as 15 is
    // under 40 and 30 under 50. A column 200 wide at the same distance does not.
    return gap < left.size ||         // parts of one line
           (right.begins_block && gap < widest_gap * left.size &&
            left.place.width() < widest_number * left.size);
}

// Takes its own copy because it removes lines from it, and that copy lives until run() has
// returned.
std::vector<Rect> torn_places(StandingPage page) {
    std::erase_if(page.lines, &StandingLine::is_gone);
    return Judge(page).run();
}

}  // namespace orvan::edit
