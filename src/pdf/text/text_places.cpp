#include "text_places.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>

#include "text_columns.h"

namespace orvan::pdf {

namespace {

// Nobody writes nearer to the edge of the paper without need.
constexpr double least_margin = 36;

class Places {
  public:
    Places(const std::vector<Paragraph>& paragraphs, const Surroundings& around)
        : paragraphs_(paragraphs),
          around_(around),
          columns_(paragraphs),
          room_(paragraphs, columns_, around),
          margins_{unlimited, 0, -unlimited, 0} {
        std::map<long, double> widths;  // of all lines set in a size
        double widest = 0;
        for (const Paragraph& paragraph : paragraphs) {
            for (const TextLine& line : paragraph.lines) {
                margins_.left = std::min(margins_.left, line.band.left);
                margins_.right = std::max(margins_.right, line.band.right);
                double& width = widths[std::lround(2 * line.shape.size)];
                width += line.shape.width();
                if (width <= widest) continue;
                widest = width;
                usual_size_ = line.shape.size;
            }
        }
        // Both are taken to be alike.
        const double margin = std::max(margins_.left - around.paper.left, 0.0);
        text_left_ = margins_.left;
        margins_.right = std::max(margins_.right, around.paper.right - margin);
        margins_.left = std::min(margins_.left, around.paper.left + least_margin);
    }

    std::vector<TextPlace> tell() {
        std::vector<TextPlace> places;
        for (const Paragraph& paragraph : paragraphs_)
            places.push_back(tell(paragraph));
        find_anchors(places);
        find_open_ends(places);
        mark_page_edges(paragraphs_, around_, usual_size_, places);
        close_ends_within(places);
        find_cells_beside(places);
        find_notes(places);
        find_item_texts(places);
        number_rows(places);
        find_breaking_lines(places);
        return places;
    }

  private:
    TextPlace tell(const Paragraph& paragraph) const {
        TextPlace place;
        std::uint32_t run = 0;
        for (const TextLine& line : paragraph.lines) {
            place.lines.push_back(tell(line));
            place.lines.back().first_run = run;
            for (const PlacedText& text : line.texts)
                run += static_cast<std::uint32_t>(1 + text.repeats.size());
        }
        if (around_.table) {
            const Rect body = body_of(paragraph.lines.front());
            if (const auto cell = around_.table->cell_at(
                    {(body.left + body.right) / 2, (body.bottom + body.top) / 2}))
                place.cell = Rect{cell->left, cell->bottom, cell->right, cell->top};
        }
        place.anchor = common_anchor(paragraph, columns_.around(paragraph));
        const TextColumn* column = find_column(paragraph, place);
        const bool is_like_text = is_like_running_text(paragraph);
        place.kind = kind_of(paragraph, place, is_like_text);
        if (is_like_text) place.lines.front().may_break = true;
        place.is_justified = is_justified(paragraph, place, column);
        return place;
    }

    LinePlace tell(const TextLine& line) const {
        LineRoom::Room room = room_.around(line);
        const bool is_open =
            line.right_to_left ? room.left <= margins_.left : room.right >= margins_.right;
        room.left = std::min(std::max(room.left, margins_.left), line.band.left);
        room.right = std::max(std::min(room.right, margins_.right), line.band.right);
        LinePlace place;
        place.left = static_cast<float>(line.shape.left);
        place.right = static_cast<float>(line.shape.right);
        place.baseline = static_cast<float>(line.shape.baseline);
        place.size = static_cast<float>(line.shape.size);
        place.may_break = is_open;
        place.room_left = static_cast<float>(line.right_to_left ? -room.right : room.left);
        place.room_right = static_cast<float>(line.right_to_left ? -room.left : room.right);
        return place;
    }

