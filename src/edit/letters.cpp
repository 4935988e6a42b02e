#include "letters.h"

#include <algorithm>

#include "base/text_order.h"

namespace orvan::edit {

namespace {

using pdfobj::TextElement;

bool is_blank(char32_t c) {
    return c <= ' ' || c == 0xA0 || (c >= 0x2000 && c <= 0x200A) || c == 0x202F || c == 0x3000;
}

// One character of a text, without the differences that reading it may have made.
struct Letter {
    char32_t character = 0;
    std::size_t place = 0;  // in the text, or among the elements
    bool operator==(const Letter& other) const { return character == other.character; }
};

void add_letter(std::vector<Letter>& letters, char32_t c, std::size_t place) {
    static constexpr std::u32string_view ligatures[] = {U"ff", U"fi", U"fl", U"ffi", U"ffl"};
    if (is_blank(c)) return;
    if (c == 0xAD || c == 0x2010 || c == 0x2011) c = '-';
    if (c >= 0xFB00 && c <= 0xFB04) {
        for (const char32_t part : ligatures[c - 0xFB00])
            letters.push_back({part, place});
    } else {
        letters.push_back({c, place});
    }
}

std::vector<Letter> letters_of(std::u32string_view text) {
    std::vector<Letter> letters;
    for (std::size_t i = 0; i < text.size(); ++i)
        add_letter(letters, text[i], i);
    return letters;
}

std::vector<Letter> letters_of(const std::vector<TextElement>& elements,
                               const pdfobj::FontCodes& font) {
    std::vector<Letter> letters;
    for (std::size_t i = 0; i < elements.size(); ++i) {
        if (!elements[i].is_letter) continue;
        for (const char32_t c : font.text(elements[i].code))
            add_letter(letters, c, i);
    }
    return letters;
}

// What a gap between words measures where there is no letter for it, in ems.
double usual_blank(const std::vector<TextElement>& elements) {
    constexpr double common = 0.3;
    constexpr double least = 0.15;  // closer letters belong to one word
    std::vector<double> gaps;
    for (const TextElement& element : elements) {
        if (!element.is_letter && -element.gap / 1000 > least) gaps.push_back(-element.gap / 1000);
    }
    if (gaps.empty()) return common;
    const auto middle = gaps.begin() + static_cast<std::ptrdiff_t>(gaps.size() / 2);
    std::ranges::nth_element(gaps, middle);
    return *middle;
}

// The part of a text that an edit leaves alone, at one of its ends.
struct Kept {
    std::size_t text = 0;      // where it ends or begins in the old text
    std::size_t elements = 0;  // the same among the letters
};

// `same` characters at the front are the same in both texts.
Kept kept_front(const std::vector<Letter>& read, const std::vector<Letter>& shown,
                std::size_t same) {
    std::size_t count = 0;
    while (count < read.size() && read[count].place < same)
        ++count;
    // Ligatures stay or go as a whole.
    while (count > 0 && count < shown.size() &&
           (shown[count - 1].place == shown[count].place ||
            read[count - 1].place == read[count].place)) {
        --count;
    }
    const bool keeps_blanks = count < read.size() && read[count].place <= same;
    if (keeps_blanks) return {read[count].place, shown[count].place};
    if (count == 0) return {};
    return {read[count - 1].place + 1, shown[count - 1].place + 1};
}

}  // namespace

bool covers(const pdfobj::FontCodes& font, std::u32string_view text) {
    return std::ranges::all_of(
        visual_order(text), [&](char32_t c) { return is_blank(c) || font.code_of(c).has_value(); });
}

std::vector<TextElement> write_letters(std::u32string_view text, const pdfobj::GraphicsState& state,
                                       double blank) {
    const pdfobj::FontCodes& font = *state.font;
    const std::optional<std::uint32_t> space = font.code_of(' ');
    std::vector<TextElement> elements;
    for (const char32_t c : visual_order(text)) {
        if (!is_blank(c)) {
            if (const auto code = font.code_of(c)) {
                elements.push_back({.is_letter = true, .code = *code});
            }
            continue;
        }
        if (space) {
            elements.push_back({.is_letter = true, .code = *space});
        } else {
            elements.push_back({.gap = -blank * 1000});
        }
        // Word spacing passes over all codes but one.
        const bool is_spaced = space && font.is_word_space(*space);
        if (!is_spaced && state.word_spacing != 0 && state.font_size != 0) {
            elements.push_back({.gap = -state.word_spacing / state.font_size * 1000});
        }
    }
    return elements;
}

std::vector<TextElement> rewrite_letters(const std::vector<TextElement>& old_letters,
                                         std::u32string_view old_text, std::u32string_view new_text,
                                         const pdfobj::GraphicsState& state) {
    const double blank = usual_blank(old_letters);
    const std::vector<Letter> read = letters_of(old_text);
    const std::vector<Letter> shown = letters_of(old_letters, *state.font);
    // Right-to-left text, for one, reads in another order than it is shown.
    if (read.empty() || read != shown) return write_letters(new_text, state, blank);

    const auto same_front =
        static_cast<std::size_t>(std::ranges::mismatch(old_text, new_text).in1 - old_text.begin());
    const Kept front = kept_front(read, shown, same_front);

    // The back is the front of everything turned round.
    const std::size_t most = std::min(old_text.size(), new_text.size()) - front.text;
    std::size_t same_back = 0;
    while (same_back < most &&
           old_text[old_text.size() - 1 - same_back] == new_text[new_text.size() - 1 - same_back]) {
        ++same_back;
    }
    const auto turned = [](std::vector<Letter> letters, std::size_t size) {
        std::ranges::reverse(letters);
        for (Letter& letter : letters)
            letter.place = size - 1 - letter.place;
        return letters;
    };
    Kept back =
        kept_front(turned(read, old_text.size()), turned(shown, old_letters.size()), same_back);
    back.elements = std::min(back.elements, old_letters.size() - front.elements);

    const auto begin = old_letters.begin();
    std::vector<TextElement> elements(begin, begin + static_cast<std::ptrdiff_t>(front.elements));
    const std::u32string_view middle =
        new_text.substr(front.text, new_text.size() - front.text - back.text);
    for (const TextElement& element : write_letters(middle, state, blank))
        elements.push_back(element);
    elements.insert(elements.end(), old_letters.end() - static_cast<std::ptrdiff_t>(back.elements),
                    old_letters.end());
    return elements;
}

}  // namespace orvan::edit
