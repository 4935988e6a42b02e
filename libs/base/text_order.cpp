#include "text_order.h"

#include <unicode/normalizer2.h>
#include <unicode/ubidi.h>
#include <unicode/unistr.h>
#include <unicode/ushape.h>

#include <algorithm>
#include <memory>

namespace orvan {

namespace {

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

bool is_right_to_left(char32_t c) {
    const UCharDirection direction = u_charDirection(static_cast<UChar32>(c));
    return direction == U_RIGHT_TO_LEFT || direction == U_RIGHT_TO_LEFT_ARABIC;
}

UBiDiLevel level_of(std::optional<bool> right_to_left) {
    return right_to_left ? UBiDiLevel{*right_to_left} : UBIDI_DEFAULT_LTR;
}

icu::UnicodeString with_joined_letters(const icu::UnicodeString& text) {
    UErrorCode error = U_ZERO_ERROR;
    icu::UnicodeString shaped;
    const std::int32_t room = text.length() * 2 + 1;
    const std::int32_t length =
        u_shapeArabic(text.getBuffer(), text.length(), shaped.getBuffer(room), room,
                      U_SHAPE_LETTERS_SHAPE | U_SHAPE_LENGTH_GROW_SHRINK, &error);
    shaped.releaseBuffer(U_SUCCESS(error) ? length : 0);
    return U_SUCCESS(error) ? shaped : text;
}

}  // namespace

std::u32string visual_order(std::u32string_view line, std::optional<bool> right_to_left) {
    if (!right_to_left.value_or(false) && std::ranges::none_of(line, is_right_to_left))
        return std::u32string(line);
    const icu::UnicodeString text = with_joined_letters(icu_text(line));
    const std::unique_ptr<UBiDi, decltype(&ubidi_close)> bidi(ubidi_open(), ubidi_close);
    UErrorCode error = U_ZERO_ERROR;
    ubidi_setPara(bidi.get(), text.getBuffer(), text.length(), level_of(right_to_left), nullptr,
                  &error);
    icu::UnicodeString ordered;
    const std::int32_t room = text.length() + 1;
    const std::int32_t length =
        ubidi_writeReordered(bidi.get(), ordered.getBuffer(room), room,
                             UBIDI_DO_MIRRORING | UBIDI_REMOVE_BIDI_CONTROLS, &error);
    ordered.releaseBuffer(U_SUCCESS(error) ? length : 0);
    return U_SUCCESS(error) ? from_icu(ordered) : std::u32string(line);
}

std::vector<DirectedPart> directed_parts(std::u32string_view line,
                                         std::optional<bool> right_to_left) {
    if (!right_to_left.value_or(false) && std::ranges::none_of(line, is_right_to_left))
        return {{0, line.size(), false}};
    const icu::UnicodeString text = icu_text(line);
    const std::unique_ptr<UBiDi, decltype(&ubidi_close)> bidi(ubidi_open(), ubidi_close);
    UErrorCode error = U_ZERO_ERROR;
    ubidi_setPara(bidi.get(), text.getBuffer(), text.length(), level_of(right_to_left), nullptr,
                  &error);
    const std::int32_t count = ubidi_countRuns(bidi.get(), &error);
    if (U_FAILURE(error)) return {{0, line.size(), false}};
    std::vector<DirectedPart> parts;
    for (std::int32_t i = 0; i < count; ++i) {
        std::int32_t start = 0;
        std::int32_t length = 0;
        const bool runs_left = ubidi_getVisualRun(bidi.get(), i, &start, &length) == UBIDI_RTL;
        const auto begin = static_cast<std::size_t>(text.countChar32(0, start));
        const auto size = static_cast<std::size_t>(text.countChar32(start, length));
        parts.push_back({begin, begin + size, runs_left});
    }
    return parts;
}

std::vector<std::size_t> places_on_line(std::u32string_view line, bool right_to_left) {
    std::vector<std::size_t> places;
    for (const DirectedPart& part : directed_parts(line, right_to_left)) {
        for (std::size_t i = part.begin; i < part.end; ++i)
            places.push_back(part.runs_left ? part.begin + part.end - 1 - i : i);
    }
    return places;
}

char32_t mirrored(char32_t character) {
    return static_cast<char32_t>(u_charMirror(static_cast<UChar32>(character)));
}

std::u32string without_joining(char32_t c) {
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

std::u32string composed(std::u32string_view text) {
    UErrorCode error = U_ZERO_ERROR;
    const icu::Normalizer2* composer = icu::Normalizer2::getNFCInstance(error);
    if (U_FAILURE(error)) return std::u32string(text);
    const icu::UnicodeString result = composer->normalize(icu_text(text), error);
    return U_SUCCESS(error) ? from_icu(result) : std::u32string(text);
}

}  // namespace orvan
