#include "later_additions.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <utility>

#include "letter_shapes.h"
#include "page_objects.h"

namespace orvan::pdf {

namespace {

using morvel::LaterAddition;
using morvel::PixelBox;
using morvel::PrintedLetter;
using morvel::PrintedLine;
using morvel::unread;

// Where a picture differs from all of these. Null stands for paper, which lies around them, too.
class Differences {
  public:
    Differences(const Image& picture, std::vector<const Image*> others)
        : picture_(picture), others_(std::move(others)) {}

    bool are_in(const PixelBox& place) const { return extent_in(place, true).has_value(); }

    // Around all of them there.
    std::optional<PixelBox> extent_in(const PixelBox& place, bool only_first = false) const {
        std::optional<PixelBox> extent;
        const PixelBox seen = place.intersected(
            {0, 0, static_cast<int>(picture_.width) - 1, static_cast<int>(picture_.height) - 1});
        for (int y = seen.top; y <= seen.bottom; ++y) {
            for (int x = seen.left; x <= seen.right; ++x) {
                if (!is_at(x, y)) continue;
                extent = extent ? extent->united({x, y, x, y}) : PixelBox{x, y, x, y};
                if (only_first) return extent;
            }
        }
        return extent;
    }

  private:
    bool is_at(int x, int y) const {
        return std::ranges::all_of(others_, [&](const Image* other) {
            for (int colour = 0; colour < 3; ++colour) {
                const int its = other ? value_at(*other, x, y, colour) : 255;
                if (std::abs(value_at(picture_, x, y, colour) - its) > invisible_step) return true;
            }
            return false;
        });
    }

    // Programs round the size of a page when they sign it.
    static int value_at(const Image& picture, int x, int y, int colour) {
        if (std::cmp_greater_equal(x, picture.width) || std::cmp_greater_equal(y, picture.height))
            return 255;
        const auto pixel =
            static_cast<std::size_t>(y) * picture.width + static_cast<std::size_t>(x);
        return picture.pixels[pixel * 3 + static_cast<std::size_t>(colour)];
    }

    const Image& picture_;
    std::vector<const Image*> others_;
};

// Points and lines are made to write on.
bool is_in_word(const PrintedLetter& letter) {
    return u_isalnum(static_cast<UChar32>(letter.code)) != 0;
}

PixelBox transposed(const PixelBox& box) {
    return {box.top, box.left, box.bottom, box.right};
}

}  // namespace

LaterWords::LaterWords(PdfiumDocument& before, PdfiumDocument& after, std::size_t page)
    : page_(page),
      frame_(displayed_frame(before.load_page(page))),
      scale_(reading_scale(frame_)),
      before_(before, page, scale_) {
    print_fields(after, page);
    after_ = draw(after, page, scale_);
    for (const PrintedLine& letters : before_.lines) {
        std::string text = read_as_seen(letters, before_.picture);
        if (!text.empty() && text != unread) lines_.push_back({letters, std::move(text)});
    }
}

std::vector<LaterAddition> LaterWords::tell(const MarkedPage& marked) const {
    PdfiumDocument document = PdfiumDocument::load(marked.file);
    const SeenPage looks(document, MarkedPage::looks, scale_);
    const Image all_marks = draw(document, MarkedPage::marks, scale_);
    const Differences marks(all_marks, {nullptr}), changes(after_, {&before_.picture}),
        drawings(looks.drawings, {nullptr, &before_.drawings}), places(before_.drawings, {nullptr});
    std::vector<LaterAddition> additions;
    for (const LaterPlace& place : marked.places) {
        const PixelBox box = place_of(place.rect, frame_, scale_);
        const bool is_changed = changes.are_in(box), is_marked = marks.are_in(box);
        if (!is_changed && !is_marked && place.addition.kind != LaterAddition::Kind::Comment)
            continue;
        LaterAddition& addition = additions.emplace_back(place.addition);
        addition.page = page_;
        addition.words = looks.words_in(box);
        const bool only_takes = addition.words.empty() && is_changed && !is_marked;
        if ((drawings.are_in(box) || (addition.words.empty() && !only_takes)) &&
            !addition.words.ends_with(unread))
            addition.words += unread;

        // Some looks are drawn by other viewers only, which may put them anywhere in their place.
        const Differences& news = is_changed ? changes : marks;
        const auto lies_under_it = [&](const PrintedLetter& letter) {
            return is_in_word(letter) &&
                   (is_changed || is_marked ? news.are_in(letter.box.intersected(box))
                                            : box.holds_middle_of(letter.box));
        };
        for (const Line& line : lines_) {
            if (std::ranges::any_of(line.letters, lies_under_it))
                addition.lines.push_back(line.text);
        }
        addition.is_on_lines = !addition.lines.empty();
        if (addition.is_on_lines) continue;
        addition.lines = lines_beside(news.extent_in(box).value_or(box));
        addition.has_place = places.are_in(box);
    }
    return additions;
}

std::vector<std::string> LaterWords::lines_beside(const PixelBox& place) const {
    struct Nearest {
        int gap = std::numeric_limits<int>::max();
        const Line* line = nullptr;
        void consider(int distance, const Line& other) {
            if (distance < gap) gap = distance, line = &other;
        }
    } before, behind, above, below;
    for (const Line& line : lines_) {
        const bool is_turned = line.letters.front().quarter_turns % 2 != 0;
        const PixelBox own = is_turned ? transposed(place) : place;
        for (const PrintedLetter& letter : line.letters) {
            const PixelBox box = is_turned ? transposed(letter.box) : letter.box;
            if (box.top > own.bottom) {
                below.consider(box.top - own.bottom, line);
            } else if (box.bottom < own.top) {
                above.consider(own.top - box.bottom, line);
            } else if (box.left + box.right < own.left + own.right) {
                before.consider(std::max(own.left - box.right, 0), line);
            } else {
                behind.consider(std::max(box.left - own.right, 0), line);
            }
        }
    }
    std::vector<std::string> lines;
    const auto add = [&](const Nearest& nearest) {
        if (nearest.line && (lines.empty() || lines.back() != nearest.line->text))
            lines.push_back(nearest.line->text);
    };
    add(before), add(behind);
    if (lines.empty()) add(above);
    if (lines.empty()) add(below);
    return lines;
}

}  // namespace orvan::pdf
