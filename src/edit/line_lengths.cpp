#include <algorithm>
#include <cmath>
#include <iterator>
#include <ranges>

#include "pdf/text/letters/folding.h"
#include "pdf/text/lines/line_shape.h"
#include "typesetting.h"

// How the lines that Typesetter sets get their lengths: by their blanks, or by dots that lead to a
// number.

namespace orvan::edit {

namespace {

// Dots that lead to a number, and lines to write on.
bool leads_on(char32_t c) {
    return c == '.' || c == '_';
}

// Where the dots begin that lead on, with blanks between them or without. One that touches a word
// belongs to that, unless it is drawn with the others, and so do the three of "To be continued...".
// A sentence may leave out words, or break off.
std::vector<LineEnd> leaders_in(const NewLine& line, bool is_sentence) {
    std::vector<LineEnd> found;
    LineEnd begin;
    std::size_t dots = 0;
    bool is_behind_word = false;
    bool are_joined = false;  // to the word, each dot to the next
    for (std::size_t i = 0; i < line.pieces.size(); ++i) {
        const std::u32string& text = line.pieces[i].text;
        is_behind_word &= !line.pieces[i].begins_word &&
                          (text.size() == 1 || !std::ranges::all_of(text, [](char32_t c) {
                               return leads_on(c) || c <= ' ';
                           }));
        for (std::size_t letter = 0; letter < text.size(); ++letter) {
            const bool is_dot = leads_on(text[letter]);
            const bool is_blank = text[letter] <= ' ';
            const bool begins_word = letter == 0 && line.pieces[i].begins_word;
            if (are_joined && (is_blank || begins_word) && found.empty()) dots = 0;
            are_joined &= is_dot && !begins_word;
            if (is_dot && !is_behind_word) {
                if (dots++ == 0) begin = {i, letter};
                const bool is_leader = dots >= (is_sentence ? 5U : are_joined ? 4U : 3U);
                if (is_leader && (found.empty() || found.back() != begin)) found.push_back(begin);
            } else if (is_dot) {
                are_joined = true;
            } else if (!is_blank) {
                dots = 0;
            }
            is_behind_word = !is_dot && !is_blank;
        }
    }
    if (found.empty() && !is_sentence && !are_joined && dots > 0) found.push_back(begin);
    return found;
}

// The first dot of a piece as it is drawn, with what parts it from the next one. None when there is
// no other.
std::optional<NewPiece> first_dot(const NewPiece& piece) {
    const char32_t sign = piece.text[0];
    const auto is_dot = [&](const pdfobj::TextElement& element) {
        return element.is_letter && piece.state.font->text(element.code) == std::u32string(1, sign);
    };
    const std::size_t next = piece.text.find_first_not_of(U' ', 1);
    const auto first = std::ranges::find_if(piece.letters, is_dot);
    if (next == piece.text.npos || piece.text[next] != sign || first == piece.letters.end())
        return std::nullopt;
    const auto second = std::find_if(first + 1, piece.letters.end(), is_dot);
    if (second == piece.letters.end()) return std::nullopt;
    NewPiece dot = piece;
    dot.text.resize(next);
    dot.letters.assign(first, second);
    dot.width *= advance_of(dot.letters, dot.state) / advance_of(piece.letters, piece.state);
    return dot;
}

// False when there is none to take, or none to do the same as.
bool change_dots(NewLine& leader, bool adds) {
    std::vector<NewPiece>& pieces = leader.pieces;
    NewPiece& piece = pieces.front();
    if (const std::optional<NewPiece> dot = first_dot(piece)) {
        const auto count = std::ssize(dot->letters);
        piece.width += adds ? dot->width : -dot->width;
        if (adds) {
            piece.text.insert(0, dot->text);
            piece.letters.insert(piece.letters.begin(), dot->letters.begin(), dot->letters.end());
        } else {
            piece.text.erase(0, dot->text.size());
            piece.letters.erase(piece.letters.begin(), piece.letters.begin() + count);
        }
        return true;
    }
    if (pieces.size() == 1 || !leads_on(pieces[1].text[0])) return false;
    if (adds) {
        pieces.insert(pieces.begin() + 1, first_dot(pieces[1]).value_or(pieces[1]));
    } else {
        pieces.erase(pieces.begin());
    }
    return true;
}

// Dashes behind the words, up to the edge: in deeds, so that nothing can be put in. 0 when there
// are none.
std::size_t filling_dashes(std::u32string_view text) {
    const std::size_t words = text.find_last_not_of(U'-') + 1;
    return words > 0 && text[words - 1] <= ' ' ? text.size() - words : 0;
}

bool is_one_word(const NewPiece& piece) {
    return std::ranges::none_of(piece.text, [](char32_t c) { return is_blank(c); });
}

}  // namespace

// Of several, the first one behind which nothing has changed.
std::optional<LineEnd> Typesetter::find_leader(const NewLine& line) const {
    const std::vector<LineEnd> leaders = leaders_in(line, pdf::holds_sentences(block_.place.kind));
    if (leaders.empty()) return std::nullopt;
    const std::u32string old_text = block_.text_of(line.old_line.value_or(block_.lines.size() - 1));
    const auto is_followed_as_before = [&](const LineEnd& begin) {
        NewLine words = line;
        return old_text.ends_with(cut_line(words, begin).text());
    };
    const auto found = std::ranges::find_if(leaders, is_followed_as_before);
    return found == leaders.end() ? leaders.back() : *found;
}

// What stands behind the dots keeps its place. False when the line has none, or too few.
bool Typesetter::set_leader(NewLine& line) {
    const std::optional<LineEnd> begin = find_leader(line);
    const std::size_t own = line.old_line.value_or(block_.lines.size() - 1);
    if (!begin || block_.lines[own].flows_on) return false;
    const double right = block_.lines[own].right;
    NewLine words = line;
    NewLine leader = cut_line(words, *begin);
    compose(words);
    compose(leader);
    const bool is_joined = !words.pieces.empty() && words.text().back() > U' ' &&
                           leader.pieces.front().cut_gap < 0.1 * size_of(leader);
    const auto width = [](const NewLine& dots) { return dots.right() - dots.left; };
    const auto spare = [&](const NewLine& dots) { return right - words.right() - width(dots); };
    // Words keep a distance from the dots: half of that from dot to dot.
    double least = -unseen;
    if (NewLine fewer = leader; !is_joined && change_dots(fewer, false)) {
        place_pieces(fewer);
        constexpr double dot = 0.28;  // type sizes
        least = 0.5 * (width(leader) - width(fewer) - dot * size_of(leader));
        if (!words.pieces.empty()) least = std::max(least, words.pieces.back().hang);
    }
    while (spare(leader) < least) {
        if (!change_dots(leader, false)) return false;
        place_pieces(leader);
    }
    for (NewLine longer = leader; change_dots(longer, true);) {
        place_pieces(longer);
        if (spare(longer) < least) break;
        leader = longer;
    }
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
    return true;
}

bool Typesetter::is_filled_up() const {
    return 2 < std::ranges::count_if(block_.pieces, [&](const BlockPiece& piece) {
               return filling_dashes(piece.shown.text) > 0 &&
                      piece.end > block_.edges().right - 0.5 * piece.size;
           });
}

void Typesetter::drop_filling(NewLine& line) const {
    if (line.pieces.empty()) return;
    std::u32string& text = line.pieces.back().text;
    if (const std::size_t dashes = filling_dashes(text)) text.resize(text.size() - dashes - 1);
}

void Typesetter::fill_up(NewLine& line) {
    const double right = block_.edges().right + 0.1;  // points
    const bool was_short =
        line.old_line && block_.lines[*line.old_line].right < right - block_.pieces[0].size;
    if (line.pieces.empty() || was_short) return;
    NewLine longer = line;
    std::u32string& text = longer.pieces.back().text;
    text.erase(text.find_last_not_of(U' ') + 1);
    const auto add = [&](std::u32string_view filling) {
        longer.pieces.back().text += filling;  // compose() makes new pieces
        compose(longer);
        return longer.right();
    };
    const double first = add(U" -");
    const double dash = add(U"-") - first;
    if (first > right || dash <= 0) return;
    longer.pieces.back().text.pop_back();
    add(std::u32string(static_cast<std::size_t>((right - first) / dash), U'-'));
    line = std::move(longer);
}

// The number of an item keeps its distance from the text.
std::vector<Typesetter::Blank> Typesetter::blanks_in(const NewLine& line) const {
    const std::size_t item_text = text_of_new_item(line);
    std::vector<Blank> blanks;
    double width = 0;
    int count = 0;
    bool is_open = false;
    bool is_behind_word = false;
    char32_t last = 0;
    for (std::size_t i = 0; i < line.pieces.size(); ++i) {
        const NewPiece& piece = line.pieces[i];
        const pdfobj::FontCodes& font = *piece.state.font;
        if (!font.is_known()) return {};
        const BlockPiece& old = block_.pieces[piece.piece];
        const bool is_word = is_one_word(piece);
        const auto parts_words = [&](const pdfobj::TextElement& element) {
            return is_blank(element, font) && (element.is_letter || !is_word);
        };
        const bool is_mark =
            i < item_text || (line.old_line == 0 && (piece.piece < first_behind_tab_ ||
                                                     old.end < block_.place.text_left + unseen));
        if (is_mark) continue;
        if (is_behind_word) width += piece.gap;
        is_open |= piece.gap > 0 && piece.begins_word;
        for (std::size_t letter = 0; letter < piece.letters.size(); ++letter) {
            const std::size_t place =
                block_.right_to_left ? piece.letters.size() - 1 - letter : letter;
            const pdfobj::TextElement& element = piece.letters[place];
            if (!element.is_letter || parts_words(element)) {
                width += advance_of(element, piece.state) * old.unit;
                is_open |= parts_words(element);
                count += element.is_letter;
                continue;
            }
            const std::u32string& text = font.text(element.code);
            const bool has_none =
                pdf::is_without_blanks(last) || (!text.empty() && pdf::is_without_blanks(text[0]));
            // Persian words have blanks inside that nobody sees.
            const bool is_seen = width > 0.5 * natural_blank(font) * old.size;
            if (is_behind_word && (has_none || (is_open && is_seen)))
                blanks.push_back({i, letter, width, count, !is_open});
            last = text.empty() ? 0 : text.back();
            width = 0;
            count = 0;
            is_open = false;
            is_behind_word = true;
        }
    }
    const bool begins_with_mark = block_.place.kind == pdf::TextKind::Item && line.old_line == 0 &&
                                  !blanks.empty() && pdf::find_item_text(line.pieces[0].text) > 0;
    if (begins_with_mark) blanks.erase(blanks.begin());
    return blanks;
}

// Where a line is stretched, all of its blanks are, but for what stands in front of a tab. 0 when
// the first line has none.
std::size_t Typesetter::find_tab() const {
    constexpr double widest = 1.3;  // beside the others
    NewLine first{.old_line = 0};
    double end = 0;
    for (const BlockPiece& old : block_.pieces) {
        if (old.line > 0) break;
        first.pieces.push_back({.piece = first.pieces.size(),
                                .text = old.shown.text,
                                .gap = first.pieces.empty() ? 0 : old.start - end,
                                .begins_word = !old.joint.empty(),
                                .state = *old.state,
                                .letters = old.shown.letters});
        end = old.end;
    }
    const std::vector<Blank> blanks = blanks_in(first);
    std::vector<double> widths;
    for (const Blank& blank : blanks)
        widths.push_back(blank.width / std::max(blank.count, 1));
    if (widths.size() < 4) return 0;
    const double least = widest * pdf::nth_of(widths, widths.size() / 2);
    // Behind "4.1" or "Example 1".
    for (const std::size_t i : {1, 0}) {
        const Blank& blank = blanks[i];
        if (blank.letter == 0 && !blank.is_joint && blank.width > least) return blank.piece;
    }
    return 0;
}

// Those behind it have to come first: letters get new numbers.
void Typesetter::widen(NewLine& line, const Blank& blank, double by) const {
    NewPiece& piece = line.pieces[blank.piece];
    if (blank.letter == 0) {
        piece.gap += by;
        return;
    }
    const double em = block_.pieces[piece.piece].unit * piece.state.font_size * piece.state.scale;
    const std::size_t place =
        block_.right_to_left ? piece.letters.size() - blank.letter : blank.letter;
    piece.letters.insert(piece.letters.begin() + place, {.gap = -std::round(by / em * 1e5) / 100});
    piece.width += by;
}

// What was made wider or closer for the old line's sake gets its own width back.
void Typesetter::even_out(NewLine& line) const {
    constexpr double widest = 1.2;  // ems, in lines that were stretched
    std::vector<Blank> blanks = blanks_in(line);
    for (; !blanks.empty(); blanks.pop_back()) {
        const NewPiece& piece = line.pieces[blanks.back().piece];
        const double size = block_.pieces[piece.piece].size;
        const Blank& blank = blanks.back();
        if (blank.is_joint || (blank.count == 0 && blank.width >= widest * size)) continue;
        // Where letters are spaced, words stand further apart, too.
        const double spacing = is_one_word(piece) ? letter_spacing(piece.letters, piece.state) *
                                                        block_.pieces[piece.piece].unit
                                                  : 0;
        const double own = std::max(blank.count, 1) * natural_blank(*piece.state.font) * size;
        widen(line, blank, own + 2 * spacing - blank.width);
    }
    place_pieces(line);
}

// Makes the line longer or shorter by changing its blanks, unless anybody would notice.
void Typesetter::fit_blanks(NewLine& line, double right) const {
    constexpr double most_closer = 0.06;  // in ems
    constexpr double most_closer_joint = 0.01;
    std::vector<Blank> blanks = blanks_in(line);
    if (blanks.empty()) return;
    double most = 0;
    for (const Blank& blank : blanks)
        most += (blank.is_joint ? most_closer_joint : most_closer) * size_of(line);
    const double missing = right - line.right();
    if (missing < -most) return;
    const double by = missing / static_cast<double>(blanks.size());
    for (; !blanks.empty(); blanks.pop_back())
        widen(line, blanks.back(), by);
    place_pieces(line, false);
}

// Digits stand apart from each other. In narrow columns a longer amount keeps its edge when they
// come a little closer.
void Typesetter::close_up(NewLine& line) const {
    constexpr double most_closer = 0.04;  // in ems
    const Edges room = block_.room_for(line.old_line);
    const double end = line.right();
    const double before = std::max(room.left - line.left, 0.0);
    const double lacking = before + std::max(end - room.right, 0.0);
    std::vector<Blank> joints;
    for (std::size_t i = 0; i < line.pieces.size(); ++i) {
        const std::vector<pdfobj::TextElement>& letters = line.pieces[i].letters;
        for (std::size_t letter = 1; letter < letters.size(); ++letter) {
            if (letters[letter].is_letter) joints.push_back({i, letter});
        }
    }
    if (lacking < unseen || joints.empty()) return;
    const double by =
        std::min(lacking / static_cast<double>(joints.size()), most_closer * size_of(line));
    for (; !joints.empty(); joints.pop_back())
        widen(line, joints.back(), -by);
    place_pieces(line, false);
    if (before > 0) move_line(line, end - line.right());
}

}  // namespace orvan::edit