    // Lines that begin in different places and end together, or have only their middles in common.
    // The first line of a paragraph may begin elsewhere than the others, and its last one end so.
    static TextAnchor common_anchor(const Paragraph& paragraph, const TextColumn* column) {
        const auto& lines = paragraph.lines;
        if (lines.size() < 2 || lines.front().shape.begins_item) return TextAnchor::Left;
        // From edge to edge, below the indent of a sentence.
        const LineShape& second = lines[1].shape;
        const bool is_full = column && second.left < column->left + same_place &&
                             second.right > column->right - 0.12 * second.size;
        if (lines.size() == 2 && is_full) return TextAnchor::Left;
        const auto spread = [&](auto measure) {
            const auto [least, most] = std::ranges::minmax(
                lines, {}, [&](const TextLine& line) { return measure(line.shape); });
            return measure(most.shape) - measure(least.shape);
        };
        const double lefts = spread([](const LineShape& l) { return l.left; });
        std::vector<LineShape> shapes;
        for (const TextLine& line : lines)
            shapes.push_back(line.shape);
        const double middles = spread([](const LineShape& l) { return (l.left + l.right) / 2; });
        const double size = lines.front().shape.size;
        const auto first = std::ranges::min_element(lines.begin() + 1, lines.end(), {},
                                                    [](const TextLine& l) { return l.shape.left; });
        const bool begins_together =
            lefts < same_place ||
            (lines.size() > 2 &&
             std::ranges::all_of(lines.begin() + 1, lines.end(), [&](const TextLine& line) {
                 return line.shape.left - first->shape.left < same_place;
             }));
        // Some letters reach out of their place.
        if (begins_together || lefts < 0.1 * size) return TextAnchor::Left;
        if (end_together(shapes)) return TextAnchor::Right;
        // Some programs count the blank that a line ends with.
        const double half_blank = size / 7;
        return middles < same_place + half_blank && lefts > size / 2 ? TextAnchor::Centre
                                                                     : TextAnchor::Left;
    }

    const TextColumn* find_column(const Paragraph& paragraph, TextPlace& place) const {
        const std::vector<TextLine>& lines = paragraph.lines;
        const TextColumn own = extent_of(paragraph);
        const float room = std::ranges::min(place.lines, {}, &LinePlace::room_right).room_right;
        const bool is_cell = place.cell || lines.front().is_cell;
        const TextColumn* column = is_cell ? nullptr : columns_.around(paragraph);
        const std::optional<double> longest = longest_cell_near(paragraph, place);
        double right = std::min<double>(column ? column->right : longest.value_or(room), room);
        if (goes_on_in_most_lines(paragraph)) right = std::min(right, own.right);
        // An edge that others tell says more than a few lines alone, but not more than many.
        const bool is_full = fills_lines(paragraph);
        const auto flowing = std::ranges::count_if(lines, &TextLine::flows_on);
        const bool is_own = is_full && column && std::ssize(column->lines.ends) <= flowing;
        const bool is_known =
            !(is_full && paragraph.is_running) && !is_own && (column || longest || place.cell);
        // Only the column of the text can have broken the lines of a heading.
        const bool is_written = is_heading(paragraph) && (!column || is_own);
        // Where something stands before the end of the column, the sentence has to tell, and so it
        // has where the longest cell alone tells of it.
        const bool is_edge = !longest && (!column || room > column->right - same_place);
        for (std::size_t i = 0; i + 1 < lines.size(); ++i) {
            const LineShape& line = lines[i].shape;
            const LineShape& next = lines[i + 1].shape;
            place.lines[i].flows_on =
                !is_written &&
                (is_known
                     ? place.anchor == TextAnchor::Left && !line.ends_with_comma &&
                           (is_edge || line.is_unfinished(next)) && line.flows_into(next, right)
                     : is_full && lines[i].flows_on &&
                           (place.anchor == TextAnchor::Left ||
                            (paragraph.is_running && lines.size() > 2)));
            // Writers end no line in the middle of such a sentence.
            place.lines[i].flows_on |=
                paragraph.is_running && next.begins_small && line.is_unfinished(next);
            place.lines[i].flows_on |= !is_written && fills_page(lines[i], next);
            // The next word would have had no room there, even with closer blanks.
            if (place.lines[i].flows_on)
                right = std::min(right, line.right + next.first_word + 0.15 * line.size);
        }
        place.column_left =
            static_cast<float>(column ? std::min(column->left, own.left) : own.left);
        place.column_right = static_cast<float>(std::max(right, own.right));
        place.text_left = place.lines.size() > 1 ? place.lines[1].left
                                                 : static_cast<float>(lines[0].shape.text_left);
        return column;
    }

    // Where no lines are drawn, cells that begin below each other tell how far those with several
    // lines reach. None when there are no others.
    std::optional<double> longest_cell_near(const Paragraph& own, const TextPlace& place) const {
        const TextLine& first = own.lines.front();
        if (place.cell || !first.is_cell || own.lines.size() == 1) return std::nullopt;
        std::optional<double> longest;
        for (const Paragraph& other : paragraphs_) {
            const TextLine& line = other.lines.front();
            const bool is_near = &other != &own && line.is_cell &&
                                 line.right_to_left == first.right_to_left &&
                                 std::abs(line.shape.left - first.shape.left) < same_place;
            if (is_near)
                longest = std::max(longest.value_or(extent_of(own).right), extent_of(other).right);
        }
        return longest;
    }

