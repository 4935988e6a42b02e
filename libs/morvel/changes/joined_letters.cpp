#include <algorithm>
#include <cmath>
#include <vector>

#include "outlines.h"
#include "page_pictures.h"

namespace morvel {

using orvan::Image;

namespace {

// Sizes in points.
constexpr double smallest_letter = 3.5;
constexpr double largest_letter = 40;
constexpr double ground_reach = 18;  // around a pixel, to tell ink from paper

// How much darker than what lies around it.
constexpr int ink_step = 60;

// What is printed in a part of a picture, as pieces that hang together: letters, mostly.
class Letters {
  public:
    struct Piece {
        int left, top, right, bottom;  // with the last two
        int width() const { return right - left + 1; }
        int height() const { return bottom - top + 1; }
    };

    // Without what `former` has ink for already, if given.
    Letters(const Image& image, const PixelArea& area, double scale,
            const Letters* former = nullptr);

    const std::vector<Piece>& pieces() const { return pieces_; }

    // The piece that has ink there.
    const Piece* at(int x, int y) const {
        if (x < 0 || y < 0 || x >= width_ || y >= height_) return nullptr;
        const int label = labels_[index(x, y)];
        return label < 0 ? nullptr : &pieces_[static_cast<std::size_t>(label)];
    }

  private:
    static constexpr int blank = -1, unlabelled = -2;

    std::size_t index(int x, int y) const {
        return static_cast<std::size_t>(y) * static_cast<std::size_t>(width_) +
               static_cast<std::size_t>(x);
    }
    void find_ink(const Image& image, const PixelArea& area, int reach);
    void gather(int x, int y);

