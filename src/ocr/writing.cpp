/*
 * Takes ruled lines out of a grey picture and matches its ink to the words that were read.
 * remove_lines clears level lines, then turns the picture over so that the same code takes the
 * upright ones. share_ink splits the ink into connected pieces, gives them to the words they
 * touch, and passes what belongs to none to find_words, which gathers it into boxes. Both expect
 * one byte per pixel, row by row, with 255 as white.
 */
#include "writing.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "base/images/connected_pixels.h"
#include "word_colours.h"

namespace orvan::ocr {

namespace {

constexpr std::uint8_t lightest_ink = 190;

// Swaps rows and columns, so a second call restores the picture.
Image turned_over(const Image& image) {
    Image out{image.height, image.width, 1, Bytes(image.pixels.size())};
    for (std::size_t y = 0; y < image.height; ++y) {
        for (std::size_t x = 0; x < image.width; ++x)
            out.pixels[x * image.height + y] = image.pixels[y * image.width + x];
    }
    return out;
}

// Of each pixel, how much ink stands above and below it without a gap, itself included.
Bytes heights_of_ink(const Image& grey) {
    constexpr std::uint8_t palest_line = 224;
    const std::size_t width = grey.width;
    Bytes heights(grey.pixels.size());
    // Going down, each pixel counts the ink above it; going up, the run's last count is copied to
    // all of it: 1, 2, 3 becomes 3, 3, 3. Counts stop at 255.
    for (std::size_t i = 0; i < heights.size(); ++i) {
        const int above = i < width ? 0 : heights[i - width];
        if (grey.pixels[i] < palest_line)
            heights[i] = static_cast<std::uint8_t>(std::min(above + 1, 255));
    }
    for (std::size_t i = heights.size(); i-- > width;) {
        if (heights[i] > 0 && heights[i - width] > 0) heights[i - width] = heights[i];
    }
    return heights;
}

// What runs on for half an inch and is thin nearly all the way. Letters that it goes through stay
// whole.
void remove_level_lines(Image& grey, double pixels_per_inch) {
    // At 300 pixels per inch a line is at most 12 thick and at least 151 long. The bound of 200
    // stays below the 255 where heights stop, so a run that reached that cap never passes as thin.
    const auto thickest = static_cast<std::uint8_t>(std::clamp(pixels_per_inch / 25, 1.0, 200.0));
    const auto shortest = static_cast<std::size_t>(pixels_per_inch / 2) + 1;
    // Measured once, before anything is erased, so that whitening pixels in one row doesn't change
    // the verdict on the next.
    const Bytes heights = heights_of_ink(grey);
    const std::size_t width = grey.width;
    // Lines are hardly ever quite level.
    const auto ink_near = [&](std::size_t at) {
        // In the first row at - width wraps round to a huge number, which the range check below
        // rejects.
        for (const std::size_t near : {at, at - width, at + width}) {
            if (near < heights.size() && heights[near] > 0) return near;
        }
        return heights.size();
    };
    for (std::size_t row = 0; row < heights.size(); row += width) {
        std::vector<std::size_t> line;
        std::size_t gap = 0;
        const auto end_line = [&] {
            const auto thin = std::stable_partition(
                line.begin(), line.end(), [&](std::size_t at) { return heights[at] > thickest; });
            // Up to a tenth of the columns may be thick, as where letters cross the line: 20 of
            // 200. The partition puts these first, so the erasing that starts at thin leaves them
            // alone.
            const bool is_line =
                line.size() >= shortest && 10 * (thin - line.begin()) <= std::ssize(line);
            for (auto part = is_line ? thin : line.end(); part != line.end(); ++part) {
                std::size_t at = *part;
                while (at >= width && heights[at - width] > 0)
                    at -= width;
                for (; at < heights.size() && heights[at] > 0; at += width)
                    grey.pixels[at] = 255;
            }
            line.clear();
        };
        for (std::size_t at = row; at < row + width; ++at) {
            const std::size_t ink = ink_near(at);
            gap = ink < heights.size() ? 0 : gap + 1;
            if (gap == 0) line.push_back(ink);
            // One or two blank columns are bridged; the third ends the line.
            if (gap == 3) end_line();
        }
        end_line();
    }
}

// A box turned inside out, so that putting it around another gives just the other.
constexpr PixelBox nothing{1e9F, 1e9F, -1e9F, -1e9F};

PixelBox around(const PixelBox& one, const PixelBox& other) {
    return {std::min(one.x0, other.x0), std::min(one.y0, other.y0), std::max(one.x1, other.x1),
            std::max(one.y1, other.y1)};
}

PixelBox grown(const PixelBox& box, float by) {
    return {box.x0 - by, box.y0 - by, box.x1 + by, box.y1 + by};
}

// Around the pixels that hang together; a few are dust.
std::vector<PixelBox> pieces_of(std::vector<std::uint8_t> marked, std::uint32_t width) {
    constexpr std::size_t dust = 6;
    std::vector<PixelBox> pieces;
    for (const auto& piece : images::connected_pixels(std::move(marked), static_cast<int>(width))) {
        if (piece.size() < dust) continue;
        const auto [left, right] = std::ranges::minmax(piece, {}, &images::Pixel::x);
        const auto [top, bottom] = std::ranges::minmax(piece, {}, &images::Pixel::y);
        pieces.push_back({static_cast<float>(left.x), static_cast<float>(top.y),
                          static_cast<float>(right.x + 1), static_cast<float>(bottom.y + 1)});
    }
    return pieces;
}

// Pieces that are near each other, where they are together as tall as words: the rest is drawn.
std::vector<PixelBox> find_words(const std::vector<PixelBox>& pieces, float size,
                                 const Image& writing) {
    // At a size of 40, pieces up to 16 pixels apart sideways or 8 up and down run together, and
    // boxes 16 to 52 high are kept. Rounding keeps the grown boxes on whole pixels.
    const float beside = std::round(size / 5), above = std::round(size / 10);
    std::vector<std::uint8_t> marked(writing.pixels.size());
    for (const PixelBox& piece : pieces) {
        const auto [left, top, right, bottom] = area_around(
            {piece.x0 - beside, piece.y0 - above, piece.x1 + beside, piece.y1 + above}, 0, writing);
        for (std::int64_t y = top; y < bottom; ++y)
            std::fill_n(marked.begin() + y * writing.width + left, right - left, std::uint8_t{1});
    }
    std::vector<PixelBox> words = pieces_of(std::move(marked), writing.width);
    for (PixelBox& word : words)
        word = {word.x0 + beside, word.y0 + above, word.x1 - beside, word.y1 - above};
    std::erase_if(words, [&](const PixelBox& word) {
        return word.height() < 0.4F * size || word.height() > 1.3F * size;
    });
    return words;
}

}  // namespace

void remove_lines(Image& grey, double pixels_per_inch) {
    remove_level_lines(grey, pixels_per_inch);
    grey = turned_over(grey);
    remove_level_lines(grey, pixels_per_inch);
    grey = turned_over(grey);
}

std::vector<PixelBox> share_ink(const Image& writing, std::vector<Word>& words) {
    std::vector<Word*> level;
    for (Word& word : words) {
        if (word.line.size > 0 && word.line.running == Running::Right) level.push_back(&word);
    }
    if (level.empty()) return {};
    const float size =
        middle_of(level, [](const Word* word) { return word->line.size; })->line.size;
    std::map<Word*, PixelBox> own;
    std::vector<PixelBox> rest;
    std::vector<std::uint8_t> ink;
    for (const std::uint8_t grey : writing.pixels)
        ink.push_back(grey < lightest_ink ? 1 : 0);
    for (const PixelBox& piece : pieces_of(std::move(ink), writing.width)) {
        std::vector<std::pair<Word*, PixelBox>> owners;
        for (Word* word : level) {
            // The box is widened by 15 percent of the line size, 6 pixels at 40, to reach accents
            // and cut letters just outside it.
            const PixelBox part = common_part(grown(word->box, 0.15F * word->line.size), piece);
            if (!part.is_empty()) owners.emplace_back(word, part);
        }
        if (owners.empty()) {
            rest.push_back(piece);
            continue;
        }
        // Blurred words may touch each other, and lines too: then each keeps its own part.
        const auto width_of = [](const auto& owner) { return owner.second.width(); };
        const auto most = std::ranges::max_element(owners, {}, width_of);
        const auto holds_letters = [&](const auto& owner) { return 4 * width_of(owner) > size; };
        // At a size of 40, a word holds letters of the piece if their shared part is more than 10
        // pixels wide. With fewer than two such words, the one with the widest part takes the
        // whole piece. A piece of 1.3 line sizes or more is still cut into parts, or one word
        // could swallow ink of several lines.
        if (std::ranges::count_if(owners, holds_letters) < 2 &&
            piece.height() < 1.3F * most->first->line.size)
            owners = {{most->first, piece}};
        // Boxes are only gathered here, so that every piece is compared with the boxes as they
        // were read.
        for (const auto& [word, part] : owners)
            own[word] = around(own.try_emplace(word, nothing).first->second, part);
    }
    for (const auto& [word, box] : own) {
        // The baseline is given at the box's left edge and has to follow it along the slope,
        // before the old box is overwritten. Words without ink keep their box.
        word->baseline += word->line.slope * (box.x0 - word->box.x0);
        word->box = box;
    }
    return find_words(rest, size, writing);
}

}  // namespace orvan::ocr
