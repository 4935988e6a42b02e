#include "typesetting.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/text_order.h"
#include "font_parts.h"
#include "letters.h"
#include "pdf/text/reading_direction.h"

namespace orvan::edit {

namespace {

using pdfobj::FontCodes;
using pdfobj::GraphicsState;
using pdfobj::TextElement;

// Whether the line ends with the first part of a word, unlike one with a dash.
bool ends_in_word(std::u32string_view text) {
    return text.size() > 1 && text.ends_with(U'-') && text[text.size() - 2] > ' ' &&
           text[text.size() - 2] != '-';
}

bool reads_right_to_left(const std::vector<NewLine>& lines) {
    std::u32string words;
    for (const NewLine& line : lines) {
        for (const NewPiece& piece : line.pieces)
            words += piece.text;
    }
    return pdf::reads_right_to_left(words);
}

}  // namespace

// "1.", "a)", "(iv)" or a dot, in front of an item of a list.
bool is_item_mark(std::u32string_view text) {
    while (!text.empty() && text.back() <= ' ')
        text.remove_suffix(1);
    if (text.empty() || text.size() > 6) return false;
    constexpr std::u32string_view signs = U".)-*\u2013\u2014\u2022\u2023\u00B7\u25AA\u25CF\uF0B7";
    return signs.find(text.back()) != signs.npos && text.find(U' ') == text.npos;
}

// New lines begin where those below the first do, which may be indented. The text of an item begins
// behind its number.
double margin_of(const BlockText& block) {
    if (block.lines.size() > 1) return block.lines[1].left;
    const std::vector<BlockPiece>& pieces = block.pieces;
    const bool is_item = pieces.size() > 1 && is_item_mark(pieces[0].letters);
    return is_item ? pieces[1].start : block.lines[0].left;
}

Typesetter::Typesetter(EditedPage& page, const BlockText& block, TextLooks& looks,
                       const LineEnds& ends)
    : page_(page),
      block_(block),
      looks_(looks),
      pitch_(block.pitch()),
      right_(ends.right),
      is_justified_(ends.are_justified),
      was_justified_(ends.are_justified || ends.are_to_be_uneven),
      line_sizes_(block.lines.size()) {
    for (const BlockPiece& piece : block.pieces)
        line_sizes_[piece.line] = std::max(line_sizes_[piece.line], piece.size);
}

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
    const bool turns_round = visual_order(text) != text;  // which takes all of it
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
        set_letters(out, out.text);
    }
    return out;
}

void Typesetter::set_letters(SetPiece& piece, std::u32string_view text) const {
    const BlockPiece& old = block_.pieces[piece.piece];
    const GraphicsState state = state_of(piece);
    piece.letters = piece.look.change.font
                        ? write_letters(text, state, usual_blank, right_to_left_)
                        : rewrite_letters(text_elements(painted(piece).operand, *state.font),
                                          old.letters, text, state, right_to_left_);
    if (was_justified_) even_blanks(*piece.letters, state, natural_blank(*state.font));
    piece.text = text;
    piece.width = advance_of(*piece.letters, state) * old.unit;
    piece.hang = hanging_blank(*piece.letters, state) * old.unit;
}

// Whether the next line belongs to the same running text.
bool Typesetter::goes_on(const std::vector<NewLine>& lines, std::size_t index) const {
    if (index + 1 >= lines.size() || !lines[index + 1].old_line) return false;
    const std::size_t next = *lines[index + 1].old_line;
    return lines[index].old_line && next > 0 && block_.flows_on(next - 1);
}

double Typesetter::blank_behind(const SetPiece& piece) const {
    return natural_blank(*state_of(piece).font) * block_.pieces[piece.piece].size;
}

// What was made wider or closer for the old line's sake gets its own width back.
void Typesetter::even_out(SetPiece& piece) const {
    const GraphicsState state = state_of(piece);
    if (!state.font->is_known()) return;
    if (!piece.letters) piece.letters = text_elements(painted(piece).operand, *state.font);
    even_blanks(*piece.letters, state, natural_blank(*state.font));
    const double unit = block_.pieces[piece.piece].unit;
    piece.width = advance_of(*piece.letters, state) * unit;
    piece.hang = hanging_blank(*piece.letters, state) * unit;
}