    int width_, height_;
    std::vector<int> labels_;
    std::vector<Piece> pieces_;
};

int darkness(const Colour& colour) {
    return 255 - std::min({colour[0], colour[1], colour[2]});
}

Letters::Letters(const Image& image, const PixelArea& area, double scale, const Letters* former)
    : width_(area.width()), height_(area.height()) {
    find_ink(image, area, static_cast<int>(std::lround(ground_reach * scale)));
    if (former != nullptr) {
        for (std::size_t i = 0; i < labels_.size(); ++i)
            if (former->labels_[i] != blank) labels_[i] = blank;
    }
    for (int y = 0; y < height_; ++y) {
        for (int x = 0; x < width_; ++x)
            if (labels_[index(x, y)] == unlabelled) gather(x, y);
    }
}

void Letters::find_ink(const Image& image, const PixelArea& area, int reach) {
    // Sums over all that lies above and to the left, which give the mean of any rectangle.
    const auto columns = static_cast<std::size_t>(width_) + 1;
    std::vector<std::int64_t> sums(columns * (static_cast<std::size_t>(height_) + 1));
    const auto sum_at = [&](int x, int y) -> std::int64_t& {
        return sums[static_cast<std::size_t>(y) * columns + static_cast<std::size_t>(x)];
    };
    const auto dark_at = [&](int x, int y) {
        return darkness(colour_at(image, area.left + x, area.top + y));
    };
    for (int y = 0; y < height_; ++y) {
        for (int x = 0; x < width_; ++x) {
            sum_at(x + 1, y + 1) =
                sum_at(x, y + 1) + sum_at(x + 1, y) - sum_at(x, y) + dark_at(x, y);
        }
    }
    labels_.resize(static_cast<std::size_t>(width_) * static_cast<std::size_t>(height_), blank);
    for (int y = 0; y < height_; ++y) {
        const int top = std::max(y - reach, 0), bottom = std::min(y + reach, height_);
        for (int x = 0; x < width_; ++x) {
            const int left = std::max(x - reach, 0), right = std::min(x + reach, width_);
            const std::int64_t sum = sum_at(right, bottom) - sum_at(left, bottom) -
                                     sum_at(right, top) + sum_at(left, top);
            const std::int64_t count = std::int64_t{right - left} * (bottom - top);
            if (dark_at(x, y) * count > sum + ink_step * count) labels_[index(x, y)] = unlabelled;
        }
    }
}

void Letters::gather(int x, int y) {
    const int label = static_cast<int>(pieces_.size());
    Piece piece{x, y, x, y};
    std::vector<std::pair<int, int>> rest{{x, y}};
    labels_[index(x, y)] = label;
    while (!rest.empty()) {
        const auto [at_x, at_y] = rest.back();
        rest.pop_back();
        piece.left = std::min(piece.left, at_x);
        piece.right = std::max(piece.right, at_x);
        piece.top = std::min(piece.top, at_y);
        piece.bottom = std::max(piece.bottom, at_y);
        for (int near_y = std::max(at_y - 1, 0); near_y <= std::min(at_y + 1, height_ - 1);
             ++near_y) {
            for (int near_x = std::max(at_x - 1, 0); near_x <= std::min(at_x + 1, width_ - 1);
                 ++near_x) {
                int& other = labels_[index(near_x, near_y)];
                if (other != unlabelled) continue;
                other = label;
                rest.emplace_back(near_x, near_y);
            }
        }
    }
    pieces_.push_back(piece);
}

// On one line and of one height, as digits are.
bool match(const Letters::Piece& a, const Letters::Piece& b, double scale) {
    return std::abs(a.bottom - b.bottom) <= 0.4 * scale && std::abs(a.top - b.top) <= 0.4 * scale;
}

// Pieces that stand so close that they are seen as one: a word, a name, a drawing.
std::vector<Letters::Piece> join_pieces(const std::vector<Letters::Piece>& pieces,
                                        const PixelArea& area, double scale) {
    constexpr double word_gap = 2.5;
    const int size = std::max(1, static_cast<int>(std::lround(word_gap * scale)));
    const int columns = area.width() / size + 1, rows = area.height() / size + 1;
    const auto index = [&](int column, int row) {
        return static_cast<std::size_t>(row) * static_cast<std::size_t>(columns) +
               static_cast<std::size_t>(column);
    };
    const auto for_each_cell = [&](const Letters::Piece& piece, int margin, const auto& visit) {
        const int last_row = std::min(piece.bottom / size + margin, rows - 1);
        const int last_column = std::min(piece.right / size + margin, columns - 1);
        for (int row = std::max(piece.top / size - margin, 0); row <= last_row; ++row) {
            for (int column = std::max(piece.left / size - margin, 0); column <= last_column;
                 ++column) {
                visit(index(column, row));
            }
        }
    };
    std::vector<std::vector<std::size_t>> cells(index(0, rows));
    for (std::size_t i = 0; i < pieces.size(); ++i)
        for_each_cell(pieces[i], 0, [&](std::size_t cell) { cells[cell].push_back(i); });

    std::vector<Letters::Piece> joined;
    std::vector<bool> met(pieces.size());
    for (std::size_t first = 0; first < pieces.size(); ++first) {
        if (met[first]) continue;
        met[first] = true;
        Letters::Piece whole = pieces[first];
        std::vector<std::size_t> rest{first};
        while (!rest.empty()) {
            const Letters::Piece& piece = pieces[rest.back()];
            rest.pop_back();
            whole = {std::min(whole.left, piece.left), std::min(whole.top, piece.top),
                     std::max(whole.right, piece.right), std::max(whole.bottom, piece.bottom)};
            for_each_cell(piece, 1, [&](std::size_t cell) {
                for (const std::size_t near : cells[cell]) {
                    if (!met[near]) rest.push_back(near);
                    met[near] = true;
                }
                cells[cell].clear();
            });
        }
        joined.push_back(whole);
    }
    return joined;
}

// What stands alone among letters is read with them: a stroke that makes a 4 of a 1, a digit in the
// space before a number, a point in it. What goes on beyond them is seen to lie over them.
bool changes_letters(const Letters::Piece& mark, const Letters& letters, double scale) {
    if (mark.height() > largest_letter * scale) return false;
    bool has_left = false, has_right = false;  // neighbours of a point
    const int largest_side = std::max(mark.width(), mark.height());
    const int reach = 3 * mark.height();
    for (int y = mark.top - reach; y <= mark.bottom; ++y) {
        for (int x = mark.left - reach; x <= mark.right + reach; ++x) {
            const Letters::Piece* letter = letters.at(x, y);
            if (letter == nullptr) continue;
            const double height = letter->height();
            if (height < smallest_letter * scale || height > largest_letter * scale) continue;
            const double above = (letter->top - mark.top) / height;
            const double below = (mark.bottom - letter->bottom) / height;
            const double size = mark.height() / height;
            const int distance = std::max({x - mark.right, mark.left - x, 0});
            const bool is_in_line = above <= 0.1 && below <= 0.1 && distance <= 0.28 * height;
            if (largest_side >= 0.5 * height && largest_side <= 1.25 * height && is_in_line)
                return true;
            if (size < 0.07 || size >= 0.3 || mark.width() > 0.3 * height) continue;
            if (below < -0.05 || below > 0.2 || above > -0.75) continue;
            (letter->left < mark.left ? has_left : has_right) = true;
        }
    }
    return has_left && has_right;
}

// Among other letters nobody takes it for one of theirs.
bool stands_free(const Letters::Piece& letter, const Letters& others) {
    for (int y = letter.top; y <= letter.bottom; ++y) {
        for (int x = letter.left; x <= letter.right; ++x)
            if (others.at(x, y) != nullptr) return false;
    }
    return true;
}

}  // namespace

bool adds_to_words(const PagePicture& before, const PagePicture& after) {
    const double scale = before.scale;
    const auto area = differing_area(before.image, after.image,
                                     static_cast<int>(std::lround(largest_letter * scale)));
    if (!area) return false;
    const Letters old_letters(before.image, *area, scale);
    const Letters new_letters(after.image, *area, scale, &old_letters);
    const auto marks = join_pieces(new_letters.pieces(), *area, scale);
    const auto is_change = [&](const Letters::Piece& mark) {
        return changes_letters(mark, old_letters, scale);
    };
    if (std::ranges::any_of(marks, is_change)) return true;
    return std::ranges::any_of(new_letters.pieces(), [&](const Letters::Piece& letter) {
        if (letter.height() < smallest_letter * scale || letter.height() > largest_letter * scale ||
            !stands_free(letter, old_letters)) {
            return false;
        }
        // Letters of a word stand closer than words do.
        const int gap = static_cast<int>(std::lround(0.2 * letter.height()));
        for (int y = letter.top; y <= letter.bottom; ++y) {
            for (int distance = 1; distance <= gap; ++distance) {
                for (const int x : {letter.left - distance, letter.right + distance}) {
                    const Letters::Piece* neighbour = old_letters.at(x, y);
                    if (neighbour != nullptr && match(letter, *neighbour, scale)) return true;
                }
            }
        }
        return false;
    });
}

}  // namespace morvel
