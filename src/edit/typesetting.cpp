/*
 * Sets the lines of a block's new text from the top down. For each line, set() parts off a list
 * mark, set_line() writes the letters and deals with the words, and the baseline is measured from
 * the line before. Unless new edges are asked for, a line as long as before needs no more; others
 * keep their columns, are aligned, take words from the next line or hand some on, and have their
 * blanks fitted last. Words handed on land in the next line or a new one, which set() comes to
 * next. Lines are thus added and erased on the way, and references to them go stale.
 */
#include "typesetting.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <iterator>

#include "base/app_error.h"
#include "base/text_order.h"
#include "pdf/text/lines/line_shape.h"

namespace orvan::edit {

namespace {

using pdf::TextAnchor;
using pdf::TextKind;

// Blanks at the end are skipped, so "Done.  " ends a sentence. A line that is empty or all blanks
// does not, nor does one whose full stop stands before a bracket, as in "(Done.)".
bool ends_sentence(const NewLine& line) {
    const std::u32string text = line.text();
    const std::size_t last = text.find_last_not_of(U' ');
    return last != text.npos && std::u32string_view(U".:;!?\u2026").find(text[last]) != text.npos;
}

// Tells words from amounts: "1,250.00" has no letters, "12 kg" has. Lines without letters are
// closed up and moved rather than broken.
bool has_letters(const NewLine& line) {
    return std::ranges::any_of(line.text(),
                               [](char32_t c) { return u_isalpha(static_cast<UChar32>(c)); });
}

// Moves the blanks at the end of one piece to the front of the next: "for  " and "x" become "for"
// and "  x". A piece of nothing but blanks stays as it is, as it would be left empty.
void give_blanks(NewPiece& piece, NewPiece& next) {
    const std::size_t end = piece.text.find_last_not_of(U' ') + 1;
    if (end == 0) return;
    next.text.insert(0, piece.text, end);
    piece.text.resize(end);
}

}  // namespace

// Words that the text's own font cannot write become texts of their own: the others keep it.
std::vector<NewPiece> Typesetter::split_by_font(NewPiece piece) const {
    const BlockPiece& old = block_.pieces[piece.piece];
    // Letters below each other are placed one by one, so each becomes a piece. The call for a
    // single letter does not come in here again, which ends the recursion. Only the first letter
    // keeps the gap and the beginning of the word.
    if (old.is_in_column && piece.text.size() > 1) {
        std::vector<NewPiece> letters;
        for (const char32_t letter : std::exchange(piece.text, {})) {
            piece.text = letter;
            std::ranges::move(split_by_font(piece), std::back_inserter(letters));
            piece.gap = 0;
            piece.begins_word = false;
        }
        return letters;
    }
    const pdfobj::FontCodes& font = *old.state->font;
    const std::u32string text = piece.text;
    // Text that did not change counts as fitting without asking the font, since the page shows it
    // already.
    piece.fits_font = text == old.shown.text || covers(font, text);
    if (piece.fits_font) return {std::move(piece)};
    // A font that does not cover the whole text may still do, as can_write also goes by what is
    // kept of the old text.
    const std::vector<std::size_t> kept = find_kept(old.shown, text, font);
    piece.fits_font = can_write(kept, text, font, 0, text.size());
    // When people asked for a font family, the piece stays whole even if its old font cannot write
    // it.
    if (piece.fits_font || piece.run->font_family) return {std::move(piece)};

    std::vector<NewPiece> parts;
    std::size_t begin = 0;
    // The words must follow each other through the text without holes, as `begin` finds its place
    // in `text` by adding up their lengths.
    for (const std::u32string& word : font_parts(text, right_to_left_)) {
        NewPiece next = piece;
        next.fits_font = can_write(kept, text, font, begin, begin + word.size());
        next.text = next.fits_font ? word : composed(word);
        next.look = looks_.choose(old, next);
        // Neighbours with the same font and the same answer from can_write are joined again, so a
        // new piece begins only where the font changes.
        const bool goes_on = begin > 0 && parts.back().fits_font == next.fits_font &&
                             parts.back().look.change.font == next.look.change.font;
        // Parts of one piece stand directly behind each other; the gap before the piece belongs to
        // the first part. Whether a word begins is read from the letter before, in the text as it
        // was before splitting.
        if (begin > 0) {
            next.gap = 0;
            next.begins_word = text[begin - 1] <= ' ';
        }
        // Counted by the word and not by next.text, which composed() may have made shorter, such
        // as a letter and its accent becoming one.
        begin += word.size();
        if (goes_on) {
            parts.back().text += next.text;
        } else {
            // The text's own blanks may be several, or wide.
            if (begin > word.size() && next.fits_font) give_blanks(parts.back(), next);
            parts.push_back(std::move(next));
        }
    }
    return parts;
}

// Chooses how the piece looks, then finds its letters, its width and the blank hanging over at its
// end. It does not place the piece: compose() and place_pieces() do.
void Typesetter::set_letters(NewPiece& piece) {
    const BlockPiece& old = block_.pieces[piece.piece];
    piece.look = looks_.choose(old, piece);
    const pdfobj::TextChange& change = piece.look.change;
    piece.state = *old.state;
    if (change.font) piece.state.font = change.font;
    if (change.font_size) piece.state.font_size = *change.font_size;
    // Unchanged text in its own font keeps its old letters, and its measures only grow with the
    // font size: 40 points wide at size 10 become 48 at size 12.
    if (piece.text == old.shown.text && !change.font) {
        const double factor = change.font_size ? *change.font_size / old.state->font_size : 1;
        piece.letters = old.shown.letters;
        piece.width = (old.end - old.start) * factor;
        piece.hang = old.hang * factor;
        return;
    }
    // A new font needs all letters written anew. With the old one, rewrite_letters gets the old
    // letters too, so that it can go by them.
    piece.letters = change.font
                        ? write_letters(piece.text, piece.state, usual_blank, right_to_left_)
                        : rewrite_letters(old.shown, piece.text, piece.state, right_to_left_);
    // In a column of letters the step from one to the next is the size of the old text, whatever
    // the letter's own width.
    piece.width = old.is_in_column ? old.size : advance_of(piece.letters, piece.state) * old.unit;
    piece.hang = hanging_blank(piece.letters, piece.state, block_.right_to_left) * old.unit;
}

// Counts pieces until the letters before the item's text are used up. If the text begins at letter
// 3, "6. " and "Term" give 1. One piece "6. Term" gives 1 as well, which is then one past the last
// piece, so callers must check before using it as an index.
std::size_t Typesetter::text_of_new_item(const NewLine& line) const {
    if (block_.place.kind != TextKind::Item || line.old_line || line.goes_on) return 0;
    const std::size_t begin = pdf::find_item_text(line.text());
    std::size_t piece = 0;
    for (std::size_t letters = 0; letters < begin; ++piece)
        letters += line.pieces[piece].text.size();
    return piece;
}

// The mark becomes a text of its own, as the texts behind all marks begin below each other.
void Typesetter::part_item_mark(NewLine& line) const {
    // Finds the place of the cut inside the piece that holds the end of the mark, by taking off
    // the letters of the pieces before it. For a single piece "6. Term" it is letter 3. If that is
    // the end of the piece, mark and text are apart already. What is cut off goes back into the
    // same line.
    const std::size_t next = text_of_new_item(line);
    if (next == 0) return;
    std::size_t letter = pdf::find_item_text(line.text());
    for (std::size_t i = 0; i + 1 < next; ++i)
        letter -= line.pieces[i].text.size();
    if (letter == line.pieces[next - 1].text.size()) return;
    NewLine text = cut_line(line, {next - 1, letter});
    std::ranges::move(text.pieces, std::back_inserter(line.pieces));
}

// Behind more than a blank, as behind a tab: whatever stands before it gets longer or shorter.
bool Typesetter::begins_in_place(const NewLine& line, std::size_t index) const {
    // Only the first part of an old piece can hold a place, and only in the line it came from. The
    // first piece of the block has nothing before it to measure a gap from.
    const std::size_t own = line.pieces[index].piece;
    const BlockPiece& old = block_.pieces[own];
    if (own == 0 || line.old_line != old.line || (index > 0 && line.pieces[index - 1].piece == own))
        return false;
    const BlockPiece& before = block_.pieces[own - 1];
    // Blanks hanging at the end of the piece before count as part of the gap.
    const double gap =
        block_.turned_part(own).left - block_.turned_part(own - 1).right + before.hang;
    // In a line that flows on, a wide gap may come from stretching. It counts there only if the
    // piece begins at the left edge of the block's text.
    const bool is_stretched = block_.lines[old.line].flows_on &&
                              std::abs(old.start - block_.place.text_left) > pdf::same_place;
    return before.line == old.line && gap > widest_blank * old.size && !is_stretched;
}

// Splits the pieces by font first, because the index of the item's text and the places below count
// the pieces that come out of it. Then it writes the letters and adds up widths from the left
// edge.
void Typesetter::compose(NewLine& line) {
    std::vector<NewPiece> pieces;
    for (NewPiece& piece : line.pieces)
        std::ranges::move(split_by_font(std::move(piece)), std::back_inserter(pieces));
    line.pieces = std::move(pieces);
    const std::size_t item_text = text_of_new_item(line);
    // An old line begins where it did. A new item begins with its mark below the first line's, and
    // other new lines begin at the text's edge.
    line.left = line.old_line   ? block_.lines[*line.old_line].left
                : item_text > 0 ? block_.lines[0].left
                                : block_.place.text_left;
    if (!line.pieces.empty() && begins_in_place(line, 0))
        line.left = block_.pieces[line.pieces[0].piece].start;
    double x = line.left;
    for (std::size_t i = 0; i < line.pieces.size(); ++i) {
        NewPiece& piece = line.pieces[i];
        piece.start = x + (i == 0 ? 0 : piece.gap);
        set_letters(piece);
        x = piece.start + piece.width;
        // The text behind a new mark begins at the text's edge: a mark ending at 84 before an edge
        // at 90 gets a gap of 6. A mark that reaches past the edge gets none, and the text follows
        // it directly.
        if (i + 1 == item_text && item_text < line.pieces.size())
            line.pieces[item_text].gap = std::max(block_.place.text_left - x, 0.0);
    }
    place_pieces(line);
}

// Needs the widths from compose(). A piece with a place of its own gets the gap that leads back to
// it: if the line has come to 180 and the piece stood at 200, the gap is 20. Where the text before
// has grown past it, half the old size stays between them, and what follows moves along.
void Typesetter::keep_columns(NewLine& line) const {
    double x = line.left;
    for (std::size_t i = 0; i < line.pieces.size(); ++i) {
        NewPiece& piece = line.pieces[i];
        const BlockPiece& old = block_.pieces[piece.piece];
        if (i > 0 && begins_in_place(line, i)) piece.gap = std::max(old.start - x, 0.5 * old.size);
        x += (i == 0 ? 0 : piece.gap) + piece.width;
    }
    place_pieces(line);
}

void Typesetter::place_pieces(NewLine& line, bool keeps_places) const {
    double x = line.left;
    for (NewPiece& piece : line.pieces) {
        piece.start = x + (&piece == &line.pieces.front() ? 0 : piece.gap);
        const double old_start = block_.pieces[piece.piece].start;
        if (keeps_places && std::abs(piece.start - old_start) < unseen) piece.start = old_start;
        x = piece.start + piece.width;
    }
}

void Typesetter::move_line(NewLine& line, double by) const {
    line.left += by;
    for (NewPiece& piece : line.pieces)
        piece.start += by;
}

void Typesetter::settle(NewLine& line) const {
    // Evening out the blanks changes the length of the line, so it comes before align(), which
    // goes by that length.
    if (block_.place.is_justified && block_.is_running()) even_out(line);
    align(line);
}

// How much more room the digits behind the decimal sign take than before.
double Typesetter::decimals_added(const NewLine& line) const {
    if (!line.old_line || line.pieces.empty()) return 0;
    const NewPiece& last = line.pieces.back();
    // Measures from the last "." or "," to the end, or nothing if there is neither. Both amounts
    // are measured in the new state, so "12.5" becoming "12.50" gives the width of one digit.
    const auto width = [&](std::u32string_view amount) {
        const std::u32string_view decimals =
            amount.substr(std::min(amount.find_last_of(U".,"), amount.size()));
        return advance_of(write_letters(decimals, last.state, usual_blank, false), last.state) *
               block_.pieces[last.piece].unit;
    };
    return width(line.text()) - width(block_.text_of(*line.old_line));
}

// The edge that the column stands by keeps its place.
void Typesetter::align(NewLine& line) const {
    // Edges that were asked for come first, then those of the line itself, then those of the
    // block. Without asked edges, a line standing by its left edge is not moved at all.
    Edges edges = alignment_.edges.value_or(block_.edges());
    if (line.old_line && !alignment_.edges) edges = block_.lines[*line.old_line];
    const double to_left = edges.left - line.left;
    const double to_right = edges.right - line.right();
    if (alignment_.anchor == TextAnchor::Right) {
        move_line(line, to_right);
    } else if (alignment_.anchor == TextAnchor::Point) {
        // The right end may go past the edge by the new decimals, so the decimal sign stays below
        // the others.
        move_line(line, to_right + decimals_added(line));
    } else if (alignment_.anchor == TextAnchor::Centre) {
        // Between 100 and 300, a line from 100 to 240 has 0 and 60 left over, moves by 30 and
        // stands from 130 to 270.
        move_line(line, (to_left + to_right) / 2);
    } else if (alignment_.edges) {
        move_line(line, to_left);
    }
}

// What has one line only takes the room on the other side as well. Amounts end below each other, as
// far as people can tell.
void Typesetter::move_into(Edges room, NewLine& line) const {
    // Both are negative where the line sticks out of the room on that side.
    const double before = line.left - room.left;
    const double behind = room.right - line.right();
    const bool ends_together =
        alignment_.anchor == TextAnchor::Right || alignment_.anchor == TextAnchor::Point;
    // An amount that would have to leave the common end by more than a quarter of its size stays.
    // make_room() then finds that it has no room.
    if (ends_together && !has_letters(line) && -before > 0.25 * size_of(line)) return;
    if (before < 0) {
        move_line(line, -before);
    } else if (behind < 0) {
        // Goes left no further than the room does: in a room from 0 to 100, a line from 5 to 110
        // moves by 5 and still sticks out by 5.
        move_line(line, -std::min(-behind, before));
    }
}

Edges Typesetter::room_for(const NewLine& line) const {
    if (!alignment_.edges) {
        // A word that cannot break may leave its column.
        const bool keeps_column = block_.is_running() || !possible_ends(line).empty();
        Edges room =
            keeps_column ? block_.room_for(line.old_line) : block_.room_beside(line.old_line);
        // The number that dots lead to stays below the others.
        const std::u32string text = line.text();
        const bool is_below_others = block_.place.kind == TextKind::Entry && !text.empty() &&
                                     u_isalnum(static_cast<UChar32>(text.back()));
        if (is_below_others) room.right = block_.edges().right;
        return room;
    }
    // The asked edges may lie outside the column, so the room takes in both.
    const Edges column = block_.column();
    return {std::min(column.left, alignment_.edges->left),
            std::max(column.right, alignment_.edges->right)};
}

bool Typesetter::has_room(const NewLine& line) const {
    const Edges room = room_for(line);
    return line.left > room.left - unseen && line.right() < room.right + unseen;
}

// Tries closer blanks on a copy. The caller's line still has its wide ones afterwards; set_line()
// fits them at its end.
bool Typesetter::can_hold(NewLine line) const {
    if (!has_room(line)) fit_blanks(line, room_for(line).right);
    return has_room(line);
}

// Whether the next line goes on with this one's sentence, and begins where it does only because
// this one is full.
bool Typesetter::flows_on(const std::vector<NewLine>& lines, std::size_t line) const {
    // Asks the old line before the next one, not this line's own, so the answer holds for a line
    // that was put in between, too. A next line that is new gives false.
    if (line + 1 >= lines.size()) return false;
    const std::optional<std::size_t> next = lines[line + 1].old_line;
    return next && *next > 0 && block_.lines[*next - 1].flows_on;
}

// Whether nothing is left of the sentence that a full line went on with.
bool Typesetter::ends_now(const std::vector<NewLine>& lines, std::size_t line) const {
    const std::optional<std::size_t> own = lines[line].old_line;
    const bool goes_on_elsewhere = line + 1 == lines.size() && block_.lines.back().flows_on;
    return own && block_.lines[*own].flows_on && !flows_on(lines, line) && !goes_on_elsewhere;
}

// Words of the next lines that have room behind these now.
void Typesetter::take_up_words(std::vector<NewLine>& lines, std::size_t index) {
    // Takes one word a turn, on copies, so a word without room leaves both lines as they were. If
    // the next line cannot be broken, it is taken whole or not at all. Only its pieces are
    // replaced: it keeps its old_line, which flows_on() needs for the next turn.
    if (is_filled_up_) return;
    while (flows_on(lines, index)) {
        NewLine& line = lines[index];
        NewLine& next = lines[index + 1];
        if (!next.pieces.empty()) {
            NewLine word = next;
            const std::vector<LineEnd> ends = possible_ends(word);
            NewLine rest = ends.empty() ? NewLine() : cut_line(word, ends.front());
            NewLine longer = line;
            join_lines(longer, std::move(word), page_.words());
            measure(longer);
            if (!has_room(longer)) return;
            line = std::move(longer);
            next.pieces = std::move(rest.pieces);
        }
        if (next.pieces.empty()) lines.erase(lines.begin() + index + 1);
    }
}

// What has no room goes on in the next line, or in a new one.
void Typesetter::hand_on_words(std::vector<NewLine>& lines, std::size_t index) {
    const auto has_room_before = [&](const LineEnd& end) {
        NewLine first = lines[index];
        cut_line(first, end);
        measure(first);
        return has_room(first);
    };
    std::vector<LineEnd> ends = possible_ends(lines[index]);
    // Dots go with the last word, and with what they lead to.
    if (const std::optional<LineEnd> leader = find_leader(lines[index]))
        std::erase_if(ends, [&](const LineEnd& end) { return end >= *leader; });
    // A binary search, as each try composes a line. It relies on the ends being in order, so that
    // once one has no room, the later ones have none either.
    auto end = std::ranges::partition_point(ends, has_room_before);
    // Only running text may break inside a word, and only when not even its first part fits.
    if (end == ends.begin() && block_.is_running()) {
        ends = ends_in_words(lines[index]);
        end = std::ranges::partition_point(ends, has_room_before);
    }
    if (end == ends.begin()) return;
    const bool flows = flows_on(lines, index);
    NewLine rest = cut_line(lines[index], *std::prev(end));
    if (flows) {
        // What is left over goes before the words of the next line, which keeps its old_line. If
        // that makes it too long, its own turn in set() deals with it.
        NewLine& next = lines[index + 1];
        join_lines(rest, std::move(next), page_.words());
        next.pieces = std::move(rest.pieces);
    } else {
        rest.goes_on = true;
        lines.insert(lines.begin() + index + 1, std::move(rest));
    }
    measure(lines[index]);
}

// Words of several lines may take as many again. Others use all the room beside them first, and go
// on below when that is not enough. Footers have no room there.
void Typesetter::make_room(std::vector<NewLine>& lines, std::size_t index) {
    // Looks the line up by its index each time, since hand_on_words() may have inserted one in
    // between and moved the others in memory.
    const auto use_room_before = [&] {
        NewLine& line = lines[index];
        if (!has_letters(line)) close_up(line);
        if (!can_hold(line)) move_into(room_for(line), line);
    };
    const std::optional<std::size_t> own = lines[index].old_line;
    const bool has_lines =
        block_.lines[own.value_or(0)].may_break || lines.size() < block_.lines.size();
    if (!has_lines && own) use_room_before();
    const bool may_break =
        block_.is_running() ||
        (has_letters(lines[index]) && (has_lines || block_.place.kind != TextKind::Footer));
    if (may_break && !can_hold(lines[index])) hand_on_words(lines, index);
    // Running text is let through even if it is still too wide, as set_line() closes up its blanks
    // afterwards. Other text without room ends in an error.
    if (block_.is_running()) return;
    use_room_before();
    if (!can_hold(lines[index])) throw AppError(no_room);
}

void Typesetter::set_line(std::vector<NewLine>& lines, std::size_t index) {
    compose(lines[index]);
    const std::optional<std::size_t> own = lines[index].old_line;
    if (!alignment_.edges) {
        const bool has_old_length =
            own && std::abs(lines[index].right() - block_.lines[*own].right) < rounded;
        // A full line that has become the last of its sentence has no reason to be stretched any
        // more, so it is settled anew, but only if it then has room.
        if (has_old_length && ends_now(lines, index)) {
            NewLine last = lines[index];
            settle(last);
            if (has_room(last)) lines[index] = std::move(last);
        }
        // This ends the chain of changes: from here on words are neither taken nor handed on for
        // this line.
        if (has_old_length || set_leader(lines[index])) return;
    }
    keep_columns(lines[index]);
    settle(lines[index]);
    take_up_words(lines, index);
    // The next column or page may have kept the words that would fill the last line.
    const NewLine& present = lines[index];
    const double width = block_.column().right - present.left;
    // The last line counts as full if its sentence goes on in another column and it takes up more
    // than three quarters of the width, so over 300 of 400 points.
    const bool goes_on_elsewhere = index + 1 == lines.size() && block_.lines.back().flows_on &&
                                   present.right() - present.left > 0.75 * width;
    // Must be known before make_room(), which may add lines. A line that had to hand words to a
    // new one is full as well.
    bool is_full = goes_on_elsewhere || flows_on(lines, index);
    const std::size_t count = lines.size();
    make_room(lines, index);
    is_full |= lines.size() > count;
    NewLine& line = lines[index];
    // Lines that ended together still do, and a letter more makes no new line.
    if (is_full && alignment_.is_justified) {
        const bool was_full = own && block_.lines[*own].flows_on;
        fit_blanks(line, was_full ? block_.lines[*own].right : block_.column().right);
    } else if (!has_room(line)) {
        fit_blanks(line, room_for(line).right);
        if (alignment_.anchor == TextAnchor::Centre) align(line);
    }
}

// Needs a line before it. An old line keeps its distance from the old line above: baselines at 700
// and 686 give 14, even if a new line now stands between them. New lines take the distance of a
// paragraph, of flowing text or of the block.
double Typesetter::drop_to(const std::vector<NewLine>& lines, std::size_t index) const {
    const NewLine& line = lines[index];
    const std::vector<BlockLine>& old = block_.lines;
    const std::size_t own = line.old_line.value_or(0);
    if (own > 0) return old[own - 1].baseline - old[own].baseline;
    const pdf::PageTextLayout& page = page_.reading().blocks;
    // Who ends a sentence and its line begins a paragraph, and who ends the entry of a list begins
    // another: it has nothing beside it in its column.
    const bool is_entry =
        old.size() == 1 && block_.place.kind != TextKind::Cell && block_.place.part.size() % 2 != 0;
    const bool ends_part =
        pdf::holds_sentences(block_.place.kind) ? ends_sentence(lines[index - 1]) : is_entry;
    if (ends_part && !line.goes_on) return block_.paragraph_pitch(page);
    return line.goes_on || old.size() == 1 ? block_.flowing_pitch(page) : block_.pitch();
}

void Typesetter::set(std::vector<NewLine>& lines) {
    std::u32string words;
    for (const NewLine& line : lines)
        words += line.text();
    right_to_left_ = reads_right_to_left(words);
    // Who stretches lines breaks words in them, too.
    if (block_.place.is_justified) page_.words().expect_broken_words();
    if (is_filled_up_) std::ranges::for_each(lines, [&](NewLine& line) { drop_filling(line); });
    // The size is read again each turn, as set_line() adds and erases lines behind the present
    // one.
    for (std::size_t i = 0; i < lines.size(); ++i) {
        part_item_mark(lines[i]);
        set_line(lines, i);
        if (is_filled_up_) fill_up(lines[i]);
        // Larger letters need more room above them.
        double growth = 1;
        // Only sizes that were asked for count, and smaller ones do not draw lines together. Text
        // of size 10 set at 15 turns a drop of 12 into 18.
        for (const NewPiece& piece : lines[i].pieces) {
            const double old_size = block_.pieces[piece.piece].line_size;
            if (old_size > 0)
                growth = std::max(growth, piece.run->font_size.value_or(0) / old_size);
        }
        lines[i].baseline =
            i == 0 ? block_.lines[0].baseline : lines[i - 1].baseline - drop_to(lines, i) * growth;
    }
}

}  // namespace orvan::edit
