#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/geometry.h"
#include "pdf/pdfium_owners.h"
#include "pdf/text/grid/drawn_shapes.h"

namespace orvan::pdf {

// Between words of a line, in type sizes.
inline constexpr double widest_gap = 1.66;

// Where a page says what a part of it reads as: by that, or by the letters that are drawn.
enum class TextReading : std::uint8_t { AsSaid, AsDrawn };

// A text object with the characters that it draws, in reading order. One that draws several cells
// of a table row is told as one for each.
struct TextObject {
    FPDF_PAGEOBJECT handle = nullptr;  // as long as the page is loaded
    std::uint64_t id = 0;              // see DrawnObject and next_cell_id
    Matrix matrix;                     // of its type, see type_matrix()
    int piece = -1;                    // of marked content, that it is in
    bool is_in_watermark = false;
    bool is_cut_off = false;  // by a clip, so that nothing of it is seen
    bool is_apart() const { return is_in_watermark || is_cut_off; }
    std::u32string text;
    // One for each character of the text, in the page's space: around what is drawn, and around the
    // room that it has on its line, which is as high for any letter.
    std::vector<Rect> char_boxes;
    std::vector<Rect> char_rooms;
    std::vector<bool> are_seen;  // clips may cut off an end of the text
    Rect seen_part;              // around the boxes of these
    // The room that what is seen of the text takes on its line. Lies on its base line as if the
    // page were turned by `direction` degrees, so that the text runs from left to right.
    Rect room;
    int direction = 0;
    float size = 0;           // of the type, in points
    double blank = 0;         // the width of a blank in it, or on the page
    std::vector<float> gaps;  // between its words
    double spacing = 0;       // between the letters of a word
    bool is_cell = false;     // others stand beside it in the same object
    // Of the page. What no column's gap parts is on one line, and those of a row stand side by
    // side.
    std::size_t row = 0;
    std::size_t line = 0;
    std::optional<Rect> cell;  // that drawn lines make around it, on the page turned for it
};

// The page's text objects that draw more than white space, in the order in which they are painted.
// `shapes` are those that part its cells. The page forgets what it says of them. Throws AppError.
std::vector<TextObject> read_text_objects(const Page& page,
                                          TextReading reading = TextReading::AsSaid,
                                          const DrawnShapes& shapes = {});

// Whether the page says what some of its texts read as.
bool has_said_texts(const Page& page);

// Whether people see less than that, or other words.
bool has_misleading_texts(const Page& page);

}  // namespace orvan::pdf
