/*
 * Joins figures that end one line of a page with figures that begin the line beneath, so that a
 * number broken between them can be read as one. The layout is first cut into pieces, one for each
 * line of a block. For a piece that ends in a figure, the best piece below is chosen, and both go
 * into one reading, in which each character keeps its source in the page.
 */
#include "scanned_lines.h"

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

std::vector<Piece> pieces_of(const pdf::PageTextLayout& page) {
    std::vector<Piece> pieces;
    for (std::size_t block = 0; block < page.size(); ++block) {
        const std::u32string text = pdf::block_text(page[block]);
        std::size_t begin = 0;
        for (const pdf::LinePlace& place : page[block].place.lines) {
            // The last line has no line break behind it and ends with the text. Should there be
            // more places than lines, the rest get empty pieces.
            const std::size_t end = std::min(text.find(U'\n', begin), text.size());
            const std::u32string line = text.substr(begin, end - begin);
            pieces.push_back({block, static_cast<std::uint32_t>(begin),
                              line.substr(0, line.find_last_not_of(U' ') + 1), place});
            begin = std::min(end + 1, text.size());
        }
    }
    // Later steps look at the first and last character of a piece, which an empty one lacks.
    std::erase_if(pieces, [](const Piece& piece) { return piece.text.empty(); });
    return pieces;
}

bool are_beside(const Piece& one, const Piece& other) {
    return pdf::are_on_one_line(one.place.baseline, other.place.baseline, one.place.size);
}

// The next line begins below a word of this one: the nearest on the left that figures begin.
const Piece* next_figures(const std::vector<Piece>& pieces, const Piece& last) {
    const pdf::LinePlace& line = last.place;
    const Piece* next = nullptr;
    for (const Piece& piece : pieces) {
        // Baselines grow upwards. With type of size 10 and a baseline of 700, the next line has to
        // lie between 680 and 695, both excluded.
        const float down = line.baseline - piece.place.baseline;
        const bool is_next = is_figure(piece.text.front()) && down > line.size / 2 &&
                             down < 2 * line.size && piece.place.left < line.right;
        const auto stands_above = [&](const Piece& other) {
            return are_beside(last, other) &&
                   std::abs(other.place.left - piece.place.left) < line.size / 4;
        };
        // Of several candidates the one furthest to the right wins, provided that some piece on
        // the height of the last one begins at nearly the same place, within a quarter of the type
        // size.
        if (is_next && (!next || piece.place.left > next->place.left) &&
            std::ranges::any_of(pieces, stands_above))
            next = &piece;
    }
    return next;
}

void add(ReadText& reading, const Piece& piece) {
    for (std::uint32_t i = 0; i < piece.text.size(); ++i) {
        reading.codes += piece.text[i];
        reading.sources.push_back({piece.block, piece.begin + i, 0});
    }
}

}  // namespace

std::vector<ReadText> read_over_scanned_lines(const pdf::PageTextLayout& page) {
    const std::vector<Piece> pieces = pieces_of(page);
    std::vector<ReadText> readings;
    for (const Piece& last : pieces) {
        // "12-" counts as broken figures, while a hyphen alone or behind a letter does not.
        const bool is_hyphenated = last.text.size() > 1 && last.text.back() == U'-' &&
                                   is_figure(last.text[last.text.size() - 2]);
        if (!is_figure(last.text.back()) && !is_hyphenated) continue;
        const Piece* next = next_figures(pieces, last);
        if (!next) continue;
        ReadText& reading = readings.emplace_back();
        reading.is_row = true;
        add(reading, last);
        reading.codes += text_end;
        // The mark between the lines needs a source too, as codes and sources run in parallel. It
        // gets that of the first figure beneath.
        reading.sources.push_back({next->block, next->begin, 0});
        add(reading, *next);
    }
    return readings;
}

}  // namespace orvan::redact
