/*
 * Fits the boxes of words to the ink in the picture. For each word, room_around limits how far the
 * box may widen, while WordInk samples its colours, marks the columns that belong to table lines
 * and moves the four edges. New boxes are written back at once, so later words meet them as
 * neighbours. Words without a line size, or whose line does not run to the right, keep their box.
 */
#include "ink_box.h"

#include <algorithm>
#include <cmath>

#include "word_colours.h"

namespace orvan::ocr {

namespace {

class WordInk {
  public:
    // The word's baseline holds at its left edge, so half the width along the slope gives its
    // middle. With size 40, baseline 100, slope 0.02 and width 100, the baseline is 101 and the
    // rows looked at run from 61 up to 111.
    WordInk(const Image& picture, const Word& word)
        : picture_(picture),
          colours_(sample_word_colours(picture, word.box)),
          size_(word.line.size),
          area_(area_around(word.box, 0, picture)),
          baseline_(std::lround(word.baseline + word.line.slope * word.box.width() / 2)),
          top_(baseline_ - part_of_size(1)),
          bottom_(baseline_ + part_of_size(0.25F)) {
        // is_rule looks up columns without a range check, so these must cover whatever area() may
        // ask for. They reach one pixel further than room_around does.
        const PixelArea near = area_around(word.box, size_ + 1, picture);
        first_ = near.left;
        for (std::int64_t x = near.left; x < near.right; ++x)
            rules_.push_back(goes_through_line(x));
    }

    // `room` is what the neighbours leave.
    PixelArea area(const PixelArea& room) {
        PixelArea found = area_;
        // All letters have ink between the baseline and the top of the small ones.
        found.top = baseline_ - part_of_size(0.4F);
        found.bottom = baseline_;
        while (found.top < found.bottom && !has_ink_in_row(found.top))
            ++found.top;
        while (found.top < found.bottom && !has_ink_in_row(found.bottom - 1))
            --found.bottom;
        // Without ink in that band there is nothing to start from, and the area stays as it was.
        if (found.is_empty()) return area_;
        // Accents and dots are near their letters, the lines of a table are not.
        const std::int64_t gap = std::max<std::int64_t>(part_of_size(0.15F), 1);
        // The limit moves along with each inked row found. At size 40 the gap is 6, so the search
        // goes on six rows above the latest one, but not past top_.
        for (std::int64_t y = found.top - 1; y >= std::max(found.top - gap, top_); --y) {
            if (has_ink_in_row(y)) found.top = y;
        }
        for (std::int64_t y = found.bottom; y < std::min(found.bottom + gap, bottom_); ++y) {
            if (has_ink_in_row(y)) found.bottom = y + 1;
        }
        // Columns are judged within the rows found above, so the rows have to be settled first.
        const auto has_ink = [&](std::int64_t x) { return has_ink_in_column(x, found); };
        while (found.left < found.right && !has_ink(found.left))
            ++found.left;
        while (found.left < found.right && !has_ink(found.right - 1))
            --found.right;
        // Having shrunk to inked columns, the box grows again through a letter that it cut, until
        // a blank column, a table line or the end of the room.
        while (found.left > room.left && has_ink(found.left - 1))
            --found.left;
        while (found.right < room.right && has_ink(found.right))
            ++found.right;
        return found;
    }

  private:
    std::int64_t part_of_size(float part) const { return std::lround(part * size_); }

    bool has_ink_at(std::int64_t x, std::int64_t y, const WordColours& colours) const {
        // Rows around the baseline may lie outside the picture, where nothing counts as ink.
        return x >= 0 && y >= 0 && x < picture_.width && y < picture_.height &&
               ink_in(colour_at(picture_, x, y), colours) > 0;
    }
    // No letter is as high as its line. The lines of tables may be pale.
    bool goes_through_line(std::int64_t x) const {
        WordColours pale = colours_;
        // Moves the ink colour two thirds of the way to the paper: ink 30 on paper 240 gives (30 +
        // 480) / 3 = 170.
        for (std::size_t i = 0; i < pale.ink.size(); ++i)
            pale.ink[i] = static_cast<std::uint8_t>((pale.ink[i] + 2 * pale.paper[i]) / 3);
        std::int64_t inked = 0;
        for (std::int64_t y = top_; y < bottom_; ++y)
            inked += has_ink_at(x, y, pale) ? 1 : 0;
        // More than nine tenths must be inked: of 50 rows, 46 are enough and 45 are not.
        return 10 * inked > 9 * (bottom_ - top_);
    }
    bool is_rule(std::int64_t x) const { return rules_[static_cast<std::size_t>(x - first_)]; }
    bool has_ink_in_row(std::int64_t y) const {
        for (std::int64_t x = area_.left; x < area_.right; ++x) {
            if (has_ink_at(x, y, colours_) && !is_rule(x)) return true;
        }
        return false;
    }
    bool has_ink_in_column(std::int64_t x, const PixelArea& rows) const {
        for (std::int64_t y = rows.top; y < rows.bottom; ++y) {
            if (has_ink_at(x, y, colours_)) return !is_rule(x);
        }
        return false;
    }

    const Image& picture_;
    const WordColours colours_;
    const float size_;
    const PixelArea area_;
    // Members are initialised in the order declared here: top_ and bottom_ need baseline_ and,
    // through part_of_size, size_.
    const std::int64_t baseline_, top_, bottom_;  // of the line
    std::int64_t first_ = 0;
    std::vector<bool> rules_;  // by column, from the first one on
};

// A letter's width to both sides, but for other words.
PixelArea room_around(const Word& word, const std::vector<Word>& words, const Image& picture) {
    PixelArea room = area_around(word.box, word.line.size, picture);
    for (const Word& other : words) {
        const PixelBox& box = other.box;
        // A word is told from its neighbours by address, so it must be an element of this same
        // vector. Words entirely above or below it do not count.
        if (&other == &word || box.y1 <= word.box.y0 || box.y0 >= word.box.y1) continue;
        if (box.x0 >= word.box.x1)
            room.right = std::min<std::int64_t>(room.right, std::lround(box.x0));
        if (box.x1 <= word.box.x0)
            room.left = std::max<std::int64_t>(room.left, std::lround(box.x1));
    }
    return room;
}

}  // namespace

void fit_boxes_to_ink(const Image& picture, std::vector<Word>& words) {
    for (Word& word : words) {
        if (word.line.size <= 0 || word.line.running != Running::Right) continue;
        const PixelArea area = WordInk(picture, word).area(room_around(word, words, picture));
        if (area.is_empty()) continue;
        const PixelBox box{static_cast<float>(area.left), static_cast<float>(area.top),
                           static_cast<float>(area.right), static_cast<float>(area.bottom)};
        // The baseline belongs to the left edge and slides along the slope with it: 10 pixels at
        // slope 0.02 add 0.2. This needs the old box, so it comes before the new one is stored.
        word.baseline += word.line.slope * (box.x0 - word.box.x0);
        word.box = box;
    }
}

}  // namespace orvan::ocr
