#include <algorithm>
#include <cmath>
#include <functional>

#include "page_setting.h"

namespace orvan::pdf {

namespace {

// Begins in the second half of the page and ends where its lines may end at most.
bool stands_by_far_margin(const PageSetting& page, const TextLine& line) {
    const Edges margins = page.margins.turned(line.right_to_left);
    const Rect& sheet = page.around.paper;
    const Edges paper = Edges{sheet.left, sheet.right}.turned(line.right_to_left);
    return line.shape.left > (paper.left + paper.right) / 2 &&
           std::abs(line.shape.right - margins.right) < same_place;
}

// Looks for what a line has in common with those above and below it, and with its column.
class AnchorSearch {
  public:
    AnchorSearch(const PageSetting& page, const TextLine& text, const TextPlace& place)
        : page_(page), own_(text.shape), place_(place) {
        const Rect& sheet = page.around.paper;
        const Edges all = page.text.turned(text.right_to_left);
        const bool begins_page = own_.left < all.left + own_.size;
        // Of the paper, or of what is written on a part of it. An edge may be there by chance.
        for (const Edges& edges :
             {Edges{sheet.left, sheet.right}.turned(text.right_to_left), all}) {
            const double middles = own_.left + own_.right - edges.left - edges.right;
            if (!begins_page && std::abs(middles) < 1) centre_ = 2;
        }
        left_ += begins_page && place.kind != TextKind::Cell;
        right_ += stands_by_far_margin(page, text);
        const Edges column =
            place.cell ? Edges{place.cell->left, place.cell->right}.turned(text.right_to_left)
                       : Edges{place.column_left, place.column_right};
        before_ = own_.left - column.left;
        behind_ = column.right - own_.right;
        if (before_ <= own_.size) return;
        // A drawn cell has some room between its lines and its text, and may hold columns of
        // figures.
        const bool may_be_far = own_.content == LineContent::Figure;
        right_ += place.cell
                      ? behind_ < before_ - own_.size && (may_be_far || behind_ < 2 * own_.size)
                      : std::abs(behind_) < same_place;
        centre_ += std::abs(before_ - behind_) < 4 * same_place;
    }

    // `lines` are all of the page, from the top down. None when nothing tells.
    std::optional<TextAnchor> find_among(const std::vector<const LineShape*>& lines) {
        const auto below =
            std::ranges::lower_bound(lines, own_.baseline, std::greater(), &LineShape::baseline);
        for (auto line = below; line != lines.end() && look_at(**line); ++line) {
        }
        for (auto line = below; line != lines.begin() && look_at(**std::prev(line)); --line) {
        }
        if (point_ > 0 && point_ >= std::max({left_, right_, centre_})) return TextAnchor::Point;
        // One line of words among many ends there by chance. Only heads of columns say as much, and
        // only an amount below one.
        const bool is_chance =
            is_alone_ && right_ == 1 && chance_ends_ == 1 && own_.content != LineContent::Figure;
        if (is_mere_figure() || (right_ > left_ && right_ >= centre_ && !is_chance))
            return TextAnchor::Right;
        // Lines have their middles in common by chance rather than their beginnings.
        if (centre_ > 2 * left_ && centre_ > right_) return TextAnchor::Centre;
        return left_ > 0 ? std::optional(TextAnchor::Left) : std::nullopt;
    }

  private:
    bool has_found_any() const { return left_ + right_ + centre_ + point_ > 0; }

    // Whether to look at the next line as well. Figures are often as wide as those near by, and
    // only one further up or down their column tells.
    bool look_at(const LineShape& line) {
        const double distance = std::abs(line.baseline - own_.baseline);
        is_alone_ &= &line == &own_ || distance > same_line * own_.size;
        const bool is_near = distance < 4 * own_.size;
        if (!is_near && has_found_any()) return false;
        if (distance < 0.5 * own_.size || line.left >= own_.right || line.right <= own_.left)
            return true;
        const bool begins = std::min(std::abs(line.left - own_.left),
                                     std::abs(line.value_left - own_.left)) < same_place;
        const bool ends = std::abs(line.right - own_.right) < same_place;
        const double middles = line.left + line.right - own_.left - own_.right;
        const bool is_around = !begins && !ends && std::abs(middles) < 2 * same_place;
        const bool has_point =
            !ends && line.point && own_.point && std::abs(*line.point - *own_.point) < same_place;
        left_ += begins && !ends && !has_point;
        right_ += ends && !begins;
        chance_ends_ += ends && !begins && line.content != LineContent::Figure;
        centre_ += is_around;
        point_ += has_point;
        return is_near || begins || ends || is_around || has_point;
    }

