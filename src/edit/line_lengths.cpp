#include <algorithm>
#include <cmath>
#include <utility>

#include "letters.h"
#include "typesetting.h"

// How the lines that Typesetter sets get their lengths.

namespace orvan::edit {

using pdfobj::GraphicsState;

// What was made wider or closer for the old line's sake gets its own width back.
void Typesetter::even_out(SetLine& line) const {
    for (std::size_t i = first_even_piece(line); i < line.pieces.size(); ++i) {
        SetPiece& piece = line.pieces[i];
        const GraphicsState state = state_of(piece);
        if (!state.font->is_known()) continue;
        const BlockPiece& old = block_.pieces[piece.piece];
        const double blank = natural_blank(*state.font);
        if (i > first_even_piece(line) && piece.gap > 0 && piece.begins_word) {
            const bool has_own = line.pieces[i - 1].hang > 0 || piece.text.starts_with(U' ');
            piece.gap = has_own ? 0 : blank * old.size;
        }
        if (!piece.letters) piece.letters = text_elements(painted(piece).operand, *state.font);
        even_blanks(*piece.letters, state, blank);
        piece.width = advance_of(*piece.letters, state) * old.unit;
        piece.hang = hanging_blank(*piece.letters, state) * old.unit;
    }
    place_pieces(line);
}

// The number of an item keeps its distance from the text.
std::size_t Typesetter::first_even_piece(const SetLine& line) const {
    if (block_.place.kind != pdf::TextKind::Item || line.old_line != 0) return 0;
    const auto is_mark = [&](const SetPiece& piece) {
        return block_.pieces[piece.piece].end < block_.place.text_left + unseen;
    };
    const auto text = std::ranges::find_if_not(line.pieces, is_mark);
    return static_cast<std::size_t>(text - line.pieces.begin());
}

// Makes the line longer or shorter by changing its blanks, unless anybody would notice.
bool Typesetter::fit_blanks(SetLine& line, double right) const {
    constexpr double most_closer = 0.05;  // in ems
    constexpr double most_wider = 0.8;    // better than a line that ends early
    std::vector<SetPiece> pieces = line.pieces;
    std::size_t blanks = 0;
    const std::size_t first = first_even_piece(line);
    const auto has_blank_before = [&](const SetPiece& piece) {
        return &piece > pieces.data() + first && piece.gap > 0 && piece.begins_word;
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
        piece.hang = hanging_blank(*piece.letters, state) * block_.pieces[piece.piece].unit;
        if (has_blank_before(piece)) piece.gap += by;
    }
    line.pieces = std::move(pieces);
    place_pieces(line);
    return true;
}

// How much larger the largest letters are than those of the line that they come from: so much more
// room they need above them.
double Typesetter::growth_of(const SetLine& line) const {
    double growth = 1;
    for (const SetPiece& piece : line.pieces) {
        const double old_size = block_.pieces[piece.piece].line_size;
        if (old_size > 0) growth = std::max(growth, piece.run->font_size.value_or(0) / old_size);
    }
    return growth;
}

}  // namespace orvan::edit
