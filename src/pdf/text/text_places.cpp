#include "text_places.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "page_edges.h"

namespace orvan::pdf {

namespace {

constexpr double unlimited = std::numeric_limits<double>::infinity();
constexpr double same_place = 0.6;  // points

// What may stand in the way of a line, found by the strips of the page that it reaches into.
class Obstacles {
  public:
    explicit Obstacles(const Rect& paper)
        : paper_(paper), strip_height_(std::max(paper.height() / strip_count, 1.0)) {}

    void add(const Rect& place) {
        if (place.top < paper_.bottom || place.bottom > paper_.top) return;
        for (std::size_t strip = strip_of(place.bottom); strip <= strip_of(place.top); ++strip)
            strips_[strip].push_back(place);
    }

    // Between which the line has room; `line` itself is no obstacle.
    struct Room {
        double left;
        double right;
    };
    Room around(const Rect& line) const {
        Room room{-unlimited, unlimited};
        const double middle = (line.left + line.right) / 2;
        for (std::size_t strip = strip_of(line.bottom); strip <= strip_of(line.top); ++strip) {
            for (const Rect& place : strips_[strip]) {
                if (place == line || place.bottom >= line.top || place.top <= line.bottom) continue;
                // Texts reach into each other a little.
                if (place.left > middle && place.right > line.right)
                    room.right = std::min(room.right, place.left);
                if (place.right < middle && place.left < line.left)
                    room.left = std::max(room.left, place.right);
            }
        }
        return room;
    }

  private:
    static constexpr std::size_t strip_count = 128;

    std::size_t strip_of(double y) const {
        return static_cast<std::size_t>(
            std::clamp((y - paper_.bottom) / strip_height_, 0.0, double{strip_count - 1}));
    }

    Rect paper_;
    double strip_height_;
    std::vector<std::vector<Rect>> strips_{strip_count};
};

// Where the letters of a line stand, without what a few of them have below it.
Rect body_of(const TextLine& line) {
    const double size = line.shape.size;
    return {line.band.left, line.shape.baseline, line.band.right,
            line.shape.baseline + 0.5 * size};
}

class Places {
  public:
    Places(const std::vector<Paragraph>& paragraphs, const Surroundings& around)
        : paragraphs_(paragraphs), around_(around), obstacles_(around.paper) {
        for (const Paragraph& paragraph : paragraphs) {
            for (const TextLine& line : paragraph.lines) {
                obstacles_.add(body_of(line));
                text_.left = std::min(text_.left, line.band.left);
                text_.right = std::max(text_.right, line.band.right);
            }
        }
        for (const Rect& rule : around.shapes.rules) {
            if (rule.height() > rule.width()) obstacles_.add(rule);
        }
        for (const Rect& frame : around.shapes.frames) {
            obstacles_.add({frame.left, frame.bottom, frame.left, frame.top});
            obstacles_.add({frame.right, frame.bottom, frame.right, frame.top});
        }
        for (const Rect& picture : around.shapes.pictures)
            obstacles_.add(picture);
    }

    std::vector<TextPlace> tell() {
        std::vector<TextPlace> places;
        for (const Paragraph& paragraph : paragraphs_)
            places.push_back(tell(paragraph));
        find_anchors(places);
        mark_page_edges(paragraphs_, around_, places);
        number_rows(places);
        return places;
    }

  private:
    // The page's margins are taken to be alike.
    double last_right() const {
        const double margin = std::max(text_.left - around_.paper.left, 0.0);
        return std::max(text_.right, around_.paper.right - margin);
    }

