#include "typesetting.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/app_error.h"
#include "base/text_order.h"
#include "font_parts.h"
#include "letters.h"
#include "pdf/text/reading_direction.h"

namespace orvan::edit {

namespace {

using pdf::TextAnchor;
using pdf::TextKind;
using pdfobj::FontCodes;
using pdfobj::GraphicsState;
using pdfobj::TextElement;

bool reads_right_to_left(const std::vector<NewLine>& lines) {
    std::u32string words;
    for (const NewLine& line : lines) {
        for (const NewPiece& piece : line.pieces)
            words += piece.text;
    }
    return pdf::reads_right_to_left(words);
}

}  // namespace

Typesetter::Typesetter(EditedPage& page, const BlockText& block, TextLooks& looks,
                       Alignment alignment)
    : page_(page), block_(block), looks_(looks), alignment_(alignment) {}

GraphicsState changed_state(const pdfobj::PaintedText& text, const TextLooks::Look& look) {
    GraphicsState state = *text.state;
    const pdfobj::TextChange& change = look.change;
    if (change.font) state.font = change.font;
    if (change.font_size) state.font_size = *change.font_size;
    return state;
}

// Letters that the text's own font cannot write become texts of their own: the others keep it. So
// do letters that stay, even those that nobody could write anew.
std::vector<NewPiece> Typesetter::split_by_font(NewPiece piece) const {
    const BlockPiece& old = block_.pieces[piece.piece];
    const std::u32string_view text = piece.text;
    if (text == old.letters) return {std::move(piece)};
    // Which takes all of it: the parts of a number would stand in the order of the words.
    const bool turns_round = right_to_left_ || visual_order(text) != text;
    const FontCodes& font = *painted(piece).state->font;
    if (covers(font, text)) return {std::move(piece)};
    const std::vector<TextPart> known =
        divide_text(text_elements(painted(piece).operand, font), old.letters, text, font);
    piece.fits_font = can_write(known, text, font);
    if (piece.fits_font || turns_round || piece.run->font_family) return {std::move(piece)};

    const auto fits = [&](std::size_t begin, std::size_t end) {
        return can_write(known, text, font, begin, end);
    };
    std::vector<NewPiece> parts;
    for (const FontPart& part : divide_by_font(text, fits)) {
        const bool is_first = parts.empty();
        NewPiece& next = parts.emplace_back(piece);
        next.text = text.substr(part.begin, part.end - part.begin);
        next.fits_font = part.fits;
        if (is_first) continue;
        next.in_place = false;
        next.gap = 0;
        next.begins_word = text[part.begin - 1] <= ' ';
    }
    return parts;
}

SetPiece Typesetter::set_piece(NewPiece piece) {
    const BlockPiece& old = block_.pieces[piece.piece];
    SetPiece out{std::move(piece)};
    out.look = looks_.choose(old, out);
    const pdfobj::TextChange& change = out.look.change;
    if (out.in_place && out.text == old.letters && !change.font) {
        const double factor =
            change.font_size ? *change.font_size / painted(out).state->font_size : 1;
        out.width = (old.end - old.start) * factor;
        out.hang = old.hang * factor;
    } else {
        set_letters(out);
    }
    return out;
}

void Typesetter::set_letters(SetPiece& piece) const {
    const BlockPiece& old = block_.pieces[piece.piece];
    const GraphicsState state = state_of(piece);
    piece.letters = piece.look.change.font
                        ? write_letters(piece.text, state, usual_blank, right_to_left_)
                        : rewrite_letters(text_elements(painted(piece).operand, *state.font),
                                          old.letters, piece.text, state, right_to_left_);
    piece.width = advance_of(*piece.letters, state) * old.unit;
    piece.hang = hanging_blank(*piece.letters, state) * old.unit;
}

SetLine Typesetter::compose(const NewLine& line) {
    SetLine out{.old_line = line.old_line,
                .left = line.old_line ? block_.lines[*line.old_line].left : block_.place.text_left};
    std::vector<NewPiece> parts;
    for (const NewPiece& piece : line.pieces)
        std::ranges::move(split_by_font(piece), std::back_inserter(parts));
    paint_words_together(parts, block_);
    out.is_changed = line.is_touched || !line.old_line;
    for (NewPiece& part : parts) {
        out.pieces.push_back(set_piece(std::move(part)));
        const SetPiece& set = out.pieces.back();
        out.is_changed |= set.letters.has_value() || set.look.is_new;
    }
    place_pieces(out);
    if (line.old_line)
        out.is_changed |= std::abs(out.right() - block_.lines[*line.old_line].right) > unseen;
    return out;
}

void Typesetter::place_pieces(SetLine& line) const {
    double x = line.left;
    for (SetPiece& piece : line.pieces) {
        piece.start = x + (&piece == &line.pieces.front() ? 0 : piece.gap);
        const double old_start = block_.pieces[piece.piece].start;
        if (piece.in_place && std::abs(piece.start - old_start) < unseen) piece.start = old_start;
        x = piece.start + piece.width;
    }
}

void Typesetter::move_line(SetLine& line, double by) const {
    line.left += by;
    for (SetPiece& piece : line.pieces)
        piece.start += by;
}

// Whether the next line goes on with this one's sentence, and begins where it does only because
// this one is full.
bool Typesetter::flows_on(const std::vector<NewLine>& lines, std::size_t line) const {
    if (line + 1 >= lines.size()) return false;
    const std::optional<std::size_t> next = lines[line + 1].old_line;
    return next && *next > 0 && block_.lines[*next - 1].flows_on;
}

Edges Typesetter::room_for(const SetLine& line) const {
    if (!alignment_.edges) return block_.room_for(line.old_line);
    const Edges column = block_.column();
    return {std::min(column.left, alignment_.edges->left),
            std::max(column.right, alignment_.edges->right)};
}

bool Typesetter::has_room(const SetLine& line) const {
    const Edges room = room_for(line);
    return line.left > room.left - unseen && line.right() < room.right + unseen;
}

// How much more room the digits behind the decimal sign take than before.
double Typesetter::decimals_added(const SetLine& line) const {
    if (!line.old_line || line.pieces.empty()) return 0;
    std::u32string old_text, text;
    for (const BlockPiece& piece : block_.pieces) {
        if (piece.line == *line.old_line) old_text += piece.letters;
    }
    for (const SetPiece& piece : line.pieces)
        text += piece.text;
    const SetPiece& last = line.pieces.back();
    const GraphicsState state = state_of(last);
    const auto width = [&](std::u32string_view amount) {
        const std::u32string_view decimals =
            amount.substr(std::min(amount.find_last_of(U".,"), amount.size()));
        return advance_of(write_letters(decimals, state, usual_blank, false), state) *
               block_.pieces[last.piece].unit;
    };
    return width(text) - width(old_text);
}

// The edge that the column stands by keeps its place.
void Typesetter::align(SetLine& line) const {
    Edges edges = alignment_.edges.value_or(block_.edges());
    if (line.old_line && !alignment_.edges) edges = block_.lines[*line.old_line];
    const double to_left = edges.left - line.left;
    const double to_right = edges.right - line.right();
    if (alignment_.anchor == TextAnchor::Right) {
        move_line(line, to_right);
    } else if (alignment_.anchor == TextAnchor::Point) {
        move_line(line, to_right + decimals_added(line));
    } else if (alignment_.anchor == TextAnchor::Centre) {
        move_line(line, (to_left + to_right) / 2);
    } else if (alignment_.edges) {
        move_line(line, to_left);
    }
}

// What has one line only takes the room on the other side as well.
void Typesetter::move_into(Edges room, SetLine& line) const {
    const double before = line.left - room.left;
    const double behind = room.right - line.right();
    if (before < 0) {
        move_line(line, -before);
    } else if (behind < 0) {
        move_line(line, -std::min(-behind, before));
    }
}

SetLine Typesetter::measure(const NewLine& text) {
    SetLine line = compose(text);
    if (block_.place.is_justified) even_out(line);
    align(line);
    return line;
}

// Words of the next lines that have room behind these now.
void Typesetter::take_up_words(std::vector<NewLine>& lines, std::size_t index, SetLine& line) {
    if (!block_.knows_its_edge()) return;
    while (flows_on(lines, index)) {
        const auto next = lines.begin() + static_cast<std::ptrdiff_t>(index + 1);
        if (!next->pieces.empty()) {
            const double least = 0.3 * block_.pieces[next->pieces[0].piece].size;
            if (line.right() + least > room_for(line).right) return;
            NewLine word = *next;
            NewLine rest;
            const std::vector<LineEnd> ends = possible_ends(word);
            if (!ends.empty()) rest = cut_line(word, ends.front());
            NewLine longer = lines[index];
            join_lines(longer, std::move(word), page_.words());
            SetLine set = measure(longer);
            if (!has_room(set)) return;
            line = std::move(set);
            lines[index] = std::move(longer);
            next->pieces = std::move(rest.pieces);
            next->is_touched = true;
        }
        if (next->pieces.empty()) lines.erase(next);
    }
}

// What has no room goes on in the next line, or in a new one.
void Typesetter::hand_on_words(std::vector<NewLine>& lines, std::size_t index, SetLine& line) {
    const auto has_room_before = [&](const LineEnd& end) {
        NewLine first = lines[index];
        cut_line(first, end);
        return has_room(measure(first));
    };
    std::vector<LineEnd> ends = possible_ends(lines[index]);
    auto end = std::ranges::partition_point(ends, has_room_before);
    if (end == ends.begin() && block_.is_running()) {
        ends = ends_in_words(lines[index]);
        end = std::ranges::partition_point(ends, has_room_before);
    }
    if (end == ends.begin()) return;
    const bool flows = flows_on(lines, index);
    NewLine rest = cut_line(lines[index], *std::prev(end));
    if (flows) {
        NewLine& next = lines[index + 1];
        join_lines(rest, std::move(next), page_.words());
        rest.old_line = next.old_line;
        next = std::move(rest);
    } else {
        rest.goes_on = true;
        lines.insert(lines.begin() + static_cast<std::ptrdiff_t>(index + 1), std::move(rest));
    }
    line = measure(lines[index]);
}

SetLine Typesetter::set_line(std::vector<NewLine>& lines, std::size_t index) {
    if (block_.place.kind == TextKind::Entry && !alignment_.edges) {
        if (std::optional<SetLine> entry = set_entry(lines[index])) return std::move(*entry);
    }
    SetLine line = compose(lines[index]);
    const bool is_realigned = alignment_.edges.has_value();
    if (!line.is_changed && !is_realigned) return line;
    const bool has_old_length =
        line.old_line && std::abs(line.right() - block_.lines[*line.old_line].right) < unseen;
    if (has_old_length && !is_realigned) return line;

    line = measure(lines[index]);
    take_up_words(lines, index, line);
    if (block_.place.kind == TextKind::Label && !block_.is_running()) {
        const Edges room = room_for(line);
        const double left = std::max(room.left, block_.column().left);
        move_into({std::min(left, line.left), room.right}, line);
    }
    bool is_full = flows_on(lines, index);
    if (!can_hold(line) && block_.lines[line.old_line.value_or(0)].may_break) {
        const std::size_t count = lines.size();
        hand_on_words(lines, index, line);
        is_full |= lines.size() > count;
    }
    if (!block_.is_running()) {
        move_into(room_for(line), line);
        if (!can_hold(line)) throw AppError(no_room);
    }
    // Lines that ended together still do, and a letter more makes no new line.
    if (is_full && alignment_.is_justified) {
        const bool was_full = line.old_line && block_.lines[*line.old_line].flows_on;
        fit_blanks(line, was_full ? block_.lines[*line.old_line].right : block_.edges().right);
    } else if (!has_room(line)) {
        fit_blanks(line, room_for(line).right);
    }
    return line;
}

std::vector<SetLine> Typesetter::set(std::vector<NewLine> lines) {
    right_to_left_ = reads_right_to_left(lines);
    std::vector<SetLine> out;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        SetLine line = set_line(lines, i);
        const std::vector<BlockLine>& old = block_.lines;
        const std::size_t own = line.old_line.value_or(0);
        const double drop = own > 0            ? old[own - 1].baseline - old[own].baseline
                            : lines[i].goes_on ? block_.flowing_pitch(page_.reading().blocks)
                                               : block_.pitch();
        line.baseline =
            out.empty() ? old[0].baseline : out.back().baseline - drop * growth_of(line);
        out.push_back(std::move(line));
    }
    return out;
}

}  // namespace orvan::edit
