#include <algorithm>
#include <cmath>
#include <functional>
#include <unordered_map>

#include "pdf/text/grid/column_rows.h"
#include "pdf/text/search/line_rects.h"
#include "read_back.h"

namespace orvan::edit {

namespace {

// In parts of the page.
struct Way {
    float x = 0;
    float y = 0;

    bool is_near(const Way& other) const {
        constexpr float same_place = 5e-4F;
        return std::abs(x - other.x) < same_place && std::abs(y - other.y) < same_place;
    }
};

Way way_between(const NormRect& a, const NormRect& b) {
    return {b.x - a.x, b.y - a.y};
}

// Of all that is seen.
std::vector<NormRect> boxes_of(const pdf::TextRun& run) {
    std::vector<NormRect> boxes;
    for (const pdf::TextCharacter& letter : pdf::build_character_table(std::span(&run, 1))) {
        if (const NormRect* box = pdf::visible_box(letter)) boxes.push_back(*box);
    }
    return boxes;
}

// What moves together: a paragraph, a row of a list, or a number in the margin.
std::vector<pdf::ColumnPiece> pieces_of(const pdf::PageTextLayout& page, std::size_t block) {
    if (page[block].place.kind != pdf::TextKind::Mark) return pdf::rows_in(page, block);
    std::vector<pdf::ColumnPiece> lines;
    for (std::size_t i = 0; i < page[block].place.lines.size(); ++i)
        lines.push_back({block, i, i + 1});
    return lines;
}

class KeptTexts {
  public:
    KeptTexts(const pdf::PageTextLayout& before, const pdf::PageTextLayout& after, TextIds edited)
        : before_(before), edited_(std::move(edited)) {
        for (const pdf::TextBlock& block : after) {
            for (std::size_t i = 0; i < block.runs.size(); ++i)
                now_.emplace(block.object_ids[i], &block.runs[i]);
        }
    }

    // Whether all texts of these lines read as they did and have gone the same way: nowhere, or
    // across the lines.
    bool are_whole(const pdf::ColumnPiece& piece) const {
        const pdf::TextBlock& block = before_[piece.block];
        const std::vector<pdf::LinePlace>& lines = block.place.lines;
        const std::size_t end =
            piece.end_line < lines.size() ? lines[piece.end_line].first_run : block.runs.size();
        std::optional<Way> way;
        for (std::size_t i = lines[piece.first_line].first_run; i < end; ++i) {
            const std::u32string letters = plain_letters(block.runs[i].text);
            if (edited_.contains(block.object_ids[i]) || letters.empty()) continue;
            const auto now = now_.find(block.object_ids[i]);
            if (now == now_.end() || plain_letters(now->second->text) != letters) return false;
            const std::vector<NormRect> old_boxes = boxes_of(block.runs[i]);
            const std::vector<NormRect> boxes = boxes_of(*now->second);
            if (old_boxes.empty() || boxes.empty()) continue;
            const Way own = way_between(old_boxes.back(), boxes.back());
            if (!own.is_near(way.value_or(own)) || leads_along(own, old_boxes)) return false;
            way = own;
        }
        return true;
    }

  private:
    static bool leads_along(const Way& way, const std::vector<NormRect>& letters) {
        if (letters.size() < 3) return false;  // "A," runs down as much as to the right
        const Way line = way_between(letters.front(), letters.back());
        const bool is_level = std::abs(line.x) > std::abs(line.y);
        return !Way{is_level ? way.x : 0, is_level ? 0 : way.y}.is_near({});
    }

    const pdf::PageTextLayout& before_;
    const TextIds edited_;
    std::unordered_map<std::uint64_t, const pdf::TextRun*> now_;
};

}  // namespace

std::vector<std::size_t> find_displacing_edits(const pdf::PageTextLayout& before,
                                               const pdf::PageTextLayout& after,
                                               const std::vector<MadeEdit>& edits) {
    TextIds edited;
    for (const MadeEdit& made : edits)
        edited.merge(made.old_texts());
    const KeptTexts kept(before, after, std::move(edited));
    const auto is_whole = std::bind_front(&KeptTexts::are_whole, &kept);
    for (std::size_t i = 0; i < before.size(); ++i) {
        if (!std::ranges::all_of(pieces_of(before, i), is_whole)) return all_of(edits);
    }
    return {};
}

}  // namespace orvan::edit
