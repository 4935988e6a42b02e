/*
 * Decides which pixels of a page picture are ink and which word each belongs to, then gives boxes
 * that cover a word's ink. The constructor does the deciding, in an order that matters: ink is
 * found first, because the words of a line are then placed by it; strips drawn through the placed
 * words claim connected strokes; and what no strip touched goes to the nearest claimed pixels. The
 * results stay in `has_ink_`, `reading_` and `owners_`, with one entry for each pixel, which
 * `places_of` only reads. Owners are numbered from 1, but `words_` and `bounds_` from 0.
 */
#include "scan_ink.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace orvan::redact {

namespace {

// The letters in and around a word: whatever has another shade than the paper, but for long lines,
// such as those of tables.
class Shades {
  public:
    // The median shade of `room` passes for paper, which holds while ink covers less than half of
    // it. Ink is then looked for on the side where the shades reach farther from the paper, so
    // light letters on dark work too.
    Shades(const DrawnPage& picture, const ReadPlace& word, const PixelBox& room)
        : picture_(picture), longest_stroke_(word.height * 3 / 2) {
        std::vector<int> shades;
        constexpr int step = 2;  // enough to tell
        for (int y = room.top; y < room.bottom; y += step)
            for (int x = room.left; x < room.right; x += step)
                shades.push_back(picture.at(x, y));
        if (shades.empty()) return;
        const auto middle = shades.begin() + std::ssize(shades) / 2;
        std::ranges::nth_element(shades, middle);
        paper_ = *middle;
        const auto [darkest, lightest] = std::ranges::minmax(shades);
        const int darker = paper_ - darkest, lighter = lightest - paper_;
        constexpr int faintest = 24;  // of 255
        is_dark_ = darker >= lighter;
        // Halfway to the farthest shade is where ink begins. With paper at 250, the darkest at 30
        // and the lightest at 255, `least_` is 110 and shades up to 140 are ink. The floor of 24
        // keeps the grain of an empty place from turning into letters.
        least_ = std::max({darker / 2, lighter / 2, faintest});
    }

    // Both directions must pass: at a height of 20, a run of 31 pixels across or down belongs to a
    // line. Where a letter crosses such a line, the pixels they share are dropped with it.
    bool has_letter(int x, int y) const {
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
            // Counting ends once the run is too long, so a rule across the whole page costs no
            // more than a short one. The result is at most one above `longest_stroke_`.
            for (int i = way; length <= longest_stroke_ && is_ink(x + i * dx, y + i * dy); i += way)
                ++length;
        }
        return length;
    }

    const DrawnPage& picture_;
    const int longest_stroke_;
    int paper_ = 0;
    bool is_dark_ = true;
    // No two shades are 256 apart, so if there was nothing to sample, `is_ink` finds no ink at
    // all.
    int least_ = 256;  // between paper and ink
};

// Cut to the picture, so that loops over the result can use `at` without checks of their own.
PixelBox within(const DrawnPage& picture, const PixelBox& box, int room) {
    return {std::max(box.left - room, 0), std::max(box.top - room, 0),
            std::min(box.right + room, picture.width), std::min(box.bottom + room, picture.height)};
}

// Some of a line's ink that blanks part from the rest.
struct Piece {
    int begin, end;
    int ink_before;  // of the line
};

// Needs a piece from 1 on, since nothing lies before the first.
int gap_before(const std::vector<Piece>& pieces, std::size_t piece) {
    return pieces[piece].begin - pieces[piece - 1].end;
}

