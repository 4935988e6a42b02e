#pragma once

#include <algorithm>
#include <limits>
#include <optional>
#include <ranges>
#include <string_view>
#include <vector>

#include "pdf/text/page_text_layout.h"

namespace orvan::pdf {

struct PlacedText;

inline constexpr double unlimited = std::numeric_limits<double>::infinity();

// Like `same_place` for the ends of lines that are stretched to one edge, in type sizes: a hyphen
// or a point may stand a little beyond it.
inline constexpr double edge_slack = 0.25;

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
    double size = 0;        // of the type that most of it is set in
    double first_word = 0;  // its width
    double word_gap = 0;    // the usual one between its words; 0 when none tell
    LineContent content = LineContent::Words;
    std::optional<double> point{};  // where the decimal sign of its amount is
    FontFlags first_look;
    FontFlags last_look;
    bool is_one_word = false;
    bool is_bold = false;         // all of it
    bool is_typewritten = false;  // so is this
    bool has_leader = false;      // dots that lead to a page number
    std::optional<int> number{};  // "7 Total income", "Boat 7: Anna"
    bool begins_item = false;     // "2." or "(b)" in front of the text
    bool begins_bullet = false;
    bool begins_small = false;     // with a letter that begins no sentence
    bool begins_digit = false;     // with one
    bool begins_caseless = false;  // with one of a script that has no capital letters
    bool ends_sentence = false;
    bool ends_blank = false;      // it has a blank behind its last word
    bool begins_another = false;  // a sentence, behind the end of one
    int first_piece = -1;         // see TextObject
    int last_piece = -1;
    char32_t last = 0;     // of its characters
    double text_left = 0;  // where the text behind such a mark begins
    // Where the last of its texts begins that stands further from the others than words do: the
    // value behind a label.
    double value_left = 0;

    double width() const { return right - left; }
    double middle() const { return (left + right) / 2; }
    // Words below each other are often about as long: only longer lines say that they are full.
    bool is_long() const { return width() > 12 * size; }

    // Whether the first word of the next line had no room on this one, where lines reach as far as
    // `edge`. Nobody breaks a sentence just before its line is full, and some fonts have wide
    // blanks.
    bool flows_into(const LineShape& next, double edge) const {
        const double blank = is_unfinished(next) ? 0.5 : 0.25;
        return edge - right < next.first_word + blank * size;
    }

    // Whether the next line can only be the rest of this one's sentence. Lines of an address may be
    // full as well; but they begin anew. An amount is no sentence, and neither are words below each
    // other, one by one.
    bool is_unfinished(const LineShape& next) const {
        return !ends_sentence && content != LineContent::Figure &&
               (begins_another || next.begins_caseless || (next.begins_small && !is_one_word));
    }
};

// How far apart the lines begin or end, or have their middles.
double spread(const auto& lines, auto place) {
    const auto [first, last] = std::ranges::minmax(lines | std::views::transform(place));
    return last - first;
}

// Of texts side by side, in reading order, that take up the room `band`.
LineShape read_line_shape(const std::vector<PlacedText>& texts, const Rect& band,
                          bool right_to_left);

// Whether there is a blank between two texts of a line, though neither may hold it.
bool are_apart(const PlacedText& before, const PlacedText& text);

LineContent content_of(std::u32string_view text);

// "1.", "2.3", "(b)", a bullet: it belongs to the text behind it.
bool is_item_mark(std::u32string_view text);

// "2. The Buyer", "(b) the goods", "iv) others", a bullet: where the text behind the mark of an
// item begins. 0 when it has none.
std::size_t find_item_text(std::u32string_view text);

}  // namespace orvan::pdf
