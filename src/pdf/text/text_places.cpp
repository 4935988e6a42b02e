#include "text_places.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "page_edges.h"

namespace orvan::pdf {

namespace {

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
        find_cells_beside(places);
        find_notes(places);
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
        const bool is_column_known = find_column(paragraph, place);
        place.anchor = common_anchor(paragraph);
        for (std::size_t i = 0; i + 1 < place.lines.size(); ++i) {
            const LineShape& line = paragraph.lines[i].shape;
            const LineShape& next = paragraph.lines[i + 1].shape;
            // Lines that end together grow to the other side.
            const double edge = place.anchor == TextAnchor::Left ? double{place.column_right}
                                : place.anchor == TextAnchor::Right
                                    ? line.right + line.left - place.lines[i].room_left
                                    : line.right + place.column_right - place.column_left;
            const bool is_heading = line.is_bold && !next.first_look.bold;
            // Short lines are often full by chance: then the sentence has to tell.
            place.lines[i].flows_on = line.flows_into(next, edge) && !is_heading &&
                                      (is_column_known || line.is_unfinished(next));
        }
        place.kind = kind_of(paragraph, place, is_like_running_text(paragraph));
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

    // False when nothing but the room around tells where its lines end.
    bool find_column(const Paragraph& paragraph, TextPlace& place) const {
        const bool is_mirrored = paragraph.lines.front().right_to_left;
        place.column_left = left_of(place);
        place.text_left = place.lines.size() > 1 ? place.lines[1].left : place.column_left;
        if (paragraph.is_running) {
            place.column_right = static_cast<float>(is_mirrored ? -paragraph.passage.left
                                                                : paragraph.passage.right);
            return true;
        }
        place.column_right = std::ranges::min(place.lines, {}, &LinePlace::room_right).room_right;
        place.column_right = std::max(place.column_right, right_of(place));
        // Text that fills its lines tells where those of its column end.
        if (place.cell || paragraph.lines.front().is_cell) return place.cell.has_value();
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
        return narrowest != unlimited;
    }

    // Whether a single line is a short paragraph of the text above or below it.
    bool is_like_running_text(const Paragraph& paragraph) const {
        const TextLine& own = paragraph.lines.front();
        return std::ranges::any_of(paragraphs_, [&](const Paragraph& other) {
            const TextLine& line = other.lines.front();
            return other.is_running && line.right_to_left == own.right_to_left &&
                   std::abs(line.shape.size - own.shape.size) < 0.05 * own.shape.size &&
                   line.shape.is_bold == own.shape.is_bold &&
                   std::abs(other.lines.back().shape.left - own.shape.left) < 0.5 * own.shape.size;
        });
    }

    static TextKind kind_of(const Paragraph& paragraph, const TextPlace& place,
                            bool is_like_running_text) {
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
        const bool is_short = lines.size() == 1 && !flows;
        const bool is_sentence =
            flows || (is_short && (is_like_running_text ||
                                   (last.ends_sentence && first.width() > 4 * first.first_word)));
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
    void find_anchors(std::vector<TextPlace>& places) const {
        std::vector<const LineShape*> lines;
        for (const Paragraph& paragraph : paragraphs_) {
            for (const TextLine& line : paragraph.lines)
                lines.push_back(&line.shape);
        }
        std::ranges::sort(lines, std::greater(), &LineShape::baseline);
        for (std::size_t i = 0; i < places.size(); ++i) {
            const bool is_sentence =
                places[i].kind == TextKind::Running || places[i].kind == TextKind::Item;
            if (places[i].lines.size() == 1 && !is_sentence)
                places[i].anchor = anchor_among(lines, paragraphs_[i].lines.front().shape);
        }
    }

    static TextAnchor anchor_among(const std::vector<const LineShape*>& lines,
                                   const LineShape& own) {
        const double reach = 4 * own.size;
        int left = 0, right = 0, centre = 0, point = 0;
        for (auto i = std::ranges::lower_bound(lines, own.baseline + reach, std::greater(),
                                               &LineShape::baseline);
             i != lines.end() && (*i)->baseline > own.baseline - reach; ++i) {
            const LineShape& line = **i;
            if (std::abs(line.baseline - own.baseline) < 0.5 * own.size) continue;
            const bool begins = std::abs(line.left - own.left) < same_place;
            const bool ends = std::abs(line.right - own.right) < same_place;
            const double middles = line.left + line.right - own.left - own.right;
            left += begins && !ends;
            right += ends && !begins;
            centre += !begins && !ends && std::abs(middles) < 2 * same_place;
            point += !begins && !ends && line.point && own.point &&
                     std::abs(*line.point - *own.point) < same_place;
        }
        if (point > 0 && point >= std::max({left, right, centre})) return TextAnchor::Point;
        if (right > left && right >= centre) return TextAnchor::Right;
        return centre > left && centre > right ? TextAnchor::Centre : TextAnchor::Left;
    }

    // What stands in a row with cells is one, also when its column has no others.
    static void find_cells_beside(std::vector<TextPlace>& places) {
        std::vector<float> rows;
        for (const TextPlace& place : places) {
            if (place.kind == TextKind::Cell) rows.push_back(place.lines.front().baseline);
        }
        std::ranges::sort(rows);
        for (TextPlace& place : places) {
            if (place.kind != TextKind::Label || place.lines.size() != 1) continue;
            const LinePlace& line = place.lines.front();
            const auto row = std::ranges::lower_bound(rows, line.baseline - 0.1F * line.size);
            if (row != rows.end() && *row < line.baseline + 0.1F * line.size)
                place.kind = TextKind::Cell;
        }
    }

    // Beside the text of the page and much narrower.
    void find_notes(std::vector<TextPlace>& places) const {
        Rect text;
        std::size_t most_lines = 0;
        for (const Paragraph& paragraph : paragraphs_) {
            if (!paragraph.is_running) continue;
            const double width = paragraph.passage.width();
            if (width < 0.4 * around_.paper.width()) continue;
            text = most_lines == 0 ? paragraph.passage : united(text, paragraph.passage);
            most_lines += paragraph.lines.size();
        }
        if (most_lines < 4) return;
        for (std::size_t i = 0; i < places.size(); ++i) {
            TextPlace& place = places[i];
            const bool may_be_note = place.kind == TextKind::Running ||
                                     place.kind == TextKind::Label || place.kind == TextKind::Item;
            if (!may_be_note) continue;
            const Rect& own = paragraphs_[i].passage;
            const bool is_beside = own.right <= text.left || own.left >= text.right;
            if (is_beside && own.bottom < text.top && own.top > text.bottom &&
                own.width() < 0.4 * text.width())
                place.kind = TextKind::Note;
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
