/*
 * Turns one drawn shape, text or picture into a PDF annotation with an appearance and appends it
 * to the page. add_drawing packs the document, the input and the page's frame into a Drawing; draw
 * looks up the function for the kind, which builds the annotation on new_annotation and the
 * helpers above it. Positions come as fractions of the displayed page and go through
 * Drawing::place to become page coordinates, while paths inside an appearance count from the lower
 * left corner of the annotation's rectangle. A null object means that nothing could be drawn.
 */
#include "drawings.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>
#include <utility>

#include "base/fonts/truetype.h"
#include "base/image.h"
#include "base/numbers.h"
#include "base/unicode.h"
#include "pdfobj/appearances/free_text.h"
#include "pdfobj/structure/annotation_places.h"
#include "pdfobj/structure/page_annotations.h"
#include "pdfobj/structure/page_frame.h"
#include "pdfobj/text_string.h"
#include "placed_picture.h"

namespace orvan::annotate {

using pdfobj::drawn_number;
using pdfobj::DrawnColor;
using pdfobj::PageFrame;

namespace {

// It refers to the caller's document and input, so it must not outlive the call to add_drawing.
struct Drawing {
    const pdfobj::Document& document;
    const AnnotationInput& input;
    PageFrame frame;

    float opacity() const { return std::clamp(input.opacity, 0.0f, 1.0f); }
    float line_width() const { return std::max(input.stroke_width, 1.0f); }
    // The input counts to 255, PDF colours to 1: 51 becomes 0.2.
    DrawnColor color() const {
        return {input.color.r / 255, input.color.g / 255, input.color.b / 255};
    }
    bool has_points() const { return input.points && input.points->size() >= 4; }

    // Dereferences the optional rectangle, so callers check input.rect first.
    Rect rect() const { return place(input.rect->area); }

    // What lies further away than some pages would only make numbers that no viewer can read.
    Rect place(const NormRect& area) const {
        // Each of the four numbers is limited by itself: 250 becomes 100, while 0.5 stays.
        const auto near = [](float fraction) { return std::clamp(fraction, -100.0f, 100.0f); };
        return pdfobj::norm_rect_to_pdf(
            frame, {near(area.x), near(area.y), near(area.width), near(area.height)});
    }

