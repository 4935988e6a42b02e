/*
 * Puts numbers together again that a wide gap or the end of a line has torn apart. The page is cut
 * into pieces, one for each line of a block, and a piece that ends in figures is linked to one
 * that goes on with figures, first beside it, else below. Chains of such links become readings, in
 * which `codes` and `sources` run in parallel. The links are pointers into the vector of pieces,
 * which therefore must not change once they are set.
 */
#include "gap_reading.h"

#include <algorithm>
#include <cmath>

#include "pdf/text/search/matching.h"

namespace orvan::redact {

namespace {

// Of one line, whatever else stands on its height.
struct Piece {
    std::size_t block = 0;
    std::uint32_t begin = 0;  // of the block's text
    std::u32string text;      // without blanks at the end
    pdf::LinePlace place;
};

bool is_figure(char32_t code) {
    return code >= U'0' && code <= U'9';
}

// Pairs the lines of a block's text with its line places, in order. For "12 \n34" this gives "12"
// from 0 and "34" from 4. Places for which no text is left get an empty piece, which is dropped at
// the end.
std::vector<Piece> pieces_of(const pdf::PageTextLayout& page) {
    std::vector<Piece> pieces;
    for (std::size_t block = 0; block < page.size(); ++block) {
        if (page[block].cell) continue;
        const std::u32string text = pdf::block_text(page[block]);
        std::size_t begin = 0;
        for (const pdf::LinePlace& place : page[block].place.lines) {
            const std::size_t end = std::min(text.find(U'\n', begin), text.size());
            const std::u32string line = text.substr(begin, end - begin);
            pieces.push_back({block, static_cast<std::uint32_t>(begin),
                              line.substr(0, line.find_last_not_of(U' ') + 1), place});
            begin = std::min(end + 1, text.size());
        }
    }
    std::erase_if(pieces, [](const Piece& piece) { return piece.text.empty(); });
    return pieces;
}

bool are_beside(const Piece& one, const Piece& other) {
    return pdf::are_on_one_line(one.place.baseline, other.place.baseline, one.place.size);
}

bool begins_with_figures(const Piece& piece) {
    const std::size_t first = piece.text.find_first_not_of(U'(');
    return first != piece.text.npos && is_figure(piece.text[first]);
}

// The next line begins below a word of this one: the nearest on the left that figures begin.
const Piece* next_figures(const std::vector<Piece>& pieces, const Piece& last) {
    const pdf::LinePlace& line = last.place;
    const Piece* next = nullptr;
    for (const Piece& piece : pieces) {
        const float down = line.baseline - piece.place.baseline;
        const bool is_next = begins_with_figures(piece) && down > line.size / 2 &&
                             down < 2 * line.size && piece.place.left < line.right;
        // Numbers below each other are those of a list.
        const bool is_list =
            begins_with_figures(last) && piece.place.left > line.left - line.size / 4;
        const auto stands_above = [&](const Piece& other) {
            return are_beside(last, other) &&
                   std::abs(other.place.left - piece.place.left) < line.size / 4;
        };
        if (is_next && !is_list && (!next || piece.place.left > next->place.left) &&
            std::ranges::any_of(pieces, stands_above))
            next = &piece;
    }
    return next;
}

void add(ReadText& reading, const Piece& piece, char32_t joint) {
    if (!reading.codes.empty()) {
        reading.codes += joint;
        // The joint gets a source as well, the beginning of the piece behind it, so that the two
        // lists stay equally long.
        reading.sources.push_back({piece.block, piece.begin, 0});
    }
    for (std::uint32_t i = 0; i < piece.text.size(); ++i) {
        reading.codes += piece.text[i];
        reading.sources.push_back({piece.block, piece.begin + i, 0});
    }
}

// What stands close behind the piece on its line.
const Piece* next_beside(const std::vector<Piece>& pieces, const Piece& piece) {
    constexpr float widest_gap = 2.8F;  // in type sizes
    const Piece* next = nullptr;
    for (const Piece& other : pieces) {
        // A positive gap also rules out the piece itself. At type size 10 it has to be less than
        // 28.
        const float gap = other.place.left - piece.place.right;
        if (are_beside(piece, other) && gap > 0 && gap < widest_gap * piece.place.size &&
            (!next || other.place.left < next->place.left))
            next = &other;
    }
    return next;
}

// Whether a number may go on behind it.
bool ends_in_figures(const Piece& piece) {
    // Skips what may stand between the parts of a number, so "030/" and "(030)" both count.
    const std::size_t last = piece.text.find_last_not_of(U"-/)");
    return last != piece.text.npos && is_figure(piece.text[last]);
}

}  // namespace

std::vector<ReadText> read_over_gaps(const pdf::PageTextLayout& page, bool is_scan) {
    const std::vector<Piece> pieces = pieces_of(page);
    struct Next {
        const Piece* piece = nullptr;
        char32_t joint = text_end;
    };
    std::vector<Next> next(pieces.size());
    std::vector<bool> go_on(pieces.size());  // what another piece has begun
    for (std::size_t i = 0; i < pieces.size(); ++i) {
        if (!ends_in_figures(pieces[i])) continue;
        const Piece* beside = next_beside(pieces, pieces[i]);
        // If the neighbour doesn't begin with figures, the next line is tried, and the joint stays
        // text_end.
        if (beside && begins_with_figures(*beside))
            next[i] = {beside, is_scan ? text_gap : text_end};
        else
            next[i].piece = next_figures(pieces, pieces[i]);
        if (next[i].piece) go_on[static_cast<std::size_t>(next[i].piece - pieces.data())] = true;
    }
    std::vector<ReadText> readings;
    for (std::size_t first = 0; first < pieces.size(); ++first) {
        // Begins only at the head of a chain: if the first piece leads to a second and that to a
        // third, there is one reading of three, and none that starts at the second.
        if (!next[first].piece || go_on[first]) continue;
        ReadText& reading = readings.emplace_back();
        reading.is_row = true;
        add(reading, pieces[first], text_end);
        // Slanting lines can lead back to where they began.
        std::size_t steps = 0;
        for (Next last = next[first]; last.piece && steps < pieces.size(); ++steps) {
            add(reading, *last.piece, last.joint);
            last = next[static_cast<std::size_t>(last.piece - pieces.data())];
        }
    }
    return readings;
}

}  // namespace orvan::redact