    // A line from margin to margin had no room for the next word, whatever else the page tells.
    bool fills_page(const TextLine& line, const LineShape& next) const {
        const LineShape& shape = line.shape;
        const double left = line.right_to_left ? -margins_.right : text_left_;
        const double right = line.right_to_left ? -text_left_ : margins_.right;
        const bool is_text = !line.is_cell && !shape.has_leader &&
                             shape.content == LineContent::Words && !shape.ends_sentence;
        // No writer ends a line exactly where its other margin is as wide as the first.
        const double mirrored = around_.paper.left + around_.paper.right - text_left_;
        const bool is_exact = std::abs(line.band.right - mirrored) < same_place &&
                              std::abs(line.band.left - text_left_) < same_place;
        // The widest of centred lines has even margins as well.
        const bool is_below = std::min(std::abs(next.left - shape.left),
                                       std::abs(next.left - shape.text_left)) < same_place;
        return is_text && is_below && (next.first_letter_small || is_exact) && !next.begins_item &&
               std::abs(shape.left - left) < same_place && shape.flows_into(next, right);
    }

    // Sentences need not reach the edge of the column: their writer may have set them narrower.
    static bool goes_on_in_most_lines(const Paragraph& paragraph) {
        const std::vector<TextLine>& lines = paragraph.lines;
        if (lines.size() < 3) return false;
        std::size_t going_on = 0;
        for (std::size_t i = 0; i + 1 < lines.size(); ++i) {
            const LineShape& next = lines[i + 1].shape;
            const LineShape& line = lines[i].shape;
            going_on += line.is_unfinished(next) && !next.begins_caseless &&
                        line.width() > 3 * next.first_word;
        }
        return 2 * going_on > lines.size() - 1;
    }

    // Set in larger type than the text of the page. Writers end the lines of headings themselves.
    bool is_heading(const Paragraph& paragraph) const {
        const std::vector<TextLine>& lines = paragraph.lines;
        return !paragraph.is_running && std::ranges::all_of(lines, [&](const TextLine& line) {
            return line.shape.size > 1.15 * usual_size_;
        });
    }

