#include <algorithm>
#include <cmath>
#include <utility>

#include "letters.h"
#include "typesetting.h"

// How the lines that Typesetter sets get their lengths.

namespace orvan::edit {

using pdfobj::GraphicsState;
using pdfobj::TextElement;

namespace {

std::u32string_view without_blanks_in_front(std::u32string_view text) {
    return text.substr(std::min(text.find_first_not_of(U' '), text.size()));
}

}  // namespace

// Makes the line longer or shorter by changing its blanks, unless anybody would notice.
bool Typesetter::fit_blanks(SetLine& line, double right, double most_wider) const {
    constexpr double most_closer = 0.05;
    std::vector<SetPiece> pieces = line.pieces;
    std::size_t blanks = 0;
    const bool is_item = !pieces.empty() && is_item_mark(pieces[0].text);
    const auto has_blank_before = [&](const SetPiece& piece) {
        const std::ptrdiff_t place = &piece - pieces.data();
        return place > (is_item ? 1 : 0) && piece.gap > 0 && piece.begins_word;
    };
    for (SetPiece& piece : pieces) {
        const GraphicsState state = state_of(piece);
        if (!state.font->is_known()) return false;
        if (!piece.letters) piece.letters = text_elements(painted(piece).operand, *state.font);
        const std::vector<std::size_t> places = blank_ends(*piece.letters, *state.font);
        const bool hangs =
            &piece == &pieces.back() && !places.empty() && places.back() == piece.letters->size();
        blanks += places.size() - hangs;
        blanks += has_blank_before(piece);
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
        if (has_blank_before(piece)) piece.gap += by;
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
        const auto letter =
            write_letters(text.substr(fit.letters, 1), state, usual_blank, right_to_left_);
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
    SetLine next{.left = margin_of(block_),
                 .baseline = line.baseline - pitch_ * growth_of(line.pieces),
                 .is_changed = true,
                 .is_justified = line.is_justified};
    if (in_word) {
        const auto word = std::find_if(line.pieces.rbegin(), line.pieces.rend(),
                                       [](const SetPiece& piece) { return piece.begins_word; });
        if (word != line.pieces.rend()) {
            auto first = word.base() - 1;
            // Only its last word, when there are several in this piece.
            const std::u32string text = first->text;
            const std::size_t blank = text.find_last_of(U' ');
            if (blank != text.npos && blank + 1 < text.size() &&
                text.find_first_not_of(U' ') < blank) {
                SetPiece last = *first;
                set_letters(*first, std::u32string_view(text).substr(0, blank));
                set_letters(last, std::u32string_view(text).substr(blank + 1));
                last.in_place = false;
                last.gap = 0;
                first = line.pieces.insert(first + 1, std::move(last));
            }
            if (first != line.pieces.begin()) {
                next.pieces.assign(first, line.pieces.end());
                line.pieces.erase(first, line.pieces.end());
                place_pieces(next);
            }
        }
    }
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
        const bool breaks_word = length == 0;
        if (breaks_word) length = std::max<std::size_t>(fits.letters, 1);
        set_letters(part, rest.substr(0, length));
        // The text's own gaps may take more room than its letters.
        while (!breaks_word && part.width - part.hang > room(part.gap) + 0.01) {
            const std::size_t shorter = rest.find_last_of(U' ', length - 1);
            if (shorter == rest.npos || rest.find_first_not_of(U' ') >= shorter) break;
            length = shorter;
            set_letters(part, rest.substr(0, length));
        }
        add(part);
        part.in_place = false;
        part.gap = 0;
        rest = without_blanks_in_front(rest.substr(length));
        if (!rest.empty()) next_line(line, false);
    }
}

}  // namespace orvan::edit
