#pragma once

#include <string>

#include "block_edit.h"

namespace orvan::edit {

// A paragraph may go on at the head of the next column or of the next page. When its first part
// gets longer, its last words go there, as they would if the document were set anew.

// What the block goes on in: in another column of its page, or on the next page, whose blocks are
// given. Null when its sentence ends with it.
const pdf::TextBlock* rest_in_column(const pdf::PageTextLayout& page, const pdf::TextBlock& block);
const pdf::TextBlock* rest_on_next_page(const pdf::PageTextLayout& next,
                                        const pdf::TextBlock& block);

// Takes the words out of the edit that have no room in the lines that its block had. Empty when all
// have some, or when they would look otherwise in `rest`.
std::string take_overflow(EditedPage& page, EditFonts& fonts, TextEdit& edit,
                          const pdf::TextBlock& rest);

TextEdit unchanged(const pdf::TextBlock& block);
void put_in_front(TextEdit& edit, const std::string& words);

}  // namespace orvan::edit
