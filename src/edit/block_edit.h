#pragma once

#include <span>
#include <unordered_map>
#include <unordered_set>

#include "block_text.h"
#include "text_looks.h"

namespace orvan::edit {

// What of the page belongs to the words of a block.
struct BlockMarks {
    std::unordered_set<std::size_t> shapes{};
    std::unordered_set<std::size_t> clips{};  // that give shapes their form
    // By their places in the page's list: which of their areas, as they are now, mark its words.
    std::unordered_map<int, std::vector<bool>> annotations{};
};

// Lines under and through words, what is drawn behind them, links, comments and redaction marks on
// them: all follow their words when a block gets new text. New words in place of marked ones are
// marked as well.
BlockMarks move_marks(EditedPage& page, const BlockText& block, const std::vector<NewLine>& lines);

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

// A paragraph may go on at the head of the next column or of the next page. When its first part
// gets longer, its last words go there, as they would if the document were set anew.

// What the block goes on in: in another column of its page, or on the next page, whose blocks are
// given. Null when its sentence ends with it.
const pdf::TextBlock* rest_in_column(const pdf::PageTextLayout& page, const pdf::TextBlock& block);
const pdf::TextBlock* rest_on_next_page(const pdf::PageTextLayout& next,
                                        const pdf::TextBlock& block);

// Lets a block keep as many lines as it had. Words that have no room there any more go from its
// edit to that of the rest, and back when the last line would end early. False when nothing has to
// move, or cannot: words keep their looks.
bool even_out_ends(EditedPage& page, EditFonts& fonts, TextEdit& edit, const pdf::TextBlock& rest,
                   TextEdit& rest_edit);

// One that leaves the text as it is.
TextEdit unchanged(const pdf::TextBlock& block);

// Makes room for blocks that have grown, and closes the gaps behind those that have shrunk.
// Everything below them follows, with what is drawn there and with links, comments and fields, and
// texts on one line stay together; notes at the foot of the page move those above them. Columns
// beside them, numbers of lines and what stands at the foot of the page keep their places.
void make_way(EditedPage& page, std::span<const BlockChange> changes);

// Throws AppError when the page has no room for the last one of the changes.
void check_room(EditedPage& page, std::span<const BlockChange> changes);

// A part of the page that goes up as it is, with all that is drawn there.
struct MovedArea {
    Rect place;
    double shift = 0;
};

// What will make way for the block, for those who show it while people type.
struct MadeWay {
    double own_shift = 0;            // of the block itself, upwards as people see it
    std::vector<MovedArea> areas{};  // on the page
};
// Throws AppError when the page has no room for it.
MadeWay find_way(EditedPage& page, const BlockChange& change);

}  // namespace orvan::edit
