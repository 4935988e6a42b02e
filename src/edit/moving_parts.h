#pragma once

#include <optional>
#include <vector>

#include "pdf/text/page_text_layout.h"

namespace orvan::edit {

// Texts of one direction and kind, which make way for each other when one of them gets longer or
// shorter. Notes and marks in the margin, header and footer are of kinds of their own: nothing
// moves them but the like, and a header all that is below it.
struct TextZone {
    std::uint16_t direction = 0;
    pdf::TextKind kind = pdf::TextKind::Running;
    bool operator==(const TextZone&) const = default;
};
TextZone zone_of(const pdf::TextPlace& place);

// Between two rows of a drawn table, above the first one or below the last: all that is drawn along
// it goes with it.
struct RowLine {
    double place = 0;
    double shift = 0;
};

// A part of a page, see pdf::TextPlace::part: a row, a column of one, a row of that, and so on down
// to single texts. Lengths are points of the page turned so that its texts are level.
struct PagePart {
    std::uint32_t number = 0;              // in the part around it
    const pdf::TextBlock* text = nullptr;  // or else it consists of
    std::vector<PagePart> parts{};         // from the top down,
    bool has_columns = false;              // or side by side
    PagePart* around = nullptr;

    // Of a drawn table, from the top down: its parts are the cells, which may reach over several
    // rows.
    std::vector<RowLine> lines{};
    Rect cell{};  // that this is one of, between the lines

    // Where it stood: from its lowest baseline to the upper edge of its highest letters.
    Rect place{};
    double end = 0;  // what is drawn below this is no part of it

    double last_line = 0;                // the same baseline, or the lowest line of a table
    double growth = 0;                   // of a text: its last line goes up by this much, or down
    std::vector<double> line_shifts{};   // and so do the others
    double room_given = 0;               // by the gap above it, to others on a full page
    std::optional<double> room_below{};  // its own, where rows have a height of their own

    // How far it has moved up, and how far its last line.
    double shift = 0;
    double end_shift = 0;

    const pdf::TextBlock& first_text() const { return text ? *text : parts.front().first_text(); }
};

// Along the upper or lower edge of one of its cells.
const RowLine& line_at(const PagePart& table, double edge);

// Moves the part, and all in it by what grows there.
void settle(PagePart& part, double shift);

// What stands below a part in its column, and then in the columns around that.
std::vector<PagePart*> rows_below(const PagePart& part);

// A part of the page that goes up as it is, with all that is drawn there.
struct MovedArea {
    Rect place;
    double shift = 0;
    bool is_changed = false;  // it holds the text that has got longer or shorter
};

// All texts that make way for those of a zone. Each keeps its distance from what stands lowest
// above it.
class MovingParts {
  public:
    MovingParts(const pdf::PageTextLayout& layout, const TextZone& zone);
    MovingParts(const MovingParts&) = delete;
    MovingParts& operator=(const MovingParts&) = delete;

    const PagePart& page() const { return page_; }
    const std::vector<PagePart*>& texts() const { return texts_; }
    PagePart* find(const pdf::TextBlock& text) const;

    // Moves all to where they belong now.
    void settle();

    double shift_of(const pdf::TextBlock& text) const;
    double shift_at(Point place) const;  // of what is drawn there
    // The same, where this is an edge along a line between the rows of a table.
    std::optional<double> line_shift(Point edge) const;
    const std::vector<MovedArea>& areas() const { return areas_; }  // all of the page

  private:
    const TextZone zone_;
    PagePart page_;
    std::vector<PagePart*> texts_;
    std::vector<const PagePart*> tables_;
    std::vector<MovedArea> areas_;
};

}  // namespace orvan::edit