    // Digits are as wide as each other: a column of them may tell nothing. The first of a row has
    // nowhere else to begin.
    bool is_mere_figure() const {
        return place_.kind == TextKind::Cell && own_.content == LineContent::Figure &&
               !has_found_any() && std::abs(own_.left - page_.text.left) > same_place &&
               (!place_.cell || before_ >= behind_);
    }

    const PageSetting& page_;
    const LineShape& own_;
    const TextPlace& place_;
    double before_ = 0;  // the room between the edges of its column and its own
    double behind_ = 0;
    // How often it has them in common with others.
    int left_ = 0, right_ = 0, centre_ = 0, point_ = 0;
    int chance_ends_ = 0;   // of right_: with lines of words
    bool is_alone_ = true;  // on its line
};

// Lines that begin below each other go on doing so.
void keep_common_begins(std::vector<LinePlace>& lines) {
    for (LinePlace& line : lines) {
        const auto begins_there = [&](const LinePlace& other) {
            return &other != &line && std::abs(other.left - line.left) < same_place;
        };
        if (std::ranges::any_of(lines, begins_there)) line.room_left = line.left;
    }
}

}  // namespace

TextAnchor anchor_of_lines(const Paragraph& paragraph, const TextColumn* column) {
    if (paragraph.lines.size() < 2 || paragraph.lines.front().shape.begins_item)
        return TextAnchor::Left;
    std::vector<LineShape> lines;
    for (const TextLine& line : paragraph.lines)
        lines.push_back(line.shape);
    // From edge to edge, below the indent of a sentence.
    const bool is_full = column && lines[1].left < column->left + same_place &&
                         lines[1].right > column->right - edge_slack * lines[1].size;
    if (lines.size() == 2 && is_full) return TextAnchor::Left;
    // The first line of a paragraph may begin elsewhere than the others. Some letters reach out of
    // their place.
    const double begins = spread_of_begins(lines);
    const double size = lines.front().size;
    if (begins < same_place) return TextAnchor::Left;
    if (lines.size() > 2 && spread_of_begins(std::span(lines).subspan(1)) < same_place)
        return TextAnchor::Left;
    if (end_together(lines)) return TextAnchor::Right;
    // Some programs count the blank that a line ends with.
    const double half_blank = size / 7;
    const bool is_centred = spread_of_middles(lines) < same_place + half_blank && begins > size / 2;
    return is_centred ? TextAnchor::Centre : TextAnchor::Left;
}

void find_anchors(const PageSetting& page, std::vector<TextPlace>& places) {
    std::vector<const LineShape*> lines;
    for (const Paragraph& paragraph : page.paragraphs) {
        for (const TextLine& line : paragraph.lines)
            lines.push_back(&line.shape);
    }
    std::ranges::sort(lines, std::greater(), &LineShape::baseline);
    for (std::size_t i = 0; i < places.size(); ++i) {
        TextPlace& place = places[i];
        const bool is_single = place.lines.size() == 1;
        if (place.kind == TextKind::Item || place.kind == TextKind::Entry ||
            (place.kind == TextKind::Running && !is_single))
            continue;
        if (place.anchor == TextAnchor::Left) keep_common_begins(place.lines);
        // Two lines have a middle or an end in common by chance.
        const bool may_be_chance = place.lines.size() == 2 && place.anchor != TextAnchor::Left;
        if (!is_single && !may_be_chance) continue;
        const std::optional<TextAnchor> anchor =
            AnchorSearch(page, page.paragraphs[i].lines.back(), place).find_among(lines);
        if (is_single || anchor == TextAnchor::Left)
            place.anchor = anchor.value_or(TextAnchor::Left);
        if (anchor == TextAnchor::Left) place.lines.back().room_left = place.lines.back().left;
        // Its column is as wide on both sides.
        if (is_single && !place.cell && anchor == TextAnchor::Centre)
            place.column_left = std::min(
                place.column_left, place.lines[0].left + place.lines[0].right - place.column_right);
    }
}

}  // namespace orvan::pdf
