#include <algorithm>
#include <cmath>
#include <functional>
#include <map>

#include "page_setting.h"

namespace orvan::pdf {

namespace {

// Looks for what a line has in common with those above and below it, and with its column.
class AnchorSearch {
  public:
    // `full_lines`: where those end that go on in the next one, and where they would end with its
    // first word.
    AnchorSearch(const PageSetting& page, const TextLine& text, const TextPlace& place,
                 const std::vector<Edges>& full_lines)
        : page_(page), own_(text.shape), place_(place) {
        const Rect& sheet = page.around.paper;
        const Edges paper = Edges{sheet.left, sheet.right}.turned(text.right_to_left);
        const Edges all = page.text.turned(text.right_to_left);
        const Edges box =
            page.rooms.margins_of(text, {-unlimited, unlimited}).turned(text.right_to_left);
        const bool begins_page = own_.left < all.left + own_.size;
        // Cells have their place in the table, and stand in the middle of the page by chance.
        if (place.kind != TextKind::Cell) {
            left_ += begins_page;
            if (!begins_page &&
                (is_in_middle(paper, {}) || is_in_middle(all, full_lines) || is_in_middle(box, {})))
                centre_ = 2;
        }
        // In the second half of the page, up to where its lines may end at most.
        right_ += own_.left > (paper.left + paper.right) / 2 &&
                  std::abs(own_.right - page.margins.turned(text.right_to_left).right) < same_place;
        const Edges column =
            place.cell ? Edges{place.cell->left, place.cell->right}.turned(text.right_to_left)
                       : Edges{place.column_left, place.column_right};
        before_ = own_.left - column.left;
        behind_ = column.right - own_.right;
        if (before_ <= own_.size) return;
        // A drawn cell has some room between its lines and its text, and may hold columns of
        // figures.
        const bool may_be_far = own_.content == LineContent::Figure;
        right_ += place.cell
                      ? behind_ < before_ - own_.size && (may_be_far || behind_ < 2 * own_.size)
                      : std::abs(behind_) < same_place;
        centre_ +=
            is_in_middle(column, place.kind == TextKind::Cell ? std::vector<Edges>() : full_lines);
    }

    // `lines` are all of the page, from the top down. None when nothing tells.
    std::optional<TextAnchor> find_among(const std::vector<const LineShape*>& lines) {
        const auto below =
            std::ranges::lower_bound(lines, own_.baseline, std::greater(), &LineShape::baseline);
        for (auto line = below; line != lines.end() && look_at(**line); ++line) {
        }
        for (auto line = below; line != lines.begin() && look_at(**std::prev(line)); --line) {
        }
        if (point_ > 0 && point_ >= std::max({left_, right_, centre_})) return TextAnchor::Point;
        // One line of words among many ends there by chance. Only heads of columns say as much, and
        // only an amount below one.
        const bool is_chance =
            is_alone_ && right_ == 1 && chance_ends_ == 1 && own_.content != LineContent::Figure;
        if (is_mere_figure() || (right_ > left_ && right_ >= centre_ && !is_chance))
            return TextAnchor::Right;
        // Lines have their middles in common by chance rather than their beginnings.
        if (centre_ > 2 * left_ && centre_ > right_) return TextAnchor::Centre;
        return left_ > 0 ? std::optional(TextAnchor::Left) : std::nullopt;
    }

  private:
    bool has_found_any() const { return left_ + right_ + centre_ + point_ > 0; }

    // Ragged lines end before the edge of their column: that is further away than the longest of
    // them, but not so far that the next word would have had room.
    bool is_in_middle(const Edges& column, const std::vector<Edges>& full_lines) const {
        double farthest = unlimited;
        for (const Edges& line : full_lines) {
            if (line.left < column.right + same_place && line.right > column.right)
                farthest = std::min(farthest, line.right);
        }
        if (farthest == unlimited) farthest = column.right;
        const double end = own_.left + own_.right - column.left;
        return own_.left > column.left + own_.size && end > column.right - 4 * same_place &&
               end < farthest + 4 * same_place;
    }

    // Whether to look at the next line as well. Figures are often as wide as those near by, and
    // only one further up or down their column tells.
    bool look_at(const LineShape& line) {
        const double distance = std::abs(line.baseline - own_.baseline);
        is_alone_ &= &line == &own_ || distance > same_line * own_.size;
        const bool is_near = distance < 4 * own_.size;
        if (!is_near && has_found_any()) return false;
        if (distance < 0.5 * own_.size || line.left >= own_.right || line.right <= own_.left)
            return true;
        const bool begins = std::min(std::abs(line.left - own_.left),
                                     std::abs(line.value_left - own_.left)) < same_place;
        const bool ends = std::abs(line.right - own_.right) < same_place;
        const double middles = line.left + line.right - own_.left - own_.right;
        const bool is_around = !begins && !ends && std::abs(middles) < 2 * same_place;
        const bool has_point =
            !ends && line.point && own_.point && std::abs(*line.point - *own_.point) < same_place;
        left_ += begins && !ends && !has_point;
        right_ += ends && !begins;
        chance_ends_ += ends && !begins && line.content != LineContent::Figure;
        centre_ += is_around;
        point_ += has_point;
        return is_near || begins;
    }

