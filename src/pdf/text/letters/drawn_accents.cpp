#include <cmath>
#include <optional>
#include <string_view>

#include "base/text_order.h"
#include "folding.h"
#include "pdf/text/page_model.h"
#include "word_gaps.h"

namespace orvan::pdf {

namespace {

// The sign that goes with a letter, for one that stands alone. 0 for any other character.
char32_t accent_of(char32_t c) {
    constexpr std::u32string_view alone = U"`´^ˆ~˜¯˘˙¨°˚˝ˇ¸";
    constexpr std::u32string_view signs =
        U"\u0300\u0301\u0302\u0302\u0303\u0303\u0304\u0306\u0307\u0308\u030A\u030A\u030B\u030C"
        U"\u0327";
    const std::size_t accent = alone.find(c);
    return accent == alone.npos ? 0 : signs[accent];
}

// The letter without a dot is only there to carry another sign.
char32_t letter_below(char32_t c) {
    return c == U'ı' ? U'i' : c == U'ȷ' ? U'j' : c;
}

// Whether one of them is an accent that stands over or under the other.
bool are_one_letter(const DrawnLetter& accent, const DrawnLetter& letter) {
    const char32_t sign = accent_of(accent.character().code);
    if (sign == 0) return false;
    const Rect &over = accent.character().box, &under = letter.character().box;
    const double middle = (over.left + over.right) / 2;
    return middle > under.left && middle < under.right &&
           composed(std::u32string{letter_below(letter.character().code), sign}).size() == 1;
}

// Each glyph still has a character, in the order in which they are drawn: the first one reads as
// the letter, and the other one as what stands over it.
void join(DrawnCharacter& one, DrawnCharacter& other) {
    const bool is_accent_first = accent_of(one.code) != 0;
    DrawnCharacter letter = is_accent_first ? other : one;
    const char32_t sign = accent_of(is_accent_first ? one.code : other.code);
    letter.box = united(one.box, other.box);
    one = other = letter;
    one.code = letter_below(letter.code);
    other.code = sign;
}

// Fonts that have no low quotation mark lend the high one, which is drawn lower: it stands on the
// line of the word behind it.
void name_low_mark(const DrawnLetter& place, const DrawnCharacter& next) {
    DrawnCharacter& mark = place.character();
    const double size = place.size();
    const double drop = next.origin.y - mark.origin.y;
    const bool is_low = (mark.code == U'”' || mark.code == U'’') && drop > 0.3 * size &&
                        drop < 0.8 * size &&
                        std::abs(next.advance.left - mark.advance.right) < 0.2 * size;
    if (!is_low) return;
    mark.code = mark.code == U'”' ? U'„' : U'‚';
    mark.origin.y = next.origin.y;
    mark.advance.bottom += drop;
    mark.advance.top += drop;
}

}  // namespace

void join_accents(std::vector<DrawnText>& texts) {
    std::optional<DrawnLetter> last;
    for (DrawnText& text : texts) {
        for (std::size_t i = 0; i < text.characters.size(); ++i) {
            if (draws_nothing(text.characters[i])) continue;
            const DrawnLetter place{&text, i};
            if (last && last->text->object.direction != text.object.direction) last.reset();
            if (last) name_low_mark(*last, place.character());
            if (last && (are_one_letter(*last, place) || are_one_letter(place, *last)))
                join(last->character(), place.character());
            last = place;
        }
    }
}

}  // namespace orvan::pdf
