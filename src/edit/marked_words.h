#pragma once

#include <unordered_map>
#include <unordered_set>

#include "new_text.h"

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

}  // namespace orvan::edit
