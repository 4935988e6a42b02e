#include "typesetting.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/text_order.h"
#include "letters.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/page_frame.h"

namespace orvan::edit {

namespace {

using pdfobj::FontCodes;
using pdfobj::GraphicsState;
using pdfobj::TextElement;

// Where the column of a short paragraph ends: its neighbours tell, as it may not reach that far.
double column_edge(const EditedPage& page, const BlockText& block) {
    constexpr double margin = 36;
    const double size = block.pieces[0].size;
    const double right = block.right();
    const double top = block.lines.front().baseline + size;
    const double bottom = block.lines.back().baseline;
    const std::uint64_t own = page.reading().text_ids[block.pieces[0].text];
    const pdfobj::PageFrame frame = pdfobj::displayed_visible_frame(page.page());
    double widest = 0;
    double limit = block.from_page.bounds(pdfobj::visible_box(page.page())).right - margin;
    for (const pdf::TextBlock& other : page.reading().blocks) {
        if (std::ranges::find(other.object_ids, own) != other.object_ids.end()) continue;
        const Rect place = block.from_page.bounds(norm_rect_to_pdf(frame, other.bbox));
        const bool is_beside = place.left >= right && place.top > bottom && place.bottom < top;
        if (is_beside) limit = std::min(limit, place.left - size);
        const bool has_lines = place.height() > 2 * size;
        if (has_lines && std::abs(place.left - block.left()) < 3 * size)
            widest = std::max(widest, place.right);
    }
    if (widest > 0) {
        limit = std::min(limit, widest);
    } else if (block.lines.size() > 1) {
        return right;
    }
    return std::max(limit, right);
}

// To the next rule of a table, in a paragraph as far as its other lines, otherwise as far as there
// is room.
double right_limit(const EditedPage& page, const BlockText& block) {
    constexpr double cell_margin = 3;
    const double left = block.left();
    const double right = block.right();
    const bool is_upright = block.from_page.a == 1 && block.from_page.d == 1;
    if (const auto& table = page.reading().table; table && is_upright) {
        const double middle = block.lines[0].baseline + block.pieces[0].size * 0.35;
        if (const auto cell = table->cell_at({left + 1, middle})) {
            return std::max({cell->right - cell_margin, left + 1, right});
        }
    }
    return block.lines.size() > 2 ? right : column_edge(page, block);
}

std::u32string_view without_blanks_in_front(std::u32string_view text) {
    return text.substr(std::min(text.find_first_not_of(U' '), text.size()));
}

}  // namespace

Typesetter::Typesetter(EditedPage& page, const BlockText& block, TextLooks& looks,
                       std::optional<double> right)
    : page_(page),
      block_(block),
      looks_(looks),
      pitch_(block.pitch()),
      right_(right ? *right : right_limit(page, block)),
      line_sizes_(block.lines.size()) {
    for (const BlockPiece& piece : block.pieces)
        line_sizes_[piece.line] = std::max(line_sizes_[piece.line], piece.size);
}

GraphicsState Typesetter::state_of(const SetPiece& piece) const {
    GraphicsState state = *painted(piece).state;
    const pdfobj::TextChange& change = piece.look.change;
    if (change.font) state.font = change.font;
    if (change.font_size) state.font_size = *change.font_size;
    return state;
}

// Words that the text's own font cannot write become texts of their own: the others keep it. So do
// letters that stay, even those that nobody could write anew.
std::vector<NewPiece> Typesetter::split_by_font(NewPiece piece) const {
    const BlockPiece& old = block_.pieces[piece.piece];
    const std::u32string_view text = piece.text;
    if (text == old.letters) return {std::move(piece)};
    const bool turns_round = visual_order(text) != text;  // which takes all of it
    const FontCodes& font = *painted(piece).state->font;
    const std::vector<TextPart> known =
        divide_text(text_elements(painted(piece).operand, font), old.letters, text, font);
    piece.fits_font = can_write(known, text, font);
    if (piece.fits_font || turns_round || piece.run->font_family) return {std::move(piece)};

    std::vector<NewPiece> parts;
    for (std::size_t begin = 0; begin < text.size();) {
        std::size_t end = std::min(text.find(U' ', begin), text.size());
        end = std::min(text.find_first_not_of(U' ', end), text.size());
        const std::u32string_view word = text.substr(begin, end - begin);
        const bool fits = can_write(known, text, font, begin, end);
        if (parts.empty() || fits != parts.back().fits_font) {
            const bool is_first = parts.empty();
            parts.push_back(piece);
            NewPiece& part = parts.back();
            part.text.clear();
            part.fits_font = fits;
            if (!is_first) {
                part.in_place = false;
                part.gap = 0;
                part.begins_word = true;
            }
        }
        parts.back().text += word;
        begin = end;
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
                        ? write_letters(text, state, usual_blank)
                        : rewrite_letters(text_elements(painted(piece).operand, *state.font),
                                          old.letters, text, state);
    piece.text = text;
    piece.width = advance_of(*piece.letters, state) * old.unit;
    piece.hang = hanging_blank(*piece.letters, state) * old.unit;
}

std::vector<SetLine> Typesetter::set(std::vector<NewLine> lines) {
    const std::vector<BlockLine>& old = block_.lines;
    std::vector<SetPiece> overhang;  // of the line before
    for (NewLine& line : lines) {
        SetLine out{.old_line = line.old_line,
                    .left = line.old_line ? old[*line.old_line].left : margin()};
        const bool follows_old = line.old_line && *line.old_line > 0;
        const double drop =
            follows_old ? old[*line.old_line - 1].baseline - old[*line.old_line].baseline : pitch_;
        out.is_changed = !overhang.empty();
        out.pieces = std::exchange(overhang, {});
        if (out.is_changed && !line.pieces.empty()) {
            const bool in_word = out.pieces.back().text.ends_with(U'-');
            const double blank = usual_blank * block_.pieces[0].size;
            line.pieces[0].gap = in_word ? 0 : std::max(blank - out.pieces.back().hang, 0.0);
            line.pieces[0].begins_word = !in_word;
            if (!page_.words().broken_word(out.pieces.back().text, line.pieces[0].text).empty())
                join_word(out.pieces, line.pieces[0]);
        }
        for (NewPiece& piece : line.pieces) {
            for (NewPiece& part : split_by_font(std::move(piece))) {
                out.pieces.push_back(set_piece(std::move(part)));
                const SetPiece& set = out.pieces.back();
                out.is_changed |= set.letters.has_value() || set.look.is_new;
            }
        }
        out.baseline = lines_.empty() ? old[0].baseline
                                      : lines_.back().baseline - drop * growth_of(out.pieces);
        place_pieces(out);
        const std::size_t first = lines_.size();
        add_line(std::move(out));
        const bool goes_on = line.old_line && block_.flows_on(*line.old_line) &&
                             &line != &lines.back() && (&line + 1)->old_line;
        if (goes_on) overhang = take_overhang(first);
    }
    return std::move(lines_);
}

// The broken word becomes whole in the piece that it goes on in, so that it moves as one.
void Typesetter::join_word(std::vector<SetPiece>& pieces, NewPiece& next) const {
    SetPiece& last = pieces.back();
    const std::u32string text = last.text;
    const std::size_t start = text.find_last_of(U' ') + 1;
    next.text.insert(0, text, start, text.size() - start - 1);
    if (start > 0) {
        const std::size_t end = text.find_last_not_of(U' ', start - 1);
        next.gap = usual_blank * block_.pieces[0].size;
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

void Typesetter::add_line(SetLine line) {
    // The longest line of a list may grow by a letter or two.
    const bool is_free = line.old_line && right_ == block_.right() &&
                         !block_.flows_on(*line.old_line) && !block_.is_justified(*line.old_line);
    const double tolerance = is_free ? block_.pieces[0].size : 0.01;
    if (line.is_changed) {
        // Lines that ended together still do, and a letter more makes no new line.
        line.is_justified = line.old_line && block_.is_justified(*line.old_line);
        const double target = line.is_justified ? block_.lines[*line.old_line].right : right_;
        const bool is_fitted =
            (line.is_justified || line.right() > right_ + tolerance) && fit_blanks(line, target);
        if (!is_fitted && line.right() > right_ + tolerance) {
            const std::vector<SetPiece> pieces = std::exchange(line.pieces, {});
            for (const SetPiece& piece : pieces)
                add_piece(line, piece);
        }
    }
    lines_.push_back(std::move(line));
}

// Makes the line longer or shorter by changing its blanks, unless anybody would notice.
bool Typesetter::fit_blanks(SetLine& line, double right, double most_wider) const {
    constexpr double most_closer = 0.05;
    std::vector<SetPiece> pieces = line.pieces;
    std::size_t blanks = 0;
    for (SetPiece& piece : pieces) {
        const GraphicsState state = state_of(piece);
        if (!state.font->is_known()) return false;
        if (!piece.letters) piece.letters = text_elements(painted(piece).operand, *state.font);
        const std::vector<std::size_t> places = blank_ends(*piece.letters, *state.font);
        const bool hangs =
            &piece == &pieces.back() && !places.empty() && places.back() == piece.letters->size();
        blanks += places.size() - hangs;
        blanks += &piece != &pieces.front() && piece.gap > 0 && piece.begins_word;
    }
    if (blanks == 0) return false;
    const double by = (right - line.right()) / static_cast<double>(blanks);
    const double size = block_.pieces[pieces[0].piece].size;
    if (by > most_wider * size || by < -most_closer * size) return false;
    for (SetPiece& piece : pieces) {
        const GraphicsState state = state_of(piece);
        const double unit = block_.pieces[piece.piece].unit * state.font_size * state.scale;
        std::vector<std::size_t> places = blank_ends(*piece.letters, *state.font);
        for (; !places.empty(); places.pop_back()) {
            piece.letters->insert(
                piece.letters->begin() + static_cast<std::ptrdiff_t>(places.back()),
                {.gap = -by / unit * 1000});
            piece.width += by;
        }
        if (piece.gap > 0 && piece.begins_word) piece.gap += by;
    }
    line.pieces = std::move(pieces);
    place_pieces(line);
    return true;
}

// How many characters have room: up to the end of a word, or if not even one word has, any.
Typesetter::Fit Typesetter::fit(const SetPiece& piece, std::u32string_view text,
                                double room) const {
    const GraphicsState state = state_of(piece);
    const double unit = block_.pieces[piece.piece].unit;
    Fit fit;
    double width = 0;
    for (; fit.letters < text.size(); ++fit.letters) {
        if (text[fit.letters] <= ' ') fit.words = fit.letters;
        const auto letter = write_letters(text.substr(fit.letters, 1), state, usual_blank);
        width += advance_of(letter, state) * unit;
        if (width > room) return fit;
    }
    fit.words = fit.letters;
    return fit;
}

// How much larger the largest letters are than those of the line that they come from: so much more
// room they need above them.
double Typesetter::growth_of(const std::vector<SetPiece>& pieces) const {
    double growth = 1;
    for (const SetPiece& piece : pieces) {
        const double old_size = line_sizes_[block_.pieces[piece.piece].line];
        if (old_size > 0) growth = std::max(growth, piece.run->font_size.value_or(0) / old_size);
    }
    return growth;
}

// Ends the line, and takes the beginning of an unfinished word along to the next one.
void Typesetter::next_line(SetLine& line, bool in_word) {
    SetLine next{.left = margin(),
                 .baseline = line.baseline - pitch_ * growth_of(line.pieces),
                 .is_changed = true,
                 .is_justified = line.is_justified};
    if (in_word) {
        const auto word = std::find_if(line.pieces.rbegin(), line.pieces.rend(),
                                       [](const SetPiece& piece) { return piece.begins_word; });
        if (word != line.pieces.rend() && word.base() - 1 != line.pieces.begin()) {
            next.pieces.assign(word.base() - 1, line.pieces.end());
            line.pieces.erase(word.base() - 1, line.pieces.end());
            place_pieces(next);
        }
    }
    constexpr double loose = 0.8;  // better than a line that ends early
    if (line.is_justified) fit_blanks(line, right_, loose);
    lines_.push_back(std::exchange(line, std::move(next)));
}

void Typesetter::add_piece(SetLine& line, const SetPiece& piece) {
    const auto add = [&](SetPiece part) {
        part.start = line.end() + (line.pieces.empty() ? 0 : part.gap);
        line.pieces.push_back(std::move(part));
    };
    const auto room = [&](double gap) {
        return right_ - line.end() - (line.pieces.empty() ? 0 : gap);
    };
    if (piece.width - piece.hang <= room(piece.gap)) return add(piece);

    SetPiece part = piece;
    std::u32string_view rest = piece.text;
    while (!rest.empty()) {
        const Fit fits = fit(piece, rest, room(part.gap));
        std::size_t length = fits.words;
        if (length == 0 && !line.pieces.empty()) {
            next_line(line, !part.begins_word);
            part.begins_word = true;  // when there is no room again, it stands alone
            rest = without_blanks_in_front(rest);
            continue;
        }
        if (length == 0) length = std::max<std::size_t>(fits.letters, 1);
        set_letters(part, rest.substr(0, length));
        add(part);
        part.in_place = false;
        part.gap = 0;
        rest = without_blanks_in_front(rest.substr(length));
        if (!rest.empty()) next_line(line, false);
    }
}

}  // namespace orvan::edit
