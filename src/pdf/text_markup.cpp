/*
 * Decides whether a highlight or underline leaves its words readable. marks_words checks the kind,
 * the colour and the quads, and if there is an appearance, BarLook runs through its content.
 * BarLook keeps a stack of graphics states, gathers the points of a path already transformed, and
 * measures the path when an operator paints it. What it does not know counts against the
 * annotation: letters, images, shadings and unknown effects all make the answer false.
 */
#include "text_markup.h"

#include <algorithm>
#include <array>
#include <limits>
#include <set>
#include <string_view>
#include <utility>

#include "pdfobj/content_stream.h"
#include "pdfobj/operand.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/resources.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/annotation_places.h"

namespace orvan::pdf {

namespace {

using pdfobj::Operation;

// As the eye weighs colours: 0 for black and 1 for white. None for a colour that is not given as
// grey, red with green and blue, or the four inks.
std::optional<double> brightness(const std::vector<double>& colour) {
    // This also refuses the -1 that marks_words puts in for a part that is no number.
    if (std::ranges::any_of(colour, [](double part) { return part < 0 || part > 1; }))
        return std::nullopt;
    if (colour.size() == 1) return colour[0];
    if (colour.size() == 3) return 0.3 * colour[0] + 0.59 * colour[1] + 0.11 * colour[2];
    if (colour.size() != 4) return std::nullopt;
    // Black ink scales down what the other three leave. Yellow alone, 0 0 1 0, gives 1 - 0.11 =
    // 0.89, and full black gives 0 whatever the others are.
    return (1 - colour[3]) * (1 - 0.3 * colour[0] - 0.59 * colour[1] - 0.11 * colour[2]);
}

// Black print can be read through it.
bool is_light(const std::vector<double>& colour) {
    // A colour that brightness cannot tell counts as black here and as white in is_seen_on_paper,
    // so it fails both tests.
    return brightness(colour).value_or(0) >= 0.25;
}

// Nobody takes it for paper, so it cannot rub out a part of a letter unseen.
bool is_seen_on_paper(const std::vector<double>& colour) {
    return brightness(colour).value_or(1) <= 0.75;
}

// The range of coordinates added so far. It starts inside out, so that the first one sets both
// ends.
struct Extent {
    double from = std::numeric_limits<double>::infinity(), to = -from;
    void add(double at) { from = std::min(from, at), to = std::max(to, at); }
    double length() const { return to - from; }
};

// Compares what a form paints with the quads of its annotation. It holds a reference to the words,
// which must outlive it.
class BarLook {
  public:
    // A highlight gets 0, so a thin line in it must lie wholly at or below the foot of the words.
    // Underlines may reach up to 0.35 of the height.
    BarLook(const std::vector<Rect>& words, bool is_marker)
        : words_(words), highest_line_(is_marker ? 0 : 0.35) {}

    // Whether the form paints nothing else.
    bool read(QPDFObjectHandle form, const Matrix& place) { return read(form, {place}, 0); }

  private:
    struct State {
        Matrix place = {};
        double pen = 1;
        std::vector<double> fill{0}, stroke{0};
        bool multiplies = false;
    };
    using Path = std::vector<std::vector<Point>>;  // each begins where the pen is put down

