#pragma once

#include <vector>

#include "page_text_layout.h"

namespace orvan::pdf {

struct PlacedText;

// What stands on a line.
enum class LineContent : std::uint8_t {
    Words,
    Figure,  // an amount, a date, a number, or the dash in place of one
    Mark,    // nothing that could be said aloud, as the brackets that part the sides of a lawsuit
};

// What tells readers whether a line goes on with the one above it. Lengths are in points, along the
// way that the text is read.
struct LineShape {
    double left = 0;
    double right = 0;
    double baseline = 0;
    double size = 0;
    double first_word = 0;  // its width
    LineContent content = LineContent::Words;
    FontFlags first_look;
    FontFlags last_look;
    bool is_bold = false;         // all of it
    bool is_typewritten = false;  // so is this
    bool has_leader = false;      // dots that lead to a page number
    bool begins_item = false;     // "2." or "(b)" in front of the text
    bool begins_small = false;    // with a letter that begins no sentence
    bool begins_large = false;    // with a capital letter; some scripts have neither
    bool ends_sentence = false;
    bool ends_with_hyphen = false;

    double width() const { return right - left; }

    // Whether the first word of the next line had no room on this one, where lines reach as far as
    // `edge`.
    bool flows_into(const LineShape& next, double edge) const;
};

// Of texts side by side, in reading order, that take up the room `band`.
LineShape read_line_shape(const std::vector<PlacedText>& texts, const Rect& band, double size,
                          bool right_to_left);

// Whether there is a blank between two texts of a line, though neither may hold it.
bool are_apart(const PlacedText& before, const PlacedText& text);

LineContent content_of(std::u32string_view text);

}  // namespace orvan::pdf