    TextPlace tell(const Paragraph& paragraph) const {
        TextPlace place;
        const TextLine& first = paragraph.lines.front();
        const bool is_mirrored = first.right_to_left;
        std::uint32_t run = 0;
        for (const TextLine& line : paragraph.lines) {
            const Rect body = body_of(line);
            Obstacles::Room room = obstacles_.around(body);
            const double gap = 0.25 * line.shape.size;
            room.left = std::max(room.left + gap, std::min(text_.left, body.left));
            room.right = std::min(room.right - gap, std::max(last_right(), body.right));
            room.left = std::min(room.left, body.left);
            room.right = std::max(room.right, body.right);
            LinePlace& there = place.lines.emplace_back();
            there.first_run = run;
            there.left = static_cast<float>(line.shape.left);
            there.right = static_cast<float>(line.shape.right);
            there.baseline = static_cast<float>(line.shape.baseline);
            there.size = static_cast<float>(line.shape.size);
            there.room_left = static_cast<float>(is_mirrored ? -room.right : room.left);
            there.room_right = static_cast<float>(is_mirrored ? -room.left : room.right);
            for (const PlacedText& text : line.texts)
                run += static_cast<std::uint32_t>(1 + text.repeats.size());
        }
        if (around_.table) {
            const Rect body = body_of(first);
            if (const auto cell = around_.table->cell_at(
                    {(body.left + body.right) / 2, (body.bottom + body.top) / 2}))
                place.cell = Rect{cell->left, cell->bottom, cell->right, cell->top};
        }
        find_column(paragraph, place);
        place.anchor = common_anchor(paragraph);
        for (std::size_t i = 0; i + 1 < place.lines.size(); ++i) {
            const LineShape& line = paragraph.lines[i].shape;
            const LineShape& next = paragraph.lines[i + 1].shape;
            // Lines that end together grow to the other side.
            const double edge = place.anchor == TextAnchor::Left ? double{place.column_right}
                                : place.anchor == TextAnchor::Right
                                    ? line.right + line.left - place.lines[i].room_left
                                    : line.right + place.column_right - place.column_left;
            place.lines[i].flows_on = line.flows_into(next, edge);
        }
        place.kind = kind_of(paragraph, place);
        place.is_justified = is_justified(place);
        return place;
    }

    static float right_of(const TextPlace& place) {
        return std::ranges::max(place.lines, {}, &LinePlace::right).right;
    }
    static float left_of(const TextPlace& place) {
        return std::ranges::min(place.lines, {}, &LinePlace::left).left;
    }

    // Lines that begin in different places and end together, or have only their middles in common.
    // The first line of a paragraph may begin elsewhere than the others, and its last one end so.
    static TextAnchor common_anchor(const Paragraph& paragraph) {
        const auto& lines = paragraph.lines;
        if (lines.size() < 2 || lines.front().shape.begins_item) return TextAnchor::Left;
        const auto spread = [&](auto measure) {
            const auto [least, most] = std::ranges::minmax(
                lines, {}, [&](const TextLine& line) { return measure(line.shape); });
            return measure(most.shape) - measure(least.shape);
        };
        const double lefts = spread([](const LineShape& l) { return l.left; });
        const double rights = spread([](const LineShape& l) { return l.right; });
        const double middles = spread([](const LineShape& l) { return (l.left + l.right) / 2; });
        const double size = lines.front().shape.size;
        const auto first = std::ranges::min_element(
            lines.begin() + 1, lines.end(), {}, [](const TextLine& l) { return l.shape.left; });
        const bool begins_together =
            lefts < same_place ||
            (lines.size() > 2 &&
             std::ranges::all_of(lines.begin() + 1, lines.end(), [&](const TextLine& line) {
                 return line.shape.left - first->shape.left < same_place;
             }));
        if (begins_together) return TextAnchor::Left;
        if (rights < same_place) return TextAnchor::Right;
        return middles < same_place && lefts > size / 2 ? TextAnchor::Centre : TextAnchor::Left;
    }

    void find_column(const Paragraph& paragraph, TextPlace& place) const {
        const bool is_mirrored = paragraph.lines.front().right_to_left;
        place.column_left = left_of(place);
        place.text_left = place.lines.size() > 1 ? place.lines[1].left : place.column_left;
        if (paragraph.is_running) {
            place.column_right = static_cast<float>(is_mirrored ? -paragraph.passage.left
                                                                : paragraph.passage.right);
            return;
        }
        place.column_right = std::ranges::min(place.lines, {}, &LinePlace::room_right).room_right;
        place.column_right = std::max(place.column_right, right_of(place));
        // Text that fills its lines tells where those of its column end.
        if (place.cell || paragraph.lines.front().is_cell) return;
        const Rect own = paragraph.passage;
        double narrowest = unlimited;
        for (const Paragraph& other : paragraphs_) {
            if (!other.is_running || other.lines.front().right_to_left != is_mirrored) continue;
            const Rect& column = other.passage;
            const bool is_around = column.left < own.left + place.lines[0].size &&
                                   column.right > own.right - place.lines[0].size;
            if (!is_around || column.width() >= narrowest) continue;
            narrowest = column.width();
            const double edge = is_mirrored ? -column.left : column.right;
            place.column_right = std::max(static_cast<float>(edge), right_of(place));
        }
    }