    // Reads a form and, by recursion, those it draws. The state is passed by value: what an inner
    // form sets must not reach the operators after its Do.
    bool read(QPDFObjectHandle form, State state, int depth) {
        // The outer form is at depth 0, so four levels may follow. The limit also stops a form
        // that draws itself.
        constexpr int deepest = 4;
        constexpr std::size_t longest = 1 << 16;
        Bytes content;
        const auto frame = pdfobj::read_rect(form.getDict().getKey("/BBox"));
        if (depth > deepest || !frame || !pdfobj::append_decoded_data(content, form, longest))
            return false;
        // The form's own matrix applies first and the place of its user after it. All points are
        // then in the coordinates of the quads.
        state.place = pdfobj::matrix_of(form.getDict().getKey("/Matrix")).then(state.place);
        // The content is clipped to this box. One that ends amid the words would cut off bars that
        // seem whole when their points are measured.
        if (!holds_words(state.place.bounds(frame->normalised()))) return false;
        QPDFObjectHandle resources = form.getDict().getKey("/Resources");
        // The first state is that of the form itself. A Q too many removes it, and the test for an
        // empty stack after the operator then makes the form fail.
        std::vector<State> states{state};
        Path path;
        bool is_plain = true;
        const bool is_whole =
            pdfobj::for_each_operation(as_text(content), [&](const Operation& operation) {
                const std::string_view name = operation.name;
                if (name == "q") {
                    states.push_back(states.back());
                } else if (name == "Q") {
                    states.pop_back();
                } else if (name == "Do") {
                    QPDFObjectHandle object = resource(resources, "/XObject", operation);
                    is_plain = object.isStream() &&
                               object.getDict().getKey("/Subtype").isNameAndEquals("/Form") &&
                               read(object, states.back(), depth + 1);
                } else {
                    // An operator that draw refuses goes on to set, which knows none for paths. So
                    // a path that is no bar fails there too.
                    is_plain = draw(operation, states.back(), path) ||
                               set(operation, resources, states.back());
                }
                is_plain = is_plain && !states.empty();
                return is_plain;
            });
        return is_plain && is_whole;
    }

    static QPDFObjectHandle resource(QPDFObjectHandle resources, const char* kind,
                                     const Operation& user) {
        return user.operands.empty() ? QPDFObjectHandle::newNull()
                                     : pdfobj::resource(resources, kind, user.operands[0]);
    }

    // False for what is no plain setting of the pen or its colours.
    static bool set(const Operation& operation, QPDFObjectHandle resources, State& state) {
        // These change neither the points of a path nor its colour. The operator d is missing, so
        // a form that sets dashes fails.
        static const std::set<std::string_view> harmless{"J",  "j",   "M",   "i",  "ri",
                                                         "MP", "BMC", "BDC", "EMC"};
        const std::string_view name = operation.name;
        const std::vector<double> numbers = pdfobj::number_operands(operation.operands);
        if (name == "g" || name == "rg" || name == "k" || name == "sc" || name == "scn") {
            state.fill = numbers;
        } else if (name == "G" || name == "RG" || name == "K" || name == "SC" || name == "SCN") {
            state.stroke = numbers;
        } else if (name == "w" && numbers.size() == 1) {
            state.pen = numbers[0];
        } else if (name == "cm" && numbers.size() == 6) {
            state.place = pdfobj::matrix_operand(operation.operands).then(state.place);
        } else if (name == "cs" || name == "CS") {
            // Only spaces in which the number of parts tells grey, RGB or inks may pass, as
            // brightness relies on it. In a Separation space a single 1 is full ink, which
            // brightness would take for white.
            QPDFObjectHandle space = resource(resources, "/ColorSpace", operation);
            return !operation.operands.empty() &&
                   (operation.operands[0].starts_with("/Device") ||
                    (space.isArray() && space.getArrayItem(0).isNameAndEquals("/ICCBased")));
        } else if (name == "gs") {
            return set_effects(resource(resources, "/ExtGState", operation), state);
        } else {
            return harmless.contains(name);
        }
        return true;
    }

    static bool set_effects(QPDFObjectHandle effects, State& state) {
        static const std::set<std::string> known{"/Type", "/AIS", "/SA", "/OP", "/op",
                                                 "/OPM",  "/CA",  "/ca", "/BM", "/SMask"};
        // Both sets are sorted alike, as std::ranges::includes needs. Any other key, such as /Font
        // or /LW, makes the effects fail.
        if (!effects.isDictionary() || !std::ranges::includes(known, effects.getKeys()))
            return false;
        QPDFObjectHandle mode = effects.getKey("/BM"), mask = effects.getKey("/SMask");
        // Without /BM the mode set before stays in force. An array of modes is neither of the two
        // names and fails.
        if (!mode.isNull()) state.multiplies = mode.isNameAndEquals("/Multiply");
        return (mask.isNull() || mask.isNameAndEquals("/None")) &&
               (mode.isNull() || state.multiplies || mode.isNameAndEquals("/Normal"));
    }

