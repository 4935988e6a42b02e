#pragma once

#include "edited_page.h"
#include "records.h"

namespace orvan::edit {

// An edit that has been made, and what it has come to.
struct MadeEdit {
    const TextEdit* edit = nullptr;
    const TextEditResult* result = nullptr;
};

// What the text has to show however its lines are broken: blanks and hyphens come and go with
// these.
std::u32string plain_letters(const std::string& text);

// Compares a page as it reads now with how it read before its edits, letter by letter. Answers the
// places of the edits, among those given, that have lost or changed more than they were asked to.
std::vector<std::size_t> find_harmful_edits(const pdf::PageTextLayout& before,
                                            const pdf::PageTextLayout& after,
                                            const std::vector<MadeEdit>& edits);

}  // namespace orvan::edit
