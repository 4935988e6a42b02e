#pragma once

#include <optional>
#include <vector>

#include "pdf/text/page_text_layout.h"

namespace orvan::edit {

// What stands on a page, where it stood before an edit, and how far it has gone up since. Lengths
// are points of the page turned so that its texts are level.

struct StandingLine {
    Rect place{};  // from its baseline to the upper edge of its highest letters
    double size = 0;
    double shift = 0;
    double own_shift = 0;  // the part of it that comes from new lines in its own text
    std::size_t block = 0;
    bool begins_block = false;
    bool flows_on = false;  // its sentence goes on in the next line of the block
    pdf::TextKind kind = pdf::TextKind::Label;
    std::optional<pdf::TableSpan> rows{};
    bool is_new = false;   // it has come with the edit, and has always stood in its place
    bool is_gone = false;  // with the edit

    Rect now() const { return {place.left, place.bottom + shift, place.right, place.top + shift}; }
};

// One of the block's lines, where it stands.
StandingLine standing_line(const pdf::TextBlock& block, std::size_t line);

// Words that people read across. Columns of running text share baselines by chance, but the number
// of a clause stands beside its first line.
bool share_row(const StandingLine& one, const StandingLine& other);

struct StandingShape {
    Rect place{};
    double top_shift = 0;
    double bottom_shift = 0;
    bool is_whole = false;  // pictures, drawings and fields never stretch

    Rect now() const {
        return {place.left, place.bottom + bottom_shift, place.right, place.top + top_shift};
    }
};

// Lines and borders, which may have slanted ends.
bool is_thin(const Rect& shape);

// Lines under and through words, and what is drawn behind them alone.
bool marks(const Rect& shape, const StandingLine& line);

struct StandingPage {
    std::vector<StandingLine> lines{};  // block by block
    std::vector<StandingShape> shapes{};
};

// Where the page no longer holds together, whatever has moved it: around all that has parted or got
// into each other's way. Words that shared a row do so still, no sentence, frame, table or picture
// is in pieces, and each word has its place among the lines and boxes around it.
std::vector<Rect> torn_places(StandingPage page);

}  // namespace orvan::edit
