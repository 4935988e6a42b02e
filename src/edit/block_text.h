#pragma once

#include <limits>
#include <optional>
#include <string>
#include <vector>

#include "edited_page.h"
#include "records.h"

namespace orvan::edit {

constexpr double unlimited = std::numeric_limits<double>::infinity();

// A block's texts as they stand, measured as if the page were turned so that they run from left to
// right: x grows the way the text is read, y upwards. Lines are where their letters stand (the
// baseline): how deep these reach depends on the word.

struct BlockPiece {
    std::size_t text = 0;               // among the page's paintings
    const pdf::TextRun* run = nullptr;  // null when it draws nothing to read
    std::u32string joint{};             // what joining the texts of a paragraph put in front
    std::u32string letters{};           // what the document shows
    std::size_t line = 0;
    double start = 0;
    double end = 0;
    double hang = 0;           // what of this is blank at the end
    double size = 0;           // of the type, in points
    double line_size = 0;      // the same, or that of its line for a raised or lowered text
    bool is_stand_in = false;  // its font is only there for letters that another one lacks
    double unit = 1;           // points for a unit of text space, along the letters
};

struct BlockLine {
    double left = 0;
    double right = 0;
    double baseline = 0;
};

struct BlockText {
    Matrix from_page;
    Matrix to_page;
    bool right_to_left = false;
    // Amounts under each other, and other short lines that end together but do not begin so.
    bool is_right_aligned = false;
    // For an address and the like: see line_ends.h.
    std::optional<double> own_lines_limit{};

    std::vector<BlockPiece> pieces;   // in reading order, at least one
    std::vector<BlockLine> lines;     // at least one
    std::vector<std::size_t> blanks;  // texts of the block without anything to read

    double left() const;
    double right() const;
    double pitch() const;  // from line to line
    // Whether the line was made as long as others, or ends only because it was full, unlike those
    // of an address.
    bool is_justified(std::size_t line) const;
    bool flows_on(std::size_t line) const;

    bool is_amount() const;  // digits for the most part

    double first_word_width(std::size_t line) const;

    // Whether it is one of many lines that end near the right edge.
    bool is_full(std::size_t line, double tolerance) const;

    Point page_shift(double x, double y) const {
        return {to_page.a * x + to_page.c * y, to_page.b * x + to_page.d * y};
    }
};

// Throws AppError when the edit names what is no text of the page.
BlockText read_block(const EditedPage& page, const TextEdit& edit);

}  // namespace orvan::edit