    // Whether a single line is a short paragraph of the text above or below it.
    bool is_like_running_text(const Paragraph& paragraph) const {
        const TextLine& own = paragraph.lines.front();
        return std::ranges::any_of(paragraphs_, [&](const Paragraph& other) {
            const TextLine& line = other.lines.front();
            return other.lines.front().flows_on && line.right_to_left == own.right_to_left &&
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
        if (place.cell || std::ranges::any_of(lines, &TextLine::is_cell)) return TextKind::Cell;
        if (std::ranges::any_of(lines, [](const TextLine& l) { return l.shape.has_leader; }))
            return TextKind::Entry;
        const bool flows = std::ranges::any_of(place.lines, &LinePlace::flows_on);
        const bool is_short = lines.size() == 1 && !flows;
        // A sentence beside others is one of a form.
        const bool is_sentence =
            flows || (is_short && (is_like_running_text ||
                                   (place.lines.front().may_break && last.ends_sentence &&
                                    first.width() > 3 * first.first_word)));
        if ((first.begins_item || first.begins_bullet) && is_sentence) return TextKind::Item;
        return is_sentence ? TextKind::Running : TextKind::Label;
    }

    // Of a paragraph with few lines its column tells.
    static bool is_justified(const Paragraph& paragraph, const TextPlace& place,
                             const TextColumn* column) {
        StretchedLines own;
        for (std::size_t i = 0; i < place.lines.size(); ++i)
            own.add(paragraph.lines[i].shape, place.lines[i].flows_on);
        const bool may_flow = place.kind == TextKind::Running || place.kind == TextKind::Item;
        if (own.ends.empty() && !may_flow) return false;
        const auto is_full = [&](double end) {
            return StretchedLines::end_together(end, place.column_right, place.lines[0].size);
        };
        const bool is_stretched = own.are_justified();
        if (own.ends.size() > 1 && is_stretched) return true;
        if (!std::ranges::all_of(own.ends, is_full)) return false;
        if (!own.ends.empty() && own.gaps.size() > 1) return is_stretched;
        return column && is_full(column->right) && column->lines.are_justified();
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
            TextPlace& place = places[i];
            const bool is_sentence =
                place.kind == TextKind::Running || place.kind == TextKind::Item;
            // Two lines have a middle or an end in common by chance.
            const bool is_known = place.lines.size() > 2 || place.anchor == TextAnchor::Left;
            if (is_sentence || place.kind == TextKind::Entry) continue;
            if (place.anchor == TextAnchor::Left && begin_together(place)) {
                for (LinePlace& line : place.lines)
                    line.room_left = line.left;
            }
            if (is_known && place.lines.size() > 1) continue;
            const std::optional<TextAnchor> anchor =
                anchor_among(lines, paragraphs_[i].lines.back(), place);
            if (place.lines.size() == 1 || anchor == TextAnchor::Left)
                place.anchor = anchor.value_or(TextAnchor::Left);
            if (anchor == TextAnchor::Left) place.lines.back().room_left = place.lines.back().left;
        }
    }

    static bool begin_together(const TextPlace& place) {
        const auto [first, last] = std::ranges::minmax(place.lines, {}, &LinePlace::left);
        return place.lines.size() > 1 && last.left - first.left < same_place;
    }

    // None when nothing tells.
    std::optional<TextAnchor> anchor_among(const std::vector<const LineShape*>& lines,
                                           const TextLine& text, const TextPlace& place) const {
        int left = 0, right = 0, centre = 0, point = 0;
        const LineShape& own = text.shape;
        const Matrix turn = turned_for_reading(0, text.right_to_left);
        const Rect paper = turn.bounds(around_.paper), margins = turn.bounds(margins_);
        const double middle = (paper.left + paper.right) / 2;
        if (own.left > margins.left + own.size && std::abs(own.left + own.right - 2 * middle) < 1)
            ++centre;
        right += own.left > middle && std::abs(own.right - margins.right) < same_place;
        // A drawn cell has some room between its lines and its text.
        const Rect column = place.cell ? turn.bounds(*place.cell)
                                       : Rect{place.column_left, 0, place.column_right, 0};
        const double before = own.left - column.left;
        const double behind = column.right - own.right;
        if (before > own.size) {
            right += place.cell ? behind < before - own.size : std::abs(behind) < same_place;
            centre += std::abs(before - behind) < 4 * same_place;
        }
        // Whether to look at the next line as well. Figures are often as wide as those near by,
        // and only one further up or down their column tells.
        const auto look_at = [&](const LineShape& line) {
            const double distance = std::abs(line.baseline - own.baseline);
            const bool is_near = distance < 4 * own.size;
            if (!is_near && left + right + centre + point > 0) return false;
            if (distance < 0.5 * own.size || line.left >= own.right || line.right <= own.left)
                return true;
            const bool begins = std::abs(line.left - own.left) < same_place;
            const bool ends = std::abs(line.right - own.right) < same_place;
            const double middles = line.left + line.right - own.left - own.right;
            const bool is_around = !begins && !ends && std::abs(middles) < 2 * same_place;
            const bool has_point =
                !ends && line.point && own.point && std::abs(*line.point - *own.point) < same_place;
            left += begins && !ends && !has_point;
            right += ends && !begins;
            centre += is_around;
            point += has_point;
            return is_near || begins || ends || is_around || has_point;
        };
        const auto below =
            std::ranges::lower_bound(lines, own.baseline, std::greater(), &LineShape::baseline);
        for (auto line = below; line != lines.end() && look_at(**line); ++line) {
        }
        for (auto line = below; line != lines.begin() && look_at(**std::prev(line)); --line) {
        }
        if (point > 0 && point >= std::max({left, right, centre})) return TextAnchor::Point;
        // Digits are as wide as each other: a column of them may tell nothing. The first of a row
        // has nowhere else to begin.
        const bool is_mere_figure =
            place.kind == TextKind::Cell && own.content == LineContent::Figure &&
            left + right + centre + point == 0 && std::abs(own.left - text_left_) > same_place &&
            (!place.cell || before >= behind);
        if (is_mere_figure || (right > left && right >= centre)) return TextAnchor::Right;
        if (centre > left && centre > right) return TextAnchor::Centre;
        return left > 0 ? std::optional(TextAnchor::Left) : std::nullopt;
    }

    // What stands in a row with cells is one, also when its column has no others.
    static void find_cells_beside(std::vector<TextPlace>& places) {
        std::vector<float> rows;
        for (const TextPlace& place : places) {
            if (place.kind == TextKind::Cell) rows.push_back(place.lines.front().baseline);
        }
        std::ranges::sort(rows);
        for (TextPlace& place : places) {
            if (place.kind != TextKind::Label) continue;
            const LinePlace& line = place.lines.front();
            const auto row = std::ranges::lower_bound(rows, line.baseline - 0.1F * line.size);
            if (row != rows.end() && *row < line.baseline + 0.1F * line.size)
                place.kind = TextKind::Cell;
        }
    }

    // Beside the text of the page and much narrower. Some are framed.
    void find_notes(std::vector<TextPlace>& places) const {
        Rect text;
        std::size_t count = 0;
        std::vector<Rect> extents;
        for (const Paragraph& paragraph : paragraphs_) {
            const Rect& extent = extents.emplace_back(paragraph.band());
            const bool is_in_cell = places[extents.size() - 1].cell.has_value();
            if (is_in_cell || !paragraph.is_running || extent.width() < 0.4 * around_.paper.width())
                continue;
            text = count == 0 ? extent : united(text, extent);
            count += paragraph.lines.size();
        }
        if (count < 4) return;
        std::vector<std::size_t> notes, others;
        for (std::size_t i = 0; i < places.size(); ++i) {
            const TextPlace& place = places[i];
            const bool may_be_note = place.kind == TextKind::Running ||
                                     place.kind == TextKind::Label ||
                                     place.kind == TextKind::Item || place.cell;
            const Rect& own = extents[i];
            const bool is_beside = own.right <= text.left || own.left >= text.right;
            const bool is_note = may_be_note && is_beside && own.bottom < text.top &&
                                 own.top > text.bottom && own.width() < 0.4 * text.width();
            (is_note ? notes : others).push_back(i);
        }
        // Beyond it there is only the edge of the paper. What stands before other texts is their
        // label.
        for (const std::size_t note : notes) {
            const Rect& own = extents[note];
            const bool is_left = own.right <= text.left;
            const bool is_label = std::ranges::any_of(others, [&](std::size_t other) {
                const Rect& b = extents[other];
                return b.bottom < own.top && b.top > own.bottom &&
                       (is_left ? b.right <= own.left : b.left >= own.right);
            });
            if (!is_label) places[note].kind = TextKind::Note;
        }
    }

    // The last line of a column is full where its sentence goes on in the next one.
    void find_open_ends(std::vector<TextPlace>& places) const {
        for (std::size_t i = 0; i < places.size(); ++i) {
            TextPlace& place = places[i];
            const LineShape& shape = paragraphs_[i].lines.back().shape;
            LinePlace& last = place.lines.back();
            const bool is_sentence =
                (place.kind == TextKind::Running || place.kind == TextKind::Item) &&
                !shape.ends_sentence && shape.content == LineContent::Words;
            // One word more would have had no room.
            const double room = (place.is_justified ? 0.12 : 6) * last.size;
            const TextColumn* column = is_sentence ? columns_.around(paragraphs_[i]) : nullptr;
            last.flows_on = column && column->right - last.right < room;
        }
    }

    // Where other text follows below, there is no next column.
    static void close_ends_within(std::vector<TextPlace>& places) {
        for (TextPlace& place : places) {
            LinePlace& last = place.lines.back();
            last.flows_on &= std::ranges::none_of(places, [&](const TextPlace& other) {
                const LinePlace& first = other.lines.front();
                return other.kind != TextKind::Footer && other.kind != TextKind::Mark &&
                       first.baseline < last.baseline && first.left < last.right &&
                       first.right > last.left;
            });
        }
    }

    // An item of one line would go on as others like it do.
    static void find_item_texts(std::vector<TextPlace>& places) {
        for (TextPlace& place : places) {
            if (place.lines.size() > 1 || place.text_left == place.lines[0].left) continue;
            for (const TextPlace& other : places) {
                const bool is_like = other.kind == TextKind::Item && other.lines.size() > 1 &&
                                     std::abs(other.lines[0].left - place.lines[0].left) < 1;
                if (is_like) place.text_left = other.text_left;
            }
        }
    }

    // Figures and what is set like them never break.
    static void find_breaking_lines(std::vector<TextPlace>& places) {
        for (TextPlace& place : places) {
            const bool may_go_on = place.kind == TextKind::Running ||
                                   place.kind == TextKind::Item || place.kind == TextKind::Label ||
                                   place.kind == TextKind::Footer;
            const bool breaks =
                place.cell || place.kind == TextKind::Note ||
                (place.kind == TextKind::Cell && place.anchor == TextAnchor::Left) ||
                std::ranges::any_of(place.lines, &LinePlace::flows_on);
            for (LinePlace& line : place.lines)
                line.may_break = breaks || (may_go_on && line.may_break);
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
    TextColumns columns_;
    LineRoom room_;
    Rect margins_;
    double text_left_ = 0;   // where the first of its lines begins
    double usual_size_ = 0;  // of the type that most of the page is set in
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
