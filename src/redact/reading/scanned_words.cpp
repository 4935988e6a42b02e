/*
 * Finds where the words of a scanned page's text are seen in its picture, and hands out those
 * places. `ScannedWords` works in its constructor: it gathers letters into words, has `Fitting`
 * find one shift for the whole page, joins neighbours into lines and lets `ScanInk` turn them into
 * boxes. `place_words_by_ink` writes these over the letters of the layout it was given, while
 * `ScannedLetters` keeps them to answer `seen` for one rectangle at a time. The written place is
 * kept beside the seen one, as look-ups go by it.
 */
#include "scanned_words.h"

#include <algorithm>
#include <cmath>

#include "base/pixel_sums.h"
#include "base/unicode.h"
#include "pdf/text/letters/folding.h"
#include "pdf/text/page_inspection.h"
#include "scan_ink.h"

namespace orvan::redact {

namespace {

struct Word {
    // These point into the caller's layout, which has to outlive them and must not move its boxes
    // meanwhile.
    std::vector<NormRect*> letters{};
    PixelBox written{};
    ReadPlace read{};  // the same, or where the ink of its line has it
};

double middle(const ReadPlace& word) {
    return (word.box.top + word.box.bottom) / 2.0;
}

// How much there is to see in any part of a picture: letters have edges, whatever their shade.
class Edges {
  public:
    // Each pixel is compared only with the one to its left. An upright stroke thus counts on both
    // sides in each row, but a long level line only at its ends.
    explicit Edges(const DrawnPage& picture)
        : sums_(picture.width, picture.height, [&](int x, int y) {
              constexpr int visible = 48;  // of 255
              return x > 0 && std::abs(picture.at(x, y) - picture.at(x - 1, y)) > visible;
          }) {}

    int count(double left, double top, double right, double bottom) const {
        const auto pixel = [](double place) { return static_cast<int>(std::lround(place)); };
        // The sums are asked for by the last pixel inside, whereas boxes name the first outside.
        return static_cast<int>(
            sums_.within(pixel(left), pixel(top), pixel(right) - 1, pixel(bottom) - 1).total);
    }

  private:
    const PixelSums sums_;
};

// How the text of a whole page lies beside its picture: programs that set a page straight before
// they read it may leave the picture as it was.
struct Shift {
    double slope = 0, right = 0, down = 0;

    // Turns the middle of the box about that of the page, but keeps the box level and its size,
    // which is near enough for small slopes. With a slope of 0.02, a word 500 pixels right of the
    // middle goes down by 10, and one 600 below it goes left by 12.
    PixelBox moved(const PixelBox& box, const DrawnPage& page) const {
        const double x = (box.left + box.right - page.width) / 2.0;
        const double y = (box.top + box.bottom - page.height) / 2.0;
        const int across = static_cast<int>(std::lround(right - slope * y));
        const int along = static_cast<int>(std::lround(down + slope * x));
        return {box.left + across, box.top + along, box.right + across, box.bottom + along};
    }
};

// Finds the place where the words lie on ink, and what is between them on paper.
class Fitting {
  public:
    Fitting(const DrawnPage& page, const std::vector<Word>& words) : page_(page), edges_(page) {
        std::vector<int> heights;
        // 900 words give a step of 4 and 225 boxes, so the many fits below cost about the same on
        // a crowded page.
        const std::size_t step = words.size() / 300 + 1;  // enough to tell
        for (std::size_t i = 0; i < words.size(); i += step) {
            if (words[i].read.is_upright) continue;
            boxes_.push_back(words[i].written);
            heights.push_back(words[i].read.height);
        }
        if (heights.empty()) return;
        std::ranges::nth_element(heights, heights.begin() + std::ssize(heights) / 2);
        height_ = heights[heights.size() / 2];
    }

    Shift best() const {
        Shift best;
        // There is no height if no level word was found. The text then stays where it is.
        if (height_ == 0) return best;
        double all = 0;
        for (const PixelBox& box : boxes_)
            all += edges_.count(box.left, box.top, box.right, box.bottom);
        constexpr double clearly = 0.05;  // of all that could fit better
        // Leaving the text in place has a head start: with 2000 edges in the boxes, a shift must
        // fit better by more than 100. So a page that already fits isn't moved by chance.
        double most = fit(best) + clearly * all;
        const auto look_at = [&](const Shift& shift) {
            const double found = fit(shift);
            if (found <= most) return;
            most = found;
            best = shift;
        };
        constexpr int steepest = 14;  // in quarters of a percent
        for (int slope = -steepest; slope <= steepest; ++slope)
            for (int down = -6; down <= 6; ++down)
                look_at({slope / 250.0, 0, down * height_ / 8.0});
        // Kept apart, since `best` changes while the second search runs around it. Trying sideways
        // shifts only now takes 377 and 85 fits, not their product.
        const Shift upright = best;
        for (int right = -8; right <= 8; ++right)
            for (int down = -2; down <= 2; ++down)
                look_at(
                    {upright.slope, right * height_ / 4.0, upright.down + down * height_ / 8.0});
        return best;
    }

