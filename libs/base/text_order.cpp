/*
 * Puts lines of mixed direction into the order in which they are seen, and back into reading
 * order, with ICU's bidirectional algorithm. visual_order returns new text, while the functions
 * for parts and places return indices into the caller's line. Those for pages first run the line
 * through kinds_of, which changes characters but keeps their number, so the indices stay valid.
 * When ICU reports an error, text comes back as it was, and order_parts gives the whole line as
 * one part that runs to the right.
 */
#include "text_order.h"

#include <unicode/normalizer2.h>
#include <unicode/ubidi.h>
#include <unicode/unistr.h>
#include <unicode/ushape.h>

#include <algorithm>
#include <memory>

namespace orvan {

namespace {

// Characters above U+FFFF take two units in the result, so its indices are not those of the line.
icu::UnicodeString icu_text(std::u32string_view text) {
    return icu::UnicodeString::fromUTF32(reinterpret_cast<const UChar32*>(text.data()),
                                         static_cast<std::int32_t>(text.size()));
}

std::u32string from_icu(const icu::UnicodeString& text) {
    std::u32string out;
    for (std::int32_t i = 0; i < text.length(); i = text.moveIndex32(i, 1))
        out += static_cast<char32_t>(text.char32At(i));
    return out;
}

// true gives level 1, which runs to the left, and false level 0. Without a value ICU goes by the
// first strong letter, and from left to right where there is none.
UBiDiLevel level_of(std::optional<bool> right_to_left) {
    return right_to_left ? UBiDiLevel{*right_to_left} : UBIDI_DEFAULT_LTR;
}

std::vector<DirectedPart> order_parts(std::u32string_view line, std::optional<bool> right_to_left) {
    // ubidi_setPara keeps a pointer to this text, so it has to outlive bidi.
    const icu::UnicodeString text = icu_text(line);
    const std::unique_ptr<UBiDi, decltype(&ubidi_close)> bidi(ubidi_open(), ubidi_close);
    UErrorCode error = U_ZERO_ERROR;
    ubidi_setPara(bidi.get(), text.getBuffer(), text.length(), level_of(right_to_left), nullptr,
                  &error);
    const std::int32_t count = ubidi_countRuns(bidi.get(), &error);
    // ICU functions do nothing once the error is set, so one check covers both calls.
    if (U_FAILURE(error)) return {{0, line.size(), false}};
    std::vector<DirectedPart> parts;
    for (std::int32_t i = 0; i < count; ++i) {
        std::int32_t start = 0;
        std::int32_t length = 0;
        const bool runs_left = ubidi_getVisualRun(bidi.get(), i, &start, &length) == UBIDI_RTL;
        // ICU counts in UTF-16 units; countChar32 turns these into characters of the line.
        const auto begin = static_cast<std::size_t>(text.countChar32(0, start));
        const auto size = static_cast<std::size_t>(text.countChar32(start, length));
        parts.push_back({begin, begin + size, runs_left});
    }
    return parts;
}

std::vector<std::size_t> places_in(const std::vector<DirectedPart>& parts) {
    std::vector<std::size_t> places;
    for (const DirectedPart& part : parts) {
        // A part from 3 to 6 that runs to the left gives 5, 4, 3.
        for (std::size_t i = part.begin; i < part.end; ++i)
            places.push_back(part.runs_left ? part.begin + part.end - 1 - i : i);
    }
    return places;
}

// The line with one sign for all characters that are put in order alike, whichever way it is read:
// letters that run to the left, figures, and foreign words with all that stands between them.
std::u32string kinds_of(std::u32string_view line) {
    constexpr char32_t leftward = 0x5D0, foreign = U'a', figure = U'1', sign = U'!';
    const auto is_letter = [](char32_t c) { return u_isalpha(static_cast<UChar32>(c)) != 0; };
    std::u32string kinds;
    for (const char32_t c : line) {
        const auto code = static_cast<UChar32>(c);
        // The test for leftward letters comes first, since Hebrew and Arabic letters are
        // alphabetic too and would count as foreign. Brackets become a plain sign, which keeps
        // ICU's own rules for pairs of brackets out of it.
        kinds += is_right_to_left(c)  ? leftward
                 : is_letter(c)       ? foreign
                 : u_isdigit(code)    ? figure
                 : u_isMirrored(code) ? sign
                                      : c;
    }
    // Goes through the stretches between leftward characters. Where one holds a foreign word, the
    // span from its first word or figure to its last becomes foreign: "PDF 1.5" turns into seven
    // letters and so stays in one piece. Stretches with figures and signs alone are left to ICU.
    for (std::size_t begin = 0, end = 0; begin < kinds.size(); begin = end + 1) {
        end = std::min(kinds.find(leftward, begin), kinds.size());
        const std::u32string_view stretch = std::u32string_view(kinds).substr(begin, end - begin);
        if (stretch.find(foreign) == stretch.npos) continue;
        std::size_t first = stretch.find_first_of(std::u32string_view(U"a1"));
        std::size_t last = stretch.find_last_of(std::u32string_view(U"a1"));
        // With the other bracket of a pair.
        int open = 0;
        // Counts brackets in the line itself, as kinds has the same sign for both of a pair. In "
        // foo (bar) " the span is 1 to 8 at first and holds just the opening one; open is 1, and
        // the span grows to the closing one at 9. "(foo) bar" grows to the front in the same way.
        for (std::size_t i = first; i <= last; ++i) {
            const char32_t c = line[begin + i];
            if (mirrored(c) != c) open += c < mirrored(c) ? 1 : -1;
        }
        if (open > 0) last = std::min(stretch.find(sign, last), stretch.size() - 1);
        if (open < 0) first = std::min(stretch.rfind(sign, first), first);
        std::fill(kinds.begin() + begin + first, kinds.begin() + begin + last + 1, foreign);
    }
    return kinds;
}

// Needs the letters in reading order, so it has to run before the line is reordered. Lam and alef
// may become one character, which makes the text shorter.
icu::UnicodeString with_joined_letters(const icu::UnicodeString& text) {
    UErrorCode error = U_ZERO_ERROR;
    icu::UnicodeString shaped;
    const std::int32_t room = text.length() * 2 + 1;
    const std::int32_t length =
        u_shapeArabic(text.getBuffer(), text.length(), shaped.getBuffer(room), room,
                      U_SHAPE_LETTERS_SHAPE | U_SHAPE_LENGTH_GROW_SHRINK, &error);
    // getBuffer has to be followed by releaseBuffer, even after an error.
    shaped.releaseBuffer(U_SUCCESS(error) ? length : 0);
    return U_SUCCESS(error) ? shaped : text;
}

}  // namespace

std::u32string visual_order(std::u32string_view line, std::optional<bool> right_to_left) {
    // A line that is read from right to left changes even without such letters: "abc." is seen as
    // ".abc".
    if (!right_to_left.value_or(false) && std::ranges::none_of(line, is_right_to_left))
        return std::u32string(line);
    const icu::UnicodeString text = with_joined_letters(icu_text(line));
    const std::unique_ptr<UBiDi, decltype(&ubidi_close)> bidi(ubidi_open(), ubidi_close);
    UErrorCode error = U_ZERO_ERROR;
    ubidi_setPara(bidi.get(), text.getBuffer(), text.length(), level_of(right_to_left), nullptr,
                  &error);
    icu::UnicodeString ordered;
    const std::int32_t room = text.length() + 1;
    // Brackets in leftward parts are swapped for their counterparts, and invisible direction
    // controls are dropped, so the result may be shorter than the line.
    const std::int32_t length =
        ubidi_writeReordered(bidi.get(), ordered.getBuffer(room), room,
                             UBIDI_DO_MIRRORING | UBIDI_REMOVE_BIDI_CONTROLS, &error);
    ordered.releaseBuffer(U_SUCCESS(error) ? length : 0);
    return U_SUCCESS(error) ? from_icu(ordered) : std::u32string(line);
}

std::vector<DirectedPart> directed_parts(std::u32string_view line) {
    if (std::ranges::none_of(line, is_right_to_left)) return {{0, line.size(), false}};
    return order_parts(line, std::nullopt);
}

std::vector<DirectedPart> parts_on_page(std::u32string_view line, bool right_to_left) {
    if (!right_to_left && std::ranges::none_of(line, is_right_to_left))
        return {{0, line.size(), false}};
    return order_parts(kinds_of(line), right_to_left);
}

std::vector<std::size_t> places_on_page(std::u32string_view line, bool right_to_left) {
    return places_in(parts_on_page(line, right_to_left));
}

std::vector<std::size_t> reading_order(std::u32string_view seen, bool right_to_left) {
    std::u32string kinds = kinds_of(seen);
    // Here it is enough to order the seen line once more, which turns its leftward parts back.
    if (!right_to_left) return places_in(order_parts(kinds, false));
    // Read from its right end, the line has its leftward words in reading order and just the
    // foreign parts turned round. Ordering that and undoing the reversal, in the list and in the
    // places, puts both right. With capitals for Hebrew, "abc DE" gives 5, 4, 3, 0, 1, 2: E, D,
    // the space, then abc.
    std::ranges::reverse(kinds);
    std::vector<std::size_t> order = places_in(order_parts(kinds, true));
    std::ranges::reverse(order);
    for (std::size_t& place : order)
        place = seen.size() - 1 - place;
    return order;
}

bool is_right_to_left(char32_t character) {
    constexpr struct {
        char32_t first, last;
    } scripts[] = {
        {0x590, 0x8FF}, {0xFB1D, 0xFDFF}, {0xFE70, 0xFEFF}, {0x10800, 0x10FFF}, {0x1E800, 0x1E95F},
    };
    // Numbers run to the right, with their signs.
    const bool is_of_number =
        (character >= 0x660 && character <= 0x66C) || (character >= 0x6F0 && character <= 0x6F9);
    return !is_of_number && std::ranges::any_of(scripts, [character](const auto& script) {
        return character >= script.first && character <= script.last;
    });
}

bool reads_right_to_left(std::u32string_view text) {
    std::size_t letters = 0;
    std::size_t leftward = 0;
    bool begins_leftward = false;
    for (const char32_t character : text) {
        const bool runs_left = is_right_to_left(character);
        if (!runs_left && !u_isUAlphabetic(static_cast<UChar32>(character))) continue;
        if (letters++ == 0) begins_leftward = runs_left;
        leftward += runs_left;
    }
    // On a tie the first letter decides. Without letters both sides are 0, and the answer is
    // false.
    return 2 * leftward == letters ? begins_leftward : 2 * leftward > letters;
}

char32_t mirrored(char32_t character) {
    return static_cast<char32_t>(u_charMirror(static_cast<UChar32>(character)));
}

std::u32string without_joining(char32_t c) {
    // Other characters must not go through NFKC, which would turn "²" into "2". One form may stand
    // for several letters: U+FEFB gives lam and alef.
    const bool is_joined = (c >= 0xFB50 && c <= 0xFDFF) || (c >= 0xFE70 && c <= 0xFEFC);
    UErrorCode error = U_ZERO_ERROR;
    const icu::Normalizer2* plain = is_joined ? icu::Normalizer2::getNFKCInstance(error) : nullptr;
    if (plain == nullptr) return std::u32string(1, c);
    const icu::UnicodeString text =
        plain->normalize(icu::UnicodeString(static_cast<UChar32>(c)), error);
    return U_SUCCESS(error) ? from_icu(text) : std::u32string(1, c);
}

bool joins_others(char32_t character) {
    const int type = u_getIntPropertyValue(static_cast<UChar32>(character), UCHAR_JOINING_TYPE);
    return type == U_JT_DUAL_JOINING || type == U_JT_RIGHT_JOINING || type == U_JT_JOIN_CAUSING;
}

bool is_mark(char32_t character) {
    return (U_GET_GC_MASK(static_cast<UChar32>(character)) & U_GC_M_MASK) != 0;
}

static std::u32string normalised(std::u32string_view text, const icu::Normalizer2* form,
                                 UErrorCode error) {
    // The error comes from fetching the form, which must not be used after a failure.
    if (U_FAILURE(error)) return std::u32string(text);
    const icu::UnicodeString result = form->normalize(icu_text(text), error);
    return U_SUCCESS(error) ? from_icu(result) : std::u32string(text);
}

std::u32string composed(std::u32string_view text) {
    UErrorCode error = U_ZERO_ERROR;
    const icu::Normalizer2* form = icu::Normalizer2::getNFCInstance(error);
    return normalised(text, form, error);
}

std::u32string decomposed(std::u32string_view text) {
    UErrorCode error = U_ZERO_ERROR;
    const icu::Normalizer2* form = icu::Normalizer2::getNFDInstance(error);
    return normalised(text, form, error);
}

}  // namespace orvan