    // Digits are as wide as each other: a column of them may tell nothing. The first of a row has
    // nowhere else to begin.
    bool is_mere_figure() const {
        return place_.kind == TextKind::Cell && own_.content == LineContent::Figure &&
               !has_found_any() && std::abs(own_.left - page_.text.left) > same_place &&
               (!place_.cell || before_ >= behind_);
    }

    const PageSetting& page_;
    const LineShape& own_;
    const TextPlace& place_;
    double before_ = 0;  // the room between the edges of its column and its own
    double behind_ = 0;
    // How often it has them in common with others.
    int left_ = 0, right_ = 0, centre_ = 0, point_ = 0;
    int chance_ends_ = 0;   // of right_: with lines of words
    bool is_alone_ = true;  // on its line
};

// How far a cell may reach at most: to the margins, or where the lines above and below it end.
Edges edges_of_table(const PageSetting& page, const std::vector<Rect>& rules,
                     const TextLine& line) {
    Edges table = page.rooms.margins_of(line, page.margins);
    const Rect own = body_of(line);
    const Rect *above = nullptr, *below = nullptr;
    for (const Rect& rule : rules) {
        if (rule.left > own.left + same_place || rule.right < own.right - same_place) continue;
        if (rule.bottom >= own.top && (!above || rule.top < above->top)) above = &rule;
        if (rule.top <= own.bottom && (!below || rule.top > below->top)) below = &rule;
    }
    if (above && below && std::abs(above->left - below->left) < same_place &&
        std::abs(above->right - below->right) < same_place)
        table = {std::max(table.left, above->left), std::min(table.right, above->right)};
    return table.turned(line.right_to_left);
}

// Where no lines are drawn, the cells of a column tell together how far it reaches: to where the
// next ones begin, or through half of the white before those that don't begin together.
void find_cell_columns(const PageSetting& page, std::vector<TextPlace>& places) {
    const auto edge_of = [](const TextPlace& place) {
        const auto [left, right] = edges_of(place.lines);
        if (place.anchor == TextAnchor::Left) return left;
        return place.anchor == TextAnchor::Centre ? (left + right) / 2 : right;
    };
    constexpr std::size_t fewest_labels = 3;               // two may begin together by chance
    std::map<TableSpan, std::vector<TextPlace*>> columns;  // from the last cell to the head
    std::map<std::uint32_t, std::vector<const TextPlace*>> rows;
    // Other tables may begin below each other, too: rows of one have more columns in common.
    const auto are_of_one_table = [&](const TextPlace& cell, const TextPlace& other) {
        const auto &row = rows[cell.in_table->rows.first], &next = rows[other.in_table->rows.first];
        const auto is_shared = [&](const TextPlace* text) {
            const auto is_below = [&, own = edges_of(text->lines)](const TextPlace* below) {
                const Edges theirs = edges_of(below->lines);
                return below != &other && own.left < theirs.right && own.right > theirs.left;
            };
            return text != &cell && std::ranges::any_of(next, is_below);
        };
        return row.size() == 1 || next.size() == 1 || std::ranges::any_of(row, is_shared);
    };
    for (TextPlace& place : places | std::views::reverse) {
        if (place.cell || !place.in_table) continue;
        rows[place.in_table->rows.first].push_back(&place);
        std::vector<TextPlace*>& cells = columns[place.in_table->columns];
        const bool is_beside_others = place.lines.size() == 1 && place.part.size() % 2 == 0;
        const bool is_in_column =
            cells.empty() || cells.back()->in_table->rows.first == place.in_table->rows.last + 1;
        if (place.kind == TextKind::Cell ||
            (place.kind == TextKind::Label && is_beside_others && is_in_column))
            cells.push_back(&place);
    }
    const std::vector<Rect> rules = page.around.shapes.whole_rules();
    for (const auto& [span, cells] : columns) {
        for (TextPlace* place : cells) {
            const Edges own = edges_of(place->lines);
            Edges texts = own, room = room_of(*place);  // of all cells that are set like this one
            std::size_t alike = 0;
            for (const TextPlace* other : cells) {
                if (std::abs(edge_of(*other) - edge_of(*place)) >= same_place ||
                    !are_of_one_table(*place, *other))
                    continue;
                ++alike;
                const Edges theirs = edges_of(other->lines), beside = room_of(*other);
                texts = {std::min(texts.left, theirs.left), std::max(texts.right, theirs.right)};
                room = {std::max(room.left, beside.left), std::min(room.right, beside.right)};
            }
            const Edges table =
                edges_of_table(page, rules, page.paragraphs[place - places.data()].lines.front());
            const bool is_centred = place->anchor == TextAnchor::Centre;
            if (place->anchor != TextAnchor::Left && alike > 1) {
                if (room.left > table.left + same_place) room.left = (room.left + texts.left) / 2;
                if (!is_centred) room.right = texts.right;
                if (is_centred && room.right < table.right - same_place)
                    room.right = (room.right + texts.right) / 2;
            }
            if (place->anchor != TextAnchor::Left)
                place->column_left =
                    static_cast<float>(std::min(std::max(room.left, table.left), own.left));
            room.right = std::min(room.right, table.right);
            place->column_right = static_cast<float>(std::max(room.right, own.right));
            if (place->kind == TextKind::Label && alike >= fewest_labels)
                place->lines[0].room_right =
                    std::min(place->lines[0].room_right, place->column_right);
        }
    }
}

// Figures and what is set like them never go on in a new line.
void find_breaking_lines(std::vector<TextPlace>& places) {
    for (TextPlace& place : places) {
        const bool is_text = place.kind == TextKind::Label || place.kind == TextKind::Cell;
        const bool breaks =
            place.cell || holds_sentences(place.kind) || place.kind == TextKind::Note ||
            (is_text && (place.anchor == TextAnchor::Left || place.anchor == TextAnchor::Centre)) ||
            std::ranges::any_of(place.lines, &LinePlace::flows_on);
        // The title behind a page number stays in its line, unlike a note.
        const bool begins_row = place.part.size() % 2 != 0 || place.part.back() == 0;
        const bool may_go_on = place.kind == TextKind::Footer && begins_row;
        for (LinePlace& line : place.lines)
            line.may_break = !place.figure && (breaks || (may_go_on && line.may_break));
    }
}

}  // namespace

TextAnchor anchor_of_lines(const Paragraph& paragraph, const TextColumn* column) {
    if (paragraph.lines.size() < 2 || paragraph.lines.front().shape.begins_item)
        return TextAnchor::Left;
    const auto lines = paragraph.lines | std::views::transform(&TextLine::shape);
    // From edge to edge, below the indent of a sentence.
    const bool is_full = column && lines[1].left < column->left + same_place &&
                         lines[1].right > column->right - edge_slack * lines[1].size;
    if (lines.size() == 2 && is_full) return TextAnchor::Left;
    // The first line of a paragraph may begin elsewhere than the others. Some letters reach out of
    // their place.
    const double begins = spread(lines, &LineShape::left);
    const double size = lines.front().size;
    if (begins < same_place) return TextAnchor::Left;
    if (lines.size() > 2 && spread(lines | std::views::drop(1), &LineShape::left) < same_place)
        return TextAnchor::Left;
    if (spread(lines, &LineShape::right) < same_place) return TextAnchor::Right;
    // Some programs count the blank that a line ends with.
    const double half_blank = size / 7;
    if (spread(lines, &LineShape::middle) > same_place + half_blank) return TextAnchor::Left;
    const std::optional<Rect>& cell = paragraph.lines.front().cell;
    const bool is_in_middle = cell && std::abs(cell->left + cell->right - lines.back().left -
                                               lines.back().right) < 2 * same_place;
    return is_in_middle || begins > size / 2 ? TextAnchor::Centre : TextAnchor::Left;
}

void tell_edges(const PageSetting& page, std::vector<TextPlace>& places) {
    std::vector<const LineShape*> lines;
    std::vector<Edges> full_lines;
    for (std::size_t i = 0; i < places.size(); ++i) {
        const std::vector<TextLine>& own = page.paragraphs[i].lines;
        for (std::size_t line = 0; line < own.size(); ++line) {
            const LineShape& shape = own[line].shape;
            lines.push_back(&shape);
            if (line + 1 < own.size() && places[i].lines[line].flows_on)
                full_lines.push_back(
                    {shape.right, shape.right + shape.word_gap + own[line + 1].shape.first_word});
        }
    }
    std::ranges::sort(lines, std::greater(), &LineShape::baseline);
    for (std::size_t i = 0; i < places.size(); ++i) {
        TextPlace& place = places[i];
        const bool is_single = place.lines.size() == 1;
        if (place.kind == TextKind::Item || place.kind == TextKind::Entry ||
            (place.kind == TextKind::Running && !is_single))
            continue;
        std::optional<TextAnchor> anchor = place.anchor;
        if (is_single) {
            anchor = AnchorSearch(page, page.paragraphs[i].lines.front(), place, full_lines)
                         .find_among(lines);
            place.anchor = anchor.value_or(TextAnchor::Left);
        }
        // Lines that begin below each other go on doing so.
        if (anchor == TextAnchor::Left) {
            for (LinePlace& line : place.lines)
                line.room_left = line.left;
        }
        // Its column is as wide on both sides.
        if (is_single && !place.cell && place.anchor == TextAnchor::Centre)
            place.column_left = std::min(
                place.column_left, place.lines[0].left + place.lines[0].right - place.column_right);
    }
    find_cell_columns(page, places);
    find_breaking_lines(places);
}

}  // namespace orvan::pdf
