#pragma once

#include <optional>
#include <span>
#include <vector>

#include "pdf/text/page_text_layout.h"

namespace orvan::edit {

using pdf::Edges;

inline constexpr double least_shift = 0.5;  // points

// Texts of a page that make way for each other when one of them gets longer or shorter.
struct TextZone {
    std::uint16_t direction = 0;
    pdf::TextKind kind = pdf::TextKind::Running;

    bool operator==(const TextZone&) const = default;
    // Marks and notes in the margin keep their places, and so do header and footer, unless
    // something of their own kind changes.
    bool holds(const pdf::TextPlace& place) const;
};
TextZone zone_of(const pdf::TextPlace& place);

// A part of a page, see pdf::TextPlace::part: a row, a column of one, a row of that, and so on down
// to single texts. Lengths are points of the page turned so that its texts are level.
struct PagePart {
    std::uint32_t number = 0;              // in the part around it
    const pdf::TextBlock* text = nullptr;  // or else it consists of
    std::vector<PagePart> parts{};         // from the top down,
    bool has_columns = false;              // or side by side
    PagePart* around = nullptr;

    // Where it stood: from its lowest baseline to the upper edge of its highest letters.
    Rect place{};
    Edges column{};                         // that its lines may fill
    std::optional<Rect> cell{};             // that ends with it
    double end = 0;                         // what is drawn below this is no part of it
    double foot = 0;                        // what is drawn below this goes with its last line
    Edges reach{-1e6, 1e6};                 // what is drawn between these may be a part of it
    double last_line = 0;                   // of a text; as low as its cell when that has room
    double new_last_line = 0;               // before it moves
    std::span<const double> line_shifts{};  // how far its lines have gone up in it
    double room_given = 0;                  // by the gap above it, to others on a full page

    // How far it has moved up; negative downwards.
    double shift = 0;
    double end_shift = 0;  // its last line

    const pdf::TextBlock& first_text() const { return text ? *text : parts.front().first_text(); }
    bool reaches(double x) const { return x > reach.left && x < reach.right; }
};

// What stands below a part in its column, and then in the columns around that.
std::vector<PagePart*> rows_below(const PagePart& part);

// The texts of a zone. Each keeps its distance from what stands lowest above it.
class MovingParts {
  public:
    MovingParts(const pdf::PageTextLayout& layout, const TextZone& zone);
    MovingParts(const MovingParts&) = delete;
    MovingParts& operator=(const MovingParts&) = delete;

    const PagePart& page() const { return page_; }
    const std::vector<PagePart*>& texts() const { return texts_; }
    PagePart* find(const pdf::TextBlock& text) const;

    // Its last line goes up by `growth`, or down.
    void lengthen(PagePart& text, double growth) const;
    // Moves all parts to where they belong now.
    void settle();
    bool have_moved() const;

    double shift_of(const pdf::TextBlock& text) const;
    double shift_at(Point place) const;  // of what is drawn there

  private:
    const TextZone zone_;
    PagePart page_;
    std::vector<PagePart*> texts_;
};

}  // namespace orvan::edit
