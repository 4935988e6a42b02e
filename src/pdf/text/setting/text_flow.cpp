#include <algorithm>
#include <cmath>
#include <map>
#include <utility>

#include "page_setting.h"

namespace orvan::pdf {

namespace {

// That all of its lines have.
Edges room_of(const TextPlace& place) {
    return {std::ranges::max(place.lines, {}, &LinePlace::room_left).room_left,
            std::ranges::min(place.lines, {}, &LinePlace::room_right).room_right};
}

}  // namespace

void find_flow(const PageSetting& page, const Paragraph& paragraph, const TextColumn* column,
               TextPlace& place) {
    const std::vector<TextLine>& lines = paragraph.lines;
    const TextColumn own = extent_of(paragraph);
    const Edges room = room_of(place);
    const bool begins_together = place.anchor == TextAnchor::Left;
    double right = column ? std::min(column->right, room.right) : room.right;
    const Edges cell = place.cell ? Edges{place.cell->left, place.cell->right} : Edges{};
    const auto [cell_left, cell_right] = cell.turned(own.right_to_left);
    // Lines end as far from one edge of a cell as they begin from the other.
    const double cell_end = cell_right - (own.left - cell_left);
    if (place.cell && begins_together && lines.size() > 1 && room.right > cell_end - same_place) {
        right = cell_end;
    } else if (paragraph.is_running && lines.size() > 2) {
        // Their writer may have set them narrower than the column.
        right = std::min(right, own.right);
    }
    // Long lines reach as far as the text of the page.
    const Edges text = Edges{page.text.left, page.margins.right}.turned(own.right_to_left);
    const bool is_wide = own.right - own.left > 0.7 * (text.right - text.left);
    // Where something stands before the end of the column, the sentence has to tell.
    const bool is_edge = begins_together && (is_wide || place.cell ||
                                             (column && room.right > column->right - same_place));
    const bool may_be_text = lines.size() > 2 || (begins_together && (column || place.cell));
    for (std::size_t i = 0; i + 1 < lines.size(); ++i) {
        const LineShape& line = lines[i].shape;
        const LineShape& next = lines[i + 1].shape;
        // What is set to its end or its middle had as much room as if it began with the others.
        const double moved = begins_together ? 0 : line.left - own.left;
        const bool is_full = line.flows_into(next, right + moved);
        const bool is_told = (may_be_text && line.is_unfinished(next)) ||
                             (is_edge && (line.is_long() || !line.ends_with_comma));
        place.lines[i].flows_on = paragraph.is_running || (is_full && is_told);
        // The next word would have had no room there, even with closer blanks.
        if (place.lines[i].flows_on)
            right = std::min(right, line.right + next.first_word + 0.15 * line.size);
    }
    place.column_left = static_cast<float>(column ? std::min(column->left, own.left) : own.left);
    if (place.cell) place.column_left = static_cast<float>(room.left);
    place.column_right = static_cast<float>(std::max(right, own.right));
    place.text_left = place.lines[0].flows_on ? place.lines[1].left
                                              : static_cast<float>(lines[0].shape.text_left);
}

void find_cell_columns(const std::vector<Paragraph>& paragraphs, std::vector<TextPlace>& places) {
    const auto is_open = [](const TextPlace& place) {
        return place.kind == TextKind::Cell && !place.cell && place.in_table;
    };
    const auto key_of = [](const TextPlace& place) {
        return std::pair(place.in_table->columns.first, place.in_table->columns.last);
    };
    const auto edge_of = [](const TextPlace& place) {
        const auto [left, right] = edges_of(place.lines);
        return place.anchor == TextAnchor::Centre ? (left + right) / 2 : left;
    };
    std::map<std::pair<std::uint32_t, std::uint32_t>, std::vector<const TextPlace*>> columns;
    double margin = -unlimited;
    for (const TextPlace& place : places) {
        margin = std::max(margin, room_of(place).right);
        if (is_open(place)) columns[key_of(place)].push_back(&place);
    }
    for (std::size_t i = 0; i < places.size(); ++i) {
        TextPlace& place = places[i];
        if (!is_open(place)) continue;
        const std::vector<TextLine>& lines = paragraphs[i].lines;
        const auto [left, right] = edges_of(place.lines);
        Edges column = room_of(place);  // as far as all cells reach that are set like this one
        for (const TextPlace* other : columns[key_of(place)]) {
            if (std::abs(edge_of(*other) - edge_of(place)) >= same_place) continue;
            const Edges room = room_of(*other);
            column = {std::max(column.left, room.left), std::min(column.right, room.right)};
        }
        // What has nothing behind it may be one cell from there to the end of the table.
        const bool begins_together = place.anchor == TextAnchor::Left && column.right < margin;
        if (place.anchor == TextAnchor::Centre) {
            const double half =
                std::min(left + right - 2 * column.left, 2 * column.right - left - right) / 2;
            column = {(left + right) / 2 - half, (left + right) / 2 + half};
        } else if (!begins_together) {
            column = room_of(place);
        }
        if (place.anchor != TextAnchor::Left) place.column_left = static_cast<float>(column.left);
        if (std::ranges::none_of(place.lines, &LinePlace::flows_on))
            place.column_right = static_cast<float>(std::max(column.right, right));
        for (std::size_t line = 0; line + 1 < lines.size() && begins_together; ++line) {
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
        if (!holds_sentences(places[i].kind) || shape.ends_sentence ||
            shape.content != LineContent::Words)
            continue;
        LinePlace& last = places[i].lines.back();
        // One word more would have had no room.
        const double room = (places[i].is_justified ? edge_slack : 6) * last.size;
        const TextColumn* column = page.columns.around(paragraph);
        const auto is_below = [&](const TextPlace& other) {
            const LinePlace& first = other.lines.front();
            return other.kind != TextKind::Footer && other.kind != TextKind::Mark &&
                   first.baseline < last.baseline && first.left < last.right &&
                   first.right > last.left;
        };
        last.flows_on =
            column && column->right - last.right < room && std::ranges::none_of(places, is_below);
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