    // False for what neither adds to the path nor paints it, and for a path that is no bar.
    bool draw(const Operation& operation, const State& state, Path& path) const {
        const std::string_view name = operation.name;
        const std::vector<double> numbers = pdfobj::number_operands(operation.operands);
        if (name == "re" && numbers.size() == 4) {
            const auto [x, y, width, height] =
                std::array{numbers[0], numbers[1], numbers[2], numbers[3]};
            // All four corners are transformed one by one, since the place may turn or slant the
            // rectangle.
            path.emplace_back();
            for (const Point corner : {Point{x, y}, Point{x + width, y},
                                       Point{x + width, y + height}, Point{x, y + height}})
                path.back().push_back(state.place.apply(corner));
            return true;
        }
        // Closing a line adds no new corner, and the measuring in is_bar goes by corners only.
        if (name == "h") return true;
        if (pdfobj::builds_path(name)) {
            if (name == "m") path.emplace_back();
            // A line or curve needs a point to go on from. Curves add their control points too: a
            // curve stays within the hull of these, so limits kept by the points hold for it as
            // well.
            if (path.empty() || numbers.size() % 2 != 0) return false;
            for (std::size_t i = 0; i < numbers.size(); i += 2)
                path.back().push_back(state.place.apply({numbers[i], numbers[i + 1]}));
            return true;
        }
        // A clip may cut away nothing.
        if (name == "W" || name == "W*") {
            // Several lines could leave holes in the clip, so there may be one only. The path is
            // kept, because the painting operator that follows still uses it.
            return std::ranges::all_of(path, [&](const auto& line) {
                return path.size() == 1 && holds_words(around(line));
            });
        }
        if (!pdfobj::ends_path(name)) return false;
        // The first letter is enough: f, F and f* fill, S and s stroke, B and b with or without a
        // star do both. For n neither is true, and the path is just dropped.
        const bool fills = std::string_view("fFBb").find(name[0]) != std::string_view::npos;
        const bool strokes = std::string_view("SsBb").find(name[0]) != std::string_view::npos;
        const Path lines = std::exchange(path, {});
        return (!fills || are_bars(lines, 0, state.fill, state.multiplies)) &&
               (!strokes || are_bars(lines, pen_on_page(state), state.stroke, state.multiplies));
    }

    static double pen_on_page(const State& state) {
        // The wider side counts when the scale is uneven: a pen of 1 scaled by 2 across and 0.5 up
        // is taken as 2.
        const Rect pen = state.place.bounds({0, 0, state.pen, state.pen});
        return std::max(pen.width(), pen.height());
    }

    static Rect around(const std::vector<Point>& points) {
        Extent across, up;
        for (const Point& point : points)
            across.add(point.x), up.add(point.y);
        return {across.from, up.from, across.to, up.to};
    }

    // All of them, but for their edges.
    bool holds_words(const Rect& frame) const {
        return std::ranges::all_of(words_, [&](const Rect& words) {
            // Words of 100 by 12 may stick out by 3 on each side.
            const double edge = std::min(words.width(), words.height()) / 4;
            return frame.left <= words.left + edge && frame.right >= words.right - edge &&
                   frame.bottom <= words.bottom + edge && frame.top >= words.top - edge;
        });
    }

    bool are_bars(const Path& lines, double pen, const std::vector<double>& colour,
                  bool multiplies) const {
        // Multiplying with a light colour tints the paper and leaves black letters black, so only
        // such a bar may cover the words.
        const bool is_marker = multiplies && is_light(colour);
        // Each line may lie on another of the quads, as when a highlight runs over two lines of
        // text.
        return std::ranges::all_of(lines, [&](const std::vector<Point>& line) {
            return std::ranges::any_of(words_, [&](const Rect& words) {
                return is_bar(line, pen, words, is_marker) &&
                       (is_marker || is_seen_on_paper(colour));
            });
        });
    }

