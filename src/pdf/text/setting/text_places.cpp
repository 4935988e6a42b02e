#include <algorithm>
#include <cmath>
#include <map>

#include "page_setting.h"

namespace orvan::pdf {

namespace {

LinePlace place_of(const TextLine& line, const PageSetting& page) {
    Edges room = page.rooms.around(line);
    const Edges margins = page.rooms.margins_of(line, page.margins);
    const bool is_open =
        line.right_to_left ? room.left <= margins.left : room.right >= margins.right;
    room.left = std::min(std::max(room.left, margins.left), line.band.left);
    room.right = std::max(std::min(room.right, margins.right), line.band.right);
    room = room.turned(line.right_to_left);
    LinePlace place;
    place.left = static_cast<float>(line.shape.left);
    place.right = static_cast<float>(line.shape.right);
    place.baseline = static_cast<float>(line.shape.baseline);
    place.size = static_cast<float>(line.shape.size);
    place.may_break = is_open;
    place.room_left = static_cast<float>(room.left);
    place.room_right = static_cast<float>(room.right);
    return place;
}

// Tells between which edges the lines of a paragraph are set, and which go on in the next one
// because its first word had no room. Cells of tables stand in no column.
void find_flow(const PageSetting& page, const Paragraph& paragraph, const TextColumn* column,
               TextPlace& place) {
    const std::vector<TextLine>& lines = paragraph.lines;
    const TextColumn own = extent_of(paragraph);
    const Edges room = room_of(place);
    const bool begins_together = place.anchor == TextAnchor::Left;
    // Short lines seldom leave much room beside them because they are full.
    const double spare = room.right - own.right;
    const bool is_short = std::ranges::none_of(lines, &LineShape::is_long, &TextLine::shape);
    const double odds = paragraph.odds_of_lines * (is_short && 2 * spare > own.width() ? 2 : 1);
    const bool is_running = lines.size() > 1 && odds < 1;
    // What goes on in no other line doesn't tell how far its column reaches.
    const bool is_told =
        column && (is_running || column->top != own.top || column->bottom != own.bottom);
    double right = is_told ? std::min(column->right, room.right) : room.right;
    // Lines end as far from one edge of a cell as they begin from the other.
    const int way = lines.front().right_to_left ? -1 : 1;
    const double cell_end =
        place.cell ? way * (place.cell->left + place.cell->right) - own.left : unlimited;
    if (place.cell && begins_together && lines.size() > 1 && room.right > cell_end - same_place) {
        right = cell_end;
    } else if (is_running && lines.size() > 2) {
        // Their writer may have set them narrower than the column.
        right = own.right;
    }
    // Long lines reach as far as the text of the page.
    const Edges text{page.text.left, page.margins.right};
    const bool is_wide = own.width() > 0.7 * text.width();
    // Where something stands before the end of the column, the sentence has to tell.
    const bool is_edge = begins_together && (is_wide || place.cell ||
                                             (column && room.right > column->right - same_place));
    const auto is_full = [&](const TextLine& above, const TextLine& below) {
        // What is set to its end or its middle had as much room as if it began with the others.
        const double moved = begins_together ? 0 : above.shape.left - own.left;
        return above.shape.flows_into(below.shape, right + moved);
    };
    // Where their writer ended the other lines, the longest of them is full by chance.
    std::ptrdiff_t full = 0;
    for (std::size_t i = 1; i < lines.size(); ++i)
        full += is_full(lines[i - 1], lines[i]);
    const bool are_full = 2 * full >= std::ssize(lines);
    for (std::size_t i = 0; i + 1 < lines.size(); ++i) {
        const LineShape& line = lines[i].shape;
        const LineShape& next = lines[i + 1].shape;
        const bool goes_on =
            (line.is_unfinished(next) && (are_full || !next.begins_caseless)) ||
            (is_edge && are_full && !next.begins_item && (line.is_long() || line.last != ','));
        place.lines[i].flows_on = is_running || (is_full(lines[i], lines[i + 1]) && goes_on);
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

// The last line of a column is full where its sentence goes on in the next one, and no other text
// follows below. Header and footer have to be known.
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

// Whether a single line is a short paragraph of the text above or below it.
bool is_like_running_text(const PageSetting& page, const Paragraph& paragraph) {
    const TextLine& own = paragraph.lines.front();
    return std::ranges::any_of(page.paragraphs, [&](const Paragraph& other) {
        const TextLine& line = other.lines.front();
        return other.is_running() && are_of_one_size(line.shape.size, own.shape.size) &&
               line.shape.is_bold == own.shape.is_bold &&
               std::abs(other.lines.back().shape.left - own.shape.left) < 0.5 * own.shape.size;
    });
}

TextKind kind_of(const PageSetting& page, const Paragraph& paragraph, const TextPlace& place,
                 const TextColumn* column) {
    const std::vector<TextLine>& lines = paragraph.lines;
    const LineShape& first = lines.front().shape;
    const auto is_mark = [](const TextLine& line) {
        return line.shape.content == LineContent::Mark;
    };
    if (paragraph.counts_lines || (lines.size() > 2 && std::ranges::all_of(lines, is_mark)))
        return TextKind::Mark;
    if (place.cell || std::ranges::any_of(lines, &TextLine::is_cell)) return TextKind::Cell;
    if (std::ranges::any_of(lines, [](const TextLine& l) { return l.shape.has_leader; }))
        return TextKind::Entry;
    // A sentence beside others is one of a form.
    const bool is_whole_sentence = place.lines.front().may_break && first.ends_sentence &&
                                   first.width() > 3 * first.first_word;
    // What has others beside it in its column is a label.
    const bool has_column = column && place.lines.front().room_right > column->right - same_place;
    const bool is_sentence =
        std::ranges::any_of(place.lines, &LinePlace::flows_on) ||
        (lines.size() == 1 &&
         (is_whole_sentence || (has_column && is_like_running_text(page, paragraph))));
    if (!is_sentence) return TextKind::Label;
    return first.begins_item || first.begins_bullet ? TextKind::Item : TextKind::Running;
}

// Lines of running text that may be stretched to a common edge.
struct StretchedLines {
    double size = 0;
    std::vector<double> ends{};  // of those that went on
    // Between the words of these, and of the others, in ems.
    std::vector<double> gaps{};
    std::vector<double> own_gaps{};

    void add(const LineShape& line, bool flows_on) {
        size = line.size;
        if (flows_on) ends.push_back(line.right);
        if (line.word_gap > 0) (flows_on ? gaps : own_gaps).push_back(line.word_gap / line.size);
    }

    // Whether most end together, and their blanks were made wider or closer for it: those of a
    // sentence's last line have their own width.
    bool are_justified() const {
        if (ends.empty()) return false;
        const auto most = [](const std::vector<double>& values, const auto& are_so) {
            return 2 * std::ranges::count_if(values, are_so) > std::ssize(values);
        };
        const double edge = nth_of(ends, ends.size() / 2);
        const auto is_even = [&](double end) { return std::abs(end - edge) < edge_slack * size; };
        if (!most(ends, is_even)) return false;
        // Japanese is stretched between its letters.
        if (2 * gaps.size() < ends.size()) return true;
        // Fonts are a little wider in one size than in another. A line alone ends anywhere.
        const double rounded = ends.size() > 1 ? 0.02 : 0.05;
        if (own_gaps.empty()) return std::ranges::max(gaps) - std::ranges::min(gaps) > rounded;
        const double own = nth_of(own_gaps, own_gaps.size() / 2);
        const auto is_stretched = [&](double gap) { return std::abs(gap - own) > rounded; };
        // Two lines may end together by chance.
        return std::ranges::count_if(ends, is_even) > 2 ? std::ranges::any_of(gaps, is_stretched)
                                                        : most(gaps, is_stretched);
    }
};

// Few lines tell it together with those of their column that look like them: above justified text
// headings are ragged. Several that end together do so by chance only where no column is justified.
bool is_justified(const PageSetting& page, const Paragraph& paragraph, const TextPlace& place,
                  const TextColumn* column) {
    const LineShape& first = paragraph.lines.front().shape;
    std::map<const TextColumn*, StretchedLines> columns;
    StretchedLines& lines = columns[column];
    for (std::size_t i = 0; i < place.lines.size(); ++i)
        lines.add(paragraph.lines[i].shape, place.lines[i].flows_on);
    if (lines.ends.size() > 1 && lines.are_justified()) return true;
    if (!column || !holds_sentences(place.kind)) return false;
    const auto is_full = [&](double end) {
        return std::abs(end - column->right) < edge_slack * first.size;
    };
    if (!std::ranges::all_of(lines.ends, is_full)) return false;
    const bool may_be_like_others = lines.ends.size() > 1;
    for (const Paragraph& other : page.paragraphs) {
        const LineShape& theirs = other.lines.front().shape;
        if (&other == &paragraph || !are_of_one_size(theirs.size, first.size) ||
            theirs.is_bold != first.is_bold)
            continue;
        StretchedLines& all = columns[page.columns.around(other)];
        for (const TextLine& line : other.lines)
            all.add(line.shape, other.is_running() && &line != &other.lines.back());
    }
    return std::ranges::any_of(columns, [&](const auto& entry) {
        return (may_be_like_others || entry.first == column) && entry.second.are_justified();
    });
}

TextPlace place_of(const Paragraph& paragraph, const PageSetting& page) {
    TextPlace place;
    std::uint32_t run = 0;
    for (const TextLine& line : paragraph.lines) {
        place.lines.push_back(place_of(line, page));
        place.lines.back().first_run = run;
        for (const PlacedText& text : line.texts)
            run += static_cast<std::uint32_t>(1 + text.repeats.size());
    }
    place.cell = paragraph.lines.front().cell;
    const TextColumn* column = page.columns.around(paragraph);
    place.anchor = anchor_of_lines(paragraph, column);
    if (place.cell || paragraph.lines.front().is_cell) column = nullptr;
    find_flow(page, paragraph, column, place);
    place.kind = kind_of(page, paragraph, place, column);
    place.is_justified = is_justified(page, paragraph, place, column);
    if (place.is_justified && std::ranges::any_of(place.lines, &LinePlace::flows_on))
        place.column_right = static_cast<float>(edges_of(place.lines).right);
    for (std::size_t i = 1; i < place.lines.size(); ++i) {
        bool& flows_on = place.lines[i - 1].flows_on;
        flows_on = paragraph.lines[i].goes_on.value_or(flows_on);
    }
    return place;
}

// Short texts beside the text of the page. A margin that holds anything else has no notes.
void find_notes(const PageSetting& page, std::vector<TextPlace>& places) {
    Rect text;
    std::size_t count = 0;
    for (std::size_t i = 0; i < places.size(); ++i) {
        const Paragraph& paragraph = page.paragraphs[i];
        const Rect extent = paragraph.band();
        if (places[i].kind == TextKind::Cell || !paragraph.is_running() ||
            paragraph.lines.size() < 3 || extent.width() < 0.4 * page.around.paper.width())
            continue;
        text = count == 0 ? extent : united(text, extent);
        count += paragraph.lines.size();
    }
    if (count < 4) return;
    for (const bool is_left : {true, false}) {
        std::vector<TextPlace*> beside;
        bool are_notes = true;
        for (std::size_t i = 0; i < places.size(); ++i) {
            const Rect own = page.paragraphs[i].band();
            const bool is_beside = is_left ? own.right <= text.left : own.left >= text.right;
            if (!is_beside || own.bottom >= text.top || own.top <= text.bottom) continue;
            are_notes &= own.width() < 0.4 * text.width() &&
                         (holds_sentences(places[i].kind) || places[i].kind == TextKind::Label);
            beside.push_back(&places[i]);
        }
        for (TextPlace* place : beside) {
            if (are_notes) place->kind = TextKind::Note;
        }
    }
}

// Words and figures in a drawing, and those at its axes. Sentences near it are none.
void find_figure_texts(const PageSetting& page, std::vector<TextPlace>& places) {
    for (Rect figure : find_figures(page.around.shapes)) {
        const Rect drawn = figure;
        if (drawn.area() > page.around.paper.area() / 2) continue;  // the page's own ground
        std::vector<TextPlace*> own;
        int told = 0;  // by texts that a logo has not
        for (std::size_t i = 0; i < places.size(); ++i) {
            const Rect text = page.paragraphs[i].band();
            const double size = places[i].lines.front().size;
            const Rect shared = text.intersected(drawn);
            const bool is_near = shared.width() > -2 * size && shared.height() > -2 * size;
            if (!is_near || holds_sentences(places[i].kind)) continue;
            told += !shared.empty() ||
                    page.paragraphs[i].lines.front().shape.content == LineContent::Figure;
            own.push_back(&places[i]);
            figure = united(figure, text);
        }
        constexpr int fewest = 3;
        for (TextPlace* place : own) {
            if (told >= fewest) place->figure = figure;
        }
    }
}

// The further lines of an item that has only one would begin where those of the next one do.
void find_item_texts(std::vector<TextPlace>& places) {
    for (TextPlace& place : places) {
        const LinePlace& own = place.lines.front();
        if (place.kind != TextKind::Item) continue;
        const auto distance = [&](const TextPlace& other) {
            const LinePlace& line = other.lines.front();
            const bool is_alike = other.kind == TextKind::Item && line.flows_on &&
                                  std::abs(line.left - own.left) < same_place;
            return is_alike ? std::abs(line.baseline - own.baseline) : unlimited;
        };
        const TextPlace& next = *std::ranges::min_element(places, {}, distance);
        if (distance(next) < unlimited) place.text_left = next.text_left;
    }
}

}  // namespace

std::vector<TextPlace> tell_places(const PageSetting& page) {
    std::vector<TextPlace> places;
    for (const Paragraph& paragraph : page.paragraphs)
        places.push_back(place_of(paragraph, page));
    mark_page_edges(page, places);
    find_open_ends(page, places);
    find_item_texts(places);
    find_notes(page, places);
    find_figure_texts(page, places);
    return places;
}

}  // namespace orvan::pdf
