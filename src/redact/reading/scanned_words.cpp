#include "scanned_words.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "base/unicode.h"
#include "page_picture.h"
#include "pdf/text/letters/folding.h"
#include "pdf/text/page_inspection.h"

namespace orvan::redact {

namespace {

// In pixels; `right` and `bottom` are the first outside.
struct Box {
    int left = 0, top = 0, right = 0, bottom = 0;
};

struct Word {
    std::vector<NormRect*> letters{};
    Box box{};                // as recognised
    Box place{};              // the same, or where the ink of its line has it
    bool is_upright = false;  // written up or down the page

    int height() const {
        constexpr int most = 150;  // damaged ones are as high as the page
        return std::min(is_upright ? box.right - box.left : box.bottom - box.top, most);
    }
};

// The letters in and around a word: whatever has another shade than the paper, but for long lines,
// such as those of tables.
class Letters {
  public:
    Letters(const DrawnPage& picture, const Word& word)
        : picture_(picture), longest_stroke_(word.height() * 3 / 2) {
        const int room = word.height() / 2;
        const auto [left, top, right, bottom] = word.box;
        std::vector<int> shades;
        constexpr int step = 2;  // enough to tell
        for (int y = std::max(top - room, 0); y < std::min(bottom + room, picture.height);
             y += step) {
            for (int x = std::max(left - room, 0); x < std::min(right + room, picture.width);
                 x += step) {
                shades.push_back(picture.at(x, y));
            }
        }
        if (shades.empty()) return;
        const auto middle = shades.begin() + std::ssize(shades) / 2;
        std::ranges::nth_element(shades, middle);
        paper_ = *middle;
        const auto [darkest, lightest] = std::ranges::minmax(shades);
        const int darker = paper_ - darkest, lighter = lightest - paper_;
        constexpr int faintest = 24;  // of 255
        is_dark_ = darker >= lighter;
        least_ = std::max({darker / 2, lighter / 2, faintest});
    }

    bool has(int x, int y) const {
        return is_ink(x, y) && stroke(x, y, 1, 0) <= longest_stroke_ &&
               stroke(x, y, 0, 1) <= longest_stroke_;
    }

  private:
    bool is_ink(int x, int y) const {
        if (x < 0 || y < 0 || x >= picture_.width || y >= picture_.height) return false;
        const int difference = paper_ - picture_.at(x, y);
        return (is_dark_ ? difference : -difference) >= least_;
    }
    // How far the ink goes on, both ways.
    int stroke(int x, int y, int dx, int dy) const {
        int length = 1;
        for (const int way : {-1, 1}) {
            for (int i = way; length <= longest_stroke_ && is_ink(x + i * dx, y + i * dy); i += way)
                ++length;
        }
        return length;
    }

    const DrawnPage& picture_;
    const int longest_stroke_;
    int paper_ = 0;
    bool is_dark_ = true;
    int least_ = 256;  // between paper and ink
};

struct Range {
    int begin, end;
    int length() const { return end - begin; }
};

// Takes the rows of a line's ink for so many words: they lie where the widest gaps part them. None
// when other gaps are about as wide.
std::vector<Range> parted(const std::vector<Range>& ink, std::size_t words) {
    std::vector<int> gaps;
    for (std::size_t i = 1; i < ink.size(); ++i)
        gaps.push_back(ink[i].begin - ink[i - 1].end);
    if (words < 2 || gaps.size() + 1 < words) return {};
    std::vector<int> sorted = gaps;
    std::ranges::sort(sorted, std::greater());
    const int narrowest = sorted[words - 2];
    constexpr double clearly = 1.3;
    if (words <= gaps.size() && narrowest < clearly * sorted[words - 1]) return {};
    std::vector<Range> places{ink.front()};
    for (std::size_t i = 1; i < ink.size(); ++i) {
        if (gaps[i - 1] >= narrowest) places.push_back(ink[i]);
        places.back().end = ink[i].end;
    }
    return places;
}

// How far letters reach from `begin` on, one behind the other.
template <typename HasLetter>
int reach(int begin, int step, int farthest, int widest_gap, const HasLetter& has_letter) {
    int length = 0;
    for (int i = 0; i < farthest && i - length <= widest_gap; ++i)
        if (has_letter(begin + i * step)) length = i + 1;
    return length;
}

class ScannedWords {
  public:
    ScannedWords(pdf::PageTextLayout& texts, const pdf::Page& page)
        : picture_(page, {.dots_per_inch = 150, .longest_side = 3000}) {
        for (pdf::TextBlock& block : texts)
            if (block.over_image) add_words(block);
        for (Word& word : words_)
            word.place = word.box;
        std::vector<Word*> line;
        for (Word& word : words_) {
            if (!line.empty() && !is_on_line(*line.back(), word)) place_line(line);
            if (!line.empty() && !is_on_line(*line.back(), word)) line.clear();
            line.push_back(&word);
        }
        place_line(line);
    }