void Typesetter::even_out(SetLine& line) const {
    const std::size_t first = is_item_mark(line.pieces.front().text) ? 1 : 0;
    for (std::size_t i = first; i < line.pieces.size(); ++i) {
        SetPiece& piece = line.pieces[i];
        const bool is_blank_between = i > first && piece.gap > 0 && piece.begins_word &&
                                      piece.gap < 1.2 * block_.pieces[piece.piece].size;
        if (is_blank_between) {
            const bool has_own = line.pieces[i - 1].hang > 0 || piece.text.starts_with(U' ');
            piece.gap = has_own ? 0 : blank_behind(piece);
        }
        even_out(piece);
    }
}

std::vector<SetLine> Typesetter::set(std::vector<NewLine> lines) {
    right_to_left_ = reads_right_to_left(lines);
    const std::vector<BlockLine>& old = block_.lines;
    std::vector<SetPiece> overhang;  // of the line before
    bool was_filled = false;         // the line before, with words of the next ones
    for (std::size_t index = 0; index < lines.size(); ++index) {
        NewLine& line = lines[index];
        if (std::exchange(was_filled, false) && line.pieces.empty() && overhang.empty()) continue;
        SetLine out{.old_line = line.old_line,
                    .left = line.old_line ? old[*line.old_line].left : margin_of(block_)};
        const bool follows_old = line.old_line && *line.old_line > 0;
        const double drop =
            follows_old ? old[*line.old_line - 1].baseline - old[*line.old_line].baseline : pitch_;
        out.is_changed = !overhang.empty() || line.has_given;
        out.pieces = std::exchange(overhang, {});
        if (!out.pieces.empty() && !line.pieces.empty()) {
            const bool in_word = ends_in_word(out.pieces.back().text);
            const double blank = blank_behind(out.pieces.back());
            line.pieces[0].gap = in_word ? 0 : std::max(blank - out.pieces.back().hang, 0.0);
            line.pieces[0].begins_word = !in_word;
            if (!page_.words().broken_word(out.pieces.back().text, line.pieces[0].text).empty())
                join_word(out.pieces, line.pieces[0]);
        }
        std::vector<NewPiece> parts;
        for (NewPiece& piece : line.pieces)
            std::ranges::move(split_by_font(std::move(piece)), std::back_inserter(parts));
        paint_words_together(parts, block_);
        for (NewPiece& part : parts) {
            out.pieces.push_back(set_piece(std::move(part)));
            const SetPiece& set = out.pieces.back();
            out.is_changed |= set.letters.has_value() || set.look.is_new;
        }
        out.baseline = lines_.empty() ? old[0].baseline
                                      : lines_.back().baseline - drop * growth_of(out.pieces);
        out.is_changed |= was_justified_ && !is_justified_;
        if (was_justified_ && out.is_changed && !out.pieces.empty()) even_out(out);
        place_pieces(out);
        const bool flows = goes_on(lines, index);
        if (flows && out.is_changed && takes_up_words()) {
            fill_line(out, lines, index + 1);
            was_filled = true;
        }
        const std::size_t first = lines_.size();
        add_line(std::move(out), flows);
        if (flows) overhang = take_overhang(first);
    }
    return std::move(lines_);
}

// Takes the first word off a line, which may be drawn in several pieces.
std::vector<SetPiece> Typesetter::take_word(NewLine& line) {
    std::vector<SetPiece> word;
    while (!line.pieces.empty()) {
        NewPiece& piece = line.pieces.front();
        if (!word.empty() && piece.begins_word) break;
        const std::size_t begin = std::min(piece.text.find_first_not_of(U' '), piece.text.size());
        const std::size_t end = std::min(piece.text.find(U' ', begin), piece.text.size());
        NewPiece part = piece;
        part.text = piece.text.substr(begin, end - begin);
        const std::size_t next =
            std::min(piece.text.find_first_not_of(U' ', end), piece.text.size());
        const bool is_all = next == piece.text.size();
        piece.text.erase(0, next);
        if (is_all) {
            line.pieces.erase(line.pieces.begin());
        } else {
            part.in_place = false;  // the object stays with the rest
            piece.gap = 0;
            piece.begins_word = true;
        }
        if (!part.text.empty()) {
            for (NewPiece& set : split_by_font(std::move(part)))
                word.push_back(set_piece(std::move(set)));
        }
        if (!is_all || end < next) break;
    }
    return word;
}

