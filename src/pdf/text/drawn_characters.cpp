#include "drawn_characters.h"

#include <unicode/uchar.h>
#include <unicode/utf16.h>

#include <algorithm>
#include <cmath>
#include <ranges>
#include <set>
#include <string>

#include "base/text_order.h"
#include "folding.h"
#include "reading_direction.h"

namespace orvan::pdf {

namespace {

// Rather along the page's lower edge than along its sides.
bool runs_upright(const Matrix& matrix) {
    return std::abs(matrix.a) >= std::abs(matrix.b);
}

// How far along the way that the text runs.
double place_of(const DrawnCharacter& character, const Matrix& matrix) {
    return character.origin.x * matrix.a + character.origin.y * matrix.b;
}

// Characters outside of the first plane may come in two halves.
void join_surrogates(std::vector<DrawnCharacter>& characters) {
    std::vector<DrawnCharacter> joined;
    for (const DrawnCharacter& character : characters) {
        if (U16_IS_TRAIL(character.code) && !joined.empty() && U16_IS_LEAD(joined.back().code)) {
            joined.back().code =
                static_cast<char32_t>(U16_GET_SUPPLEMENTARY(joined.back().code, character.code));
        } else {
            joined.push_back(character);
        }
    }
    for (DrawnCharacter& character : joined) {
        if (U_IS_SURROGATE(character.code)) character.code = U'\uFFFD';
    }
    characters = std::move(joined);
}

// One glyph can stand for several characters, which then all have its box.
void split_ligatures(std::vector<DrawnCharacter>& characters, const Matrix& matrix) {
    const bool upright = runs_upright(matrix);
    for (std::size_t first = 0, end = 0; first < characters.size(); first = end) {
        const DrawnCharacter glyph = characters[first];
        end = first + 1;
        while (end < characters.size() && characters[end].box == glyph.box &&
               characters[end].origin.x == glyph.origin.x &&
               characters[end].origin.y == glyph.origin.y)
            ++end;
        const std::size_t count = end - first;
        if (count == 1) continue;
        const bool backwards =
            is_right_to_left(glyph.code) != ((upright ? matrix.a : matrix.b) < 0);
        for (std::size_t i = 0; i < count; ++i) {
            Rect& box = characters[first + i].box;
            const auto place = static_cast<double>(backwards ? count - 1 - i : i);
            const double part = (upright ? box.width() : box.height()) / static_cast<double>(count);
            double& begin = upright ? box.left : box.bottom;
            begin += place * part;
            (upright ? box.right : box.top) = begin + part;
        }
    }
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
            return !is_right_to_left(other.code) || other.origin.x != first->origin.x ||
                   other.origin.y != first->origin.y;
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

// In a line that is read to the left, PDFium turns round foreign names word by word, and addresses
// at every sign: "Ltd Harbour Blue".
template <class Characters>
void order_foreign_words(Characters first, Characters end, const Matrix& matrix) {
    const bool upright = runs_upright(matrix);
    const double way = (upright ? matrix.a : matrix.b) < 0 ? -1 : 1;
    const auto middle = [&](const DrawnCharacter& c) {
        const Rect& room = c.advance;
        return way * (upright ? room.left + room.right : room.bottom + room.top) / 2;
    };
    const auto origin = [&](const DrawnCharacter& c) {
        return way * (upright ? c.origin.x : c.origin.y);
    };
    // Each word, or what is between two, stands before the one that is listed in front of it.
    std::vector<DrawnCharacter> ordered;
    for (auto word = first, next = first; word != end; word = next) {
        next = std::find_if(std::next(word), end, [&](const DrawnCharacter& other) {
            return middle(other) < origin(*word);
        });
        if (next == end && word == first) return;
        if (word != first && middle(*word) > origin(ordered.front())) return;
        ordered.insert(ordered.begin(), word, next);
    }
    std::ranges::move(ordered, first);
}

bool is_of_type(const DrawnCharacter& character, UCharCategory type) {
    return u_charType(static_cast<UChar32>(character.code)) == type;
}

// PDFium takes the bracket right of a number for its end, though the words around it run to the
// left: "6(".
template <class Characters>
void order_brackets(Characters first, Characters end) {
    first = std::find_if_not(first, end, draws_nothing);
    const bool is_word = std::none_of(first, end, [](const DrawnCharacter& c) {
        return draws_nothing(c) || is_of_type(c, U_END_PUNCTUATION);
    });
    auto last = end;
    while (is_word && last != first && is_of_type(*std::prev(last), U_START_PUNCTUATION))
        --last;
    std::rotate(first, last, end);
}

// Where words that run to the left stand on a line with others that run to the right, PDFium lists
// them from left to right, each with its letters in order.
void order_words(std::vector<DrawnCharacter>& characters, const Matrix& matrix) {
    std::vector<std::vector<DrawnCharacter>> parts;  // words, and what is between them
    int forwards = 0;
    const DrawnCharacter* last = nullptr;  // the first letter of the word before
    for (const DrawnCharacter& character : characters) {
        const bool is_gap = draws_nothing(character);
        if (parts.empty() || is_gap != draws_nothing(parts.back().front())) {
            parts.emplace_back();
            if (is_right_to_left(character.code)) {
                if (last)
                    forwards += place_of(character, matrix) > place_of(*last, matrix) ? 1 : -1;
                last = &character;
            }
        }
        parts.back().push_back(character);
    }
    if (forwards <= 0) return;
    characters.clear();
    for (std::vector<DrawnCharacter>& part : std::views::reverse(parts)) {
        // The full stop stands on their left.
        const auto word = std::ranges::find_if(
            part, [](const DrawnCharacter& c) { return is_right_to_left(c.code); });
        if (word != part.end() && place_of(part.front(), matrix) < place_of(*word, matrix))
            std::rotate(part.begin(), word, part.end());
        characters.insert(characters.end(), part.begin(), part.end());
    }
}

// PDFium takes all lines for drawn from left to right, and turns round what was drawn in the order
// in which it is read.
void put_in_reading_order(std::vector<DrawnCharacter>& characters, const Matrix& matrix) {
    int forwards = 0;
    for (std::size_t i = 1; i < characters.size(); ++i) {
        const DrawnCharacter& one = characters[i - 1];
        const DrawnCharacter& next = characters[i];
        if (!is_right_to_left(one.code) || !is_right_to_left(next.code)) continue;
        if (place_of(next, matrix) > place_of(one, matrix)) ++forwards;
        if (place_of(next, matrix) < place_of(one, matrix)) --forwards;
    }
    if (forwards > 0) std::ranges::reverse(characters);
    order_words(characters, matrix);
    order_ligatures(characters, forwards <= 0);
    std::u32string text;
    for (const DrawnCharacter& character : characters)
        text += character.code;
    const bool runs_left = reads_right_to_left(text);
    for (auto first = characters.begin(); first != characters.end();) {
        auto end = first;
        while (end != characters.end() && !is_right_to_left(end->code))
            ++end;
        while (end != first && draws_nothing(*std::prev(end)))
            --end;
        if (end - first > 1) order_foreign_words(first, end, matrix);
        if (runs_left) order_brackets(first, end);
        first = end == characters.end() ? end : std::next(end);
    }
}

// White space has boxes without height, or none at all: it gets that of its neighbours, so that a
// marked text has no holes. The fonts that recognition lays over a scan draw nothing anywhere.
void fill_empty_boxes(std::vector<DrawnCharacter>& characters, const Matrix& matrix) {
    constexpr double thinnest = 0.05;
    const bool upright = runs_upright(matrix);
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
        } else if (upright) {
            box.bottom = neighbour.bottom;
            box.top = neighbour.top;
        } else {
            box.left = neighbour.left;
            box.right = neighbour.right;
        }
    }
}

}  // namespace

bool draws_nothing(const DrawnCharacter& character) {
    return is_white_space(character.code);
}

void put_in_order(std::vector<DrawnCharacter>& characters, const Matrix& matrix) {
    join_surrogates(characters);
    split_ligatures(characters, matrix);
    put_in_reading_order(characters, matrix);
    fill_empty_boxes(characters, matrix);
}

}  // namespace orvan::pdf