// With which piece each word begins. What is read and what is seen are equally long without their
// blanks; and among the gaps near a word's beginning, the widest is the blank before it.
std::vector<std::size_t> first_pieces(const std::vector<Piece>& pieces,
                                      std::span<const ReadPlace> line) {
    const int height = line.front().height;
    // Counted in columns that hold ink, without the blanks, so that it can be compared in
    // proportion with the widths of the letters.
    const double ink = pieces.back().ink_before + pieces.back().end - pieces.back().begin;
    double letters = 0, before = 0;
    for (const ReadPlace& word : line)
        letters += word.letters;
    constexpr double never = 1e9;
    std::vector<double> costs(pieces.size(), never);  // when the word begins with this piece
    costs[0] = 0;
    std::vector<std::vector<std::size_t>> ways;  // the piece that the word before begins with
    for (std::size_t word = 1; word < line.size(); ++word) {
        before += line[word - 1].letters;
        std::vector<double> next(pieces.size(), never);
        std::vector<std::size_t> way(pieces.size());
        for (std::size_t i = 1, best = 0; i < pieces.size(); ++i) {
            // `best` is the cheapest beginning of the word before among the pieces to the left of
            // this one. That gives each word at least one piece, and one pass over the pieces is
            // enough for a word.
            if (costs[i - 1] < costs[best]) best = i - 1;
            const double off = std::abs(pieces[i].ink_before - before / letters * ink);
            // With letters of 30 and 60 and 180 columns of ink, the second word is expected after
            // 60. A piece that begins after 70 is 10 off, yet wins if the gap before it is 3
            // columns wider, which earns 12. Beyond the height of the letters, a gap earns no
            // more.
            next[i] = costs[best] + off - 4 * std::min(gap_before(pieces, i), height);
            way[i] = best;
        }
        costs = std::move(next);
        ways.push_back(std::move(way));
    }
    std::vector<std::size_t> first(line.size());
    // Only the last word's costs are complete, so the choice is made there and followed back. It
    // ends at piece 0 for the first word, because the others started at `never`.
    first.back() = static_cast<std::size_t>(std::ranges::min_element(costs) - costs.begin());
    for (std::size_t word = line.size() - 1; word > 0; --word)
        first[word - 1] = ways[word - 1][first[word]];
    return first;
}

}  // namespace

// Empty boxes have to be left out on either side; otherwise their corner at 0, 0 would stretch the
// result to the edge of the page.
void PixelBox::add(const PixelBox& other) {
    if (other.width() <= 0) return;
    if (width() <= 0) *this = other;
    *this = {std::min(left, other.left), std::min(top, other.top), std::max(right, other.right),
             std::max(bottom, other.bottom)};
}

ScanInk::ScanInk(const DrawnPage& picture, std::vector<ReadPlace> words, double slope)
    : words_(std::move(words)),
      width_(picture.width),
      height_(picture.height),
      has_ink_(picture.pixels.size()),
      reading_(picture.pixels.size()),
      owners_(picture.pixels.size()),
      bounds_(words_.size()) {
    find_ink(picture);
    for (std::size_t begin = 0, end = 0; begin < words_.size(); begin = end) {
        // A line is one word and those after it that go on, so the first word's own `goes_on`
        // doesn't matter.
        for (++end; end < words_.size() && words_[end].goes_on;)
            ++end;
        place_words(std::span(words_).subspan(begin, end - begin));
    }
    // Has to wait for `place_words`, which may have changed the boxes that the strips are drawn
    // from.
    draw_lines_of_words(slope);
    for (const Stroke& stroke : images::connected_pixels(has_ink_, width_))
        own(stroke);
    spread();
    // `spread` gives owners to paper as well, so ink is asked for here too. Without that, the
    // bounds would take in the margin around the letters.
    for (int y = 0; y < height_; ++y)
        for (int x = 0; x < width_; ++x)
            if (const Owner owner = owners_[at(x, y)]; owner != nobody && has_ink_[at(x, y)])
                bounds_[owner - 1].add({x, y, x + 1, y + 1});
}

// Paper and ink are told apart for each word, as they may be of any shade. What lies between two
// words is judged by either, and by the word itself where it stands.
void ScanInk::find_ink(const DrawnPage& picture) {
    // Values are replaced, not added up. The second round therefore overrules, inside a word's own
    // box, what its neighbours' shades said in the first. In the margins, and where boxes overlap,
    // the later word decides.
    for (const bool is_beside : {true, false}) {
        for (const ReadPlace& word : words_) {
            const PixelBox near = within(picture, word.box, word.height / 2);
            const Shades shades(picture, word, near);
            const auto [left, top, right, bottom] =
                is_beside ? within(picture, word.box, word.height) : within(picture, word.box, 0);
            for (int y = top; y < bottom; ++y)
                for (int x = left; x < right; ++x)
                    has_ink_[at(x, y)] = shades.has_letter(x, y);
        }
    }
}

