/*
 * Finds words in the picture of a page that its known letters do not account for, and returns
 * their pieces as dots. Around each place, dark pixels are joined into pieces, those under known
 * letters are dropped, and the rest are gathered into words by nearness. Words that may be numbers
 * are left out.
 */
#include "scanned_words.h"

#include <algorithm>
#include <cmath>

#include "base/images/connected_pixels.h"
#include "letter_shapes.h"
#include "pixels.h"

namespace orvan::pdf {

using morvel::PixelBox;
using morvel::PrintedLetter;
using morvel::PrintedLine;

namespace {

// Dark on light, as most scans are.
std::vector<PixelBox> pieces_of_ink(const Image& picture, const PixelBox& place, int tallest) {
    constexpr int lightest_ink = 150, slimmest = 12;
    const PixelBox seen = place.intersected(area_of(picture));
    std::vector<std::uint8_t> ink;
    for (const Pixel& pixel : pixels_in(seen)) {
        const std::uint8_t* colours = colours_at(picture, pixel);
        // The darkest channel decides, so coloured ink counts as well: pure red has a lowest
        // channel of 0.
        ink.push_back(std::min({colours[0], colours[1], colours[2]}) < lightest_ink);
    }
    std::vector<PixelBox> pieces;
    for (const auto& piece : images::connected_pixels(std::move(ink), std::max(seen.width(), 0))) {
        PixelBox box{seen.right, seen.bottom, seen.left, seen.top};
        for (const auto& [x, y] : piece)
            box = box.united({seen.left + x, seen.top + y, seen.left + x, seen.top + y});
        // A piece more than 12 times as wide as high is a rule, not a letter: at a height of 2, a
        // width of 25 is dropped and 24 is kept.
        const bool is_line = box.width() > slimmest * box.height();
        if (box.height() <= tallest && !is_line) pieces.push_back(box);
    }
    return pieces;
}

bool stand_together(const PixelBox& one, const PixelBox& other) {
    // The gap is negative where the two overlap sideways. Heights of 12 and 9 allow a gap of up to
    // 4, as 3 * 4 <= 12.
    const int gap = std::max(one.left, other.left) - std::min(one.right, other.right);
    return std::min(one.bottom, other.bottom) >= std::max(one.top, other.top) &&
           3 * gap <= std::max(one.height(), other.height());
}

// Letters can hang together. A 1 looks like several of them.
bool may_be_number(std::span<const PixelBox> word, const Image& picture) {
    constexpr double usual_width = 0.7;  // to the height
    int height = 0, digits = 0, letters = 0;
    for (const PixelBox& piece : word)
        height = std::max(height, piece.height());
    for (const PixelBox& piece : word) {
        if (word.size() > 1 && 2 * piece.height() < height) continue;  // points and accents
        // A wide piece is cut into as many parts as letters would fit: at a height of 20 a letter
        // is taken to be 14 wide, so a width of 30 gives lround(2.14) = 2 parts.
        const int count =
            std::max(1, static_cast<int>(std::lround(piece.width() / (usual_width * height))));
        for (int i = 0; i < count; ++i) {
            const PixelBox part{piece.left + i * piece.width() / count, piece.top,
                                piece.left + (i + 1) * piece.width() / count - 1, piece.bottom};
            // Narrow parts count for neither side. A word made of nothing else ends at 0 to 0 and
            // so may be a number.
            if (2 * part.width() < part.height()) continue;
            ++(resembles_digit(part, picture) ? digits : letters);
        }
    }
    return digits >= letters;
}

}  // namespace

std::vector<PrintedLine> scanned_words(const PrintedPart& page, std::span<const PixelBox> places) {
    constexpr double largest_letter = 20, around = 20;  // in points
    const auto pixels = [&](double points) { return static_cast<int>(points * page.scale); };
    const int blurred = pixels(0.7);  // beside each letter
    std::vector<PrintedLine> lines;
    for (const PixelBox& place : places) {
        const PixelBox near = widened(place, pixels(around));
        std::vector<PixelBox> pieces = pieces_of_ink(page.before, near, pixels(largest_letter));
        std::erase_if(pieces, [&](const PixelBox& piece) {
            return std::ranges::any_of(page.lines, [&](const PrintedLine& line) {
                return std::ranges::any_of(line, [&](const PrintedLetter& letter) {
                    return letter.box.holds_middle_of(piece);
                });
            });
        });
        while (!pieces.empty()) {
            std::vector<PixelBox> word{pieces.back()};
            pieces.pop_back();
            // The word grows while this runs, so neighbours of neighbours join too. Pieces that
            // join leave the list, which puts each into one word only and brings the outer loop to
            // its end.
            for (std::size_t i = 0; i < word.size(); ++i) {
                const auto others = std::ranges::partition(
                    pieces, [&](const PixelBox& other) { return !stand_together(word[i], other); });
                word.insert(word.end(), others.begin(), others.end());
                pieces.erase(others.begin(), others.end());
            }
            if (may_be_number(word, page.before)) continue;
            PrintedLine& line = lines.emplace_back();
            for (const auto& [left, top, right, bottom] : word)
                line.push_back({{left - blurred, top, right + blurred, bottom}, U'.'});
        }
    }
    return lines;
}

}  // namespace orvan::pdf
