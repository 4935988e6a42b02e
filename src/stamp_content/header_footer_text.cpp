/*
 * Puts numbers and dates into templates, and goes the other way too: tells whether a text read off
 * a page can have come from a template. Both sides first lose white space and the letters that the
 * font lacks. Then text that runs to the right is matched letter by letter, with any digits for a
 * number; text with other directions is compared by its letters alone, in any order.
 */
#include "header_footer_text.h"

#include <algorithm>

#include "base/fonts/dejavu.h"
#include "base/text_order.h"
#include "base/unicode.h"
#include "pdfobj/fonts/shaping_face.h"

namespace orvan::stamp_content {

namespace {

constexpr char32_t any_number = U'\uE000';  // stands for a token that became a number

void replace_all(std::string& text, std::string_view token, const std::string& replacement) {
    for (std::size_t at = 0; (at = text.find(token, at)) != std::string::npos;) {
        // The search goes on behind the replacement, so a token inside it is not replaced in turn.
        text.replace(at, token.size(), replacement);
        at += replacement.size();
    }
}

std::u32string comparable(std::string_view text) {
    static const pdfobj::ShapingFace font(fonts::dejavu_sans(), {});
    std::u32string letters = code_points(text);
    std::erase_if(letters, [](char32_t letter) {
        std::string character;
        append_utf8(character, letter);
        // The sign for a number has to stay whether or not the font has a glyph for it.
        return letter != any_number && (is_all_white_space(character) || font.glyph(letter) == 0);
    });
    return letters;
}

// Text that runs to the left stands on its page in another order than in its template.
bool has_same_letters(std::u32string text, std::u32string pattern) {
    for (std::u32string* letters : {&text, &pattern}) {
        std::erase_if(*letters,
                      [](char32_t c) { return c == any_number || (c >= U'0' && c <= U'9'); });
        // Of a pair like "(" and ")" both become the smaller one, since either may stand for the
        // other in text that runs to the left.
        for (char32_t& letter : *letters)
            letter = std::min(letter, mirrored(letter));
        std::ranges::sort(*letters);
    }
    return text == pattern;
}

}  // namespace

std::string substitute_header_footer_tokens(std::string text, std::size_t page_index,
                                            std::size_t page_count, std::int32_t start_number,
                                            const std::string& date) {
    // Added as unsigned numbers, because a large start number could overflow a signed sum, which
    // is undefined. Index 0 with a start number of 1 gives 1.
    const auto number = static_cast<std::int32_t>(static_cast<std::uint32_t>(page_index) +
                                                  static_cast<std::uint32_t>(start_number));
    replace_all(text, "{page}", std::to_string(number));
    replace_all(text, "{pages}", std::to_string(page_count));
    replace_all(text, "{date}", date);
    return text;
}

bool reads_like_template(std::string_view text, std::string pattern, const std::string& date) {
    std::string number;
    append_utf8(number, any_number);
    replace_all(pattern, "{page}", number);
    replace_all(pattern, "{pages}", number);
    replace_all(pattern, "{date}", date);

    const std::u32string letters = comparable(text);
    if (directed_parts(letters).size() > 1 || directed_parts(letters)[0].runs_left) {
        return has_same_letters(letters, comparable(pattern));
    }
    // How much of the text the pattern so far can stand for: [i] for its first i letters.
    std::vector<char> reached(letters.size() + 1);
    // Before any letter of the pattern, it stands for the empty text and nothing more.
    reached[0] = 1;
    for (const char32_t wanted : comparable(pattern)) {
        std::vector<char> next(reached.size());
        bool in_number = false;
        for (std::size_t i = 0; i < letters.size(); ++i) {
            if (wanted != any_number) {
                next[i + 1] = reached[i] && letters[i] == wanted;
                continue;
            }
            const bool is_digit = letters[i] >= U'0' && letters[i] <= U'9';
            // A start number below zero gives numbers like "-3": the minus counts as part of the
            // number if the pattern had got to the place before it.
            const bool after_minus = i > 0 && letters[i - 1] == U'-' && reached[i - 1];
            // For "Page12" and "Page{page}", [4] is reached before the number. The "1" then
            // reaches [5], and the "2" goes on to [6], the end. A number takes at least one digit.
            in_number = is_digit && (in_number || reached[i] || after_minus);
            next[i + 1] = in_number;
        }
        reached = std::move(next);
    }
    return reached.back() != 0;
}

bool reads_same(std::string_view text, std::string_view other) {
    return comparable(text) == comparable(other);
}

}  // namespace orvan::stamp_content
