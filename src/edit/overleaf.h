#pragma once

#include "block_edit.h"

namespace orvan::edit {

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

}  // namespace orvan::edit
