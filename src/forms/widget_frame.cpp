/*
 * Draws the ground and border of a form field as PDF operators and wraps finished content into an
 * appearance stream. draw_widget_frame() first works out from the old appearance and /MK how the
 * widget is turned, mirrored and scaled, so that everything after it can draw upright and
 * unscaled. Callers append the value to the frame's content, and new_widget_form() puts turn,
 * mirroring and scale back as the form's /Matrix. Both must use the same WidgetFrame, or size and
 * matrix no longer match.
 */
#include "widget_frame.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/resources.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "widget_look.h"

namespace orvan::forms {

namespace {

using pdfobj::drawn_number;
using pdfobj::entry_of;

enum class BorderStyle { Solid, Dashed, Beveled, Inset, Underline };

struct Border {
    double width = 1;
    BorderStyle style = BorderStyle::Solid;
    std::string dashes = "[3] 0 d ";
};

// The test for length looks at the numbers as written, so that one rounded to zero counts as zero.
// What is no array, or has no length at all, gets the default of three points on and three off.
std::string dash_operator(QPDFObjectHandle dashes) {
    std::string pattern;
    for (int i = 0; dashes.isArray() && i < dashes.getArrayNItems(); ++i)
        pattern += drawn_number(std::abs(pdfobj::number_of(dashes.getArrayItem(i)).value_or(0)));
    // Dashes of no length would be drawn for ever by some.
    const bool has_length = pattern.find_first_of("123456789") != std::string::npos;
    return has_length ? "[" + pattern + "] 0 d " : Border().dashes;
}

Border read_border(QPDFObjectHandle widget) {
    Border border;
    QPDFObjectHandle style = widget.getKey("/BS");
    if (style.isDictionary()) {
        border.width = pdfobj::number_of(style.getKey("/W")).value_or(1);
        QPDFObjectHandle name = style.getKey("/S");
        if (name.isNameAndEquals("/D")) border.style = BorderStyle::Dashed;
        if (name.isNameAndEquals("/B")) border.style = BorderStyle::Beveled;
        if (name.isNameAndEquals("/I")) border.style = BorderStyle::Inset;
        if (name.isNameAndEquals("/U")) border.style = BorderStyle::Underline;
        border.dashes = dash_operator(style.getKey("/D"));
        return border;
    }
    QPDFObjectHandle list = widget.getKey("/Border");  // as older files have it
    if (!list.isArray() || list.getArrayNItems() < 3) return border;
    border.width = pdfobj::number_of(list.getArrayItem(2)).value_or(1);
    if (list.getArrayNItems() > 3) {
        border.style = BorderStyle::Dashed;
        border.dashes = dash_operator(list.getArrayItem(3));
    }
    return border;
}

// The path need not return to its first corner, because "f" closes it before filling.
std::string polygon(std::initializer_list<Point> corners) {
    std::string path;
    for (const Point& corner : corners)
        path += drawn_number(corner.x) + drawn_number(corner.y) + (path.empty() ? "m " : "l ");
    return path + "f ";
}

// The edges that make a field look raised or sunk in, inside of its border.
std::string relief(const WidgetFrame& frame, double border, bool is_raised,
                   const std::optional<DrawnColor>& ground) {
    // The relief fills the band between one and two border widths; the line itself takes the
    // first. Since draw_widget_frame() limits the width to a quarter of the shorter side, the
    // inner rectangle can shrink to nothing but not turn inside out.
    const Rect outer = frame.inside(border);
    const Rect inner = frame.inside(2 * border);
    DrawnColor shade = ground.value_or(DrawnColor{1, 1, 1});
    for (float& part : shade)
        part = is_raised ? part / 2 : 0.75f;
    // Light comes from the upper left. The first shape covers the left and upper edges, white if
    // raised and grey if sunk in; the second covers the right and lower ones, in half the ground's
    // brightness if raised and light grey if sunk in.
    return (is_raised ? "1 g " : "0.5 g ") +
           polygon({{outer.left, outer.bottom},
                    {outer.left, outer.top},
                    {outer.right, outer.top},
                    {inner.right, inner.top},
                    {inner.left, inner.top},
                    {inner.left, inner.bottom}}) +
           pdfobj::drawn_color(shade, "rg") +
           polygon({{outer.right, outer.top},
                    {outer.right, outer.bottom},
                    {outer.left, outer.bottom},
                    {inner.left, inner.bottom},
                    {inner.right, inner.bottom},
                    {inner.right, inner.top}});
}

std::string border_line(const WidgetFrame& frame, const Border& border, bool is_round) {
    // A stroke lies half on each side of its path. Moved in by half its width, a line of 2 runs at
    // 1 and covers 0 to 2, so the edge of the form does not cut it.
    const double half = border.width / 2;
    std::string content = drawn_number(border.width) + "w ";
    if (border.style == BorderStyle::Dashed) content += border.dashes;
    if (is_round) {
        const double radius = std::min(frame.width, frame.height) / 2 - half;
        return content + circle_path({frame.width / 2, frame.height / 2}, radius) + "s ";
    }
    if (border.style == BorderStyle::Underline) {
        return content + "0 " + drawn_number(half) + "m " + drawn_number(frame.width) +
               drawn_number(half) + "l S ";
    }
    return content + pdfobj::drawn_rectangle(frame.inside(half)) + "s ";
}

// Programs that turn pages often turn the drawing only. Where letters have their upper side tells
// how far, also of mirrored ones.
void read_direction(QPDFObjectHandle widget, WidgetFrame& frame) {
    // Only a single stream tells a direction here. With a dictionary of states, as check boxes
    // have it, the default matrix is used.
    QPDFObjectHandle drawn = entry_of(widget.getKey("/AP"), "/N");
    const Matrix matrix =
        drawn.isStream() ? pdfobj::matrix_of(drawn.getDict().getKey("/Matrix")) : Matrix();
    // A negative determinant means that the drawing is mirrored.
    frame.is_mirrored = matrix.a * matrix.d < matrix.b * matrix.c;
    // The lower row of the matrix is where "up" goes. Its length is the scale, and mirroring from
    // left to right does not change it.
    const double scale = std::hypot(matrix.c, matrix.d);
    const bool is_slanted = matrix.a * matrix.b != 0;
    // Slanted drawings and extreme factors tell no usable scale, so it stays 1.
    if (!is_slanted && scale > 0.01 && scale < 100) frame.scale = scale;
    const std::optional<double> stated = pdfobj::number_of(entry_of(widget.getKey("/MK"), "/R"));
    // A stated /R wins over the matrix. Adding 4 before the remainder handles negative angles: -90
    // gives -1 + 4 = 3, and 450 gives 1 + 4 = 5, hence 1.
    if (stated)
        frame.quarter_turns = static_cast<int>(std::fmod(*stated, 360) / 90 + 4) % 4;
    else if (std::abs(matrix.d) >= std::abs(matrix.c))
        frame.quarter_turns = matrix.d < 0 ? 2 : 0;
    else
        frame.quarter_turns = matrix.c < 0 ? 1 : 3;
}

}  // namespace

QPDFObjectHandle new_widget_form(const pdfobj::Document& document, const WidgetFrame& frame,
                                 QPDFObjectHandle resources, const std::string& content) {
    QPDFObjectHandle form =
        pdfobj::new_form_xobject(document, resources, content, static_cast<float>(frame.width),
                                 static_cast<float>(frame.height));
    if (frame.quarter_turns == 0 && !frame.is_mirrored && frame.scale == 1) return form;
    // Viewers move the turned drawing into the widget's place.
    constexpr std::pair<int, int> turns[] = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}};
    // Cosine and sine of the turn. quarter_turns is the index, so it has to be 0 to 3, as
    // read_direction() leaves it.
    const auto [x, y] = turns[frame.quarter_turns];
    const int side = frame.is_mirrored ? -1 : 1;
    const double scale = frame.scale;
    // Mirroring changes the first row only, so letters keep their upper side. The scale undoes the
    // division in draw_widget_frame(): a widget 100 wide at scale 0.5 is drawn 200 wide and comes
    // out at 100, with letters of 12 points looking like 6.
    const QPDFObjectHandle::Matrix matrix(side * x * scale, side * y * scale, -y * scale, x * scale,
                                          0, 0);
    form.getDict().replaceKey("/Matrix", QPDFObjectHandle::newFromMatrix(matrix));
    return form;
}

