#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "base/images/connected_pixels.h"
#include "page_picture.h"

namespace orvan::redact {

// In pixels; `right` and `bottom` are the first outside.
struct PixelBox {
    int left = 0, top = 0, right = 0, bottom = 0;

    int width() const { return right - left; }
    int height() const { return bottom - top; }
    void add(const PixelBox& other);
};

// Where a word is read, and the height of its letters.
struct ReadPlace {
    PixelBox box;
    int height = 0;
    int letters = 0;          // their widths together
    bool is_upright = false;  // written up or down the page
    bool goes_on = false;     // the line of the word before
};

// Whose ink is where in the picture of a page. Each stroke, which is a letter or a part of one,
// goes whole to one word, whatever its height: where people read a word, nothing of it lies beside.
class ScanInk {
  public:
    // `slope`: how far lines go down on their way to the right.
    ScanInk(const DrawnPage& picture, std::vector<ReadPlace> words, double slope);

    // Boxes side by side that hold all ink of a word: a single one unless that held some of another
    // word as well, as in scans that lie askew. None for a word without ink.
    std::vector<PixelBox> places_of(std::size_t word) const;

  private:
    using Owner = std::uint32_t;  // the word's number from 1, or none
    static constexpr Owner nobody = 0;
    using Pixel = images::Pixel;
    using Stroke = std::vector<Pixel>;

    std::size_t at(int x, int y) const {
        return static_cast<std::size_t>(y) * static_cast<std::size_t>(width_) +
               static_cast<std::size_t>(x);
    }
    template <typename Visit>
    void visit_near(Pixel pixel, const Visit& visit) const;
    void find_ink(const DrawnPage& picture);
    void place_words(std::span<ReadPlace> line) const;
    void draw_lines_of_words(double slope);
    void own(const Stroke& stroke);
    void spread();
    PixelBox ink_within(Owner word, int left, int right) const;
    int count_others(Owner word, const PixelBox& box) const;

    std::vector<ReadPlace> words_;
    const int width_, height_;
    std::vector<std::uint8_t> has_ink_;
    std::vector<Owner> reading_;  // whose small letters would lie there
    std::vector<Owner> owners_;
    std::vector<PixelBox> bounds_;  // of the ink of each word
};

}  // namespace orvan::redact
