/*
 * Checks whether the letters that a page's text claims look like what its picture shows, and gives
 * back what people can read. Picture pixels and glyphs drawn by FreeType go through the same
 * `shape_of`, which leaves a grid of ink and a proportion, so that size drops out. `read_as_seen`
 * and `resembles_digit` take a shape from `seen_shape` and ask one shared `KnownLetters` how far
 * it is from given characters. That object draws a character when it is first asked for and keeps
 * its shapes.
 */
#include "letter_shapes.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <limits>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "base/fonts/dejavu.h"
#include "base/unicode.h"
#include "pdfobj/fonts/font_face.h"
#include "pixels.h"

namespace orvan::pdf {

namespace {

using morvel::PixelBox;
using morvel::PrintedLetter;

// The ink of a letter, whatever its size is.
struct LetterShape {
    static constexpr int side = 10;
    std::array<float, std::size_t{side} * side> ink{};
    // With the logarithm, twice as high and twice as wide are equally far from square: 0.69 and
    // -0.69.
    float slimness = 0;  // the logarithm of its height to its width
};

// Honest letters of usual type differ less from these than from any other letter, or hardly more.
float difference(const LetterShape& one, const LetterShape& other) {
    float sum = 0;
    for (std::size_t i = 0; i < one.ink.size(); ++i)
        sum += std::abs(one.ink[i] - other.ink[i]);
    // The mean over the cells does not depend on their number. A shape twice as slim as the other
    // adds 0.69 / 8, about 0.09, which nearly uses up `doubtful` in `read_as_seen`.
    return sum / static_cast<float>(one.ink.size()) + std::abs(one.slimness - other.slimness) / 8;
}

// `ink_at` goes from 0 to 1. None where there is no ink.
template <typename Ink>
std::optional<LetterShape> shape_of(int width, int height, const Ink& ink_at) {
    constexpr float faintest = 0.4F;
    constexpr int samples = 3;  // each way, for one number
    std::optional<PixelBox> all;
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            const PixelBox pixel{x, y, x, y};
            if (ink_at(x, y) > faintest) all = all ? all->united(pixel) : pixel;
        }
    }
    if (!all) return std::nullopt;
    LetterShape shape;
    shape.slimness = std::log(static_cast<float>(all->height()) / static_cast<float>(all->width()));
    constexpr int side = LetterShape::side * samples;
    for (int row = 0; row < side; ++row) {
        for (int column = 0; column < side; ++column) {
            // Spreads the 30 samples over a box of whatever size: where it is 12 wide, column 29
            // falls on 29 * 12 / 30 = 11, its last pixel; where it is 5 wide, six columns share a
            // pixel.
            const int x = all->left + column * all->width() / side;
            const int y = all->top + row * all->height() / side;
            const int part = row / samples * LetterShape::side + column / samples;
            shape.ink[static_cast<std::size_t>(part)] += ink_at(x, y) / (samples * samples);
        }
    }
    return shape;
}

// As the faces that the program carries draw it.
class KnownLetters {
  public:
    KnownLetters() {
        for (const ByteView program : {fonts::dejavu_sans(), fonts::dejavu_sans_bold(),
                                       fonts::dejavu_serif(), fonts::dejavu_serif_bold()}) {
            faces_.push_back(std::make_unique<pdfobj::FontFace>(program));
            constexpr int size = 40;  // in pixels
            FT_Set_Pixel_Sizes(faces_.back()->get(), 0, size);
        }
    }

    // From the one that looks most like it.
    float difference_from(const LetterShape& seen, char32_t letter) {
        // Stays this large for a character that none of the faces has. It then fails against the
        // others in `looks_like`, and its word is unread.
        float least = std::numeric_limits<float>::max();
        for (const LetterShape& shape : shapes_of(letter))
            least = std::min(least, difference(seen, shape));
        return least;
    }

  private:
    const std::vector<LetterShape>& shapes_of(char32_t letter) {
        // The entry exists before it is filled, so a character without a glyph keeps an empty list
        // and is not looked for again. A map does not move its entries when it grows, so the
        // returned reference stays good.
        const auto [known, is_new] = shapes_.try_emplace(letter);
        if (!is_new) return known->second;
        add(letter, 1, known->second);
        if (letter == U'a') add(U'\u0251', 1, known->second);  // as in italics
        if (letter == U'1') add(letter, 0.88, known->second);  // without a foot
        return known->second;
    }

    // `height` is the share of the rows that count, from the top: with 0.88, 25 of 29 rows go into
    // the shape.
    void add(char32_t letter, double height, std::vector<LetterShape>& shapes) const {
        for (const auto& face : faces_) {
            const FT_UInt glyph = face->glyph_by_character(letter);
            if (glyph == 0 || FT_Load_Glyph(face->get(), glyph, FT_LOAD_RENDER) != 0) continue;
            const FT_Bitmap& drawn = face->get()->glyph->bitmap;
            const auto shape =
                shape_of(static_cast<int>(drawn.width), static_cast<int>(drawn.rows * height),
                         [&](int x, int y) {
                             return static_cast<float>(drawn.buffer[y * drawn.pitch + x]) / 255;
                         });
            if (shape) shapes.push_back(*shape);
        }
    }

    std::vector<std::unique_ptr<pdfobj::FontFace>> faces_;
    std::map<char32_t, std::vector<LetterShape>> shapes_;
};

KnownLetters& known_letters() {
    static KnownLetters letters;
    return letters;
}