    // Takes the numbers in pairs and leaves out a last one without a partner, so five numbers give
    // two points. Each pair is placed as a rectangle without size, whose left and bottom are then
    // the point on the page.
    std::vector<Point> points() const {
        std::vector<Point> points;
        for (std::size_t i = 0; i + 2 <= input.points->size(); i += 2) {
            const Rect at = place({(*input.points)[i], (*input.points)[i + 1], 0, 0});
            points.push_back({at.left, at.bottom});
        }
        return points;
    }
};

// /CA states the opacity for programs that draw the annotation themselves. A viewer that shows the
// appearance does not apply it, so the forms get the opacity as well.
QPDFObjectHandle new_annotation(const Drawing& drawing, const char* subtype, const Rect& rect) {
    // The flag: it is printed.
    QPDFObjectHandle annotation = QPDFObjectHandle::parse("<</Type/Annot/F 4>>");
    annotation.replaceKey("/Subtype", QPDFObjectHandle::newName(subtype));
    annotation.replaceKey("/CA", QPDFObjectHandle::newReal(pdf_real(drawing.opacity())));
    annotation.replaceKey("/Rect", pdfobj::rect_array_object(rect));
    return annotation;
}

QPDFObjectHandle new_colored_annotation(const Drawing& drawing, const char* subtype,
                                        const Rect& rect) {
    QPDFObjectHandle annotation = new_annotation(drawing, subtype, rect);
    const DrawnColor color = drawing.color();
    annotation.replaceKey("/C", pdfobj::number_array({color.begin(), color.end()}));
    return annotation;
}

// `path` counts from the rectangle's lower left corner.
QPDFObjectHandle new_stroked_annotation(const Drawing& drawing, const char* subtype,
                                        const Rect& rect, const std::string& path) {
    QPDFObjectHandle annotation = new_colored_annotation(drawing, subtype, rect);
    annotation.replaceKey("/BS", pdfobj::border_style_dict(drawing.input.stroke_width));
    // Each part ends in a space, so they can be joined as they are. /GS0 sets the opacity and has
    // to be a name that the resources define.
    const std::string content = "q /GS0 gs " + pdfobj::drawn_color(drawing.color(), "RG") +
                                drawn_number(drawing.line_width()) + "w " + path + "S Q";
    pdfobj::set_appearance(
        annotation,
        pdfobj::new_form_xobject(
            drawing.document, pdfobj::opacity_ext_gstate_resources(drawing.opacity()), content,
            static_cast<float>(rect.width()), static_cast<float>(rect.height())));
    return annotation;
}

QPDFObjectHandle coordinates(const std::vector<Point>& points) {
    QPDFObjectHandle array = QPDFObjectHandle::newArray();
    for (const Point& point : points) {
        for (const double number : {point.x, point.y})
            array.appendItem(QPDFObjectHandle::newReal(pdf_real(static_cast<float>(number))));
    }
    return array;
}

// The part of the page that the line covers.
Rect rect_around(const Drawing& drawing, const std::vector<Point>& points) {
    // Starts from the first point, so the list must not be empty; a start at 0 0 would stretch the
    // rectangle to there.
    Rect bounds{points[0].x, points[0].y, points[0].x, points[0].y};
    for (const Point& point : points)
        bounds = united(bounds, {point.x, point.y, point.x, point.y});
    // Half of the line lies on either side of its path: from 10 10 to 50 10 with a width of 4 it
    // covers 8 8 to 52 12.
    const double pad = drawing.line_width() / 2;
    const Rect& page = drawing.frame.box;
    const auto within = [](double value, double low, double high) {
        return std::min(std::max(value, low), high);
    };
    return {within(bounds.left - pad, page.left, page.right),
            within(bounds.bottom - pad, page.bottom, page.top),
            within(bounds.right + pad, page.left, page.right),
            within(bounds.top + pad, page.bottom, page.top)};
}

// 1 J and 1 j give round ends and corners, which reach half a width past the points, as
// rect_around allows for. The points are shifted by the rectangle's corner: with that at 8 8, the
// point 10 10 is drawn at 2 2.
QPDFObjectHandle new_stroke(const Drawing& drawing, const char* subtype,
                            const std::vector<Point>& points) {
    const Rect rect = rect_around(drawing, points);
    std::string path = "1 J 1 j ";
    for (std::size_t i = 0; i < points.size(); ++i) {
        path += drawn_number(points[i].x - rect.left) + drawn_number(points[i].y - rect.bottom) +
                (i == 0 ? "m " : "l ");
    }
    return new_stroked_annotation(drawing, subtype, rect, path);
}

// The kinds. Null: something is missing.

QPDFObjectHandle draw_rectangle(const Drawing& drawing) {
    if (!drawing.input.rect) return QPDFObjectHandle::newNull();
    const Rect rect = drawing.rect();
    const double line = drawing.line_width();
    // The line is painted to both sides of its path, so the path moves in by half the width to
    // stay inside. In a box of 100 by 50 a line of 4 runs from 2 2 to 98 48. A box smaller than
    // the line gives a path of size 0, not a negative one.
    const double width = std::max(rect.width() - line, 0.0),
                 height = std::max(rect.height() - line, 0.0);
    const Rect middle{line / 2, line / 2, line / 2 + width, line / 2 + height};
    return new_stroked_annotation(drawing, "/Square", rect, pdfobj::drawn_rectangle(middle));
}

QPDFObjectHandle draw_ellipse(const Drawing& drawing) {
    if (!drawing.input.rect) return QPDFObjectHandle::newNull();
    const Rect rect = drawing.rect();
    const double line = drawing.line_width();
    const double x = rect.width() / 2, y = rect.height() / 2;
    // Half axes, shortened as in draw_rectangle: 100 by 50 with a line of 4 gives 48 and 23 about
    // the middle 50 25.
    const double across = std::max(x - line / 2, 0.0), up = std::max(y - line / 2, 0.0);
    constexpr double pull = 0.5522848;  // of the control points of a quarter circle
    const auto at = [&](double right, double above) {
        return drawn_number(x + right * across) + drawn_number(y + above * up);
    };
    // Four curves, counter-clockwise from the rightmost point over the top, the left and the
    // bottom. Each takes two control points and its end; h closes the path, so that the line has
    // no loose ends there.
    const std::string path = at(1, 0) + "m " + at(1, pull) + at(pull, 1) + at(0, 1) + "c " +
                             at(-pull, 1) + at(-1, pull) + at(-1, 0) + "c " + at(-1, -pull) +
                             at(-pull, -1) + at(0, -1) + "c " + at(pull, -1) + at(1, -pull) +
                             at(1, 0) + "c h ";
    return new_stroked_annotation(drawing, "/Circle", rect, path);
}

// Of text, where two corners of each line are told; otherwise all of the rectangle.
std::vector<Rect> highlighted_lines(const Drawing& drawing, const Rect& rect) {
    if (!drawing.has_points()) return {rect};
    const std::vector<Point> corners = drawing.points();
    std::vector<Rect> lines;
    // A corner without a partner is dropped: three points give one line.
    for (std::size_t i = 0; i + 2 <= corners.size(); i += 2) {
        // The two corners may come in either order, but a Rect needs the lower value first.
        const auto [left, right] = std::minmax(corners[i].x, corners[i + 1].x);
        const auto [bottom, top] = std::minmax(corners[i].y, corners[i + 1].y);
        lines.push_back({left, bottom, right, top});
    }
    return lines;
}

// Others see who has commented, and when.
void state_origin(QPDFObjectHandle annotation, const AnnotationInput& input) {
    if (input.author) annotation.replaceKey("/T", pdfobj::text_object(*input.author));
    // Without a time there are no dates, though the author is still stated. A new annotation was
    // last changed when it was made, so both dates are the same.
    if (!input.created) return;
    const auto seconds = static_cast<std::int64_t>(*input.created);
    for (const char* key : {"/CreationDate", "/M"})
        annotation.replaceKey(key, QPDFObjectHandle::newString(pdfobj::local_pdf_date(seconds)));
}

QPDFObjectHandle draw_highlight(const Drawing& drawing) {
    if (!drawing.input.rect) return QPDFObjectHandle::newNull();
    const Rect rect = drawing.rect();
    const std::vector<Rect> lines = highlighted_lines(drawing, rect);
    QPDFObjectHandle annotation = new_colored_annotation(drawing, "/Highlight", rect);
    pdfobj::set_areas(annotation, lines, true);
    // Written again after set_areas, so that /Rect is the drawn rectangle whatever that left
    // there; the form below is made for the same one.
    annotation.replaceKey("/Rect", pdfobj::rect_array_object(rect));
    state_origin(annotation, drawing.input);
    pdfobj::set_appearance(
        annotation, pdfobj::new_highlight_form(drawing.document, rect, lines, drawing.color(),
                                               drawing.opacity()));
    return annotation;
}

QPDFObjectHandle draw_ink(const Drawing& drawing) {
    if (!drawing.has_points()) return QPDFObjectHandle::newNull();
    const std::vector<Point> points = drawing.points();
    QPDFObjectHandle annotation = new_stroke(drawing, "/Ink", points);
    QPDFObjectHandle strokes = QPDFObjectHandle::newArray();
    strokes.appendItem(coordinates(points));
    annotation.replaceKey("/InkList", strokes);
    return annotation;
}

QPDFObjectHandle draw_line(const Drawing& drawing) {
    std::vector<Point> ends;
    // Points come before the rectangle where both are given. There are at least two here, so
    // resize drops further ones and never adds any.
    if (drawing.has_points()) {
        ends = drawing.points();
        ends.resize(2);
    } else if (drawing.input.rect) {
        const Rect rect = drawing.rect();
        ends = {{rect.left, rect.top}, {rect.right, rect.bottom}};
    } else {
        return QPDFObjectHandle::newNull();
    }
    QPDFObjectHandle annotation = new_stroke(drawing, "/Line", ends);
    annotation.replaceKey("/L", coordinates(ends));
    return annotation;
}

// How often the text is turned by a quarter, counter-clockwise as the page is shown.
int quarter_turns_of(const AnnotationInput& text) {
    // Rounds to the nearest quarter: 100 gives 1, and 350 gives 4, which is 0 again. fmod leaves
    // at most four quarters either way, so adding 4 keeps the remainder from being negative: -90
    // gives 3.
    const double turns = std::round(std::fmod(text.rotation.value_or(0), 360) / 90);
    return (static_cast<int>(turns) + 4) % 4;
}

// The letters of a text that is larger than its page get smaller: nobody would see the rest of it.
float fitting_size(const Drawing& drawing, const std::vector<std::string>& lines, float size) {
    const pdfobj::FreeTextBox text = pdfobj::free_text_box_metrics(lines, size);
    // Taken off the page and the text alike, so that the share is that of the letters alone. With
    // 10 points around in all, a text 1210 wide on a page of 610 gives 600 / 1200, and size 24
    // becomes 12.
    const double around = 2 * text.padding;
    // A text on its side has the page's height for its lines, so its own turns are added to the
    // page's.
    const PageFrame page{drawing.frame.box,
                         drawing.frame.quarter_turns + quarter_turns_of(drawing.input)};
    const double share = std::min((page.width() - around) / (text.width - around),
                                  (page.height() - around) / (text.height - around));
    // At most 1, as short texts are not enlarged, and never 0 or less, which a page narrower than
    // the padding would give.
    return size * static_cast<float>(std::clamp(share, 0.01, 1.0));
}

// As large as it was drawn, but no smaller than the text needs: nobody would learn of words that
// are cut off. It grows upwards and to the right, so that the last line stays, and stands on the
// page, unless it was cropped away.
Rect text_rect(const Drawing& drawing, const pdfobj::FreeTextBox& text) {
    const NormRect& drawn = drawing.input.rect->area;
    const double page_width = std::max(drawing.frame.width(), 1.0);
    const double page_height = std::max(drawing.frame.height(), 1.0);
    // In points from the page's top left, before the text is turned about the middle.
    const double drawn_width = drawn.width * page_width, drawn_height = drawn.height * page_height;
    const double middle_x = drawn.x * page_width + drawn_width / 2;
    const double middle_y = drawn.y * page_height + drawn_height / 2;
    double width = std::max<double>(drawn_width, text.width);
    double height = std::max<double>(drawn_height, text.height);
    // The middle moves by half of the growth. Drawn as 100 by 20 for a text of 120 by 50, the box
    // moves 10 to the right and 15 up (down is -15), so its left and bottom sides stay.
    double right = (width - drawn_width) / 2;  // by which its own middle lies off that
    // Without a drawn height there is no bottom to keep: the text then hangs below the place.
    double down = drawn.height > 0 ? (drawn_height - height) / 2 : height / 2;
    // The shift was reckoned for upright text and turns along with it: after one quarter, 10 right
    // and -15 down are -15 right and -10 down.
    for (int turn = quarter_turns_of(drawing.input); turn > 0; --turn) {
        std::swap(width, height);
        right = std::exchange(down, -right);
    }
    // Handles one axis and returns start and length as fractions of the page. On a page of 600, a
    // box of 100 about 580 would start at 530 and is pushed back to 500; about 700 it would start
    // at 650, wholly outside, and is left there.
    const auto place = [](double middle, double length, double whole) {
        length = std::min(length, whole);
        const double start = middle - length / 2;
        const bool is_cropped_away = start >= whole || start + length <= 0;
        return std::pair{
            static_cast<float>((is_cropped_away ? start : std::clamp(start, 0.0, whole - length)) /
                               whole),
            static_cast<float>(length / whole)};
    };
    const auto [x, across] = place(middle_x + right, width, page_width);
    const auto [y, along] = place(middle_y + down, height, page_height);
    return drawing.place({x, y, across, along});
}

QPDFObjectHandle draw_text(const Drawing& drawing) {
    const AnnotationInput& input = drawing.input;
    if (!input.rect || !input.text || is_all_white_space(*input.text)) {
        return QPDFObjectHandle::newNull();
    }
    const std::vector<std::string> lines = pdfobj::free_text_lines(*input.text);
    // The limits hold for the size asked for; fitting_size comes after them and may go below 4.
    const float size =
        fitting_size(drawing, lines, std::clamp(input.font_size.value_or(12), 4.0f, 144.0f));
    // Measured anew, as fitting_size may have changed the size.
    const Rect rect = text_rect(drawing, pdfobj::free_text_box_metrics(lines, size));
    QPDFObjectHandle annotation = new_colored_annotation(drawing, "/FreeText", rect);
    annotation.replaceKey("/Contents", pdfobj::text_object(*input.text));
    state_origin(annotation, input);
    // Font, size and colour as operators. redraw_free_text goes by them where the old drawing
    // shows no words.
    std::string look = "/F1 ";
    append_fixed(look, size, 1);
    look += " Tf ";
    for (const float part : drawing.color())
        look += drawn_number(part);
    annotation.replaceKey("/DA", QPDFObjectHandle::newString(look + "rg"));
    // The turns of the page and the text add up: 3 and 2 make 5, which is one quarter.
    pdfobj::set_appearance(annotation,
                           pdfobj::new_free_text_form(
                               drawing.document, lines, {size, drawing.color(), drawing.opacity()},
                               {static_cast<float>(rect.width()),
                                static_cast<float>(rect.height()),
                                {0, 0, rect.width(), rect.height()},
                                (drawing.frame.quarter_turns + quarter_turns_of(input)) % 4}));
    return annotation;
}

QPDFObjectHandle draw_picture(const Drawing& drawing) {
    const AnnotationInput& input = drawing.input;
    if (!input.rect || !input.image_base64) return QPDFObjectHandle::newNull();
    // A picture takes any angle, not just quarters as text does, and may then cover more than the
    // drawn rectangle, so /Rect comes from the result.
    const PlacedPicture picture =
        place_picture(drawing.document, base64_decode(*input.image_base64),
                      {drawing.rect(), drawing.frame.quarter_turns, input.rotation.value_or(0)},
                      drawing.opacity());
    QPDFObjectHandle annotation = new_annotation(drawing, "/Stamp", picture.rect);
    pdfobj::set_appearance(annotation, picture.form);
    return annotation;
}

using Draw = QPDFObjectHandle (*)(const Drawing&);

constexpr std::pair<std::string_view, Draw> kinds[] = {
    {"rectangle", draw_rectangle}, {"ellipse", draw_ellipse},
    {"highlight", draw_highlight}, {"ink", draw_ink},
    {"line", draw_line},           {"text", draw_text},
    {"image", draw_picture},       {"signature", draw_picture}};

QPDFObjectHandle draw(const Drawing& drawing) {
    const auto* const kind =
        std::ranges::find(kinds, drawing.input.kind, &std::pair<std::string_view, Draw>::first);
    if (kind == std::end(kinds)) return QPDFObjectHandle::newNull();
    // A picture or font that cannot be used ends as null, like a missing entry; other exceptions
    // pass on to the caller.
    try {
        return kind->second(drawing);
    } catch (const ImageError&) {
    } catch (const fonts::FontError&) {
    } catch (const std::invalid_argument&) {  // no base64
    }
    return QPDFObjectHandle::newNull();
}

}  // namespace

// The page's list is changed last, so it stays as it was when the drawing fails. The input's
// fractions count from the visible part of the page, as that is the frame given here.
bool add_drawing(const pdfobj::Document& document, QPDFObjectHandle page,
                 const AnnotationInput& drawing) {
    QPDFObjectHandle annotation = draw({document, drawing, pdfobj::displayed_visible_frame(page)});
    if (annotation.isNull()) return false;
    pdfobj::append_page_annots(page, document.qpdf().makeIndirectObject(annotation));
    return true;
}

}  // namespace orvan::annotate
