#pragma once

#include "block_text.h"

namespace orvan::edit {

// A stretch of a block's new text that one text object draws.
struct NewPiece {
    std::size_t piece = 0;         // of the old block, whose place or looks it takes
    bool in_place = false;         // the piece's own object; otherwise a new one
    const EditRun* run = nullptr;  // what is asked for
    std::u32string text;
    std::size_t kept = 0;      // letters that the old piece has already
    double gap = 0;            // from the text before it in its line
    bool begins_word = false;  // a line may end before it
    bool fits_font = true;     // of the old piece
};

struct NewLine {
    std::vector<NewPiece> pieces{};
    std::optional<std::size_t> old_line;  // that it takes the place of
    bool is_touched = false;              // words came to it or went on
    bool goes_on = false;                 // with the sentence of the line before, which is full
};

// Hands the edit's text out to the pieces of the old block.
std::vector<NewLine> distribute_text(const BlockText& block, const TextEdit& edit);

}  // namespace orvan::edit
