/*
 * Reads a block of the page into lines and pieces, in coordinates whose x runs the way the text is
 * read. read_block turns the page to the text, makes a piece of each text object that the layout
 * has a run for, gathers the pieces into lines, and then narrows the room of the lines by clips
 * and by shapes that are painted later. From that state, and in part from the layout of the page,
 * the methods of BlockText answer how wide a line may get and how far apart lines and paragraphs
 * stand.
 */
#include "block_text.h"

#include <algorithm>
#include <cmath>
#include <tuple>
#include <unordered_set>

#include "base/app_error.h"
#include "pdf/text/letters/word_gaps.h"
#include "text_looks.h"

namespace orvan::edit {

namespace {

// The page turned so that this text runs along x, the way it is read. Negative sizes of type and
// widths turn letters round.
Matrix turned_for(const pdfobj::PaintedText& text, bool right_to_left) {
    const pdfobj::GraphicsState& state = *text.state;
    const double upright = state.font_size < 0 ? -1 : 1;
    const Matrix m = Matrix{state.scale < 0 ? -upright : upright, 0, 0, upright, 0, 0}
                         .then(text.matrix)
                         .then(state.matrix);
    const double length = std::hypot(m.a, m.b);
    // Without a length there is no direction, and the divisions below would be by zero.
    if (length == 0) throw AppError("Could not read text bounds.");
    const double x = m.a / length;
    const double y = m.b / length;
    const double up = m.a * m.d - m.b * m.c < 0 ? -1 : 1;  // mirrored text is read all the same
    const double along = right_to_left ? -1 : 1;
    // Projects page points onto the direction of the text and its upright, with lengths kept and
    // no shift. For text that runs up the page, with x = 0 and y = 1, the point (0, 50) comes to
    // lie 50 along the line. Right-to-left text gets its x reversed, so that x grows towards the
    // end of its lines as well.
    return {x * along, -y * up, y * along, x * up, 0, 0};
}

// Some programs step back behind the last letter, or forth to the next text: that is no part of
// this one.
double cut_last_step(std::vector<pdfobj::TextElement>& letters,
                     const pdfobj::GraphicsState& state) {
    // The elements are removed from the caller's list, and the answer is what they advanced, for
    // the caller to take off the whole advance.
    double step = 0;
    for (; !letters.empty() && !letters.back().is_letter; letters.pop_back())
        step += advance_of(letters.back(), state);
    return step;
}

// The same in front of the first letter.
double cut_first_step(std::vector<pdfobj::TextElement>& letters,
                      const pdfobj::GraphicsState& state) {
    // Where there is no letter, everything is cut.
    const auto first = std::ranges::find(letters, true, &pdfobj::TextElement::is_letter);
    double step = 0;
    for (auto element = letters.begin(); element != first; ++element)
        step += advance_of(*element, state);
    letters.erase(letters.begin(), first);
    return step;
}

// How far apart most of the block's letters are set, in text space: by the spacing that they are
// drawn with, or each in its place. Some programs lead to the next word or cell with the spacing as
// well.
double char_spacing_of(const EditedPage& page, const std::vector<std::uint64_t>& ids) {
    // The 0 keeps the list from being empty, and is the answer when nothing can be measured.
    std::vector<double> spacings{0};
    const pdfobj::PaintedText* before = nullptr;  // that draws one letter of the same word
    for (const std::uint64_t id : ids) {
        const pdfobj::PaintedText& text = page.painting().texts[page.text_with_id(id)];
        const EditedPage::Read read = page.read(id);
        if (!read.run) continue;
        const auto letters = std::ranges::count(text_elements(text.operand, *text.state->font),
                                                true, &pdfobj::TextElement::is_letter);
        // A text of five letters has four places between them, and so four votes.
        if (letters > 1) spacings.insert(spacings.end(), letters - 1, text.state->char_spacing);
        if (before && letters == 1 && split_joint(*read.run).first.empty()) {
            // Takes the start of this letter back into the text space of the one before; what lies
            // beyond that one's advance is the gap. It is divided by the horizontal scale because
            // PDF multiplies character spacing by that scale.
            const auto to_text = pdfobj::inverse_of(before->matrix.then(before->state->matrix));
            const Point way = to_text.value_or(Matrix()).apply(origin_of(text));
            const double gap = (way.x - before->advance) / before->state->scale;
            const double size = std::abs(before->state->font_size);
            // Narrow gaps may be kerning, and letters off the line are no neighbours: both vote
            // for 0.
            const bool is_spaced = gap > pdf::widest_kern * size &&
                                   std::abs(way.y - before->state->rise) < pdf::same_line * size;
            spacings.push_back(is_spaced ? gap : 0);
        }
        before = letters == 1 ? &text : nullptr;
    }
    // The lower middle by size, whatever the sign: of 0, 2, 2 and 2 it is the one at index 1,
    // which is 2.
    const auto middle = spacings.begin() + (std::ssize(spacings) - 1) / 2;
    std::ranges::nth_element(spacings, middle, {},
                             [](double spacing) { return std::abs(spacing); });
    return *middle;
}

// The letters with the gaps that lead as far as the present spacing does.
std::vector<pdfobj::TextElement> spaced_by_gaps(const std::vector<pdfobj::TextElement>& letters,
                                                const pdfobj::GraphicsState& spaced,
                                                const pdfobj::GraphicsState& state) {
    std::vector<pdfobj::TextElement> elements;
    for (const pdfobj::TextElement& letter : letters) {
        elements.push_back(letter);
        // If a spacing of 2 becomes 0 and the em is 10, the letter is followed by a gap of -200.
        // That leads 2 forward, so the next letter stays where it was.
        const double gap = advance_of(letter, spaced) - advance_of(letter, state);
        if (gap != 0 && em_of(state) != 0) elements.push_back({.gap = -gap / em_of(state) * 1000});
    }
    return elements;
}

// Some browsers draw Hebrew as it is read, and step back before each letter: here they follow each
// other from left to right, as in other texts. Answers how far behind the first one that begins.
double turn_to_right(std::vector<pdfobj::TextElement>& letters,
                     const pdfobj::GraphicsState& state) {
    std::vector<std::pair<double, pdfobj::TextElement>> places;
    double x = 0;
    int back = 0;
    for (const pdfobj::TextElement& element : letters) {
        if (element.is_letter) {
            // Steps back are weighed against steps forth, so a few letters that are set back do
            // not turn a text that mostly runs forth.
            if (!places.empty()) back += x < places.back().first ? 1 : -1;
            places.emplace_back(x, element);
        }
        x += advance_of(element, state);
    }
    // Lists without letters leave here too, before front() is asked of an empty one.
    if (back <= 0 || em_of(state) == 0) return 0;
    // The sort is stable, so letters that begin at the same place keep their order.
    std::ranges::stable_sort(places, {}, [](const auto& place) { return place.first; });
    letters.clear();
    double end = places.front().first;
    for (const auto& [begin, letter] : places) {
        // Letters drawn at 0, -6 and -11 now come as -11, -6 and 0, with gaps where their advances
        // do not meet the next one. The answer is then -11.
        if (begin != end) letters.push_back({.gap = (end - begin) / em_of(state) * 1000});
        letters.push_back(letter);
        end = begin + advance_of(letter, state);
    }
    return places.front().first;
}

// Measures one text object in the block's coordinates, so block.from_page and block.right_to_left
// have to be set by then. run is null for a block that has been emptied; the piece then has no
// text.
BlockPiece make_piece(const EditedPage& page, std::size_t text, const pdf::TextRun* run,
                      const BlockText& block, double char_spacing) {
    const pdfobj::PaintedText& painted = page.painting().texts[text];
    // This is a copy, so that the state of the painting stays as it is. The pieces of a block get
    // one common character spacing and no word spacing; gaps make up for the difference.
    const auto own = std::make_shared<pdfobj::GraphicsState>(*painted.state);
    own->char_spacing = char_spacing;
    own->word_spacing = 0;
    const pdfobj::GraphicsState& state = *own;
    const bool right_to_left = block.right_to_left;
    const Matrix m = painted.matrix.then(state.matrix).then(block.from_page);
    std::vector<pdfobj::TextElement> letters =
        spaced_by_gaps(text_elements(painted.operand, *state.font), *painted.state, state);
    double advance = painted.advance - cut_last_step(letters, state);
    double first_step = cut_first_step(letters, state);
    if (const double step = right_to_left ? turn_to_right(letters, state) : 0; step != 0) {
        first_step += step;
        // Once the letters are turned, the object's own advance no longer tells where the last one
        // ends, so it is added up anew.
        advance = first_step + advance_of(letters, state);
    }
    const Point begin = m.apply({first_step, state.rise});
    const Point end = m.apply({advance, state.rise});
    // How far the matrix stretches along the line and, as area divided by width, across it. For
    // {2, 0, 0, 3} that is 2 and 6 / 2 = 3; a slant does not change the second.
    const double width = std::hypot(m.a, m.b);
    const double height = width > 0 ? std::abs(m.a * m.d - m.b * m.c) / width : 0;
    BlockPiece piece{.text = text,
                     .run = run,
                     .state = own,
                     .shown = {std::move(letters), {}, right_to_left},
                     .first_step = first_step,
                     .baseline = begin.y,
                     .start = std::min(begin.x, end.x),
                     .end = std::max(begin.x, end.x),
                     .size = std::abs(state.font_size) * height,
                     .unit = state.font_size * state.scale < 0 ? -width : width,
                     .is_stand_in = is_stand_in(*state.font)};
    piece.line_size = piece.size;
    piece.is_in_column = std::abs(m.b) > std::abs(m.a);
    // Letters that stand below each other take up their type size along the line instead of their
    // advance.
    if (piece.is_in_column) {
        if (state.font->is_vertical()) throw AppError(fixed_font);
        piece.start = begin.x - pdf::letter_body.top * piece.size;
        piece.end = piece.start + piece.size;
    }
    // Blanks at the end belong to the piece, but the edges of its line leave them out.
    piece.hang = hanging_blank(piece.shown.letters, state, right_to_left) * piece.unit;
    if (run == nullptr) return piece;
    std::tie(piece.joint, piece.shown.text) = split_joint(*run);
    if (run->text.empty()) piece.shown.letters.clear();  // of a cell that is empty so far
    return piece;
}

// Pieces have to come in reading order: one joined by a line break opens a line, and any other
// goes to the last line. So the pieces of a line stand next to each other in the list, which
// find_clips relies on.
void add_to_lines(BlockText& block, BlockPiece piece) {
    if (block.lines.empty()) piece.joint.clear();  // nothing is joined to the first
    if (block.lines.empty() || piece.joint == U"\n") {
        block.lines.push_back({{piece.start, piece.end - piece.hang}, piece.baseline});
    }
    BlockLine& line = block.lines.back();
    line.left = std::min(line.left, piece.start);
    line.right = std::max(line.right, piece.end - piece.hang);
    piece.line = block.lines.size() - 1;
    block.pieces.push_back(std::move(piece));
}

// What the page's model says of the line that begins with this text.
void add_room(BlockLine& line, const EditedPage::Read& read) {
    const std::vector<pdf::LinePlace>& places = read.block->place.lines;
    const auto index = static_cast<std::uint32_t>(read.run - read.block->runs.data());
    // The line is the last one that begins at or before this run. When lines begin at runs 0, 4
    // and 9, run 6 belongs to the second.
    const pdf::LinePlace& place =
        *std::prev(std::ranges::upper_bound(places, index, {}, &pdf::LinePlace::first_run));
    line.room_left = place.room_left;
    line.room_right = place.room_right;
    line.flows_on = place.flows_on;
    line.may_break = place.may_break;
}

// Of those that part lines: some stand beside each other, or in the next column.
std::optional<double> middle_gap(std::vector<double> gaps, double size) {
    // With type of 12, gaps up to 6 go, and negative ones too, as from the foot of a column up to
    // the head of the next. Of 0, 14.4 and 15 the last two remain, and the lower one is the
    // answer.
    std::erase_if(gaps, [&](double gap) { return gap <= std::max(0.5 * size, 1.0); });
    if (gaps.empty()) return std::nullopt;
    return pdf::nth_of(gaps, (gaps.size() - 1) / 2);
}

// A text beside its line belongs to the type that the line is set in.
void find_line_sizes(BlockText& block) {
    for (std::size_t line = 0; line < block.lines.size(); ++line) {
        // The widest piece gives the line its type; -1 keeps pieces of other lines from winning.
        const auto width = [&](const BlockPiece& piece) {
            return piece.line == line ? piece.end - piece.start : -1;
        };
        const BlockPiece& main = *std::ranges::max_element(block.pieces, {}, width);
        for (BlockPiece& piece : block.pieces) {
            // It has to be both smaller and off the baseline. Beside type of 10, a number of size
            // 6 raised by 3 belongs to the line's size, while small words on the same baseline
            // keep their own.
            const bool is_beside = piece.line == line && piece.size < 0.9 * main.size &&
                                   std::abs(piece.baseline - main.baseline) > 0.08 * main.size;
            if (is_beside) piece.line_size = main.size;
        }
        if (line == 0) block.size = main.size;
        // A line may begin with the raised number of a footnote.
        block.lines[line].baseline = main.baseline;
    }
}

// Clips around nothing but texts of the block go with them: many programs cut off each text, and
// some the last letter alone. What others leave to be seen holds.
void find_clips(const EditedPage& page, BlockText& block) {
    const pdfobj::PagePainting& painting = page.painting();
    // The clips that texts outside the block are seen through. The way up the chain ends at a clip
    // that is already in the set, since those around it are in it as well.
    std::unordered_set<int> others;
    for (std::size_t text = 0; text < painting.texts.size(); ++text) {
        const bool is_own =
            std::ranges::find(block.pieces, text, &BlockPiece::text) != block.pieces.end();
        if (is_own || !page.read(page.text_id(text)).run) continue;
        int clip = painting.texts[text].state->clip;
        while (clip >= 0 && others.insert(clip).second)
            clip = painting.clips[clip].former_clip;
    }
    for (BlockPiece& piece : block.pieces) {
        // So wide that it sets no limit until a shared clip narrows it.
        Rect seen{-1e6, -1e6, 1e6, 1e6};
        const Rect letters{piece.start, piece.baseline, piece.end - piece.hang,
                           piece.baseline + pdf::height_of_type * piece.size};
        for (int clip = piece.state->clip; clip >= 0; clip = painting.clips[clip].former_clip) {
            // A clip shared with other texts limits the line. One of the block's own is noted with
            // the area of the letters in it, which widen_clips later compares with that of the new
            // letters.
            if (others.contains(clip)) {
                seen = seen.intersected(painting.clips[clip].bounds);
            } else {
                const auto [held, is_new] = block.own_clips.try_emplace(clip, letters);
                held->second = pdf::united(held->second, letters);
            }
        }
        seen = block.from_page.bounds(seen);
        BlockLine& line = block.lines[piece.line];
        // A look at the neighbour tells whether the line changes; the test before it keeps that
        // look inside the list.
        const bool is_first = &piece == &block.pieces.front() || piece.line != (&piece - 1)->line;
        const bool is_last = &piece == &block.pieces.back() || piece.line != (&piece + 1)->line;
        // A clip takes room away, but not from letters that are there: for text from 100 on, a
        // clip from 90 gives 90, and one from 110 gives 100.
        if (is_first) line.room_left = std::max(line.room_left, std::min(seen.left, piece.start));
        if (is_last)
            line.room_right =
                std::min(line.room_right, std::max(seen.right, piece.end - piece.hang));
    }
}

// What is painted later beside a line would cover the end of a longer one: some programs fill the
// cells of a table one after the other, each with its text.
void end_before_covers(const pdfobj::PagePainting& painting, BlockText& block) {
    const std::size_t last = painting.texts[block.pieces.back().text].begin;
    for (const pdfobj::PaintedShape& shape : painting.shapes) {
        // Operators that begin with these letters fill a path. "BI" begins an inline image and
        // would pass by its B.
        const bool fills = shape.name != "BI" &&
                           std::string_view("fFbB").find(shape.name[0]) != std::string_view::npos;
        // What is painted before the block's last text is passed over.
        if (!fills || shape.begin < last) continue;
        const Rect place = block.from_page.bounds(shape.bounds.intersected(shape.seen));
        for (BlockLine& line : block.lines) {
            const double middle = line.baseline + pdf::middle_of_type * block.size;
            // The shape has to cross the middle of the line and stand clear of its text; one that
            // overlaps the text sets no limit.
            if (place.bottom > middle || place.top < middle) continue;
            if (place.left >= line.right) line.room_right = std::min(line.room_right, place.left);
            if (place.right <= line.left) line.room_left = std::max(line.room_left, place.right);
        }
    }
}

}  // namespace

BlockText read_block(const EditedPage& page, const TextEdit& edit) {
    const std::size_t first = page.text_with_id(edit.block_id);
    const pdf::TextBlock* layout_block = page.read(edit.block_id).block;
    BlockText block;
    if (layout_block) {
        block.right_to_left = layout_block->right_to_left;
        block.place = layout_block->place;
    }
    // Comes before the pieces, which are all measured in these coordinates.
    block.from_page = turned_for(page.painting().texts[first], block.right_to_left);
    // The letters of a column stand below each other.
    const Matrix reading = pdf::turned_for_reading(block.place.direction, block.right_to_left);
    // This is the cosine of the angle between the reading direction and the first text. Below 0.5
    // they are more than 60 degrees apart, and the reading direction is taken instead.
    if (std::abs(reading.a * block.from_page.a + reading.c * block.from_page.c) < 0.5)
        block.from_page = reading;
    block.to_page = pdfobj::inverse_of(block.from_page).value_or(Matrix());
    const double char_spacing = char_spacing_of(page, block_object_ids(edit));
    for (const std::uint64_t id : block_object_ids(edit)) {
        const std::size_t text = page.text_with_id(id);
        const EditedPage::Read read = page.read(id);
        if (read.run == nullptr) continue;
        const std::size_t lines = block.lines.size();
        add_to_lines(block, make_piece(page, text, read.run, block, char_spacing));
        // The layout is asked for the room once for each line, with the piece that opens it.
        if (block.lines.size() > lines) add_room(block.lines.back(), read);
    }
    // An emptied block can be written into again.
    if (block.pieces.empty())
        add_to_lines(block, make_piece(page, first, nullptr, block, char_spacing));
    find_clips(page, block);
    // Has to run before end_before_covers, which uses the baselines and the block's size found
    // here.
    find_line_sizes(block);
    end_before_covers(page.painting(), block);
    return block;
}

Edges BlockText::edges() const {
    return {std::ranges::min(lines, {}, &BlockLine::left).left,
            std::ranges::max(lines, {}, &BlockLine::right).right};
}

Edges BlockText::column() const {
    const auto [left, right] = edges();
    // Text that reaches out of its column widens it.
    return {std::min<double>(left, place.column_left), std::max<double>(right, place.column_right)};
}

bool BlockText::is_running() const {
    return pdf::holds_sentences(place.kind) || std::ranges::any_of(lines, &BlockLine::flows_on);
}

std::u32string BlockText::text_of(std::size_t line) const {
    std::u32string text;
    for (const BlockPiece& piece : pieces) {
        if (piece.line == line) text += piece.shown.text;
    }
    return text;
}

// A given line is one of the old ones; none stands for a line added to the block, which in running
// text may fill the column.
Edges BlockText::room_for(std::optional<std::size_t> line) const {
    if (!line && is_running()) return column();
    const BlockLine& old = lines[line.value_or(lines.size() - 1)];
    // A justified line that flows on already fills its measure, so its own edges are its room.
    if (line && place.is_justified && old.flows_on) return old;
    if (!is_running() && place.kind != pdf::TextKind::Cell) return room_beside(line);
    const Edges own = line ? Edges(old) : edges();
    // Text anchored at its left keeps its beginning; other text may also grow that way, up to the
    // column's edge or what stands beside it.
    const bool begins_anywhere = place.anchor != pdf::TextAnchor::Left;
    const double left =
        begins_anywhere ? std::max<double>(place.column_left, old.room_left) : own.left;
    // PDFium rounds the widths of what stands before the text in its operation, as in other cells.
    return {std::min({left, own.left, double{place.text_left}}),
            std::max(std::min<double>(place.column_right, old.room_right), own.right)};
}

Edges BlockText::room_beside(std::optional<std::size_t> line) const {
    const BlockLine& old = lines[line.value_or(lines.size() - 1)];
    const Edges own = line ? Edges(old) : edges();
    const double begin = line ? own.left : std::min<double>(own.left, place.text_left);
    Edges room{old.room_left, old.room_right};
    if (place.cell) {
        const Edges cell = Edges{place.cell->left, place.cell->right}.turned(right_to_left);
        // Room that comes closer to the border than one type size, or passes it, is set to the
        // padding. In a cell that ends at 200, with type of 10, an end at 195 becomes 200 less
        // least_padding.
        if (room.left < cell.left + size) room.left = cell.left + least_padding;
        if (room.right > cell.right - size) room.right = cell.right - least_padding;
    }
    return {std::min(room.left, begin), std::max(room.right, own.right)};
}

double BlockText::pitch() const {
    std::vector<double> gaps;
    for (std::size_t i = 1; i < lines.size(); ++i)
        gaps.push_back(lines[i - 1].baseline - lines[i].baseline);
    // Without a gap that parts lines, as in a single line, type of 10 gives 12.
    return middle_gap(std::move(gaps), size).value_or(1.2 * size);
}

double BlockText::flowing_pitch(const pdf::PageTextLayout& page) const {
    // True for a line that shares its baseline with the first line of a block beside it.
    const auto begins_row = [&](const pdf::LinePlace& line) {
        return std::ranges::any_of(page, [&](const pdf::TextBlock& other) {
            const pdf::LinePlace& first = other.place.lines.front();
            return other.place.direction == place.direction &&
                   (first.right < line.left || first.left > line.right) &&
                   pdf::are_on_one_line(first.baseline, line.baseline, size);
        });
    };
    const auto add_gaps = [&](const std::vector<pdf::LinePlace>& all, std::vector<double>& gaps) {
        for (std::size_t i = 1; i < all.size(); ++i) {
            if (!all[i - 1].flows_on || !pdf::are_of_one_size(all[i].size, size)) continue;
            // Rows stand further apart than lines.
            if (begins_row(all[i - 1]) && begins_row(all[i])) continue;
            gaps.push_back(all[i - 1].baseline - all[i].baseline);
        }
    };
    std::vector<double> own, alike, others;
    add_gaps(place.lines, own);
    // The block's own flowing lines decide if it has any; the rest of the page is looked at only
    // when it has none.
    if (const auto gap = middle_gap(std::move(own), size)) return *gap;
    double next_row = 1e6;  // how far it is
    for (const pdf::TextBlock& block : page) {
        const pdf::LinePlace& first = block.place.lines.front();
        const double distance = std::abs(first.baseline - lines[0].baseline);
        // Counts blocks above or below that overlap the first line sideways; the block itself, at
        // distance 0, drops out.
        if (first.left < lines[0].right && first.right > lines[0].left && distance > 0.5 * size)
            next_row = std::min(next_row, distance);
        // Tables may be set closer than sentences, or wider.
        const bool is_alike =
            (block.place.kind == pdf::TextKind::Cell) == (place.kind == pdf::TextKind::Cell);
        add_gaps(block.place.lines, is_alike ? alike : others);
    }
    if (place.kind == pdf::TextKind::Cell)
        std::erase_if(others, [&](double gap) { return gap > next_row + pdf::same_place; });
    // Lines that their writer ended are no closer to each other than those of a sentence.
    const double usual =
        middle_gap(std::move(alike.empty() ? others : alike), size).value_or(1.2 * size);
    return lines.size() > 1 ? std::min(usual, pitch()) : usual;
}

Edges BlockText::turned_part(std::size_t piece) const {
    // True when a piece ends where the one before it begins, as in words that run against the
    // block's direction.
    const auto follows = [&](std::size_t i) {
        return pieces[i].line == pieces[i - 1].line &&
               std::abs(pieces[i].end - pieces[i - 1].start) < pdf::same_place;
    };
    std::size_t first = piece, last = piece;
    while (first > 0 && follows(first))
        --first;
    while (last + 1 < pieces.size() && follows(last + 1))
        ++last;
    // Pieces at 40..50, 30..40 and 20..30 together give 20..50; a piece on its own gives its own
    // edges.
    return {pieces[last].start, pieces[first].end};
}

double BlockText::paragraph_pitch(const pdf::PageTextLayout& page) const {
    const double line = flowing_pitch(page);
    const double widest = 1.9 * line;  // who leaves a line empty types that one as well
    double least = widest;
    const Edges own = edges();
    for (const pdf::TextBlock& other : page) {
        const std::vector<pdf::LinePlace>& theirs = other.place.lines;
        const double above = theirs.back().baseline - lines[0].baseline;
        // Measured between the lines that face each other: their last and this block's first when
        // they stand above, otherwise this block's last and their first.
        const double distance = above > 0 ? above : lines.back().baseline - theirs[0].baseline;
        const Edges beside = pdf::edges_of(theirs);
        const bool is_alike = other.place.kind == place.kind &&
                              other.place.direction == place.direction &&
                              pdf::are_of_one_size(theirs[0].size, size);
        if (is_alike && distance > 0.5 * size && beside.left < own.right && beside.right > own.left)
            least = std::min(least, distance);
    }
    return least < widest ? least : line;
}

}  // namespace orvan::edit
