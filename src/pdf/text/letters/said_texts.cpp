/*
 * Replaces what a page draws by what its /ActualText says, keeping the places of the drawn
 * characters. said_of has to see an object first: it stores the text of its marks, which silence
 * and say look up. silence then takes those marks off, and once the characters are read, say
 * matches the stored letters with them. The text is a copy and the mark only a key to it, so say
 * still works after the mark is removed.
 */
#include "said_texts.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "base/unicode.h"
#include "folding.h"
#include "pdf/text/page_model.h"
#include "pdf/text/search/word_matching.h"
#include "pdfobj/text_string.h"

namespace orvan::pdf {

namespace {

std::u32string text_of(FPDF_PAGEOBJECTMARK mark) {
    constexpr const char* key = "ActualText";
    unsigned long size = 0;
    if (!FPDFPageObjMark_GetParamBlobValue(mark, key, nullptr, 0, &size) || size == 0) return {};
    std::string text(size, '\0');
    FPDFPageObjMark_GetParamBlobValue(mark, key, reinterpret_cast<unsigned char*>(text.data()),
                                      size, &size);
    std::u32string letters = code_points(pdfobj::decode_text(text));
    // This must come before control characters are erased: tabs and line breaks are both, and
    // would vanish instead of leaving a blank.
    std::ranges::replace_if(letters, is_white_space, U' ');
    std::erase_if(letters, [](char32_t letter) {
        return u_charType(static_cast<UChar32>(letter)) == U_CONTROL_CHAR;
    });
    // Leaders of dots read as a tab: people see the dots.
    return letters.find_first_not_of(U' ') == letters.npos ? std::u32string() : letters;
}

// A drawn character and which of the texts it stands in.
struct DrawnPlace {
    const DrawnCharacter* drawn;
    std::size_t text;
};

// What stands from `first` to `last` as one letter. What is not drawn goes with its neighbour,
// whatever becomes of that.
void add(char32_t letter, const std::vector<DrawnPlace>& places, std::size_t first,
         std::size_t last, std::vector<std::vector<DrawnCharacter>>& result) {
    // An empty range means that nothing is drawn for the letter. It then copies the character
    // before it, or the first one at the very start, so `places` must not be empty.
    const bool is_drawn = first < last;
    const DrawnPlace& place = places[is_drawn || first == 0 ? first : first - 1];
    DrawnCharacter character = *place.drawn;
    character.code = letter;
    const Point& origin = character.origin;
    if (!is_drawn && draws_nothing(character))
        character.advance = {origin.x, origin.y, origin.x, origin.y};
    // Only characters of the same text are united: a letter cannot span two texts, and goes to the
    // one where its range begins.
    for (std::size_t i = first + 1; i < last && places[i].text == place.text; ++i) {
        character.box = united(character.box, places[i].drawn->box);
        character.advance = united(character.advance, places[i].drawn->advance);
    }
    result[place.text].push_back(character);
}

}  // namespace

FPDF_PAGEOBJECTMARK SaidTexts::said_of(FPDF_PAGEOBJECT object, FPDF_PAGEOBJECTMARK outer) {
    const int count = FPDFPageObj_CountMarks(object);
    for (int i = 0; i < count; ++i) {
        // All are looked at: they have to be silenced.
        FPDF_PAGEOBJECTMARK mark = FPDFPageObj_GetMark(object, static_cast<unsigned long>(i));
        const auto [said, is_new_mark] = said_.try_emplace(mark);
        if (is_new_mark) said->second = text_of(mark);
        if (!outer && !said->second.empty()) outer = mark;
    }
    return outer;
}

void SaidTexts::silence(FPDF_PAGEOBJECT text) const {
    // Counts down, as removing a mark shifts the indices of those behind it.
    for (int i = FPDFPageObj_CountMarks(text); i-- > 0;) {
        FPDF_PAGEOBJECTMARK mark = FPDFPageObj_GetMark(text, static_cast<unsigned long>(i));
        const auto said = said_.find(mark);
        if (said != said_.end() && !said->second.empty()) FPDFPageObj_RemoveMark(text, mark);
    }
}

void SaidTexts::say(FPDF_PAGEOBJECTMARK said,
                    const std::vector<std::vector<DrawnCharacter>*>& texts) const {
    const std::u32string& letters = said_.at(said);
    std::u32string drawn;
    std::vector<DrawnPlace> places;
    for (std::size_t text = 0; text < texts.size(); ++text) {
        for (const DrawnCharacter& character : *texts[text]) {
            places.push_back({&character, text});
            drawn += character.code;
        }
    }
    if (places.empty()) return;
    // `places` points into the texts, so the new characters are gathered apart and moved in only
    // at the end.
    std::vector<std::vector<DrawnCharacter>> result(texts.size());
    const std::vector<std::size_t> same = match_words(drawn, letters);
    std::size_t next = 0;  // of what is drawn
    for (std::size_t begin = 0, end = 0; begin < letters.size(); begin = end) {
        end = begin + 1;
        if (same[begin] != is_new) {
            next = same[begin] + 1;
            add(letters[begin], places, same[begin], next, result);
            continue;
        }
        while (end < letters.size() && same[end] == is_new)
            ++end;
        // Letters that are drawn as something else share the room of that.
        const std::size_t until = end < letters.size() ? same[end] : places.size();
        // `next` is just behind the last matched character, so the subtraction relies on matches
        // that ascend. Drawn characters left between two matched letters get no letter and drop
        // out.
        const std::size_t count = end - begin, others = until - next;
        // Starts round down and ends round up, so each letter gets at least one character if there
        // are others. Two letters over three characters take 0 to 2 and 1 to 3, sharing the middle
        // one. With no others both ends equal `next`, and add treats the letter as not drawn.
        for (std::size_t i = 0; i < count; ++i)
            add(letters[begin + i], places, next + i * others / count,
                next + ((i + 1) * others + count - 1) / count, result);
    }
    for (std::size_t text = 0; text < texts.size(); ++text)
        *texts[text] = std::move(result[text]);
}

}  // namespace orvan::pdf
