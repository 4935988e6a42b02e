#pragma once

#include "edit_fonts.h"
#include "marked_words.h"

namespace orvan::edit {

// A block with the lines that an edit gives it.
struct SetBlock {
    BlockText old_block;
    std::vector<NewLine> lines;

    // Where the lowest line of text is now. Where the first one was when nothing is left: then
    // people see an empty line that they can write into.
    double last_line() const;
};

// What an edit of a block has come to.
struct BlockChange : SetBlock {
    Fidelity fidelity = Fidelity::Exact;
    std::vector<std::uint64_t> created_ids{};  // ascending
    // Its words have gone to the column before, and no empty line stays behind.
    bool is_gone = false;
    BlockMarks marks{};  // what went with the block's words
};

// Sets the lines and changes nothing on the page. They refer to the edit.
SetBlock set_block(EditedPage& page, EditFonts& fonts, const TextEdit& edit);

// Gives a block its new text. Every text object keeps what the edit leaves as it is: letters, gaps
// and place. Words that are new go where the words stood that they replace. Objects whose text is
// gone stay on the page as a blank, so that all ids go on being true.
BlockChange edit_block(EditedPage& page, EditFonts& fonts, const TextEdit& edit);

}  // namespace orvan::edit