  private:
    double fit(const Shift& shift) const {
        double sum = 0;
        for (const PixelBox& box : boxes_) {
            const auto [left, top, right, bottom] = shift.moved(box, page_);
            // For a box 20 high, edges in rows 6 to 13 count for the shift. Those within 2 rows of
            // its top and bottom, or within 4 columns beside it, count against, so a box halfway
            // between lines or across a blank scores badly.
            const double part = (bottom - top) / 10.0;
            sum += edges_.count(left, top + 3 * part, right, bottom - 3 * part);
            sum -= edges_.count(left, top - part, right, top + part);
            sum -= edges_.count(left, bottom - part, right, bottom + part);
            sum -= edges_.count(left - 2 * part, top + 3 * part, left, bottom - 3 * part);
            sum -= edges_.count(right, top + 3 * part, right + 2 * part, bottom - 3 * part);
        }
        return sum;
    }

    const DrawnPage& page_;
    const Edges edges_;
    std::vector<PixelBox> boxes_;
    int height_ = 0;
};

class ScannedWords {
  public:
    ScannedWords(pdf::PageTextLayout& texts, const pdf::Page& page)
        : picture_(page, {.dots_per_inch = 150, .longest_side = 3000}) {
        for (pdf::TextBlock& block : texts)
            if (block.over_image) add_words(block);
        const Shift shift = Fitting(picture_, words_).best();
        for (Word& word : words_)
            word.read.box = shift.moved(word.written, picture_);
        // Lines are found after the shift, as both `ScanInk` and `slope` need them where the
        // picture has them.
        find_lines();
        std::vector<ReadPlace> places;
        for (const Word& word : words_)
            places.push_back(word.read);
        const ScanInk ink(picture_, std::move(places), slope());
        for (std::size_t i = 0; i < words_.size(); ++i) {
            found_.push_back({words_[i].letters, as_part(words_[i].written), {}});
            std::vector<PixelBox> parts = ink.places_of(i);
            // A word without ink, as on an empty part of the scan, still gets a place, so `seen`
            // is never empty.
            if (parts.empty()) parts = {words_[i].read.box};
            for (const PixelBox& part : parts)
                found_.back().seen.push_back(as_part(part));
        }
    }

    struct Found {
        std::vector<NormRect*> letters;
        NormRect written;
        std::vector<NormRect> seen;  // side by side
    };
    // Leaves nothing behind, so it can be called once.
    std::vector<Found> take() { return std::move(found_); }

  private:
    NormRect as_part(const PixelBox& box) const {
        const auto part = [](int pixels, int all) {
            return static_cast<float>(pixels) / static_cast<float>(all);
        };
        return {part(box.left, picture_.width), part(box.top, picture_.height),
                part(box.width(), picture_.width), part(box.height(), picture_.height)};
    }

    void add_words(pdf::TextBlock& block) {
        // Up and down count alike: 270 becomes 90.
        const int turn = block.place.direction % 180;
        // Kept from run to run, so a word whose letters are in two runs of a block remains one.
        bool is_in_word = false;
        for (pdf::TextRun& run : block.runs) {
            const std::u32string codes = code_points(run.text);
            // With fewer boxes than characters, the boxes belong to the last ones: of 7 characters
            // with 5 boxes, the first two have none and count as blanks.
            const std::size_t first = codes.size() - std::min(codes.size(), run.char_boxes.size());
            for (std::size_t i = 0; i < codes.size(); ++i) {
                const bool is_letter = i >= first && !pdf::is_white_space(codes[i]);
                if (is_letter && !is_in_word)
                    words_.emplace_back().read.is_upright = turn > 45 && turn < 135;
                if (is_letter) add_letter(words_.back(), run.char_boxes[i - first]);
                is_in_word = is_letter;
            }
        }
    }

    void add_letter(Word& word, NormRect& letter) const {
        const auto pixel = [](float place, int all) {
            return static_cast<int>(std::lround(std::clamp(place, 0.0F, 1.0F) * all));
        };
        word.written.add({pixel(letter.x, picture_.width), pixel(letter.y, picture_.height),
                          pixel(letter.x + letter.width, picture_.width),
                          pixel(letter.y + letter.height, picture_.height)});
        word.letters.push_back(&letter);
        word.read.letters += pixel(letter.width, picture_.width);
        constexpr int most = 150;  // damaged ones are as high as the page
        word.read.box = word.written;
        // Never 0, even if the letters round to nothing, because later steps measure distances in
        // heights.
        word.read.height = std::clamp(
            word.read.is_upright ? word.written.width() : word.written.height(), 1, most);
    }

