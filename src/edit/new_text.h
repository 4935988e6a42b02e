#pragma once

#include "block_text.h"

namespace orvan::edit {

// What a text looks like beside the one that it takes the place of.
struct TextLook {
    pdfobj::TextChange change{};  // without letters
    Fidelity fidelity = Fidelity::Exact;
    double slant = 0;     // of upright letters, to the right: the tangent
    bool is_new = false;  // differs from the old one's
};

// A stretch of a block's new text that one text object draws.
struct NewPiece {
    std::size_t piece = 0;         // of the old block, whose place and looks it takes
    const EditRun* run = nullptr;  // what is asked for
    std::u32string text{};
    double gap = 0;            // from the text before it in its line
    double cut_gap = 0;        // the same before a line was cut there
    bool begins_word = false;  // a line may end before it

    // What Typesetter finds out.
    bool fits_font = true;  // of the old piece
    TextLook look{};
    pdfobj::GraphicsState state{};  // in which it will be painted
    std::vector<pdfobj::TextElement> letters{};
    double start = 0;
    double width = 0;
    double hang = 0;  // what of this is blank at the end
};

struct NewLine {
    std::vector<NewPiece> pieces{};
    std::optional<std::size_t> old_line{};  // that it takes the place of
    bool goes_on = false;                   // with the sentence of the line before, which is full

    // What Typesetter finds out.
    double left = 0;
    double baseline = 0;
    double right() const;
    std::u32string text() const;
    std::u32string words() const;  // the same, with all blanks between them
};

// Hands the edit's text out to the pieces of the old block. Every piece keeps what the edit leaves
// as it is; new words belong to the one whose words they replace, or else to the one before them.
std::vector<NewLine> distribute_text(const BlockText& block, const TextEdit& edit);

}  // namespace orvan::edit
