#pragma once

#include "paragraphs.h"

namespace orvan::pdf {

// What tells readers whether a line goes on with the one above it. Lengths are in points, along the
// way that the text is read.
struct LineShape {
    explicit LineShape(const TextLine& line);

    double left = 0;
    double right = 0;
    double baseline = 0;
    double size = 0;
    double first_word = 0;  // its width
    FontFlags first_look;
    FontFlags last_look;
    bool is_bold = false;         // all of it
    bool is_typewritten = false;  // so is this
    bool has_leader = false;      // dots that lead to a page number
    bool begins_item = false;     // "2." or "(b)" in front of the text
    bool begins_small = false;    // with a letter that begins no sentence
    bool ends_sentence = false;
    bool ends_with_hyphen = false;

    // Whether the first word of the next line had no room on this one, where lines reach as far as
    // `edge`.
    bool flows_into(const LineShape& next, double edge) const;
};

}  // namespace orvan::pdf
