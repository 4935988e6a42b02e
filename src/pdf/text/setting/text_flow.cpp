#include <algorithm>
#include <cmath>

#include "page_setting.h"

namespace orvan::pdf {

namespace {

// Where lines end that fill a drawn cell: as far from its edge as they begin from the other one.
// None where other texts stand in it as well.
std::optional<double> end_in_cell(const TextPlace& place, const TextColumn& own, double room) {
    if (!place.cell) return std::nullopt;
    if (place.anchor != TextAnchor::Left || place.lines.size() == 1) return room;
    const auto [left, right] = Edges{place.cell->left, place.cell->right}.turned(own.right_to_left);
    const double end = right - (own.left - left);
    return room > end - same_place ? std::optional(std::max(end, own.right)) : std::nullopt;
}

// That all of its lines have.
Edges room_of(const TextPlace& place) {
    return {std::ranges::max(place.lines, {}, &LinePlace::room_left).room_left,
            std::ranges::min(place.lines, {}, &LinePlace::room_right).room_right};
}

// A long line had no room for the next word in front of the margin, whatever else the page tells.
bool fills_page(const PageSetting& page, const TextLine& line, const LineShape& next) {
    const LineShape& shape = line.shape;
    const Edges text = Edges{page.text.left, page.margins.right}.turned(line.right_to_left);
    const bool is_text = !line.is_cell && !shape.has_leader &&
                         shape.content == LineContent::Words &&
                         shape.width() > 0.7 * (text.right - text.left);
    // The widest of centred lines has even margins as well.
    const bool is_below = std::min(std::abs(next.left - shape.left),
                                   std::abs(next.left - shape.text_left)) < same_place;
    return is_text && is_below && !next.begins_item && shape.flows_into(next, text.right);
}

// Sentences need not reach the edge of the column: their writer may have set them narrower.
bool goes_on_in_most_lines(const Paragraph& paragraph) {
    const std::vector<TextLine>& lines = paragraph.lines;
    if (lines.size() < 3) return false;
    std::size_t going_on = 0;
    for (std::size_t i = 0; i + 1 < lines.size(); ++i) {
        const LineShape& next = lines[i + 1].shape;
        const LineShape& line = lines[i].shape;
        going_on +=
            line.is_unfinished(next) && !next.begins_caseless && line.width() > 3 * next.first_word;
    }
    return 2 * going_on > lines.size() - 1;
}

// Writers end the lines of programs themselves.
bool is_program(const Paragraph& paragraph) {
    return !paragraph.is_running && paragraph.lines.size() > 2 &&
           std::ranges::all_of(paragraph.lines,
                               [](const TextLine& line) { return line.shape.is_typewritten; });
}

// Set in larger type than the text of the page. Writers end the lines of headings themselves.
bool is_heading(const PageSetting& page, const Paragraph& paragraph) {
    return !paragraph.is_running && std::ranges::all_of(paragraph.lines, [&](const TextLine& line) {
        return line.shape.size > 1.15 * page.usual_size;
    });
}

// What stands below others with the same edge.
struct StackedText {
    explicit StackedText(const TextPlace& place)
        : is_open_cell(place.kind == TextKind::Cell && !place.cell),
          anchor(place.anchor),
          baseline(place.lines.front().baseline),
          room(room_of(place)) {
        const auto [left, right] = edges_of(place.lines);
        edge = anchor == TextAnchor::Centre ? (left + right) / 2 : left;
    }

