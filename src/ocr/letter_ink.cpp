#include "letter_ink.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

#include "base/fonts/dejavu.h"

namespace orvan::ocr {

namespace {

constexpr float faintest = 0.3F;  // paper has a grain

// Along the way from the paper's colour to the ink's.
float ink_at(const Image& picture, std::int64_t x, std::int64_t y, const WordColours& colours) {
    if (x < 0 || y < 0 || x >= picture.width || y >= picture.height) return 0;
    const std::uint8_t* pixel =
        picture.pixels.data() + 3 * static_cast<std::size_t>(y * picture.width + x);
    float way = 0, length = 0;
    for (std::size_t i = 0; i < 3; ++i) {
        const auto whole = static_cast<float>(colours.ink[i] - colours.paper[i]);
        way += whole * static_cast<float>(pixel[i] - colours.paper[i]);
        length += whole * whole;
    }
    const float share = length > 0 ? way / length : 0;
    return share < faintest ? 0 : std::min(share, 1.0F);
}

bool is_blank(const Ink& ink, std::size_t column) {
    const auto begin = ink.values.begin() + static_cast<std::ptrdiff_t>(column * ink.height);
    return std::accumulate(begin, begin + static_cast<std::ptrdiff_t>(ink.height), 0.0F) < 0.5F;
}

ByteView program_of(Face face) {
    if (face.has_serifs) return face.is_bold ? fonts::dejavu_serif_bold() : fonts::dejavu_serif();
    return face.is_bold ? fonts::dejavu_sans_bold() : fonts::dejavu_sans();
}

}  // namespace

Ink ink_of_word(const Image& picture, const Word& word, const WordColours& colours, InkRows rows,
                int shift) {
    constexpr int margin = 2;
    const auto left = static_cast<std::int64_t>(std::floor(word.box.x0)) - margin;
    const auto right = static_cast<std::int64_t>(std::ceil(word.box.x1)) + margin;
    Ink ink{rows.height(), {}};
    for (std::int64_t x = left; x < right; ++x) {
        const float along = static_cast<float>(x) - word.box.x0;
        const std::int64_t baseline = std::lround(word.baseline + word.line.slope * along) + shift;
        for (std::int64_t y = baseline - rows.above; y < baseline + rows.below; ++y)
            ink.values.push_back(ink_at(picture, x, y, colours));
    }
    return ink;
}

float likeness(const Ink& ink, std::size_t x, const Ink& letter) {
    // The squares of what is left without the letter and with it, taken from each other. Several
    // sums at once, which processors add up side by side.
    std::array<float, 8> sums{};
    const float* below = ink.values.data() + x * ink.height;
    const float* drawn = letter.values.data();
    const std::size_t size = std::min(letter.values.size(), ink.values.size() - x * ink.height);
    std::size_t i = 0;
    for (; i + sums.size() <= size; i += sums.size()) {
        for (std::size_t k = 0; k < sums.size(); ++k)
            sums[k] += drawn[i + k] * (2 * below[i + k] - drawn[i + k]);
    }
    for (; i < size; ++i)
        sums[0] += drawn[i] * (2 * below[i] - drawn[i]);
    return std::accumulate(sums.begin(), sums.end(), 0.0F);
}

Ink without_margins(const Ink& ink) {
    std::size_t begin = 0, end = ink.width();
    while (begin < end && is_blank(ink, begin))
        ++begin;
    while (end > begin && is_blank(ink, end - 1))
        --end;
    const auto column = [&](std::size_t at) {
        return ink.values.begin() + static_cast<std::ptrdiff_t>(at * ink.height);
    };
    return {ink.height, {column(begin), column(end)}};
}

DrawnLetters::DrawnLetters(Face face, double size, double stretch, InkRows rows)
    : face_(program_of(face)), rows_(rows) {
    FT_Set_Char_Size(face_.get(), 0, std::lround(64 * size), 72, 72);
    FT_Matrix matrix{std::lround(65536 * stretch), 0, 0, 65536};
    FT_Set_Transform(face_.get(), &matrix, nullptr);
}

const Ink& DrawnLetters::letter(char32_t letter) {
    const auto [known, is_new] = letters_.try_emplace(letter, Ink{rows_.height(), {}});
    Ink& ink = known->second;
    if (!is_new) return ink;
    const FT_UInt glyph = face_.glyph_by_character(letter);
    if (glyph == 0 || FT_Load_Glyph(face_.get(), glyph, FT_LOAD_RENDER | FT_LOAD_NO_HINTING) != 0)
        return ink;
    const FT_GlyphSlot slot = face_.get()->glyph;
    const FT_Bitmap& bitmap = slot->bitmap;
    for (unsigned x = 0; x < bitmap.width; ++x) {
        for (int row = 0; row < rows_.above + rows_.below; ++row) {
            const int y = row - rows_.above + slot->bitmap_top;
            const bool is_inside = y >= 0 && y < static_cast<int>(bitmap.rows);
            ink.values.push_back(
                is_inside
                    ? static_cast<float>(bitmap.buffer[y * bitmap.pitch + static_cast<int>(x)]) /
                          255
                    : 0);
        }
    }
    ink = without_margins(ink);
    return ink;
}

}  // namespace orvan::ocr
