#include <algorithm>
#include <cmath>

#include "page_setting.h"

namespace orvan::pdf {

void find_flow(const PageSetting& page, const Paragraph& paragraph, const TextColumn* column,
               TextPlace& place) {
    const std::vector<TextLine>& lines = paragraph.lines;
    const TextColumn own = extent_of(paragraph);
    const Edges room = room_of(place);
    const bool begins_together = place.anchor == TextAnchor::Left;
    // A line alone doesn't tell how far its column reaches.
    const bool is_alone =
        lines.size() == 1 && column && column->top == own.top && column->bottom == own.bottom;
    double right = column && !is_alone ? std::min(column->right, room.right) : room.right;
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
    for (std::size_t i = 0; i + 1 < lines.size(); ++i) {
        const LineShape& line = lines[i].shape;
        const LineShape& next = lines[i + 1].shape;
        // What is set to its end or its middle had as much room as if it began with the others.
        const double moved = begins_together ? 0 : line.left - own.left;
        const bool is_full = line.flows_into(next, right + moved);
        const bool is_told =
            line.is_unfinished(next) || (is_edge && (line.is_long() || !line.ends_with_comma));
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

}  // namespace orvan::pdf
