#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/page_values.h"
#include "page_model.h"

namespace orvan::pdf {

// The text of a page as people read it: paragraphs, and in them the texts that one text object of
// the page draws. Searching, editing and redacting all work on this.

// Places are given in steps of a hundred-thousandth of the page: some thousandths of a point, in
// half the room that more digits would take.
inline constexpr double place_steps = 1e5;

// The nearest step. Every letter of a book is placed four times over, so this has to be quick.
inline std::int32_t place_step(float place) {
    constexpr double farthest = 2e9;  // far off any page
    const double steps = std::min(farthest, std::max(-farthest, double{place} * place_steps));
    return static_cast<std::int32_t>(steps + (steps < 0 ? -0.5 : 0.5));
}

inline float place_at(std::int32_t step) {
    return static_cast<float>(step / place_steps);
}

inline NormRect rounded_place(const NormRect& rect) {
    return {place_at(place_step(rect.x)), place_at(place_step(rect.y)),
            place_at(place_step(rect.width)), place_at(place_step(rect.height))};
}

struct FontFlags {
    bool bold = false;
    bool italic = false;
    bool serif = false;
    bool monospace = false;
    bool operator==(const FontFlags&) const = default;
};

enum class TextRenderMode : std::uint8_t { Fill, Stroke, FillStroke, Invisible, Other };

// What one text object draws.
struct TextRun {
    // In reading order, UTF-8. A line feed or a blank in front may come from joining the objects of
    // a paragraph: it is not in the document.
    std::string text;
    std::string font_name;  // without the tag of a subset
    FontFlags font_flags;
    float size = 0;  // in points, along the text's own direction
    RgbaColor color{0, 0, 0, 255};
    TextRenderMode render_mode = TextRenderMode::Fill;
    // Of the visible box as displayed. One for each character from the last backwards: a character
    // that joining put in front has none. Or empty.
    std::vector<NormRect> char_boxes;
};

// Some programs draw the whole row of a table as one text object. What stands apart in it is read
// as texts of their own: the first has the object's id, and each other this much more than the
// last.
inline constexpr std::uint64_t next_cell_id = std::uint64_t{1} << 40;

// A paragraph. Ids are those of DrawnObject.
struct TextBlock {
    std::uint64_t id = 0;                   // of its first text object
    std::vector<std::uint64_t> object_ids;  // one for each run
    NormRect bbox;
    std::optional<NormRect> cell;  // `place.cell`, as displayed
    std::vector<TextRun> runs;
    bool over_image = false;  // invisible text, as recognition lays it over a scan
    bool right_to_left = false;
    // What was filled in among the words of the next text is read before this character of it.
    std::uint32_t before_character = 0;
    TextPlace place;
};

// In reading order.
using PageTextLayout = std::vector<TextBlock>;

}  // namespace orvan::pdf