// Some programs lay the words of a line beside those of the picture. Then there are wider gaps
// between others of its letters.
void ScanInk::place_words(std::span<ReadPlace> line) const {
    // A word alone has no gap to share with another and keeps its box.
    if (line.size() < 2) return;
    const PixelBox &front = line.front().box, &back = line.back().box;
    const int height = line.front().height;
    std::vector<Piece> pieces;
    int ink = 0;
    for (int x = std::max(front.left - height, 0); x < std::min(back.right + height, width_); ++x) {
        // `way` is 0 at the left of the first word and 1 at that of the last, and goes past both
        // at the ends. The band looked at so follows a line that lies askew. `middle` is top and
        // bottom added, twice the real middle, hence the half below.
        const double way = (x - front.left) / std::max<double>(back.left - front.left, 1);
        const double middle =
            (front.top + front.bottom) * (1 - way) + (back.top + back.bottom) * way;
        // At a height of 20, the band reaches from 5 above the middle to 10 below. Being lower
        // than the line, it catches less of the lines above and below, whose ink would fill the
        // gaps.
        const int top = std::max(static_cast<int>(middle / 2) - height / 4, 0);
        const int bottom = std::min(top + height * 3 / 4, height_);
        bool has_ink = false;
        for (int y = top; y < bottom && !has_ink; ++y)
            has_ink = has_ink_[at(x, y)];
        if (!has_ink) continue;
        if (pieces.empty() || pieces.back().end < x) pieces.push_back({x, x, ink});
        pieces.back().end = x + 1;
        ++ink;
    }
    // `first_pieces` needs a piece for each word. With fewer, some words run together, and the
    // boxes stay as read.
    if (pieces.size() < line.size()) return;
    const std::vector<std::size_t> first = first_pieces(pieces, line);
    std::vector<std::size_t> first_as_read(line.size());
    int gaps = 0, gaps_as_read = 0;
    for (std::size_t word = 1; word < line.size(); ++word) {
        gaps += std::min(gap_before(pieces, first[word]), height);
        std::size_t& widest = first_as_read[word];
        for (std::size_t i = 1; i < pieces.size(); ++i) {
            // A gap counts if it reaches into the space between the two boxes or touches it.
            // Number 0 stands for no such gap, as piece 0 has none before it.
            const bool is_between = pieces[i - 1].end <= line[word].box.left &&
                                    pieces[i].begin >= line[word - 1].box.right;
            if (is_between && (widest == 0 || gap_before(pieces, i) > gap_before(pieces, widest)))
                widest = i;
        }
        if (widest != 0) gaps_as_read += std::min(gap_before(pieces, widest), height);
    }
    // The boxes are given up only when their gaps are clearly narrower, under four fifths of what
    // the ink offers: with 50 in all, 39 is too little and 40 still passes.
    const bool is_beside = gaps_as_read * 5 < gaps * 4;
    if (is_beside) {
        // The outer ends have no gap to go by, so they take the first and last ink found.
        line.front().box.left = pieces.front().begin;
        line.back().box.right = pieces.back().end;
    }
    for (std::size_t word = 1; word < line.size(); ++word) {
        int &end = line[word - 1].box.right, &begin = line[word].box.left;
        const std::size_t piece = is_beside ? first[word] : first_as_read[word];
        if (piece == 0) continue;
        const int last = pieces[piece - 1].end, next = pieces[piece].begin;
        // What is read in no word is letters of the nearest one, unless it is a word itself.
        const int longest = height * 3 / 2;
        // Boxes that are trusted only grow, and not by much: at a height of 20, ink that ends 12
        // pixels beyond the word is taken in, but not ink that ends 30 beyond.
        if (is_beside || last < end + longest) end = is_beside ? last : std::max(end, last);
        if (is_beside || next > begin - longest) begin = is_beside ? next : std::min(begin, next);
    }
}