    // From one end of the words to the other: so thin that it says nothing itself, or as a marker
    // leaves it, with all of its corners at the ends.
    bool is_bar(const std::vector<Point>& line, double pen, const Rect& words,
                bool is_marker) const {
        // For upright words the axes change places: along is then up the page, and the left side
        // counts as the foot.
        const bool is_upright = words.height() > words.width();
        const double length = std::max(words.width(), words.height());
        const double height = std::min(words.width(), words.height());
        const double begin = is_upright ? words.bottom : words.left;
        const double foot = is_upright ? words.left : words.bottom;
        // For words of 100 by 12 this is min(3, 12.5) = 3. A bar must then begin between -6 and 3,
        // end between 97 and 106, and stay between -3 and 15 across. The eighth of the length
        // counts for short words: 12 by 12 gives 1.5.
        const double end = std::min(height / 4, length / 8);
        Extent along, across;
        bool is_straight = true;
        for (const Point& point : line) {
            const double at = (is_upright ? point.y : point.x) - begin;
            along.add(at);
            across.add((is_upright ? point.x : point.y) - foot);
            // Needed for a marker only, where corners in between could form another shape than a
            // bar. Thin lines may have them, as the waves of a squiggly underline do.
            is_straight = is_straight && (at <= end || at >= length - end);
        }
        const bool is_on_words = along.from >= -height / 2 && along.from <= end &&
                                 along.to >= length - end && along.to <= length + height / 2 &&
                                 across.from >= -height / 4 && across.to <= height * 5 / 4;
        // A level stroke has no extent across and gets its thickness from the pen; a filled bar
        // comes with a pen of 0.
        const double thickness = across.length() + pen;
        // Half of the pen lies above the points. With words 12 high, an underline is at most 3
        // thick and reaches up to 4.2.
        const bool is_line =
            thickness <= height / 4 && across.to + pen / 2 <= highest_line_ * height;
        // A marker covers at least half of the height, and may be one broad stroke: for words 12
        // high, a pen of up to 15.
        return is_on_words && (is_line || (is_marker && is_straight && thickness >= height / 2 &&
                                           pen <= height * 5 / 4));
    }

    const std::vector<Rect>& words_;
    double highest_line_;  // in heights of the words above their foot: none may strike them out
};

}  // namespace

bool marks_words(QPDFObjectHandle annotation, const std::optional<pdfobj::ShownAppearance>& look) {
    // /StrikeOut is not among them, so such an annotation gives false whatever it looks like.
    static const std::set<std::string> kinds{"/Highlight", "/Underline", "/Squiggly"};
    QPDFObjectHandle kind = annotation.getKey("/Subtype"), parts = annotation.getKey("/C");
    if (!kind.isName() || !kinds.contains(kind.getName()) || !parts.isArray()) return false;
    // Some viewers draw it themselves, in its own colour.
    std::vector<double> colour;
    for (QPDFObjectHandle part : parts.getArrayAsVector())
        colour.push_back(pdfobj::number_of(part).value_or(-1));
    const bool is_marker = kind.getName() == "/Highlight";
    // An empty /C fails here as well, since brightness knows no colour without parts.
    if (!(is_marker ? is_light(colour) : is_seen_on_paper(colour))) return false;
    const std::vector<Rect> words = pdfobj::read_quads(annotation.getKey("/QuadPoints"));
    // Without quads, holds_words would be true for any frame, and an empty quad has no height to
    // measure a bar by.
    return !words.empty() && std::ranges::none_of(words, &Rect::empty) &&
           (!look || BarLook(words, is_marker).read(look->form, look->place));
}

}  // namespace orvan::pdf
