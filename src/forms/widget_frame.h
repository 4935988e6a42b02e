#pragma once

#include <string>

#include "base/geometry.h"
#include "pdfobj/document.h"

namespace orvan::forms {

// What surrounds a widget's value: ground and border, upright as the user sees them.
struct WidgetFrame {
    double width = 0;  // upright: the other way round for a widget that is turned by 90 degrees
    double height = 0;
    // Of everything drawn in it. Programs that shrink pages shrink the drawings of fields, too, but
    // not the sizes that these ask for.
    double scale = 1;
    int quarter_turns = 0;     // of the widget on its page, counterclockwise
    bool is_mirrored = false;  // from left to right, as its former drawing was
    double border = 0;         // how far it reaches in
    bool is_border_seen = false;
    std::string content;
    std::string line_colour;  // the operator that sets it; empty without a border

    Rect inside(double padding) const {
        return {padding, padding, width - padding, height - padding};
    }
};

// `is_round` for radio buttons.
WidgetFrame draw_widget_frame(QPDFObjectHandle widget, bool is_round = false);

// An appearance with this content, which begins with that of the frame.
QPDFObjectHandle new_widget_form(const pdfobj::Document& document, const WidgetFrame& frame,
                                 QPDFObjectHandle resources, const std::string& content);

// The path of a circle, closed.
std::string circle_path(Point centre, double radius, int decimals = 3);

}  // namespace orvan::forms
