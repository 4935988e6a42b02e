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
    const UBiDiLevel level = right_to_left ? UBiDiLevel{*right_to_left} : UBIDI_DEFAULT_LTR;
    ubidi_setPara(bidi.get(), text.getBuffer(), text.length(), level, nullptr, &error);
    icu::UnicodeString ordered;
    const std::int32_t room = text.length() + 1;
    const std::int32_t length =
        ubidi_writeReordered(bidi.get(), ordered.getBuffer(room), room,
                             UBIDI_DO_MIRRORING | UBIDI_REMOVE_BIDI_CONTROLS, &error);
    ordered.releaseBuffer(U_SUCCESS(error) ? length : 0);
    return U_SUCCESS(error) ? from_icu(ordered) : std::u32string(line);
}

std::vector<DirectedPart> directed_parts(std::u32string_view line) {
    if (std::ranges::none_of(line, is_right_to_left)) return {{0, line.size(), false}};
    const icu::UnicodeString text = icu_text(line);
    const std::unique_ptr<UBiDi, decltype(&ubidi_close)> bidi(ubidi_open(), ubidi_close);
    UErrorCode error = U_ZERO_ERROR;
    ubidi_setPara(bidi.get(), text.getBuffer(), text.length(), UBIDI_DEFAULT_LTR, nullptr, &error);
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

bool is_mark(char32_t character) {
    return (U_GET_GC_MASK(static_cast<UChar32>(character)) & U_GC_M_MASK) != 0;
}

static std::u32string normalised(std::u32string_view text, const icu::Normalizer2* form,
                                 UErrorCode error) {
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
