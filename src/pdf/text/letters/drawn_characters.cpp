#include "drawn_characters.h"

#include <unicode/utf.h>

#include <algorithm>
#include <ranges>
#include <set>
#include <string>

#include "base/text_order.h"
#include "folding.h"
#include "pdfobj/fonts/to_unicode.h"

namespace orvan::pdf {

namespace {

// One glyph can stand for several characters, which then all have its box.
void split_ligatures(std::vector<DrawnCharacter>& characters) {
    std::vector<DrawnCharacter> split;
    for (auto first = characters.cbegin(); first != characters.cend();) {
        const auto end = std::find_if(first, characters.cend(), [&](const DrawnCharacter& other) {
            return other.box != first->box || !other.is_of_glyph(*first);
        });
        std::u32string letters;
        for (auto one = first; one < end; ++one)
            letters += one->code;
        if (letters.size() > 1) letters = pdfobj::with_bytes_in_order(letters);
        const std::size_t count = letters.size();
        const double part = first->box.width() / static_cast<double>(count);
        for (std::size_t i = 0; i < count; ++i) {
            DrawnCharacter& letter = split.emplace_back(*first);
            letter.code = letters[i];
            letter.box.left +=
                static_cast<double>(is_right_to_left(first->code) ? count - 1 - i : i) * part;
            if (count > 1) letter.box.right = letter.box.left + part;
        }
        first = end;
    }
    characters = std::move(split);
}

// Whether Arabic has one letter that stands for these, in this order.
bool are_joined(const std::u32string& letters) {
    static const std::set<std::u32string> known = [] {
        std::set<std::u32string> joined;
        for (char32_t letter = 0xFB50; letter < 0xFF00; ++letter)
            joined.insert(without_joining(letter));
        return joined;
    }();
    return known.contains(letters);
}

// PDFium turns round the letters of a ligature as well, such as lam and alef, but not where the
// font has one character for both. Hardly any two are joined either way.
void order_ligatures(std::vector<DrawnCharacter>& characters, bool are_turned) {
    for (auto first = characters.begin(); first != characters.end();) {
        const auto end = std::find_if(first, characters.end(), [&](const DrawnCharacter& other) {
            return !is_right_to_left(other.code) || !other.is_of_glyph(*first);
        });
        std::u32string letters;
        for (auto one = first; one < end; ++one)
            letters += one->code;
        const std::u32string turned(letters.rbegin(), letters.rend());
        const bool is_known = letters.size() > 1 && are_joined(letters) != are_joined(turned);
        if (is_known ? are_joined(turned) : are_turned) {
            for (auto one = first; one < end; ++one)
                one->code = turned[static_cast<std::size_t>(one - first)];
        }
        first = std::max(end, std::next(first));
    }
}

double middle_of(const DrawnCharacter& character) {
    return (character.advance.left + character.advance.right) / 2;
}

// Letters that run to the left and follow each other, or another character. Accents go with it.
struct ReadPart {
    std::vector<DrawnCharacter> characters{};
    double place = 0;  // of its middle
};

std::vector<ReadPart> parts_of(const std::vector<DrawnCharacter>& characters) {
    std::vector<double> others;  // the places of all that may part two letters
    for (const DrawnCharacter& character : characters) {
        if (!is_right_to_left(character.code)) others.push_back(middle_of(character));
    }
    std::ranges::sort(others);
    const auto are_parted = [&](double one, double next) {
        const auto between = std::ranges::lower_bound(others, std::min(one, next));
        return between != others.end() && *between < std::max(one, next);
    };
    std::vector<ReadPart> parts;
    double last = 0;
    for (const DrawnCharacter& character : characters) {
        const double place = middle_of(character);
        const bool goes_on =
            !parts.empty() &&
            (is_mark(character.code) ||
             (is_right_to_left(character.code) &&
              is_right_to_left(parts.back().characters.front().code) && !are_parted(last, place)));
        if (!goes_on) parts.emplace_back();
        parts.back().characters.push_back(character);
        last = place;
    }
    for (ReadPart& part : parts) {
        std::vector<DrawnCharacter>& own = part.characters;
        const double first = middle_of(own.front()), end = middle_of(own.back());
        part.place = (first + end) / 2;
        // PDFium takes all lines for drawn from left to right, and turns round what was drawn in
        // the order in which it is read.
        const bool is_turned = first < end && is_right_to_left(own.front().code);
        if (is_turned) std::ranges::reverse(own);
        order_ligatures(own, !is_turned);
    }
    return parts;
}

// PDFium tells the letters of each word in order, but not always the words, signs and numbers of a
// line that has words which run to the left: where they stand tells that.
void put_in_reading_order(std::vector<DrawnCharacter>& characters) {
    const auto runs_left = [](const DrawnCharacter& c) { return is_right_to_left(c.code); };
    const bool is_turned = middle_of(characters.back()) < characters.front().origin.x;
    if (!is_turned && std::ranges::none_of(characters, runs_left)) return;
    std::vector<ReadPart> parts = parts_of(characters);
    std::ranges::stable_sort(parts, {}, &ReadPart::place);
    std::u32string all, seen;
    for (const DrawnCharacter& character : characters)
        all += character.code;
    // On which side of the words a blank at their ends is read, the rest of the line tells: PDFium
    // knows.
    const bool begins_blank = draws_nothing(characters.front());
    const auto is_word = [](const ReadPart& part) { return !draws_nothing(part.characters[0]); };
    const auto first = std::ranges::find_if(parts, is_word);
    const auto end = std::find_if(parts.rbegin(), parts.rend(), is_word).base();
    const std::vector<ReadPart> words(first, end);
    parts.erase(first, end);
    for (const ReadPart& word : words)
        seen += word.characters[0].code;
    characters.clear();
    for (const std::size_t place : reading_order(seen, reads_right_to_left(all))) {
        const std::vector<DrawnCharacter>& word = words[place].characters;
        characters.insert(characters.end(), word.begin(), word.end());
    }
    for (const ReadPart& blank : parts)
        characters.insert(begins_blank ? characters.begin() : characters.end(),
                          blank.characters[0]);
}

// White space has boxes without height, or none at all: it gets that of its neighbours, so that a
// marked text has no holes. The fonts that recognition lays over a scan draw nothing anywhere.
void fill_empty_boxes(std::vector<DrawnCharacter>& characters) {
    constexpr double thinnest = 0.05;
    const auto is_good = [](const DrawnCharacter& character) {
        return character.box.width() > thinnest && character.box.height() > thinnest;
    };
    const auto first = std::ranges::find_if(characters, is_good);
    if (first == characters.end()) {
        for (DrawnCharacter& character : characters)
            character.box = character.advance;
        return;
    }
    Rect neighbour = first->box;
    for (DrawnCharacter& character : characters) {
        Rect& box = character.box;
        if (is_good(character)) {
            neighbour = box;
        } else {
            box.bottom = neighbour.bottom;
            box.top = neighbour.top;
        }
    }
}

}  // namespace

bool draws_nothing(const DrawnCharacter& character) {
    return is_white_space(character.code);
}

void put_in_order(std::vector<DrawnCharacter>& characters) {
    split_ligatures(characters);
    for (DrawnCharacter& character : characters)
        if (U_IS_SURROGATE(character.code)) character.code = U'\uFFFD';
    put_in_reading_order(characters);
    fill_empty_boxes(characters);
}

}  // namespace orvan::pdf
