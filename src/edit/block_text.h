#pragma once

#include <string>
#include <vector>

#include "edited_page.h"
#include "records.h"

namespace orvan::edit {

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
    double hang = 0;  // what of this is blank at the end
    double size = 0;  // of the type, in points
    double unit = 1;  // points for a unit of text space, along the line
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
    std::vector<BlockPiece> pieces;   // in reading order, at least one
    std::vector<BlockLine> lines;     // at least one
    std::vector<std::size_t> blanks;  // texts of the block without anything to read

    double left() const;
    double right() const;
    double pitch() const;  // from line to line
    bool is_justified() const;
    bool is_flowing() const;  // lines end where they are full, not like those of an address

    Point page_shift(double x, double y) const {
        return {to_page.a * x + to_page.c * y, to_page.b * x + to_page.d * y};
    }
};

// Throws AppError when the edit names what is no text of the page.
BlockText read_block(const EditedPage& page, const TextEdit& edit);

// Where a text begins and ends in a block's measure, whoever it belongs to.
struct TextExtent {
    double start = 0;
    double end = 0;
    double baseline = 0;
    double size = 0;
    double unit = 1;
    bool runs_along = true;  // false when it runs another way
};
TextExtent measure_text(const pdfobj::PaintedText& text, const Matrix& from_page);

}  // namespace orvan::edit