    void place_by_ink() {
        for_each_place([](const Word& word, const NormRect&, const NormRect& seen) {
            for (NormRect* letter : word.letters)
                *letter = seen;
        });
    }

    // With where it is written, and where it is seen.
    template <typename Visit>
    void for_each_place(const Visit& visit) const {
        for (const Word& word : words_)
            visit(word, as_part(word.box), as_part(place_of(word)));
    }

  private:
    NormRect as_part(const Box& box) const {
        const auto part = [](int pixels, int all) {
            return static_cast<float>(pixels) / static_cast<float>(all);
        };
        return {part(box.left, picture_.width), part(box.top, picture_.height),
                part(box.right - box.left, picture_.width),
                part(box.bottom - box.top, picture_.height)};
    }

    void add_words(pdf::TextBlock& block) {
        const int turn = block.place.direction % 180;
        bool is_in_word = false;
        for (pdf::TextRun& run : block.runs) {
            const std::u32string codes = code_points(run.text);
            const std::size_t first = codes.size() - std::min(codes.size(), run.char_boxes.size());
            for (std::size_t i = 0; i < codes.size(); ++i) {
                const bool is_letter = i >= first && !pdf::is_white_space(codes[i]);
                if (is_letter && !is_in_word)
                    words_.push_back({.is_upright = turn > 45 && turn < 135});
                if (is_letter) add_letter(words_.back(), run.char_boxes[i - first]);
                is_in_word = is_letter;
            }
        }
    }

    void add_letter(Word& word, NormRect& letter) const {
        const auto pixel = [](float place, int all) {
            return static_cast<int>(std::lround(std::clamp(place, 0.0F, 1.0F) * all));
        };
        const Box box{pixel(letter.x, picture_.width), pixel(letter.y, picture_.height),
                      pixel(letter.x + letter.width, picture_.width),
                      pixel(letter.y + letter.height, picture_.height)};
        const Box& all = word.letters.empty() ? box : word.box;
        word.box = {std::min(all.left, box.left), std::min(all.top, box.top),
                    std::max(all.right, box.right), std::max(all.bottom, box.bottom)};
        word.letters.push_back(&letter);
    }

    static bool is_on_line(const Word& word, const Word& next) {
        return !word.is_upright && !next.is_upright && next.box.left > word.box.left &&
               std::abs(next.box.top + next.box.bottom - word.box.top - word.box.bottom) <
                   word.height();
    }

    // Some programs lay the words of a line beside those of the picture.
    void place_line(const std::vector<Word*>& line) const {
        if (line.size() < 2) return;
        Word all = *line.front();
        for (const Word* word : line)
            all.box.right = std::max(all.box.right, word->box.right);
        const Letters letters(picture_, all);
        const int height = all.height(), inset = height / 10;  // without the lines above and below
        std::vector<Range> ink;
        for (int x = all.box.left - height; x < all.box.right + height; ++x) {
            bool has_ink = false;
            for (int y = all.box.top + inset; y < all.box.bottom - inset && !has_ink; ++y)
                has_ink = letters.has(x, y);
            if (!has_ink) continue;
            if (ink.empty() || ink.back().end < x) ink.push_back({x, x});
            ink.back().end = x + 1;
        }
        const std::vector<Range> places = parted(ink, line.size());
        if (places.size() != line.size()) return reach_for_ink(line, ink);
        for (std::size_t i = 0; i < line.size(); ++i) {
            const Range read{line[i]->box.left, line[i]->box.right};
            const int farthest = 3 * height;
            const bool is_it =
                places[i].begin < read.end + farthest && places[i].end > read.begin - farthest &&
                places[i].length() < 2 * read.length() && read.length() < 2 * places[i].length();
            if (!is_it) return reach_for_ink(line, ink);
        }
        for (std::size_t i = 0; i < line.size(); ++i) {
            line[i]->place.left = places[i].begin;
            line[i]->place.right = places[i].end;
        }
    }