// Laid upright.
std::optional<LetterShape> seen_shape(const Image& picture, const PrintedLetter& letter) {
    constexpr int least_contrast = 32, beside = 2;
    const int width = static_cast<int>(picture.width), height = static_cast<int>(picture.height);
    const auto light = [&](int x, int y) {
        x = std::clamp(x, 0, width - 1), y = std::clamp(y, 0, height - 1);
        return lightness_at(picture, {x, y});
    };
    const int turns = letter.quarter_turns;
    const PixelBox seen = letter.box.intersected(area_of(picture));
    int darkest = 255, lightest = 0;
    // A box 450 wide gets a step of 1 + 450 / 200 = 3, and so 150 points across.
    const int step = 1 + std::max(seen.width(), seen.height()) / 200;  // fonts can say any size
    for (int y = seen.top; y <= seen.bottom; y += step) {
        for (int x = seen.left; x <= seen.right; x += step) {
            darkest = std::min(darkest, light(x, y));
            lightest = std::max(lightest, light(x, y));
        }
    }
    // Too even for a letter to be seen. This also keeps the divisor in `ink_at` above 0.
    if (lightest - darkest < least_contrast) return std::nullopt;
    const auto [left, top, right, bottom] = seen;
    const int paper =
        (light(left - beside, top - beside) + light(right + beside, top - beside) +
         light(left - beside, bottom + beside) + light(right + beside, bottom + beside)) /
        4;
    // Ink is the extreme that is further from the paper. With a darkest of 20, a lightest of 250
    // and paper of 240, 480 > 270 makes the dark pixels ink.
    const bool is_dark_on_light = 2 * paper > darkest + lightest;
    const auto ink_at = [&](int x, int y) {
        // Leads from the upright letter to the picture. After one quarter turn, x runs up from the
        // bottom and y to the right; after three, x runs down and y leftwards from the right edge.
        const bool is_backwards = turns == 2 || turns == 3;
        x *= step, y *= step;
        if (turns % 2 != 0) std::swap(x, y);
        const int at_x = is_backwards ? right - x : left + x;
        const int at_y = turns == 1 || turns == 2 ? bottom - y : top + y;
        const int own = light(at_x, at_y);
        return static_cast<float>(is_dark_on_light ? lightest - own : own - darkest) /
               static_cast<float>(lightest - darkest);
    };
    // Rounded up to reach the last points: a width of 10 with a step of 3 has columns at 0, 3, 6
    // and 9.
    const int columns = (seen.width() + step - 1) / step, rows = (seen.height() + step - 1) / step;
    return turns % 2 == 0 ? shape_of(columns, rows, ink_at) : shape_of(rows, columns, ink_at);
}

}  // namespace

std::string read_as_seen(std::span<const PrintedLetter> letters, const Image& picture) {
    constexpr float doubtful = 0.1F, doubtful_digit = 0.06F, other_digit = 0.03F;
    // Without slim letters, which differ from face to face.
    constexpr std::u32string_view others =
        U"023456789ABCDEFGHKLMNOPQRSTUVWXYZabcdefghkmnopqrstuvwxyz";
    KnownLetters& known = known_letters();
    // Digits that are small or squeezed have to look most like themselves.
    constexpr int least_side = 10;  // in pixels
    // The claimed character need not be the nearest, but no other may be nearer by more than the
    // slack. A 3 at 0.08 passes against an 8 at 0.06, since 0.08 <= 0.06 + 0.03; a small one has
    // no slack and fails.
    const auto looks_like = [&](const LetterShape& shape, const PrintedLetter& letter) {
        const float own = known.difference_from(shape, letter.code);
        const bool is_digit = u_isdigit(static_cast<UChar32>(letter.code)) != 0;
        const bool is_small = std::min(letter.box.width(), letter.box.height()) < least_side;
        return std::ranges::all_of(others, [&](char32_t other) {
            const float most = !is_digit                                     ? doubtful
                               : u_isdigit(static_cast<UChar32>(other)) == 0 ? doubtful_digit
                               : is_small                                    ? 0
                                                                             : other_digit;
            return own <= known.difference_from(shape, other) + most;
        });
    };
    std::string text;
    for (auto word = letters.begin(); word != letters.end();) {
        const auto end =
            std::find_if(std::next(word), letters.end(), std::mem_fn(&PrintedLetter::begins_word));
        std::string read;
        bool is_seen = false, is_read = true;
        // Goes on after a letter that fails, since `is_seen` needs the others: a word of which
        // nothing is seen is dropped, while one that is partly seen becomes `unread`.
        for (; word != end; ++word) {
            const auto shape = seen_shape(picture, *word);
            is_seen |= shape.has_value();
            // A 6 that stands on its head is a 9.
            is_read = is_read && shape && word->quarter_turns != 2 && looks_like(*shape, *word);
            append_utf8(read, word->code);
        }
        if (!is_read) read = unread;
        if (!is_seen || (!is_read && text.ends_with(unread))) continue;
        text += (text.empty() ? "" : " ") + read;
    }
    return text;
}

bool resembles_digit(const PixelBox& place, const Image& picture) {
    const auto shape = seen_shape(picture, {place});
    const auto least = [&](std::u32string_view letters) {
        float difference = std::numeric_limits<float>::max();
        for (const char32_t letter : letters)
            difference = std::min(difference, known_letters().difference_from(*shape, letter));
        return difference;
    };
    // `least` reads the shape, so the test for one has to come first. A tie counts as a digit.
    return shape && least(U"0123456789") <= least(U"ACEFHKLMNPRTUVWXYacdefhkmnprtuvwxy");
}

}  // namespace orvan::pdf
