#include "letter_ink.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

#include "base/fonts/dejavu.h"
#include "pdfobj/fonts/system_fonts.h"

namespace orvan::ocr {

namespace {

// A quarter of each neighbour's ink, and half of its own.
void mix_neighbours(std::vector<float>& ink, std::size_t step) {
    std::vector<float> out(ink.size());
    for (std::size_t i = 0; i < ink.size(); ++i) {
        const float before = i >= step ? ink[i - step] : 0;
        const float behind = i + step < ink.size() ? ink[i + step] : 0;
        out[i] = (before + 2 * ink[i] + behind) / 4;
    }
    ink = std::move(out);
}

}  // namespace

Ink ink_of_word(const Image& picture, const Word& word, const WordColours& colours, InkRows rows) {
    const auto begin = static_cast<std::int64_t>(std::floor(word.box.x0)) - ink_margin;
    const auto end = static_cast<std::int64_t>(std::ceil(word.box.x1)) + ink_margin;
    const auto [left, top, right, bottom] = area_around(word.box, word_margin, picture);
    Ink ink{rows.height(), {}};
    for (std::int64_t x = begin; x < end; ++x) {
        const float along = static_cast<float>(x) - word.box.x0;
        const std::int64_t baseline = std::lround(word.baseline + word.line.slope * along);
        for (std::int64_t y = baseline - rows.above; y < baseline + rows.below; ++y) {
            const bool is_inside = x >= left && x < right && y >= top && y < bottom;
            ink.values.push_back(is_inside ? ink_in(colour_at(picture, x, y), colours) : 0);
        }
    }
    return ink;
}

float overlap(const Ink& ink, std::ptrdiff_t at, const Ink& letter) {
    // Several sums at once, which processors add up side by side.
    std::array<float, 8> sums{};
    const std::ptrdiff_t end = std::min(std::ssize(letter.values), std::ssize(ink.values) - at);
    std::ptrdiff_t i = std::max<std::ptrdiff_t>(-at, 0);
    const float* below = ink.values.data();
    const float* drawn = letter.values.data();
    for (; i + std::ssize(sums) <= end; i += std::ssize(sums)) {
        for (std::size_t k = 0; k < sums.size(); ++k)
            sums[k] += drawn[i + static_cast<std::ptrdiff_t>(k)] *
                       below[at + i + static_cast<std::ptrdiff_t>(k)];
    }
    for (; i < end; ++i)
        sums[0] += drawn[i] * below[at + i];
    return std::accumulate(sums.begin(), sums.end(), 0.0F);
}

float likeness(const Ink& ink, std::ptrdiff_t at, const Ink& letter) {
    // The squares of what is left without the letter and with it, taken from each other.
    return 2 * overlap(ink, at, letter) - overlap(letter, 0, letter);
}

const std::vector<Bytes>& usual_typefaces() {
    static const std::vector<Bytes> programs = [] {
        std::vector<Bytes> found;
        for (const char* family : {"Times New Roman", "Arial", "Calibri", "Cambria", "Courier New",
                                   "Arial Narrow", "Palatino Linotype", "Century Schoolbook"}) {
            for (const bool is_bold : {false, true}) {
                if (const auto face = pdfobj::replacement_for(family, is_bold, false))
                    found.push_back(pdfobj::font_program(face->file));
            }
        }
        for (const ByteView own : {fonts::dejavu_sans(), fonts::dejavu_sans_bold(),
                                   fonts::dejavu_serif(), fonts::dejavu_serif_bold()})
            found.push_back(to_bytes(own));
        return found;
    }();
    return programs;
}

DrawnLetters::DrawnLetters(ByteView typeface, double size, InkRows rows)
    : face_(typeface), size_(size), rows_(rows) {
    FT_Set_Char_Size(face_.get(), 0, std::lround(64 * size), 72, 72);
}

std::vector<double> DrawnLetters::places_of(const std::u32string& letters) const {
    std::vector<double> places;
    double pen = 0, end = 0, first = 0;
    const double scale = size_ / face_.get()->units_per_EM;
    for (const char32_t letter : letters) {
        FT_Load_Glyph(face_.get(), face_.glyph_by_character(letter), FT_LOAD_NO_SCALE);
        const FT_Glyph_Metrics& metrics = face_.get()->glyph->metrics;
        const double begin = pen + static_cast<double>(metrics.horiBearingX) * scale;
        if (places.empty()) first = begin;
        places.push_back(begin - first);
        end = begin + static_cast<double>(metrics.width) * scale;
        pen += static_cast<double>(metrics.horiAdvance) * scale;
    }
    places.push_back(end - first);
    return places;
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
    const int width = static_cast<int>(bitmap.width);
    constexpr int margin = 1;
    for (int x = -margin; x < width + margin; ++x) {
        for (int row = 0; row < rows_.height(); ++row) {
            const int y = row - rows_.above + slot->bitmap_top;
            const bool is_inside =
                x >= 0 && x < width && y >= 0 && y < static_cast<int>(bitmap.rows);
            ink.values.push_back(
                is_inside ? static_cast<float>(bitmap.buffer[y * bitmap.pitch + x]) / 255 : 0);
        }
    }
    mix_neighbours(ink.values, 1);
    mix_neighbours(ink.values, static_cast<std::size_t>(ink.height));
    return ink;
}

}  // namespace orvan::ocr
