/*
 * Finds where each letter of a recognised word stands in the scan, by laying drawn letters over
 * its ink. The word's pixels become a strip of columns that follows the baseline, scaled by the
 * darkness of its strokes. Letters are rendered from a typeface into columns of the same height
 * and blurred, so that one offset moves a letter over the strip: a step of `height` goes a column
 * to the side, a step of 1 goes a row down. Placing goes from left to right and takes each letter
 * out of the ink before the next is tried.
 */
#include "letter_ink.h"

#include <algorithm>
#include <array>
#include <numeric>
#include <tuple>

namespace orvan::ocr {

namespace {

constexpr int blank_beside = 3;  // a letter, in columns

// A quarter of each neighbour's ink, and half of its own.
void mix_neighbours(std::vector<float>& ink, std::size_t step) {
    // Needs a second buffer, as each pixel mixes the old values of its neighbours. A step of 1
    // mixes rows, a step of the height mixes columns; 0, 1, 0 becomes 0.25, 0.5, 0.25.
    std::vector<float> out(ink.size());
    for (std::size_t i = 0; i < ink.size(); ++i) {
        const float before = i >= step ? ink[i - step] : 0;
        const float behind = i + step < ink.size() ? ink[i + step] : 0;
        out[i] = (before + 2 * ink[i] + behind) / 4;
    }
    ink = std::move(out);
}

// How much better the ink from this pixel on is explained by this letter than by blank paper.
float likeness(const Ink& ink, std::ptrdiff_t at, const Ink& letter) {
    // The squares of what is left without the letter and with it, taken from each other.
    return 2 * overlap(ink, at, letter) - overlap(letter, 0, letter);
}

}  // namespace

Ink ink_of_word(const Image& writing, const Word& word, float darkness,
                const DrawnLetters& letters) {
    constexpr float faintest = 0.3F;  // paper has a grain
    const int above = letters.above(), height = letters.height(), near = letters.near();
    const auto left = static_cast<std::int64_t>(std::floor(word.box.x0));
    const auto right = static_cast<std::int64_t>(std::ceil(word.box.x1));
    // Together with the `near` columns read from the picture, this makes room() columns before the
    // word's left edge. place_letters counts on that for its start.
    const auto blank = static_cast<std::size_t>((letters.room() - near) * height);
    Ink ink{height, std::vector<float>(blank)};
    for (std::int64_t x = left - near; x < right + near; ++x) {
        const float along = static_cast<float>(x) - word.box.x0;
        // The rows move with the slope, so the baseline stays in the same row of every column.
        const std::int64_t baseline = std::lround(word.baseline + word.line.slope * along);
        for (std::int64_t y = baseline - above; y < baseline - above + height; ++y) {
            const bool is_inside = x >= 0 && x < writing.width && y >= 0 && y < writing.height;
            // Beyond the edge of the picture there is white paper.
            const int grey =
                is_inside ? writing.pixels[static_cast<std::size_t>(y * writing.width + x)] : 255;
            const float share = static_cast<float>(255 - grey) / darkness;
            // At darkness 200, a grey of 155 gives 0.5, while 205 gives 0.25 and counts as paper.
            // Pixels darker than the strokes are held at 1.
            ink.values.push_back(share < faintest ? 0 : std::min(share, 1.0F));
        }
    }
    ink.values.insert(ink.values.end(), blank, 0);
    return ink;
}

// Takes the darkest three tenths of the pixels, then the mean of those in the upper half of their
// range. If 15 pixels leave 200, 190, 180, 60 and 40, the limit is 120 and the result 190. It is
// at least 1, since ink_of_word divides by it.
float darkness_of(const Image& writing, const Word& word) {
    std::vector<float> ink;
    const auto [left, top, right, bottom] = area_around(word.box, word_margin, writing);
    for (std::int64_t y = top; y < bottom; ++y) {
        for (std::int64_t x = left; x < right; ++x)
            ink.push_back(static_cast<float>(
                255 - writing.pixels[static_cast<std::size_t>(y * writing.width + x)]));
    }
    std::ranges::sort(ink, std::greater());
    // Rounded up, so that even a single pixel leaves one.
    ink.resize((3 * ink.size() + 9) / 10);
    if (ink.empty()) return 255;
    const float least = (ink.front() + ink.back()) / 2;
    const auto end = std::ranges::find_if(ink, [&](float value) { return value < least; });
    // The darkest value is not below the limit, so at least one is counted and the division has a
    // divisor.
    return std::max(
        1.0F, std::accumulate(ink.begin(), end, 0.0F) / static_cast<float>(end - ink.begin()));
}

float overlap(const Ink& ink, std::ptrdiff_t at, const Ink& letter) {
    // Several sums at once, which processors add up side by side.
    std::array<float, 8> sums{};
    // The letter may stick out at either end, even with a negative `at`; its pixels outside the
    // ink are left out.
    const std::ptrdiff_t end = std::min(std::ssize(letter.values), std::ssize(ink.values) - at);
    std::ptrdiff_t i = std::max<std::ptrdiff_t>(-at, 0);
    const float* below = ink.values.data();
    const float* drawn = letter.values.data();
    for (; i + std::ssize(sums) <= end; i += std::ssize(sums)) {
        for (std::size_t k = 0; k < sums.size(); ++k)
            sums[k] += drawn[i + static_cast<std::ptrdiff_t>(k)] *
                       below[at + i + static_cast<std::ptrdiff_t>(k)];
    }
    // The last pixels, fewer than eight.
    for (; i < end; ++i)
        sums[0] += drawn[i] * below[at + i];
    return std::accumulate(sums.begin(), sums.end(), 0.0F);
}

void add(Ink& ink, std::ptrdiff_t at, const Ink& letter, float times) {
    const std::ptrdiff_t end = std::min(std::ssize(letter.values), std::ssize(ink.values) - at);
    // Keeps to the same bounds as overlap. Values aren't held between 0 and 1, so taking a letter
    // out may leave less than 0.
    for (std::ptrdiff_t i = std::max<std::ptrdiff_t>(-at, 0); i < end; ++i)
        ink.values[static_cast<std::size_t>(at + i)] += times * letter.at(i);
}

std::ptrdiff_t best_place(const Ink& ink, std::ptrdiff_t near, const Ink& letter,
                          std::ptrdiff_t reach) {
    std::ptrdiff_t best = near;
    // The expected place is scored first and others have to beat it, so a letter without any
    // evidence stays where the typeface puts it.
    float most = likeness(ink, near, letter);
    for (std::ptrdiff_t x = -reach; x <= reach; ++x) {
        for (std::ptrdiff_t y = -1; y <= 1; ++y) {
            // A reach of 2 tries 5 columns in 3 rows each.
            const std::ptrdiff_t at = near + x * ink.height + y;
            const float found = likeness(ink, at, letter);
            if (found > most) std::tie(best, most) = std::pair(at, found);
        }
    }
    return best;
}

PlacedLetters place_letters(const Ink& ink, const std::u32string& text, DrawnLetters& letters) {
    // In whole columns: 4 for a size of 40.
    const auto reach = static_cast<std::ptrdiff_t>(letters.size() / 12) + 1;
    PlacedLetters best;
    // The whole word is placed once for each kind of dash, as the width of a dash moves all the
    // letters behind it.
    for (const char32_t dash : dashes) {
        PlacedLetters placed;
        Ink rest = ink;  // no letter is explained by what belongs to the one before
        // The word's left edge is at column room(), and a drawn letter begins with blank columns
        // of its own, so it starts that much earlier.
        std::ptrdiff_t at = (letters.room() - blank_beside) * ink.height;
        for (char32_t name : text) {
            if (dashes.find(name) != dashes.npos) name = dash;
            if (!placed.letters.empty()) {
                const PlacedLetter& last = placed.letters.back();
                // Counts from where the last letter was found, not from where it was expected, so
                // that deviations don't add up along the word.
                at = last.at + std::lround(letters.places_of({last.name, name})[1]) * ink.height;
            }
            const Ink& drawn = letters.letter(name);
            at = best_place(rest, at, drawn, reach);
            // Has to be measured before the letter is taken out of the ink.
            placed.explained += likeness(rest, at, drawn);
            add(rest, at, drawn, -1);
            placed.letters.push_back({name, at});
        }
        // The first round is taken whatever it explains, which may be less than 0.
        if (best.letters.empty() || placed.explained > best.explained) best = std::move(placed);
        if (text.find_first_of(dashes) == text.npos) break;
    }
    return best;
}

DrawnLetters::DrawnLetters(ByteView typeface, double size, int blur)
    : face_(typeface), size_(size), blur_(blur) {
    // FreeType takes sizes in 64ths of a point; at 72 dots to the inch a point is a pixel.
    FT_Set_Char_Size(face_.get(), 0, std::lround(64 * size), 72, 72);
}

// The distance between the two n with a space, less that without: what the space alone adds.
double DrawnLetters::space() const {
    return places_of(U"n n")[2] - places_of(U"nn")[1];
}

// Has one entry more than there are letters, and begins with 0. At 0.02 pixels to the unit, two
// letters with bearing 50, width 400 and advance 500 give 0, 10 and 18.
std::vector<double> DrawnLetters::places_of(const std::u32string& letters) const {
    std::vector<double> places;
    double pen = 0, end = 0, first = 0;
    const double scale = size_ / face_.get()->units_per_EM;
    for (const char32_t letter : letters) {
        const FT_Glyph_Metrics& metrics = metrics_of(letter);
        const double begin = pen + static_cast<double>(metrics.horiBearingX) * scale;
        if (places.empty()) first = begin;
        places.push_back(begin - first);
        end = begin + static_cast<double>(metrics.width) * scale;
        pen += static_cast<double>(metrics.horiAdvance) * scale;
    }
    places.push_back(end - first);
    return places;
}

std::pair<double, double> DrawnLetters::room_beside(const std::u32string& letters) const {
    const double scale = size_ / face_.get()->units_per_EM;
    // Copied out before the last letter is loaded, which overwrites the metrics of the first.
    // `letters` must not be empty.
    const double before = static_cast<double>(metrics_of(letters.front()).horiBearingX);
    const FT_Glyph_Metrics& last = metrics_of(letters.back());
    return {scale * before,
            scale * static_cast<double>(last.horiAdvance - last.horiBearingX - last.width)};
}

// In units of the font, without scaling or hinting. The reference leads into the face's one glyph
// slot and holds until the next glyph is loaded.
const FT_Glyph_Metrics& DrawnLetters::metrics_of(char32_t letter) const {
    FT_Load_Glyph(face_.get(), face_.glyph_by_character(letter), FT_LOAD_NO_SCALE);
    return face_.get()->glyph->metrics;
}

const Ink& DrawnLetters::letter(char32_t letter) {
    // Each letter is drawn once. A map keeps its entries in place, so references handed out
    // earlier stay good when others are added.
    const auto [known, is_new] = letters_.try_emplace(letter, Ink{height(), {}});
    Ink& ink = known->second;
    if (!is_new) return ink;
    const FT_UInt glyph = face_.glyph_by_character(letter);
    // A letter that cannot be drawn is kept without pixels: it explains nothing and takes nothing
    // out.
    if (glyph == 0 || FT_Load_Glyph(face_.get(), glyph, FT_LOAD_RENDER | FT_LOAD_NO_HINTING) != 0)
        return ink;
    const FT_GlyphSlot slot = face_.get()->glyph;
    const FT_Bitmap& bitmap = slot->bitmap;
    const int width = static_cast<int>(bitmap.width);
    for (int x = -blank_beside; x < width + blank_beside; ++x) {
        for (int row = 0; row < height(); ++row) {
            // Row above() is the baseline, and bitmap_top tells how far the bitmap rises over it.
            // With 19 rows above and a top of 14, the bitmap begins in row 5.
            const int y = row - above() + slot->bitmap_top;
            const bool is_inside =
                x >= 0 && x < width && y >= 0 && y < static_cast<int>(bitmap.rows);
            ink.values.push_back(
                is_inside ? static_cast<float>(bitmap.buffer[y * bitmap.pitch + x]) / 255 : 0);
        }
    }
    // Each round spreads the ink by one pixel in both directions, into the blank columns added
    // above.
    for (int round = 0; round < blur_; ++round) {
        mix_neighbours(ink.values, 1);
        mix_neighbours(ink.values, static_cast<std::size_t>(ink.height));
    }
    return ink;
}

}  // namespace orvan::ocr
