#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace orvan::pdf {

// Chinese and Japanese are written without blanks; those in a page only come from spacing its
// characters, also from foreign words and figures, or from the end of a line.
bool is_without_blanks(char32_t character);

// Korean has blanks between its words, but its lines may end within them.
bool is_korean(char32_t character);

// One that may break a word at the end of a line.
bool is_hyphen(char32_t character);

// In type sizes: what programs leave between such characters and foreign words or figures.
inline constexpr double widest_spacing = 0.6;

bool is_white_space(char32_t character);

// Serbian is written in two scripts, and the same name may stand in either. Answers a small letter
// of the Cyrillic one in the Latin one, without accents, but with "đ"; nothing for others.
std::u32string_view latin_letters(char32_t cyrillic);

// One sign for those that look or are the same: dashes, digits of all scripts, and the letters that
// keyboards for Arabic, Persian, Urdu and Kurdish each have their own of. Others come back as they
// are. Ligatures and letters with accents are to be taken apart before.
char32_t common_sign(char32_t character);

// Text as searching compares it: without accents, in common signs, any white space as one blank,
// and small letters when case does not matter.
struct FoldedText {
    std::u32string codes;
    std::vector<std::uint32_t> sources;  // for each code the index of the character it comes from

    void add(char32_t code, std::uint32_t source) {
        codes += code;
        sources.push_back(source);
    }
};

// Remembers how characters are folded: documents use few different ones, but a book a million of
// them.
class Folder {
  public:
    using Fold = std::u32string (*)(char32_t character, bool match_case);

    Folder(Fold fold, bool match_case) : fold_(fold), match_case_(match_case) {}

    void append(FoldedText& text, char32_t character, std::uint32_t source);

  private:
    Fold fold_;  // for what is not in ASCII
    bool match_case_;
    std::unordered_map<char32_t, std::u32string> known_;
};

// In a folded text: a hyphen at the end of a line, behind which a word may go on. A blank follows.
inline constexpr char32_t line_end_hyphen = 0x110000;  // no character

enum class Lines { OfAPage, OfAQuery };  // whether hyphens at their ends are told apart

// Whether what is written in the other script of a language is the same: who looks for a name wants
// it in both, who replaces a word does not.
enum class Scripts { Own, Any };

FoldedText fold_text(std::u32string_view text, bool match_case, Lines lines, Scripts scripts);

}  // namespace orvan::pdf
