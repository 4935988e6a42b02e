#include <algorithm>
#include <cmath>
#include <utility>

#include "base/app_error.h"
#include "letters.h"
#include "typesetting.h"

// The lines of a table of contents: the heading stands by its left edge, the number of its page by
// its right one, and the dots between them give way.

namespace orvan::edit {

using pdfobj::GraphicsState;
using pdfobj::TextElement;

namespace {

constexpr std::size_t fewest_dots = 3;  // that lead on

struct Leader {
    std::size_t piece = 0;  // where its first dot is
    std::size_t letter = 0;
    std::size_t dots = 0;
};

// The last row of dots, with blanks between them or without. One that touches the heading's last
// word belongs to that.
Leader find_leader(const NewLine& line) {
    Leader found, present;
    bool is_behind_word = false;
    for (std::size_t i = 0; i < line.pieces.size(); ++i) {
        const std::u32string& text = line.pieces[i].text;
        is_behind_word &= !line.pieces[i].begins_word;
        for (std::size_t letter = 0; letter < text.size(); ++letter) {
            const bool is_dot = text[letter] == '.';
            const bool is_blank = text[letter] <= ' ';
            if (is_dot && !is_behind_word) {
                if (present.dots++ == 0) present = {i, letter, 1};
                if (present.dots >= fewest_dots) found = present;
            } else if (!is_blank) {
                present = {};
            }
            is_behind_word = !is_dot && !is_blank;
        }
    }
    return found;
}

void take_dot(NewLine& line, const Leader& leader) {
    std::u32string& text = line.pieces[leader.piece].text;
    const std::size_t next = text.find(U'.', leader.letter + 1);
    text.erase(leader.letter, next == text.npos ? next : next - leader.letter);
    if (text.empty())
        line.pieces.erase(line.pieces.begin() + static_cast<std::ptrdiff_t>(leader.piece));
}

}  // namespace

// Fills the line up with more of the dots that begin with this letter. What is too little for one
// more goes in front of them.
void Typesetter::lengthen_leader(SetPiece& piece, std::size_t letter, double lacking) {
    const GraphicsState state = state_of(piece);
    const double unit = block_.pieces[piece.piece].unit;
    if (!piece.letters) piece.letters = text_elements(painted(piece).operand, *state.font);
    const auto is_dot = [&](const TextElement& element) {
        return element.is_letter && state.font->text(element.code) == U".";
    };
    const auto end = piece.letters->end();
    auto place = std::find_if(piece.letters->begin(), end, is_dot);
    for (auto dots = std::count(piece.text.begin(),
                                piece.text.begin() + static_cast<std::ptrdiff_t>(letter), U'.');
         dots > 0 && place != end; --dots)
        place = std::find_if(std::next(place), end, is_dot);
    if (place == end) return;
    std::vector<TextElement> added{{.gap = -lacking / unit / state.font_size / state.scale * 1000}};
    const auto next = std::find_if(std::next(place), end, is_dot);
    const std::size_t next_letter = piece.text.find(U'.', letter + 1);
    if (next != end && next_letter != piece.text.npos) {
        const std::vector<TextElement> dot(place, next);
        const std::u32string text = piece.text.substr(letter, next_letter - letter);
        const double width = advance_of(dot, state) * unit;
        const double count = width > unseen ? std::floor((lacking + unseen) / width) : 0;
        added[0].gap *= 1 - count * width / lacking;
        for (int i = 0; i < static_cast<int>(count); ++i) {
            added.insert(added.end(), dot.begin(), dot.end());
            piece.text.insert(letter, text);
            ++dots_added_;
        }
    }
    piece.letters->insert(place, added.begin(), added.end());
    piece.width += lacking;
}

// None when no dots lead on.
std::optional<SetLine> Typesetter::set_entry(NewLine text) {
    Leader leader = find_leader(text);
    if (leader.dots == 0 || !text.old_line) return std::nullopt;
    const double right = block_.lines[*text.old_line].right;
    SetLine line = compose(text);
    // Each dot more or less changes the line by as much as they stand apart.
    while (line.right() > right + unseen) {
        leader = find_leader(text);
        if (leader.dots <= fewest_dots) throw AppError(no_room);
        take_dot(text, leader);
        dots_added_ -= 1;
        line = compose(text);
    }
    const double lacking = right - line.right();
    if (lacking < unseen) return line;
    leader = find_leader(text);
    // Fonts may have parted the pieces further.
    const auto first = std::ranges::find_if(line.pieces, [&](const SetPiece& piece) {
        return piece.piece == text.pieces[leader.piece].piece;
    });
    if (first == line.pieces.end()) return line;
    lengthen_leader(*first, leader.letter, lacking);
    place_pieces(line);
    return line;
}

}  // namespace orvan::edit
