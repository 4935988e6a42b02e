#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace orvan::edit {

// Which letters of a changed text belong under a redaction mark. Only the two texts are known, not
// the keys that led from one to the other, so this is a guess: where it finds nothing for a marked
// word, it says so. All white space in the texts is U' '.

struct Rewording {
    std::u32string old_text;
    std::u32string text;
    std::vector<std::size_t> came_from;  // as match_words() answers
};

struct MarkedLetters {
    std::vector<bool> marked{};         // of the new text, with the blanks between them
    std::vector<std::u32string> cut{};  // marked words that are nowhere in it any more
    bool has_lost_word = false;         // with nothing marked in its place
};

// Marked words stay marked when they are corrected, moved or both, with the letters that are typed
// onto them. So do words in place of marked ones, and among them.
MarkedLetters follow_letters(const Rewording& change, const std::vector<bool>& was_marked);

// Where the change has put in these words, which were cut out earlier, or nearly these.
std::vector<bool> returned_letters(const Rewording& change, std::u32string_view words);

// Where stretches of a list begin and end whose items are all true.
struct Stretch {
    std::size_t begin = 0;
    std::size_t end = 0;
    std::size_t size() const { return end - begin; }
};
std::vector<Stretch> stretches(const std::vector<bool>& list);
void mark_all(std::vector<bool>& marked, Stretch stretch);

}  // namespace orvan::edit