    // Where gaps don't tell the words apart, but one lies beside all ink, any of them may be seen
    // where it is written, or where it would be if the line were as long as its ink.
    static void reach_for_ink(const std::vector<Word*>& line, const std::vector<Range>& ink) {
        const bool has_lost = std::ranges::any_of(line, [&](const Word* word) {
            return std::ranges::none_of(ink, [&](const Range& row) {
                return row.begin < word->box.right && row.end > word->box.left;
            });
        });
        if (ink.empty() || !has_lost) return;
        const int begin = line.front()->box.left, end = line.back()->box.right;
        const int length = ink.back().end - ink.front().begin;
        const auto stretched = [&](int at) {
            return ink.front().begin + (at - begin) * length / std::max(end - begin, 1);
        };
        for (Word* word : line) {
            word->place.left = std::min(word->box.left, stretched(word->box.left));
            word->place.right = std::max(word->box.right, stretched(word->box.right));
        }
    }

    // Recognition may end a word in the middle of a letter, or leave out the last ones.
    Box place_of(const Word& word) const {
        const int height = word.height();
        const Letters letters(picture_, {.box = word.place, .is_upright = word.is_upright});
        const auto is_letter = [&](int x, int y) { return letters.has(x, y); };
        const auto is_lost_letter = [&](int x, int y) {
            return letters.has(x, y) && std::ranges::none_of(words_, [&](const Word& other) {
                       const auto [left, top, right, bottom] = other.place;
                       return &other != &word && x >= left && x < right && y >= top && y < bottom;
                   });
        };
        Box place = word.place;
        for (const bool is_across : {false, true}) {
            const bool is_level = is_across == word.is_upright;
            const auto in_row = [&](const auto& is_sought) {
                return [&](int at) {
                    const int end = is_level ? place.bottom : place.right;
                    for (int i = is_level ? place.top : place.left; i < end; ++i)
                        if (is_level ? is_sought(at, i) : is_sought(i, at)) return true;
                    return false;
                };
            };
            for (const int step : {-1, 1}) {
                int& side = is_level ? (step < 0 ? place.left : place.right)
                                     : (step < 0 ? place.top : place.bottom);
                const auto next = [&] { return step < 0 ? side - 1 : side; };
                const int farthest = is_across ? height / 4 : height;
                side += step * reach(next(), step, farthest, 0, in_row(is_letter));
                if (!is_across)
                    side +=
                        step * reach(next(), step, farthest, height / 10, in_row(is_lost_letter));
                side += step;  // blurred
            }
        }
        return {std::max(place.left, 0), std::max(place.top, 0),
                std::min(place.right, picture_.width), std::min(place.bottom, picture_.height)};
    }

    const DrawnPage picture_;
    std::vector<Word> words_;
};

}  // namespace

void place_words_by_ink(pdf::PageTextLayout& texts, const pdf::Page& page) {
    ScannedWords(texts, page).place_by_ink();
}

ScannedLetters::ScannedLetters(const pdf::PdfiumDocument& document, std::size_t page,
                               const pdfobj::PageFrame& frame) {
    pdf::PageTextLayout texts =
        pdf::inspect_page_text(document, page, pdf::TextReading::AsSaid, pdf::CharBoxes::Room);
    if (std::ranges::none_of(texts, &pdf::TextBlock::over_image)) return;
    ScannedWords(texts, document.load_page(page))
        .for_each_place([&](const auto&, const NormRect& written, const NormRect& seen) {
            words_.push_back(
                {pdfobj::norm_rect_to_pdf(frame, written), pdfobj::norm_rect_to_pdf(frame, seen)});
        });
}

Rect ScannedLetters::seen(const Rect& written) const {
    const Point middle{(written.left + written.right) / 2, (written.bottom + written.top) / 2};
    const auto word = std::ranges::find_if(words_, [&](const Word& one) {
        return middle.x >= one.written.left && middle.x <= one.written.right &&
               middle.y >= one.written.bottom && middle.y <= one.written.top;
    });
    if (word == words_.end() || word->written.empty()) return written;
    const auto& [from, to] = *word;
    const double across = to.width() / from.width(), up = to.height() / from.height();
    return {to.left + (written.left - from.left) * across,
            to.bottom + (written.bottom - from.bottom) * up,
            to.left + (written.right - from.left) * across,
            to.bottom + (written.top - from.bottom) * up};
}

}  // namespace orvan::redact