void ScanInk::draw_lines_of_words(double slope) {
    for (std::size_t i = 0; i < words_.size(); ++i) {
        const auto& [box, height, letters, is_upright, goes_on] = words_[i];
        const int begin = is_upright ? box.top : box.left,
                  end = is_upright ? box.bottom : box.right;
        const int middle = (is_upright ? box.left + box.right : box.top + box.bottom) / 2;
        for (int along = begin; along < end; ++along) {
            // The strip turns about the middle of the word. With a slope of 0.02, a word 200 wide
            // has its ends 2 pixels above and below that. Upright words run along the other axis,
            // where the same turn has the opposite sign.
            const double down = (along - (begin + end) / 2) * slope * (is_upright ? -1 : 1);
            const int line = middle + static_cast<int>(std::lround(down));
            // At a height of 20 this makes 9 rows. Where strips overlap, the later word's remains,
            // so the first of two equal words can lose its own; `places_of` allows for that.
            for (int across = line - height / 5; across <= line + height / 5; ++across) {
                const int x = is_upright ? across : along, y = is_upright ? along : across;
                if (x >= 0 && y >= 0 && x < width_ && y < height_)
                    reading_[at(x, y)] = static_cast<Owner>(i + 1);
            }
        }
    }
}

template <typename Visit>
void ScanInk::visit_near(Pixel pixel, const Visit& visit) const {
    for (int y = std::max(pixel.y - 1, 0); y <= std::min(pixel.y + 1, height_ - 1); ++y)
        for (int x = std::max(pixel.x - 1, 0); x <= std::min(pixel.x + 1, width_ - 1); ++x)
            visit(Pixel{x, y});
}

// It is the word's that most of it is read in. Where letters of two words touch, each keeps what is
// read in it, and the rest is shared out by what is nearest.
void ScanInk::own(const Stroke& stroke) {
    std::map<Owner, int> readers;
    for (const auto& [x, y] : stroke)
        if (reading_[at(x, y)] != nobody) ++readers[reading_[at(x, y)]];
    // A stroke that no strip crosses, such as the dot of an i, waits for `spread`.
    if (readers.empty()) return;
    const auto count = [](const auto& reader) { return reader.second; };
    const auto [owner, most] = *std::ranges::max_element(readers, {}, count);
    PixelBox box;
    for (const auto& [x, y] : stroke)
        box.add({x, y, x + 1, y + 1});
    const int letter = words_[owner - 1].height * 5 / 4;
    // At a height of 20, a stroke 40 wide with 90 pixels read in one word and 30 in another is
    // split, as 30 is more than 22. With 20 in the other, or if it were no longer than 25, it
    // would stay whole.
    const bool has_several = std::max(box.width(), box.height()) > letter &&
                             std::ranges::any_of(readers, [&](const auto& reader) {
                                 return reader.first != owner && reader.second > most / 4;
                             });
    // When split, pixels outside the strips are left to nobody, and `spread` fills them in from
    // both sides.
    for (const auto& [x, y] : stroke)
        owners_[at(x, y)] = has_several ? reading_[at(x, y)] : owner;
}

