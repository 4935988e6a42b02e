#include <algorithm>
#include <cmath>
#include <span>
#include <unordered_map>

#include "base/text_order.h"
#include "read_back.h"

namespace orvan::edit {

namespace {

// Letters of a page by what they are and where they stand. Which text draws them doesn't matter:
// what reads as one may read as two cells once a word beside it is shorter.
class KeptLetters {
  public:
    KeptLetters(const pdf::PageTextLayout& page, int quarter_turns)
        : quarter_turns_(quarter_turns) {
        for (const PrintedLetter& letter : printed_letters(page))
            places_[code_of(letter)].push_back({letter.box.x, letter.box.y});
        for (auto& [code, places] : places_)
            std::ranges::sort(places, {}, &Point::x);
    }

    // Whether all of them have gone the same way: nowhere, or across the line that they are on.
    bool are_whole(std::span<const PrintedLetter> letters) {
        if (letters.empty()) return true;
        const auto have_gone = [&](Point way) {
            return std::ranges::all_of(
                letters, [&](const PrintedLetter& letter) { return is_there(letter, way); });
        };
        if (std::ranges::any_of(ways_, have_gone)) return true;
        const PrintedLetter& first = letters.front();
        for (const Point place : places_[code_of(first)]) {
            const Point way{place.x - first.box.x, place.y - first.box.y};
            const bool leads_along = (is_turned(first, 0) && std::abs(way.x) > same_place) ||
                                     (is_turned(first, 90) && std::abs(way.y) > same_place);
            if (leads_along || !have_gone(way)) continue;
            ways_.push_back(way);
            return true;
        }
        return false;
    }

  private:
    // PDFium tells by the words around a bracket which way that is turned.
    static char32_t code_of(const PrintedLetter& letter) {
        return std::min(letter.code, mirrored(letter.code));
    }

    // By how much its line is turned on the page as people see it, whichever way it is read.
    bool is_turned(const PrintedLetter& letter, int degrees) const {
        return (letter.direction + 90 * quarter_turns_) % 180 == degrees;
    }

    bool is_there(const PrintedLetter& letter, Point way) const {
        const auto known = places_.find(code_of(letter));
        if (known == places_.end()) return false;
        const Point place{letter.box.x + way.x, letter.box.y + way.y};
        // PDFium rounds the width of each letter. What moves is placed anew, and no longer by the
        // widths of all that is before it on its line.
        const bool is_level = is_turned(letter, 0);
        const double across = (is_level ? 2 : 1) * same_place;
        const double down = (is_level ? 1 : 2) * same_place;
        auto next = std::ranges::lower_bound(known->second, place.x - across, {}, &Point::x);
        for (; next != known->second.end() && next->x < place.x + across; ++next) {
            if (std::abs(next->y - place.y) < down) return true;
        }
        return false;
    }

    const int quarter_turns_;
    std::unordered_map<char32_t, std::vector<Point>> places_;
    std::vector<Point> ways_{{}};  // that others have gone
};

}  // namespace

std::vector<std::size_t> find_displacing_edits(const pdf::PageTextLayout& before,
                                               const pdf::PageTextLayout& after,
                                               const std::vector<MadeEdit>& edits,
                                               int quarter_turns) {
    TextIds edited;
    for (const MadeEdit& made : edits)
        edited.merge(made.old_texts());
    KeptLetters kept(after, quarter_turns);
    for (std::size_t i = 0; i < before.size(); ++i) {
        std::vector<PrintedLetter> letters = printed_letters(before[i]);
        std::erase_if(letters,
                      [&](const PrintedLetter& letter) { return edited.contains(letter.text); });
        // A sentence moves as a whole, but each entry of a list with what stands beside it.
        auto begin = letters.begin();
        for (const pdf::LinePlace& line : before[i].place.lines) {
            const bool is_last = &line == &before[i].place.lines.back();
            if (line.flows_on && !is_last) continue;
            const std::size_t next = is_last ? before[i].runs.size() : (&line + 1)->first_run;
            const auto end =
                std::ranges::lower_bound(begin, letters.end(), next, {}, &PrintedLetter::run);
            if (!kept.are_whole({begin, end})) return all_of(edits);
            begin = end;
        }
    }
    return {};
}

}  // namespace orvan::edit
