/*
 * Recovers text from areas that were taken for photographs. First only_photographs redraws those
 * areas dark on white, on a page that is blank elsewhere, so that words can be looked for again.
 * Then add_words_of_photographs merges what was found there into the words already known. It needs
 * the same photographs and the picture that the first step returned, as it checks there whether a
 * word has blank ground around it.
 */
#include "photographs.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cstdlib>
#include <span>

#include "base/unicode.h"
#include "word_colours.h"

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

// Not symmetrical: the middle of b has to lie within the height of a, so a tall a accepts more
// than a low one.
bool are_in_one_row(const PixelBox& a, const PixelBox& b) {
    const float middle = (b.y0 + b.y1) / 2;
    return middle > a.y0 && middle < a.y1;
}

// Most of a short piece of a row is ground, whatever its colour. What differs from it is drawn
// dark.
void draw_ink(std::span<const std::uint8_t> row, std::uint8_t* out) {
    const int ground = middle_of(to_bytes(row));
    // At least 128, so the division never meets zero. With ground 40, grey 255 becomes 255 - 255 *
    // 215 / 215 = 0, and grey 40 becomes 255.
    const int most = std::max(ground, 255 - ground);
    for (const std::uint8_t grey : row)
        *out++ = static_cast<std::uint8_t>(255 - 255 * std::abs(grey - ground) / most);
}

// Leaves and faces are read as words too, but these have no blank ground around them.
bool is_text(const Word& word, const Image& ink) {
    constexpr float near = 3;  // pixels
    constexpr std::uint8_t blank = 160;
    const std::vector<Colour> ground =
        colours_in(area_around(word.box, near + 1, ink), ink, area_around(word.box, near, ink));
    const auto inked =
        std::ranges::count_if(ground, [](const Colour& colour) { return colour.front() < blank; });
    // Of 200 samples 4 may be dark, but not 5.
    return 50 * inked <= std::ssize(ground) &&  // a speck is no leaf
           std::ranges::any_of(code_points(word.text),
                               [](char32_t c) { return u_isalnum(static_cast<UChar32>(c)) != 0; });
}

}  // namespace

Image only_photographs(const Image& picture, const std::vector<PixelBox>& photographs,
                       double pixels_per_inch) {
    // Pieces of an inch at most, each with a ground of its own: at 300 pixels to the inch, a row
    // of 700 falls into 300, 300 and 100. Below 1 the loop over x would not advance.
    const auto longest = static_cast<std::int64_t>(std::max(pixels_per_inch, 1.0));
    Image out{picture.width, picture.height, 1, Bytes(picture.pixels.size(), 255)};
    for (const PixelBox& box : photographs) {
        const auto [left, top, right, bottom] = area_around(box, 0, picture);
        for (std::int64_t y = top; y < bottom; ++y) {
            for (std::int64_t x = left; x < right; x += longest) {
                const auto at = static_cast<std::size_t>(y * picture.width + x);
                const auto length = static_cast<std::size_t>(std::min(longest, right - x));
                draw_ink(std::span(picture.pixels).subspan(at, length), &out.pixels[at]);
            }
        }
    }
    return out;
}

void add_words_of_photographs(std::vector<Word>& words, const std::vector<PixelBox>& photographs,
                              const Image& ink, const std::vector<Word>& found) {
    // Taken before anything is inserted, so found words are compared with the earlier ones and not
    // with each other.
    const std::vector<Word> known = words;
    for (const Word& word : found) {
        const bool is_whole = std::ranges::any_of(
            photographs, [&](const PixelBox& box) { return lies_whole_in(box, word.box); });
        const bool is_known = std::ranges::any_of(known, [&](const Word& other) {
            // Both ways round: of the spans 0 to 100 and 5 to 15, only the first holds the other's
            // middle.
            return holds_middle_of(other.box, word.box) || holds_middle_of(word.box, other.box);
        });
        if (!is_whole || is_known || !is_text(word, ink)) continue;
        // Behind what stands before it in its row.
        const auto before = std::find_if(words.rbegin(), words.rend(), [&](const Word& other) {
            return other.box.x1 <= word.box.x0 && are_in_one_row(other.box, word.box);
        });
        // The base of a reverse iterator is the position right behind its element. Words inserted
        // earlier are searched too, so a second new word can follow the first one in its row.
        words.insert(before == words.rend() ? words.end() : before.base(), word);
    }
}

}  // namespace orvan::ocr
