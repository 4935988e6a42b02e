#include "rewriting.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <unordered_map>

#include "base/text_order.h"
#include "pdf/text/word_matching.h"

namespace orvan::edit {

using pdf::is_new;
using pdfobj::TextElement;

namespace {

// What draws one character, with the gaps behind it.
struct DrawnCharacter {
    std::vector<TextElement> elements{};
    bool is_in_ligature = false;  // with the one before it, or its accent
};

// One character of a text, without the differences that reading it may have made.
struct DrawnLetter {
    char32_t character = 0;
    std::size_t place = 0;  // in the text, or among the elements
    bool operator==(const DrawnLetter& other) const { return character == other.character; }
};

void add_letter(std::vector<DrawnLetter>& letters, char32_t c, std::size_t place) {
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

std::vector<DrawnLetter> letters_of(std::u32string_view text) {
    std::vector<DrawnLetter> letters;
    for (std::size_t i = 0; i < text.size(); ++i)
        add_letter(letters, text[i], i);
    return letters;
}

std::vector<DrawnLetter> letters_of(const std::vector<TextElement>& elements,
                                    const pdfobj::FontCodes& font) {
    std::vector<DrawnLetter> letters;
    for (std::size_t i = 0; i < elements.size(); ++i) {
        if (!elements[i].is_letter) continue;
        for (const char32_t c : font.text(elements[i].code))
            add_letter(letters, c, i);
    }
    return letters;
}

double middle_of(std::vector<double> values) {
    const auto middle = values.begin() + (values.size() - 1) / 2;
    std::ranges::nth_element(values, middle);
    return *middle;
}

// What a gap between words measures where there is no letter for it, in ems.
double blank_among(const std::vector<TextElement>& elements, const pdfobj::FontCodes& font) {
    constexpr double widest = 0.7;  // beyond that it stands behind the number of a heading
    std::vector<double> gaps;
    for (const TextElement& element : elements) {
        const double gap = -element.gap / 1000;
        if (!element.is_letter && is_blank(element, font) && gap < widest) gaps.push_back(gap);
    }
    return gaps.empty() ? usual_blank : middle_of(std::move(gaps));
}

// Some programs tell no true widths, and put every letter in its place with a gap behind it; others
// space letters and dots so. What is written between such letters needs the same gaps.
void add_gaps_like(const ShownText& old, std::vector<TextElement>& letters) {
    constexpr double least = 100;  // more than any pair of letters is moved together
    const std::vector<TextElement>& old_letters = old.letters;
    const bool has_words = std::ranges::any_of(old.text, [](char32_t c) { return is_blank(c); });
    std::unordered_map<std::uint32_t, double> gaps;
    std::vector<double> all;
    std::size_t count = 0;
    for (std::size_t i = 0; i < old_letters.size(); ++i) {
        if (!old_letters[i].is_letter) continue;
        ++count;
        const double gap = i + 1 < old_letters.size() ? old_letters[i + 1].gap : 0;
        if (gap <= least && (has_words || gap >= -least)) continue;
        gaps[old_letters[i].code] = gap;
        all.push_back(gap);
    }
    if (all.size() < 3 || 2 * all.size() < count) return;
    const double usual = middle_of(std::move(all));
    std::vector<TextElement> spaced;
    for (const TextElement& letter : letters) {
        spaced.push_back(letter);
        if (!letter.is_letter) continue;
        const auto known = gaps.find(letter.code);
        spaced.push_back({.gap = known == gaps.end() ? usual : known->second});
    }
    letters = std::move(spaced);
}

// Letters that take as much room as those that stood there, such as other digits, get the same
// gaps: then nothing beside them moves.
std::vector<TextElement> with_gaps_of(std::vector<TextElement> gone,
                                      std::vector<TextElement> letters,
                                      const pdfobj::FontCodes& font) {
    double lacking = 0;
    for (const TextElement& element : gone)
        lacking += element.is_letter ? font.width(element.code) : 0;
    for (const TextElement& element : letters)
        lacking -= element.is_letter ? font.width(element.code) : 0;
    const bool are_as_many = std::ranges::count(gone, true, &TextElement::is_letter) ==
                             std::ranges::count(letters, true, &TextElement::is_letter);
    const bool is_blank_only = std::ranges::none_of(letters, &TextElement::is_letter);
    if (is_blank_only || !are_as_many || std::abs(lacking) > 1e-4) return letters;
    std::erase_if(letters, [](const TextElement& element) { return !element.is_letter; });
    auto next = letters.begin();
    for (TextElement& element : gone) {
        if (element.is_letter) element = *next++;
    }
    return gone;
}

// In any order.
bool have_same_letters(std::vector<DrawnLetter> a, std::vector<DrawnLetter> b) {
    std::ranges::sort(a, {}, &DrawnLetter::character);
    std::ranges::sort(b, {}, &DrawnLetter::character);
    return a == b;
}

// The elements that show the letters of a text, which `read` lists. Empty when nobody can tell.
std::vector<DrawnLetter> find_letters(const std::vector<TextElement>& elements,
                                      const pdfobj::FontCodes& font, std::u32string_view text,
                                      const std::vector<DrawnLetter>& read) {
    // Text that runs to the left is read in another order than it is drawn.
    if (visual_order(text) != text) return {};
    std::vector<DrawnLetter> shown = letters_of(elements, font);
    const bool is_in_other_order = shown != read && have_same_letters(read, shown);
    if (is_in_other_order || shown.size() != read.size()) return {};
    return shown;
}

std::vector<std::size_t> find_kept(const std::vector<DrawnCharacter>& old,
                                   std::u32string_view old_text, std::u32string_view new_text) {
    std::vector<std::size_t> kept(new_text.size(), is_new);
    if (old.empty()) return kept;
    // Lines are set again and again in parts of what they were.
    const std::size_t whole = old_text.find(new_text);
    if (whole == old_text.npos) {
        // What is blank at the end stays there: it may be drawn wider than it is read.
        std::size_t end = new_text.size();
        for (std::size_t old_end = old_text.size(); old_end > 0 && end > 0 &&
                                                    is_blank(old_text[old_end - 1]) &&
                                                    is_blank(new_text[end - 1]);)
            kept[--end] = --old_end;
        const std::vector<std::size_t> others = pdf::match_words(
            old_text.substr(0, old_text.size() - (new_text.size() - end)), new_text.substr(0, end));
        std::ranges::copy(others, kept.begin());
    } else {
        std::iota(kept.begin(), kept.end(), whole);
    }
    // A ligature stays or goes as a whole.
    for (std::size_t i = 0; i < kept.size(); ++i) {
        if (kept[i] == is_new || !old[kept[i]].is_in_ligature) continue;
        if (i == 0 || kept[i - 1] != kept[i] - 1) kept[i] = is_new;
    }
    for (std::size_t i = kept.size(); i-- > 0;) {
        const std::size_t next = kept[i] + 1;
        if (kept[i] == is_new || next == old.size() || !old[next].is_in_ligature) continue;
        if (i + 1 == kept.size() || kept[i + 1] != next) kept[i] = is_new;
    }
    return kept;
}

// The words of a text, the last one first.
std::u32string words_turned_round(std::u32string_view text) {
    std::u32string turned;
    for (std::size_t end = text.size(); end > 0;) {
        const bool is_gap = is_blank(text[end - 1]);
        std::size_t begin = end;
        while (begin > 0 && is_blank(text[begin - 1]) == is_gap)
            --begin;
        turned += text.substr(begin, end - begin);
        end = begin;
    }
    return turned;
}

// Whether the letters show a row of numbers that is read from the right: each of them runs to the
// right all the same.
bool show_numbers_from_right(const std::vector<TextElement>& elements,
                             const pdfobj::FontCodes& font, std::u32string_view text) {
    if (!font.is_known() || visual_order(text) != text) return false;
    const std::vector<DrawnLetter> shown = letters_of(elements, font);
    return shown != letters_of(text) && shown == letters_of(words_turned_round(text));
}

bool has_accent(std::u32string_view text, std::size_t letter) {
    return letter < text.size() && letter + 1 < text.size() && is_mark(text[letter + 1]);
}

// One for each character of the text. Empty when nobody can tell.
std::vector<DrawnCharacter> characters_of(const ShownText& text, const pdfobj::FontCodes& font) {
    if (!font.is_known()) return {};
    const std::vector<DrawnLetter> read = letters_of(text.text);
    const std::vector<DrawnLetter> shown = find_letters(text.letters, font, text.text, read);
    if (shown.empty()) return {};
    std::vector<DrawnCharacter> characters(text.text.size());
    std::vector<std::size_t> owners(text.letters.size(), is_new);
    std::vector<std::size_t> ends(text.letters.size());  // behind all that one letter shows
    for (std::size_t i = 0; i < shown.size(); ++i) {
        std::size_t& owner = owners[shown[i].place];
        if (owner == is_new) owner = read[i].place;
        ends[shown[i].place] = read[i].place + 1;
        characters[read[i].place].is_in_ligature =
            owner != read[i].place || has_accent(text.text, read[i].place - 1);
    }
    std::size_t own = 0;   // the present character
    std::size_t next = 0;  // behind it, and behind those of its ligature
    for (std::size_t i = 0; i < owners.size(); ++i) {
        if (owners[i] != is_new) {
            own = owners[i];
            next = ends[i];
        } else if (has_accent(text.text, next)) {
            own = next;
        } else if (next < text.text.size() && is_blank(text.text[next])) {
            // What a blank was made wider by may stand in front of it.
            const auto letter = std::ranges::find_if(text.letters.begin() + i, text.letters.end(),
                                                     &TextElement::is_letter);
            if (is_blank(text.letters[i], font)) {
                own = next++;
            } else if (letter != text.letters.end() && is_blank(*letter, font)) {
                own = next;
            }
        }
        characters[own].elements.push_back(text.letters[i]);
    }
    return characters;
}

}  // namespace

std::vector<double> widths_of(const ShownText& text, const pdfobj::GraphicsState& state) {
    std::vector<double> widths;
    for (const DrawnCharacter& character : characters_of(text, *state.font))
        widths.push_back(advance_of(character.elements, state));
    return widths;
}

std::vector<std::size_t> find_kept(const ShownText& old, std::u32string_view new_text,
                                   const pdfobj::FontCodes& font) {
    return find_kept(characters_of(old, font), old.text, new_text);
}

bool can_write(const std::vector<std::size_t>& kept, std::u32string_view text,
               const pdfobj::FontCodes& font, std::size_t begin, std::size_t end) {
    for (std::size_t next = begin; begin < end; begin = next) {
        next = begin + 1;
        if (kept[begin] != is_new) continue;
        while (next < end && kept[next] == is_new)
            ++next;
        if (!covers(font, text.substr(begin, next - begin))) return false;
    }
    return true;
}

namespace {

template <class Letter>
std::size_t blanks_before(Letter first, Letter end) {
    return static_cast<std::size_t>(
        std::find_if(first, end, [](char32_t c) { return !is_blank(c); }) - first);
}

// In text that is read to the left: a number runs to the right, and what is blank behind it stands
// at its left all the same.
std::vector<TextElement> rewrite_number(const ShownText& old, std::u32string_view text,
                                        const pdfobj::GraphicsState& state, std::size_t before,
                                        std::size_t behind) {
    const auto blanks = [&](std::size_t count) {
        return write_letters(std::u32string(count, U' '), state,
                             blank_among(old.letters, *state.font), true);
    };
    std::vector<TextElement> letters = blanks(behind);
    const std::u32string_view number = text.substr(before, text.size() - before - behind);
    for (const auto& part : {rewrite_letters(old, number, state, true), blanks(before)})
        letters.insert(letters.end(), part.begin(), part.end());
    return letters;
}

}  // namespace

std::vector<TextElement> rewrite_letters(const ShownText& old, std::u32string_view new_text,
                                         const pdfobj::GraphicsState& state, bool right_to_left) {
    const pdfobj::FontCodes& font = *state.font;
    if (new_text == old.text) return old.letters;
    if (right_to_left && visual_order(new_text) == new_text) {
        const std::size_t begin = blanks_before(new_text.begin(), new_text.end());
        const std::size_t behind = blanks_before(new_text.rbegin(), new_text.rend());
        if (begin + behind > 0 && begin < new_text.size())
            return rewrite_number(old, new_text, state, begin, behind);
    }
    if (show_numbers_from_right(old.letters, font, old.text)) {
        return rewrite_letters({old.letters, words_turned_round(old.text)},
                               words_turned_round(new_text), state, false);
    }
    const std::vector<DrawnCharacter> characters = characters_of(old, font);
    const std::vector<std::size_t> kept = find_kept(characters, old.text, new_text);
    const double blank = blank_among(old.letters, font);
    std::vector<TextElement> elements;
    std::size_t old_end = 0;  // of the characters that have been looked at
    for (std::size_t begin = 0, end = 0; begin < new_text.size(); begin = end) {
        end = begin + 1;
        std::vector<TextElement> letters;
        if (kept[begin] != is_new) {
            letters = characters[kept[begin]].elements;
            old_end = kept[begin] + 1;
        } else {
            while (end < new_text.size() && kept[end] == is_new)
                ++end;
            const std::size_t next = end < new_text.size() ? kept[end] : characters.size();
            std::vector<TextElement> gone;
            if (characters.empty()) gone = old.letters;
            for (std::size_t i = old_end; i < next; ++i)
                gone.insert(gone.end(), characters[i].elements.begin(),
                            characters[i].elements.end());
            const std::u32string_view text = new_text.substr(begin, end - begin);
            // A part of a number runs to the right, signs at its ends included.
            const bool is_all = text.size() == new_text.size();
            const bool turns_round = right_to_left && (is_all || visual_order(text) != text);
            letters = write_letters(text, state, blank, turns_round);
            if (!is_all) add_gaps_like(old, letters);
            letters = with_gaps_of(std::move(gone), std::move(letters), font);
        }
        elements.insert(elements.end(), letters.begin(), letters.end());
    }
    return elements;
}

}  // namespace orvan::edit
