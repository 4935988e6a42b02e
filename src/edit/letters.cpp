#include "letters.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <utility>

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

// Closer letters belong to one word.
bool is_word_gap(const TextElement& element) {
    return !element.is_letter && element.gap < -150;
}

bool is_blank(const TextElement& element, const pdfobj::FontCodes& font) {
    if (!element.is_letter) return is_word_gap(element);
    const std::u32string& text = font.text(element.code);
    return text.size() == 1 && is_blank(text[0]);
}

// The letter that a text begins with, and how many characters it stands for.
struct Written {
    std::optional<std::uint32_t> code;
    std::size_t length = 1;
};

Written next_letter(const pdfobj::FontCodes& font, std::u32string_view text) {
    if (is_blank(text[0])) return {font.code_of(U" ")};
    for (std::size_t length = std::min(text.size(), font.longest_text); length > 0; --length) {
        if (const auto code = font.code_of(text.substr(0, length))) return {code, length};
    }
    return {};
}

// What a gap between words measures where there is no letter for it, in ems.
double blank_among(const std::vector<TextElement>& elements) {
    std::vector<double> gaps;
    for (const TextElement& element : elements) {
        if (is_word_gap(element)) gaps.push_back(-element.gap / 1000);
    }
    if (gaps.empty()) return usual_blank;
    const auto middle = gaps.begin() + static_cast<std::ptrdiff_t>(gaps.size() / 2);
    std::ranges::nth_element(gaps, middle);
    return *middle;
}

// Some programs tell no true widths, and put every letter in its place with a gap behind it. What
// is written between such letters needs the same gaps.
void add_gaps_like(const std::vector<TextElement>& old_letters, std::vector<TextElement>& letters) {
    constexpr double least = 100;  // more than any pair of letters is moved together
    std::unordered_map<std::uint32_t, double> gaps;
    std::vector<double> all;
    std::size_t count = 0;
    for (std::size_t i = 0; i < old_letters.size(); ++i) {
        if (!old_letters[i].is_letter) continue;
        ++count;
        const bool has_gap = i + 1 < old_letters.size() && old_letters[i + 1].gap > least;
        if (!has_gap) continue;
        gaps[old_letters[i].code] = old_letters[i + 1].gap;
        all.push_back(old_letters[i + 1].gap);
    }
    if (all.size() < 3 || 2 * all.size() < count) return;
    const auto middle = all.begin() + static_cast<std::ptrdiff_t>(all.size() / 2);
    std::ranges::nth_element(all, middle);
    std::vector<TextElement> spaced;
    for (const TextElement& letter : letters) {
        spaced.push_back(letter);
        if (!letter.is_letter) continue;
        const auto known = gaps.find(letter.code);
        spaced.push_back({.gap = known == gaps.end() ? *middle : known->second});
    }
    letters = std::move(spaced);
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
    const std::u32string ordered = visual_order(text);
    for (std::u32string_view rest = ordered; !rest.empty();) {
        const Written letter = next_letter(font, rest);
        if (!letter.code && !is_blank(rest[0])) return false;
        rest.remove_prefix(letter.length);
    }
    return true;
}

std::vector<std::size_t> blank_ends(const std::vector<TextElement>& letters,
                                    const pdfobj::FontCodes& font) {
    std::vector<std::size_t> ends;
    bool in_blank = false;
    for (std::size_t i = 0; i < letters.size(); ++i) {
        if (is_blank(letters[i], font)) {
            in_blank = true;
        } else if (letters[i].is_letter && std::exchange(in_blank, false)) {
            ends.push_back(i);
        }
    }
    if (in_blank) ends.push_back(letters.size());
    return ends;
}

void even_blanks(std::vector<TextElement>& letters, const pdfobj::GraphicsState& state,
                 double width) {
    constexpr double unseen = 0.01;
    constexpr double widest = 1.2;  // beyond that it is an indent, or room for something else
    const double em = state.font_size * state.scale;
    if (em == 0) return;
    std::vector<TextElement> even;
    for (std::size_t i = 0; i < letters.size();) {
        // Gaps before and behind the blank belong to it.
        std::size_t end = i;
        bool has_blank = false;
        while (end < letters.size() &&
               (!letters[end].is_letter || is_blank(letters[end], *state.font))) {
            has_blank |= is_blank(letters[end], *state.font);
            ++end;
        }
        double length = 0;
        for (; i < end; ++i) {
            length += advance_of(letters[i], state);
            even.push_back(letters[i]);
        }
        const double lacking = width - length / em;
        if (has_blank && std::abs(lacking) > unseen && length < widest * em)
            even.push_back({.gap = -lacking * 1000});
        if (i < letters.size()) even.push_back(letters[i++]);
    }
    letters = std::move(even);
}

double hanging_blank(const std::vector<TextElement>& letters, const pdfobj::GraphicsState& state) {
    double width = 0;
    for (std::size_t i = letters.size(); i-- > 0;) {
        if (letters[i].is_letter && !is_blank(letters[i], *state.font)) break;
        width += advance_of(letters[i], state);
    }
    return width;
}

std::vector<TextElement> write_letters(std::u32string_view text, const pdfobj::GraphicsState& state,
                                       double blank) {
    const pdfobj::FontCodes& font = *state.font;
    const std::u32string ordered = visual_order(text);
    std::vector<TextElement> elements;
    for (std::u32string_view rest = ordered; !rest.empty();) {
        const Written letter = next_letter(font, rest);
        if (letter.code) {
            elements.push_back({.is_letter = true, .code = *letter.code});
        } else if (is_blank(rest[0])) {
            elements.push_back({.gap = -blank * 1000});
        }
        // Word spacing passes over all codes but one.
        const bool is_spaced = letter.code && font.is_word_space(*letter.code);
        if (is_blank(rest[0]) && !is_spaced && state.word_spacing != 0 && state.font_size != 0) {
            elements.push_back({.gap = -state.word_spacing / state.font_size * 1000});
        }
        rest.remove_prefix(letter.length);
    }
    return elements;
}

// In any order.
static bool have_same_letters(std::vector<Letter> a, std::vector<Letter> b) {
    std::ranges::sort(a, {}, &Letter::character);
    std::ranges::sort(b, {}, &Letter::character);
    return a == b;
}

std::vector<TextElement> rewrite_letters(const std::vector<TextElement>& old_letters,
                                         std::u32string_view old_text, std::u32string_view new_text,
                                         const pdfobj::GraphicsState& state) {
    const double blank = blank_among(old_letters);
    const std::vector<Letter> read = letters_of(old_text);
    const std::vector<Letter> shown = letters_of(old_letters, *state.font);
    // Fonts that say little about their letters can be read in more than one way, but not in
    // another order, as text that runs to the left.
    const bool is_in_order =
        read == shown || (read.size() == shown.size() && visual_order(old_text) == old_text &&
                          !have_same_letters(read, shown));
    if (read.empty() || !is_in_order) return write_letters(new_text, state, blank);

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
    std::vector<TextElement> written = write_letters(middle, state, blank);
    add_gaps_like(old_letters, written);
    elements.insert(elements.end(), written.begin(), written.end());
    elements.insert(elements.end(), old_letters.end() - static_cast<std::ptrdiff_t>(back.elements),
                    old_letters.end());
    return elements;
}

}  // namespace orvan::edit