// Dots, accents, and letters that were left out when the word was read go with what is nearest,
// along the line rather than across.
void ScanInk::spread() {
    constexpr int along = 2, across = 3;         // for each pixel of paper
    std::vector<std::vector<Pixel>> borders(1);  // by the paper that was crossed
    for (int y = 0; y < height_; ++y)
        for (int x = 0; x < width_; ++x)
            if (owners_[at(x, y)] != nobody) borders[0].push_back({x, y});
    // The lists are worked off from the least paper crossed to the most, so that near words come
    // before far ones.
    for (std::size_t crossed = 0; crossed < borders.size(); ++crossed) {
        // Goes by index and copies the pixel, because the visit adds to this same list when it
        // steps onto ink, and may move the lists when `borders` grows.
        for (std::size_t i = 0; i < borders[crossed].size(); ++i) {
            const Pixel from = borders[crossed][i];
            const Owner owner = owners_[at(from.x, from.y)];
            const ReadPlace& word = words_[owner - 1];
            visit_near(from, [&](Pixel near) {
                const std::size_t to = at(near.x, near.y);
                const bool is_along = word.is_upright ? near.x == from.x : near.y == from.y;
                // At a height of 20 the limit is 12: 6 pixels of paper along the line or 4 across,
                // where a slanting step counts as across. Ink costs nothing, so a letter once
                // reached is filled to its end. Whoever comes first keeps the pixel.
                const std::size_t on = crossed + (has_ink_[to] ? 0 : is_along ? along : across);
                if (owners_[to] != nobody || on > static_cast<std::size_t>(word.height) * 3 / 5)
                    return;
                owners_[to] = owner;
                if (on >= borders.size()) borders.resize(on + 1);
                borders[on].push_back(near);
            });
        }
    }
}

PixelBox ScanInk::ink_within(Owner word, int left, int right) const {
    const PixelBox& all = bounds_[word - 1];
    PixelBox ink;
    for (int y = all.top; y < all.bottom; ++y)
        for (int x = std::max(left, all.left); x < std::min(right, all.right); ++x)
            if (owners_[at(x, y)] == word && has_ink_[at(x, y)]) ink.add({x, y, x + 1, y + 1});
    return ink;
}

// Ink without an owner isn't counted, as no other word would be covered with it.
int ScanInk::count_others(Owner word, const PixelBox& box) const {
    int count = 0;
    for (int y = box.top; y < box.bottom; ++y)
        for (int x = box.left; x < box.right; ++x)
            count += has_ink_[at(x, y)] && owners_[at(x, y)] != nobody && owners_[at(x, y)] != word;
    return count;
}

std::vector<PixelBox> ScanInk::places_of(std::size_t word) const {
    // Some files hold each word twice.
    const PixelBox& read = words_[word].box;
    const int x = std::clamp((read.left + read.right) / 2, 0, width_ - 1);
    const int y = std::clamp((read.top + read.bottom) / 2, 0, height_ - 1);
    Owner owner = static_cast<Owner>(word + 1);
    // The strip of a word's twin may have been drawn over its own and got all the ink. Then the
    // twin's places serve for both.
    if (bounds_[word].width() <= 0 && reading_[at(x, y)] != nobody) owner = reading_[at(x, y)];
    const PixelBox& all = bounds_[owner - 1];
    if (all.width() <= 0) return {};

    const int height = words_[word].height;
    std::vector<PixelBox> best;
    int fewest = 0;
    // Halves the boxes until they are too narrow: a word 200 wide and 20 high is tried in 1, 2, 4,
    // 8 and 16 parts, while 32 would be only 6 wide each.
    for (int parts = 1; parts == 1 || all.width() / parts > height / 2; parts *= 2) {
        std::vector<PixelBox> places;
        int others = 0;
        for (int i = 0; i < parts; ++i) {
            // Each part ends by the same division that the next begins with, so they leave no gap:
            // 101 pixels in two parts are 50 and 51.
            PixelBox place{all.left + all.width() * i / parts, 0,
                           all.left + all.width() * (i + 1) / parts, 0};
            // Not as high as its letters, which would tell them.
            const PixelBox ink =
                ink_within(owner, place.left - height / 2, place.right + height / 2);
            place.top = ink.top;
            place.bottom = ink.bottom;
            others += count_others(owner, place);
            constexpr int blurred = 1;
            places.push_back({std::max(place.left - blurred, 0), std::max(place.top - blurred, 0),
                              std::min(place.right + blurred, width_),
                              std::min(place.bottom + blurred, height_)});
        }
        // On a tie the earlier try stays, which has fewer boxes.
        if (best.empty() || others < fewest) {
            best = std::move(places);
            fewest = others;
        }
        if (fewest == 0) break;
    }
    return best;
}

}  // namespace orvan::redact
