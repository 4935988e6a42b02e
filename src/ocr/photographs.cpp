#include "photographs.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cstdlib>
#include <span>

#include "base/unicode.h"

namespace orvan::ocr {

namespace {

bool holds_middle_of(const PixelBox& box, const PixelBox& other) {
    const float x = (other.x0 + other.x1) / 2, y = (other.y0 + other.y1) / 2;
    return x >= box.x0 && x <= box.x1 && y >= box.y0 && y <= box.y1;
}

// What ends at the photograph's edge may have been cut there.
bool lies_whole_in(const PixelBox& photograph, const PixelBox& word) {
    constexpr float edge = 2;
    return word.x0 > photograph.x0 + edge && word.x1 < photograph.x1 - edge &&
           word.y0 > photograph.y0 + edge && word.y1 < photograph.y1 - edge;
}

bool are_in_one_row(const PixelBox& a, const PixelBox& b) {
    const float middle = (b.y0 + b.y1) / 2;
    return middle > a.y0 && middle < a.y1;
}

// Where an edge lies, on the picture.
std::size_t pixel(float at, std::uint32_t length) {
    return static_cast<std::size_t>(std::clamp(at, 0.0F, static_cast<float>(length)));
}

// Most of a short piece of a row is ground, whatever its colour. What differs from it is drawn
// dark.
void draw_ink(std::span<const std::uint8_t> row, std::uint8_t* out) {
    Bytes sorted(row.begin(), row.end());
    const auto middle = sorted.begin() + static_cast<std::ptrdiff_t>(sorted.size() / 2);
    std::ranges::nth_element(sorted, middle);
    const int ground = *middle;
    const int most = std::max(ground, 255 - ground);
    for (const std::uint8_t grey : row)
        *out++ = static_cast<std::uint8_t>(255 - 255 * std::abs(grey - ground) / most);
}

// Leaves and faces are read as words too, but these have no blank ground around them.
bool is_text(const Word& word, const Image& ink) {
    constexpr float near = 4;  // pixels
    constexpr std::uint8_t blank = 160;
    const std::size_t left = pixel(word.box.x0 - near, ink.width - 1);
    const std::size_t right = pixel(word.box.x1 + near, ink.width - 1);
    const std::size_t top = pixel(word.box.y0 - near, ink.height - 1);
    const std::size_t bottom = pixel(word.box.y1 + near, ink.height - 1);
    std::size_t inked = 0;
    const auto look = [&](std::size_t x, std::size_t y) {
        inked += ink.pixels[y * ink.width + x] < blank;
    };
    for (std::size_t x = left; x <= right; ++x) {
        look(x, top);
        look(x, bottom);
    }
    for (std::size_t y = top; y <= bottom; ++y) {
        look(left, y);
        look(right, y);
    }
    const std::size_t length = 2 * (right - left + bottom - top);
    return 50 * inked <= length &&  // a speck is no leaf
           std::ranges::any_of(code_points(word.text),
                               [](char32_t c) { return u_isalnum(static_cast<UChar32>(c)) != 0; });
}

}  // namespace

Image only_photographs(const Image& picture, const std::vector<PixelBox>& photographs,
                       double pixels_per_inch) {
    const auto longest = static_cast<std::size_t>(std::max(pixels_per_inch, 1.0));
    Image out{picture.width, picture.height, 1, Bytes(picture.pixels.size(), 255)};
    for (const PixelBox& box : photographs) {
        const std::size_t right = pixel(box.x1, picture.width);
        const std::size_t bottom = pixel(box.y1, picture.height);
        for (std::size_t y = pixel(box.y0, picture.height); y < bottom; ++y) {
            for (std::size_t x = pixel(box.x0, picture.width); x < right; x += longest) {
                const std::size_t at = y * picture.width + x;
                const std::size_t length = std::min(longest, right - x);
                draw_ink(std::span(picture.pixels).subspan(at, length), &out.pixels[at]);
            }
        }
    }
    return out;
}

void add_words_of_photographs(std::vector<Word>& words, const std::vector<PixelBox>& photographs,
                              const Image& ink, const std::vector<Word>& found) {
    const std::vector<Word> known = words;
    for (const Word& word : found) {
        const bool is_whole = std::ranges::any_of(
            photographs, [&](const PixelBox& box) { return lies_whole_in(box, word.box); });
        const bool is_known = std::ranges::any_of(known, [&](const Word& other) {
            return holds_middle_of(other.box, word.box) || holds_middle_of(word.box, other.box);
        });
        if (!is_whole || is_known || !is_text(word, ink)) continue;
        // Behind what stands before it in its row.
        const auto before = std::find_if(words.rbegin(), words.rend(), [&](const Word& other) {
            return other.box.x1 <= word.box.x0 && are_in_one_row(other.box, word.box);
        });
        words.insert(before == words.rend() ? words.end() : before.base(), word);
    }
}

}  // namespace orvan::ocr