    bool is_open_cell;  // without drawn lines
    TextAnchor anchor;
    double edge;
    double baseline;
    Edges room;
};

// As far as all cells reach that stand above and below this one. Other texts there part two tables.
Edges column_of(const StackedText& own, const std::vector<StackedText>& texts) {
    std::vector<const StackedText*> stack;
    double top = unlimited, bottom = -unlimited;
    for (const StackedText& other : texts) {
        if (other.anchor != own.anchor || std::abs(other.edge - own.edge) >= same_place) continue;
        if (other.is_open_cell) {
            stack.push_back(&other);
        } else if (other.baseline > own.baseline) {
            top = std::min(top, other.baseline);
        } else {
            bottom = std::max(bottom, other.baseline);
        }
    }
    Edges column = own.room;
    for (const StackedText* cell : stack) {
        if (cell->baseline > top || cell->baseline < bottom) continue;
        column = {std::max(column.left, cell->room.left), std::min(column.right, cell->room.right)};
    }
    if (own.anchor != TextAnchor::Centre) return column;
    const double half = std::min(own.edge - column.left, column.right - own.edge);
    return {own.edge - half, own.edge + half};
}

}  // namespace

void find_flow(const PageSetting& page, const Paragraph& paragraph, const TextColumn* column,
               TextPlace& place) {
    const std::vector<TextLine>& lines = paragraph.lines;
    const TextColumn own = extent_of(paragraph);
    const double room = room_of(place).right;
    double right = std::min<double>(column ? column->right : room, room);
    const std::optional<double> cell_end = end_in_cell(place, own, room);
    if (cell_end) {
        right = *cell_end;
    } else if (goes_on_in_most_lines(paragraph)) {
        right = std::min(right, own.right);
    }
    // An edge that others tell says more than a few lines alone, but not more than many.
    const bool is_full = fills_lines(paragraph);
    const auto flowing = std::ranges::count_if(lines, &TextLine::flows_on);
    const bool is_own = is_full && column && std::ssize(column->lines.ends) <= flowing;
    const bool is_known = !(is_full && paragraph.is_running) && !is_own && (column || place.cell);
    // Only the column of the text can have broken the lines of a heading.
    const bool is_written =
        is_program(paragraph) || (is_heading(page, paragraph) && (!column || is_own));
    // Where something stands before the end of the column, the sentence has to tell.
    const bool is_edge = !column || room > column->right - same_place;
    const bool begins_together = place.anchor == TextAnchor::Left;
    const auto had_no_room = [&](const TextLine& text, const LineShape& next) {
        const LineShape& line = text.shape;
        if (fills_page(page, text, next)) return true;
        if (is_known)
            return begins_together && !line.ends_with_comma &&
                   (is_edge || line.is_unfinished(next)) && line.flows_into(next, right);
        return is_full && text.flows_on &&
               (begins_together || (paragraph.is_running && lines.size() > 2));
    };
    for (std::size_t i = 0; i + 1 < lines.size(); ++i) {
        const LineShape& line = lines[i].shape;
        const LineShape& next = lines[i + 1].shape;
        if (cell_end && !line.flows_into(next, right)) continue;
        // Writers end no line in the middle of such a sentence.
        const bool is_in_sentence = paragraph.is_running && next.begins_small &&
                                    line.is_unfinished(next) &&
                                    (is_full || line.flows_into(next, right));
        place.lines[i].flows_on = is_in_sentence || (!is_written && had_no_room(lines[i], next));
        // The next word would have had no room there, even with closer blanks.
        if (place.lines[i].flows_on)
            right = std::min(right, line.right + next.first_word + 0.15 * line.size);
    }
    place.column_left = static_cast<float>(column ? std::min(column->left, own.left) : own.left);
    if (place.cell) place.column_left = static_cast<float>(room_of(place).left);
    place.column_right = static_cast<float>(std::max(right, own.right));
    place.text_left = place.lines[0].flows_on ? place.lines[1].left
                                              : static_cast<float>(lines[0].shape.text_left);
}

void find_cell_columns(const PageSetting& page, std::vector<TextPlace>& places) {
    std::vector<StackedText> texts;
    for (const TextPlace& place : places)
        texts.emplace_back(place);
    for (std::size_t i = 0; i < places.size(); ++i) {
        if (!texts[i].is_open_cell) continue;
        TextPlace& place = places[i];
        const std::vector<TextLine>& lines = page.paragraphs[i].lines;
        const double margin = page.margins.turned(lines.front().right_to_left).right;
        const bool begins_together = place.anchor == TextAnchor::Left;
        // What has nothing behind it may be one cell from there to the end of the table.
        const bool is_told =
            place.anchor == TextAnchor::Centre || (begins_together && texts[i].room.right < margin);
        const Edges column = is_told ? column_of(texts[i], texts) : texts[i].room;
        if (!begins_together) place.column_left = static_cast<float>(column.left);
        if (std::ranges::none_of(place.lines, &LinePlace::flows_on))
            place.column_right = static_cast<float>(column.right);
        for (std::size_t line = 0; line + 1 < lines.size() && begins_together && is_told; ++line) {
            const LineShape& shape = lines[line].shape;
            place.lines[line].flows_on |=
                !shape.ends_with_comma && shape.flows_into(lines[line + 1].shape, column.right);
        }
        if (place.lines.front().flows_on) place.text_left = place.lines[1].left;
    }
}

void find_open_ends(const PageSetting& page, std::vector<TextPlace>& places) {
    for (std::size_t i = 0; i < places.size(); ++i) {
        const Paragraph& paragraph = page.paragraphs[i];
        const LineShape& shape = paragraph.lines.back().shape;
        LinePlace& last = places[i].lines.back();
        const bool is_unfinished = holds_sentences(places[i].kind) && !shape.ends_sentence &&
                                   shape.content == LineContent::Words;
        // One word more would have had no room.
        const double room = (places[i].is_justified ? edge_slack : 6) * last.size;
        const TextColumn* column = is_unfinished ? page.columns.around(paragraph) : nullptr;
        last.flows_on = column && column->right - last.right < room;
    }
}

void close_ends_within(std::vector<TextPlace>& places) {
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

void find_breaking_lines(std::vector<TextPlace>& places) {
    // The title behind a page number stays in its line, unlike a note.
    const auto stands_behind_others = [&](const TextPlace& place) {
        const LinePlace& own = place.lines.front();
        return std::ranges::any_of(places, [&](const TextPlace& other) {
            const LinePlace& line = other.lines.front();
            return line.right < own.left && other.direction == place.direction &&
                   are_on_one_line(line.baseline, own.baseline, own.size);
        });
    };
    for (TextPlace& place : places) {
        const bool may_go_on = holds_sentences(place.kind) || place.kind == TextKind::Label ||
                               (place.kind == TextKind::Footer && !stands_behind_others(place));
        const bool breaks =
            place.cell || place.kind == TextKind::Note ||
            (place.kind == TextKind::Cell &&
             (place.anchor == TextAnchor::Left || place.anchor == TextAnchor::Centre)) ||
            (place.kind == TextKind::Label && place.anchor == TextAnchor::Left) ||
            std::ranges::any_of(place.lines, &LinePlace::flows_on);
        for (LinePlace& line : place.lines)
            line.may_break = !place.figure && (breaks || (may_go_on && line.may_break));
    }
}

}  // namespace orvan::pdf