// Runs counterclockwise from the rightmost point in four quarters and ends where it began. It
// paints nothing: the caller adds the operator that fills or strokes.
std::string circle_path(Point centre, double radius, int decimals) {
    // Control points that make four curves look like a circle stand this far from its ends.
    constexpr double handle = 0.5523;
    const auto point = [&](double x, double y) {
        std::string numbers;
        for (const double number : {centre.x + x * radius, centre.y + y * radius}) {
            append_fixed(numbers, number, decimals);
            numbers += ' ';
        }
        return numbers;
    };
    return point(1, 0) + "m " + point(1, handle) + point(handle, 1) + point(0, 1) + "c " +
           point(-handle, 1) + point(-1, handle) + point(-1, 0) + "c " + point(-1, -handle) +
           point(-handle, -1) + point(0, -1) + "c " + point(handle, -1) + point(1, -handle) +
           point(1, 0) + "c ";
}

WidgetFrame draw_widget_frame(QPDFObjectHandle widget, bool is_round) {
    WidgetFrame frame;
    const Rect rect = pdfobj::read_rect(widget.getKey("/Rect")).value_or(Rect()).normalised();
    // Must come before the size, which depends on both the scale and the turn.
    read_direction(widget, frame);
    frame.width = rect.width() / frame.scale;
    frame.height = rect.height() / frame.scale;
    // /Rect is as the page has it; a field 20 by 100 with one quarter turn is drawn 100 by 20.
    if (frame.quarter_turns % 2 == 1) std::swap(frame.width, frame.height);

    const std::optional<DrawnColor> ground = read_mk_colour(widget, "/BG");
    const std::optional<DrawnColor> colour = read_mk_colour(widget, "/BC");
    Border border = read_border(widget);
    // No border is so wide that nothing is left between its sides.
    border.width = std::clamp(border.width, 0.0, std::min(frame.width, frame.height) / 4);
    const bool has_relief =
        border.style == BorderStyle::Beveled || border.style == BorderStyle::Inset;
    // Relief takes a second band of the same width. The space is kept free even if no /BC makes
    // the line visible; is_border_seen tells the difference.
    frame.border = has_relief ? 2 * border.width : border.width;
    if (ground) {
        const double radius = std::min(frame.width, frame.height) / 2;
        // Each part is drawn between "q" and "Q", so that its colours, line width and dashes do
        // not reach the content that callers append.
        frame.content += "q " + pdfobj::drawn_color(*ground, "rg") +
                         (is_round ? circle_path({frame.width / 2, frame.height / 2}, radius)
                                   : pdfobj::drawn_rectangle(frame.inside(0))) +
                         "f Q ";
    }
    // Width 0 means no border, whatever colour is stated, and line_colour stays empty.
    if (border.width <= 0) return frame;
    frame.is_border_seen = has_relief || colour;
    if (has_relief && !is_round) {
        const bool is_raised = border.style == BorderStyle::Beveled;
        frame.content += "q " + relief(frame, border.width, is_raised, ground) + "Q ";
    }
    if (colour) {
        frame.line_colour = pdfobj::drawn_color(*colour, "RG");
        frame.content += "q " + frame.line_colour + border_line(frame, border, is_round) + "Q ";
    }
    return frame;
}

}  // namespace orvan::forms