    void find_lines() {
        for (std::size_t i = 1; i < words_.size(); ++i) {
            ReadPlace& word = words_[i].read;
            const ReadPlace& last = words_[i - 1].read;
            constexpr int farthest = 3;  // in heights: beyond lies another column
            // At a height of 20, the next word may begin up to 59 pixels on, with its middle less
            // than 10 higher or lower. It must begin farther right, so the second copy of a word
            // at the same place starts a new line.
            word.goes_on = !word.is_upright && !last.is_upright && word.box.left > last.box.left &&
                           word.box.left - last.box.right < farthest * last.height &&
                           std::abs(middle(word) - middle(last)) < last.height / 2.0;
        }
    }

    // Of the lines, as far as the words follow them.
    double slope() const {
        std::vector<double> slopes;
        for (std::size_t begin = 0, end = 0; begin < words_.size(); begin = end) {
            for (++end; end < words_.size() && words_[end].read.goes_on;)
                ++end;
            const ReadPlace &first = words_[begin].read, &last = words_[end - 1].read;
            const int length = last.box.left - first.box.left;
            // Over a short line, a pixel of rounding would look like a slope. At a height of 20,
            // the last word must begin more than 200 pixels after the first; 8 down over 400 then
            // gives 0.02.
            if (length > 10 * first.height)
                slopes.push_back((middle(last) - middle(first)) / length);
        }
        if (slopes.empty()) return 0;
        // The median, so that a few lines joined wrongly don't tilt the rest.
        std::ranges::nth_element(slopes, slopes.begin() + std::ssize(slopes) / 2);
        return slopes[slopes.size() / 2];
    }

    const DrawnPage picture_;
    std::vector<Word> words_;
    std::vector<Found> found_;
};

}  // namespace

void place_words_by_ink(pdf::PageTextLayout& texts, const pdf::Page& page) {
    // `ScannedWords` is gone once the loop begins, but the list was moved out of it, and the
    // letters belong to `texts`.
    for (const auto& [letters, written, seen] : ScannedWords(texts, page).take())
        for (std::size_t i = 0; i < letters.size(); ++i)
            *letters[i] = seen[i * seen.size() / letters.size()];
}

ScannedLetters::ScannedLetters(const pdf::PdfiumDocument& document, std::size_t page,
                               const pdfobj::PageFrame& frame)
    : frame_(frame) {
    pdf::PageTextLayout texts =
        pdf::inspect_page_text(document, page, pdf::TextReading::AsSaid, pdf::CharBoxes::Room);
    // Spares drawing the page if no text lies over an image. `seen` then returns what it is given.
    if (std::ranges::none_of(texts, &pdf::TextBlock::over_image)) return;
    // The letters are dropped here, as they point into `texts`, which ends with this constructor.
    for (auto& [letters, written, seen] : ScannedWords(texts, document.load_page(page)).take())
        words_.push_back({written, std::move(seen)});
}

// Goes by the middle of the letter, so one that sticks out of its word a little is still found.
// The first word that holds it wins, and outside of words the place is returned unchanged.
Rect ScannedLetters::seen(const Rect& written) const {
    const NormRect letter = pdfobj::pdf_rect_to_norm(frame_, written);
    const float x = letter.x + letter.width / 2, y = letter.y + letter.height / 2;
    const auto word = std::ranges::find_if(words_, [&](const Word& one) {
        const NormRect& box = one.written;
        return x >= box.x && x <= box.x + box.width && y >= box.y && y <= box.y + box.height;
    });
    if (word == words_.end() || word->written.width <= 0) return written;
    const auto& [from, parts] = *word;
    const float begin = parts.front().x, length = parts.back().x + parts.back().width - begin;
    // Stretches the written word onto the seen one. If it is written from 0.20 with a width of
    // 0.10 and seen from 0.25 with 0.12, a letter at 0.25 goes to 0.31, and a width of 0.010
    // becomes 0.012.
    const auto place = [&](float at) { return begin + (at - from.x) / from.width * length; };
    const auto at =
        static_cast<std::size_t>((x - from.x) / from.width * static_cast<float>(parts.size()));
    // A middle right at the word's end gives a number one past the last part, hence the limit.
    const NormRect& part = parts[std::min(at, parts.size() - 1)];
    return pdfobj::norm_rect_to_pdf(
        frame_, {place(letter.x), part.y, letter.width / from.width * length, part.height});
}

}  // namespace orvan::redact
