#include <algorithm>
#include <cmath>
#include <iterator>

#include "base/app_error.h"
#include "typesetting.h"

// How the lines that Typesetter sets get their lengths: by their blanks, or by dots that lead to a
// number.

namespace orvan::edit {

namespace {

// A sentence may break off with four.
constexpr std::size_t fewest_dots = 5;
constexpr std::size_t fewest_dots_of_entry = 3;

bool is_of_leader(char32_t c) {
    return c == '.' || c <= ' ';
}

// Where the dots begin that lead on, with blanks between them or without. One that touches a word
// belongs to that, unless it is drawn with the others.
std::optional<LineEnd> leader_in(const NewLine& line, bool is_entry) {
    std::optional<LineEnd> found;
    LineEnd begin;
    std::size_t dots = 0;
    bool is_behind_word = false;
    for (std::size_t i = 0; i < line.pieces.size(); ++i) {
        const std::u32string& text = line.pieces[i].text;
        is_behind_word &= !line.pieces[i].begins_word &&
                          (text.size() == 1 || !std::ranges::all_of(text, is_of_leader));
        for (std::size_t letter = 0; letter < text.size(); ++letter) {
            const bool is_dot = text[letter] == '.';
            const bool is_blank = text[letter] <= ' ';
            if (is_dot && !is_behind_word) {
                if (dots++ == 0) begin = {i, letter};
                if (dots >= (is_entry ? fewest_dots_of_entry : fewest_dots)) found = begin;
            } else if (!is_blank) {
                dots = 0;
            }
            is_behind_word = !is_dot && !is_blank;
        }
    }
    return found;
}

// One with the blanks behind it. False when there is none to take, or none to do the same as.
bool change_dots(NewLine& leader, bool adds) {
    std::u32string& text = leader.pieces.front().text;
    const std::size_t next = text.find(U'.', 1);
    if (adds && next == text.npos) return false;
    if (adds) {
        text.insert(0, text, 0, next);
    } else if (next != text.npos) {
        text.erase(0, next);
    } else {
        if (leader.pieces.size() == 1 || leader.pieces[1].text[0] != '.') return false;
        leader.pieces.erase(leader.pieces.begin());
    }
    return true;
}

}  // namespace

// What stands behind the dots keeps its place. False when the line has none.
bool Typesetter::set_leader(NewLine& line) {
    const bool is_entry = block_.place.kind == pdf::TextKind::Entry;
    const std::optional<LineEnd> begin = leader_in(line, is_entry);
    if (!begin || !line.old_line || block_.lines[*line.old_line].flows_on) return false;
    const double right = block_.lines[*line.old_line].right;
    NewLine words = line;
    NewLine leader = cut_line(words, *begin);
    compose(words);
    compose(leader);
    const auto spare = [&](const NewLine& dots) {
        return right - words.right() - (dots.right() - dots.left);
    };
    int added = 0;
    for (; spare(leader) < -unseen; --added) {
        if (!change_dots(leader, false) || !leader_in(leader, true)) {
            if (is_entry) throw AppError(no_room);
            return false;
        }
        compose(leader);
    }
    for (NewLine longer = leader; change_dots(longer, true); ++added) {
        compose(longer);
        if (spare(longer) < -unseen) break;
        leader = longer;
    }
    // What is too little for one more goes in front of them.
    const double left = right - (leader.right() - leader.left);
    if (words.pieces.empty()) {
        move_line(leader, left - leader.left);
    } else {
        const NewPiece& last = words.pieces.back();
        leader.pieces.front().gap = left - last.start - last.width;
    }
    std::ranges::move(leader.pieces, std::back_inserter(words.pieces));
    line = std::move(words);
    place_pieces(line);
    dots_added_ += added;
    return true;
}

// The number of an item keeps its distance from the text.
std::vector<Typesetter::Blank> Typesetter::blanks_in(const NewLine& line) const {
    std::vector<Blank> blanks;
    double width = 0;
    bool is_open = false;
    bool is_behind_word = false;
    for (std::size_t i = 0; i < line.pieces.size(); ++i) {
        const NewPiece& piece = line.pieces[i];
        if (!piece.state.font->is_known()) return {};
        const BlockPiece& old = block_.pieces[piece.piece];
        const bool is_mark = line.old_line == 0 && old.end < block_.place.text_left + unseen;
        if (is_mark) continue;
        if (is_behind_word) width += piece.gap;
        is_open |= piece.gap > 0 && piece.begins_word;
        for (std::size_t letter = 0; letter < piece.letters.size(); ++letter) {
            const pdfobj::TextElement& element = piece.letters[letter];
            if (!element.is_letter || is_blank(element, *piece.state.font)) {
                width += advance_of(element, piece.state) * old.unit;
                is_open |= is_blank(element, *piece.state.font);
                continue;
            }
            if (is_open && is_behind_word) blanks.push_back({i, letter, width});
            width = 0;
            is_open = false;
            is_behind_word = true;
        }
    }
    return blanks;
}

// Those behind it have to come first: letters get new numbers.
void Typesetter::widen(NewLine& line, const Blank& blank, double by) const {
    NewPiece& piece = line.pieces[blank.piece];
    if (blank.letter == 0) {
        piece.gap += by;
        return;
    }
    const double em = block_.pieces[piece.piece].unit * piece.state.font_size * piece.state.scale;
    piece.letters.insert(piece.letters.begin() + static_cast<std::ptrdiff_t>(blank.letter),
                         {.gap = -by / em * 1000});
    piece.width += by;
}

// What was made wider or closer for the old line's sake gets its own width back.
void Typesetter::even_out(NewLine& line) const {
    constexpr double widest = 1.2;  // ems: beyond that it is an indent, or room for something else
    std::vector<Blank> blanks = blanks_in(line);
    for (; !blanks.empty(); blanks.pop_back()) {
        const NewPiece& piece = line.pieces[blanks.back().piece];
        const double size = block_.pieces[piece.piece].size;
        if (blanks.back().width < widest * size)
            widen(line, blanks.back(),
                  natural_blank(*piece.state.font) * size - blanks.back().width);
    }
    place_pieces(line);
}

// Makes the line longer or shorter by changing its blanks, unless anybody would notice.
void Typesetter::fit_blanks(NewLine& line, double right) const {
    constexpr double most_closer = 0.06;  // in ems
    constexpr double most_wider = 0.8;    // better than a line that ends early
    std::vector<Blank> blanks = blanks_in(line);
    if (blanks.empty()) return;
    const double by = (right - line.right()) / static_cast<double>(blanks.size());
    if (by > most_wider * size_of(line) || by < -most_closer * size_of(line)) return;
    for (; !blanks.empty(); blanks.pop_back())
        widen(line, blanks.back(), by);
    place_pieces(line);
}

}  // namespace orvan::edit
