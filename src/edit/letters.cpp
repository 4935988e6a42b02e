#include "letters.h"

#include <algorithm>
#include <optional>

#include "base/text_order.h"

namespace orvan::edit {

using pdfobj::TextElement;

namespace {

// Closer letters belong to one word.
bool is_word_gap(const TextElement& element) {
    return !element.is_letter && element.gap < -150;
}

// The letter that a text begins with, and how many characters it stands for.
struct Written {
    std::optional<std::uint32_t> code;
    std::size_t length = 1;
};

Written next_letter(const pdfobj::FontCodes& font, std::u32string_view text) {
    if (text[0] == U'\uFFFD')
        return {};  // nobody can read it, so only that which is there shows it
    for (std::size_t length = std::min(text.size(), font.longest_text); length > 0; --length) {
        if (const auto code = font.code_of(text.substr(0, length))) return {code, length};
    }
    if (is_blank(text[0])) return {font.code_of(U" ")};
    return {};
}

}  // namespace

bool is_blank(char32_t c) {
    return c <= ' ' || c == 0xA0 || (c >= 0x2000 && c <= 0x200A) || c == 0x202F || c == 0x3000;
}

bool is_blank(const TextElement& element, const pdfobj::FontCodes& font) {
    if (!element.is_letter) return is_word_gap(element);
    const std::u32string& text = font.text(element.code);
    return text.size() == 1 && is_blank(text[0]);
}

std::vector<std::pair<std::uint32_t, char32_t>> unnamed_letters(
    const std::vector<TextElement>& elements, const pdfobj::FontCodes& font,
    std::u32string_view text) {
    std::vector<std::uint32_t> all;
    std::vector<std::uint32_t> drawn;
    for (const TextElement& element : elements) {
        if (!element.is_letter) continue;
        all.push_back(element.code);
        if (!is_blank(element, font)) drawn.push_back(element.code);
    }
    // Text that runs to the left is read in another order than it is drawn.
    if (!font.is_known() || visual_order(text) != text) return {};
    std::u32string characters(text);
    if (all.size() != text.size()) {
        std::erase_if(characters, [](char32_t c) { return is_blank(c); });
        if (drawn.size() != characters.size()) return {};
        all = std::move(drawn);
    }
    std::vector<std::pair<std::uint32_t, char32_t>> letters;
    for (std::size_t i = 0; i < all.size(); ++i) {
        if (font.text(all[i]).empty()) letters.emplace_back(all[i], characters[i]);
    }
    return letters;
}

bool covers(const pdfobj::FontCodes& font, std::u32string_view text) {
    if (!font.is_known()) return false;
    const std::u32string ordered = visual_order(composed(text));
    for (std::u32string_view rest = ordered; !rest.empty();) {
        const Written letter = next_letter(font, rest);
        if (!letter.code && !is_blank(rest[0])) return false;
        rest.remove_prefix(letter.length);
    }
    return true;
}

double natural_blank(const pdfobj::FontCodes& font) {
    const std::optional<std::uint32_t> code = font.code_of(U" ");
    const double width = code ? font.width(*code) : 0;
    return width > 0.1 && width < widest_blank ? width : usual_blank;
}

double letter_spacing(const std::vector<TextElement>& word, const pdfobj::GraphicsState& state) {
    std::optional<double> least;
    for (std::size_t i = 1; i < word.size(); ++i) {
        if (!word[i].is_letter) continue;
        const double room = word[i - 1].is_letter ? 0 : advance_of(word[i - 1], state);
        least = std::min(least.value_or(room), room);
    }
    return state.char_spacing * state.scale + std::max(least.value_or(0), 0.0);
}

double hanging_blank(const std::vector<TextElement>& letters, const pdfobj::GraphicsState& state,
                     bool right_to_left) {
    double width = 0;
    for (std::size_t i = 0; i < letters.size(); ++i) {
        const TextElement& element = letters[right_to_left ? i : letters.size() - 1 - i];
        if (element.is_letter && !is_blank(element, *state.font)) break;
        width += advance_of(element, state);
    }
    return width;
}

std::vector<TextElement> write_letters(std::u32string_view text, const pdfobj::GraphicsState& state,
                                       double blank, bool right_to_left) {
    const pdfobj::FontCodes& font = *state.font;
    const std::u32string ordered = visual_order(composed(text), right_to_left);
    std::vector<TextElement> elements;
    for (std::u32string_view rest = ordered; !rest.empty();) {
        const Written letter = next_letter(font, rest);
        if (letter.code) {
            elements.push_back({.is_letter = true, .code = *letter.code});
        } else if (is_blank(rest[0])) {
            elements.push_back({.gap = -blank * 1000});
        }
        rest.remove_prefix(letter.length);
    }
    return elements;
}

}  // namespace orvan::edit
