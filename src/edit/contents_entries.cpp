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

// The last row of dots with blanks between them. One that touches the heading's last word belongs
// to that.
Leader find_leader(const NewLine& line) {
    Leader found, present;
    bool is_behind_blank = false;
    for (std::size_t i = 0; i < line.pieces.size(); ++i) {
        const std::u32string& text = line.pieces[i].text;
        is_behind_blank |= line.pieces[i].begins_word;
        for (std::size_t letter = 0; letter < text.size(); ++letter) {
            const bool is_blank = text[letter] <= ' ';
            if (text[letter] == '.' && (present.dots > 0 || is_behind_blank)) {
                if (present.dots++ == 0) present = {i, letter, 1};
                if (present.dots >= fewest_dots) found = present;
            } else if (!is_blank) {
                present = {};
            }
            is_behind_blank = is_blank;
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
    const std::u32string_view text = piece.text;
    std::size_t word = 0;  // the first dot, among those behind a blank
    for (std::size_t i = 1; i < letter; ++i)
        word += text[i - 1] <= ' ' && text[i] > ' ';
    const GraphicsState state = state_of(piece);
    const double unit = block_.pieces[piece.piece].unit;
    if (!piece.letters) piece.letters = text_elements(painted(piece).operand, *state.font);
    std::vector<std::size_t> ends = blank_ends(*piece.letters, *state.font);
    if (letter == 0) ends.insert(ends.begin(), 0);
    if (word >= ends.size()) return;
    const auto place = piece.letters->begin() + static_cast<std::ptrdiff_t>(ends[word]);
    std::vector<TextElement> added{{.gap = -lacking / unit / state.font_size / state.scale * 1000}};
    if (word + 1 < ends.size()) {
        const std::vector<TextElement> dot(
            place, piece.letters->begin() + static_cast<std::ptrdiff_t>(ends[word + 1]));
        const double width = advance_of(dot, state) * unit;
        const double count = width > unseen ? std::floor((lacking + unseen) / width) : 0;
        added[0].gap *= 1 - count * width / lacking;
        for (int i = 0; i < static_cast<int>(count); ++i) {
            added.insert(added.end(), dot.begin(), dot.end());
            piece.text.insert(letter, U". ");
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
