#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "edited_page.h"
#include "letters.h"
#include "pdf/text/page_model.h"
#include "records.h"

namespace orvan::edit {

// A block's texts as they stand, measured as if the page were turned so that they run from left to
// right: x grows the way the text is read, y upwards. What the block is, and where it may grow, is
// told by the page's model.

using pdf::Edges;

struct BlockPiece {
    std::size_t text = 0;               // among the page's paintings
    const pdf::TextRun* run = nullptr;  // null when it draws nothing to read
    // With the spacing that the block's letters have. What differs from that are gaps between them.
    std::shared_ptr<const pdfobj::GraphicsState> state{};
    ShownText shown{};
    double first_step = 0;   // in text space, from where the object begins to its first letter
    std::u32string joint{};  // what joining the texts of a paragraph put in front
    std::size_t line = 0;
    double baseline = 0;
    double start = 0;
    double end = 0;
    double hang = 0;            // what of this is blank at the end
    double size = 0;            // of the type, in points
    double line_size = 0;       // the same, or that of its line for a raised or lowered text
    double unit = 1;            // points for a unit of text space, along the letters
    bool is_in_column = false;  // of letters that stand below each other, each a text of its own
    bool is_stand_in = false;   // its font is only there for letters that another one lacks
};

struct BlockLine : Edges {
    double baseline = 0;
    double room_left = 0;  // how far it may reach and touch nothing beside it
    double room_right = 0;
    bool flows_on = false;   // it ends only because it was full
    bool may_break = false;  // what has no room here may go on in a new line
};

struct BlockText {
    Matrix from_page;
    Matrix to_page;
    bool right_to_left = false;
    double size = 0;  // of the type that its first line is set in: marks of items may be smaller
    pdf::TextPlace place{};

    std::vector<BlockPiece> pieces;  // in reading order, at least one
    std::vector<BlockLine> lines;    // at least one
    // Those of the page's painting that are around nothing else, with what they were drawn around.
    std::map<std::size_t, Rect> own_clips{};

    Edges edges() const;
    Edges column() const;  // that its lines are set in, or would be if they were longer
    double pitch() const;  // from line to line
    // From a full line to the one that it goes on in: here, or else in other texts of the page.
    double flowing_pitch(const pdf::PageTextLayout& page) const;
    // From its last line to the first one of a further paragraph, as others follow each other.
    double paragraph_pitch(const pdf::PageTextLayout& page) const;
    // Whether its lines end where they are full, or would if there were several.
    bool is_running() const;
    std::u32string text_of(std::size_t line) const;
    // Around all texts that draw the same part of a line as this one, where that runs against the
    // way that the block is read: in Hebrew each digit of a number may be a text of its own.
    Edges turned_part(std::size_t piece) const;
    // Between which edges a line may stand: at least where it stands now. None of the old lines:
    // a new one, which has as much room as the one that it goes on from.
    Edges room_for(std::optional<std::size_t> line) const;
    // Up to what stands beside it, and nearly up to the lines around its cell.
    Edges room_beside(std::optional<std::size_t> line) const;

    Point page_shift(double x, double y) const {
        return {to_page.a * x + to_page.c * y, to_page.b * x + to_page.d * y};
    }
};

// Throws AppError when the edit names what is no text of the page.
BlockText read_block(const EditedPage& page, const TextEdit& edit);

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