    static TextKind kind_of(const Paragraph& paragraph, const TextPlace& place) {
        const auto& lines = paragraph.lines;
        const LineShape& first = lines.front().shape;
        const LineShape& last = lines.back().shape;
        const auto is_mark = [](const TextLine& line) {
            return line.shape.content == LineContent::Mark;
        };
        if (lines.size() > 2 && std::ranges::all_of(lines, is_mark)) return TextKind::Mark;
        if (place.cell || first.content == LineContent::Figure ||
            std::ranges::any_of(lines, &TextLine::is_cell))
            return TextKind::Cell;
        if (std::ranges::any_of(lines, [](const TextLine& l) { return l.shape.has_leader; }))
            return TextKind::Entry;
        const bool flows = std::ranges::any_of(place.lines, &LinePlace::flows_on);
        const bool is_sentence = flows || (last.ends_sentence && lines.size() == 1);
        if (first.begins_item && is_sentence) return TextKind::Item;
        return is_sentence ? TextKind::Running : TextKind::Label;
    }

    static bool is_justified(const TextPlace& place) {
        std::size_t flowing = 0, full = 0;
        for (const LinePlace& line : place.lines) {
            if (!line.flows_on) continue;
            ++flowing;
            full += place.column_right - line.right < 0.12F * line.size;
        }
        return flowing > 0 && full == flowing;
    }

    // A line alone tells nothing: those above and below it do.
    static void find_anchors(std::vector<TextPlace>& places) {
        std::vector<const LinePlace*> lines;
        for (const TextPlace& place : places) {
            for (const LinePlace& line : place.lines)
                lines.push_back(&line);
        }
        std::ranges::sort(lines, std::greater(), [](const LinePlace* l) { return l->baseline; });
        for (TextPlace& place : places) {
            if (place.lines.size() > 1 || place.kind == TextKind::Running ||
                place.kind == TextKind::Item)
                continue;
            int left = 0, right = 0, centre = 0;
            for (const LinePlace& own : place.lines) {
                const float reach = 4 * own.size;
                const auto begin = std::ranges::lower_bound(
                    lines, own.baseline + reach, std::greater(),
                    [](const LinePlace* l) { return l->baseline; });
                for (auto i = begin; i != lines.end() && (*i)->baseline > own.baseline - reach;
                     ++i) {
                    const LinePlace& line = **i;
                    if (std::abs(line.baseline - own.baseline) < 0.5F * own.size) continue;
                    const bool begins = std::abs(line.left - own.left) < same_place;
                    const bool ends = std::abs(line.right - own.right) < same_place;
                    left += begins && !ends;
                    right += ends && !begins;
                    centre += !begins && !ends &&
                              std::abs(line.left + line.right - own.left - own.right) <
                                  2 * same_place;
                }
            }
            if (right > left && right >= centre) place.anchor = TextAnchor::Right;
            if (centre > left && centre > right) place.anchor = TextAnchor::Centre;
        }
    }

    static void number_rows(std::vector<TextPlace>& places) {
        std::vector<TextPlace*> cells;
        for (TextPlace& place : places) {
            if (place.kind == TextKind::Cell) cells.push_back(&place);
        }
        const auto top = [](const TextPlace* p) {
            return p->lines.front().baseline + 0.5F * p->lines.front().size;
        };
        std::ranges::stable_sort(cells, std::greater(), top);
        std::uint32_t row = 0;
        float bottom = -std::numeric_limits<float>::infinity();
        for (TextPlace* cell : cells) {
            if (top(cell) <= bottom || bottom == -std::numeric_limits<float>::infinity()) {
                ++row;
                bottom = cell->lines.back().baseline;
            }
            bottom = std::min(bottom, cell->lines.back().baseline);
            cell->row = row;
        }
    }

    const std::vector<Paragraph>& paragraphs_;
    const Surroundings& around_;
    Obstacles obstacles_;
    Rect text_{unlimited, 0, -unlimited, 0};
};

}  // namespace

Matrix turned_for_reading(int direction, bool right_to_left) {
    const double angle = -direction * std::numbers::pi / 180;
    Matrix turn{std::cos(angle), std::sin(angle), -std::sin(angle), std::cos(angle), 0, 0};
    if (direction % 90 == 0) {
        for (double* part : {&turn.a, &turn.b, &turn.c, &turn.d})
            *part = std::round(*part);
    }
    return right_to_left ? turn.then({-1, 0, 0, 1, 0, 0}) : turn;
}

std::vector<TextPlace> tell_places(const std::vector<Paragraph>& paragraphs,
                                   const Surroundings& around) {
    return Places(paragraphs, around).tell();
}

}  // namespace orvan::pdf