// Lines of an address or a heading stay as they are when one of them gets shorter.
bool Typesetter::takes_up_words() const {
    const double size = block_.pieces[0].size;
    const double width = block_.right() - block_.left();
    if (block_.lines.size() == 2 && !was_justified_) return width > 20 * size;
    return width > (was_justified_ ? 20 : 30) * size ||
           std::ranges::any_of(block_.pieces, [](const BlockPiece& piece) {
               return piece.joint == U"\n" && !piece.letters.empty() &&
                      u_islower(static_cast<UChar32>(piece.letters[0])) != 0;
           });
}

// A line that has become shorter takes up words of the next ones, as if it had always been so.
void Typesetter::fill_line(SetLine& line, std::vector<NewLine>& lines, std::size_t next) {
    // Most lines have no room for another word, which is quicker to see than to try.
    const std::optional<std::size_t> following = lines[next].old_line;
    const double least = following ? 0.6 * block_.first_word_width(*following) : 0;
    if (!lines[next].pieces.empty() && line.right() + least > right_) return;
    while (next < lines.size() && !line.pieces.empty()) {
        if (lines[next].pieces.empty()) {
            if (!goes_on(lines, next)) return;
            ++next;
            continue;
        }
        NewLine rest = lines[next];
        std::vector<SetPiece> word = take_word(rest);
        if (word.empty()) return;
        SetLine longer = line;
        SetPiece& last = longer.pieces.back();
        const bool in_word = ends_in_word(last.text);
        if (!page_.words().broken_word(last.text, word.front().text).empty())
            set_letters(last, std::u32string(last.text, 0, last.text.find_last_of(U'-')));
        word.front().gap = in_word ? 0 : std::max(blank_behind(last) - last.hang, 0.0);
        word.front().begins_word = !in_word;
        longer.pieces.insert(longer.pieces.end(), word.begin(), word.end());
        place_pieces(longer);
        if (longer.right() > right_ + 0.01) return;
        line = std::move(longer);
        lines[next] = std::move(rest);
        lines[next].has_given = true;
    }
}

// The broken word becomes whole in the piece that it goes on in, so that it moves as one.
void Typesetter::join_word(std::vector<SetPiece>& pieces, NewPiece& next) const {
    SetPiece& last = pieces.back();
    const std::u32string text = last.text;
    const std::size_t start = text.find_last_of(U' ') + 1;
    next.text.insert(0, text, start, text.size() - start - 1);
    if (start > 0) {
        const std::size_t end = text.find_last_not_of(U' ', start - 1);
        next.gap = blank_behind(last);
        next.begins_word = true;
        if (end == std::u32string::npos) return pieces.pop_back();
        return set_letters(last, std::u32string_view(text).substr(0, end + 1));
    }
    next.gap = last.gap;
    next.begins_word = last.begins_word || pieces.size() == 1;
    pieces.pop_back();
}

// What has no room in a line of running text goes on in the next one. The line began as the
// `first_line`.
std::vector<SetPiece> Typesetter::take_overhang(std::size_t first_line) {
    if (lines_.size() < first_line + 2) return {};
    std::vector<SetPiece> pieces = std::move(lines_.back().pieces);
    lines_.pop_back();
    return pieces;
}

void Typesetter::place_pieces(SetLine& line) const {
    double x = line.left;
    for (SetPiece& piece : line.pieces) {
        piece.start = x + (&piece == &line.pieces.front() ? 0 : piece.gap);
        x = piece.start + piece.width;
    }
}

void Typesetter::add_line(SetLine line, bool flows) {
    // The longest line of a list may grow by a letter or two.
    const bool is_list = !is_justified_ && right_ == block_.right() && line.old_line &&
                         !block_.flows_on(*line.old_line) &&
                         (*line.old_line == 0 || !block_.flows_on(*line.old_line - 1));
    const double tolerance = is_list ? block_.pieces[0].size : 0.01;
    if (line.is_changed) {
        // Lines that ended together still do, and a letter more makes no new line.
        line.is_justified = is_justified_;
        const bool is_too_long = line.right() > right_ + tolerance;
        const bool is_fitted =
            ((is_justified_ && flows) || is_too_long) && fit_blanks(line, right_, loose);
        if (!is_fitted && is_too_long) {
            const std::vector<SetPiece> pieces = std::exchange(line.pieces, {});
            for (const SetPiece& piece : pieces)
                add_piece(line, piece);
        }
    }
    lines_.push_back(std::move(line));
}

}  // namespace orvan::edit
