#include "later_marks.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <set>
#include <utility>

#include "base/word_list.h"
#include "pdfobj/appearances/comments.h"
#include "pdfobj/appearances/form.h"
#include "pdfobj/appearances/shown.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/fonts/encodings.h"
#include "pdfobj/fonts/letter_extremes.h"
#include "pdfobj/operand.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/plain_content.h"
#include "pdfobj/plain_resources.h"
#include "pdfobj/resources.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/annotation_places.h"
#include "pdfobj/usage.h"

namespace orvan::pdf {

namespace {

using pdfobj::Operation;
using Words = std::set<std::string>;

const std::set<std::string_view> colours{"sc", "SC", "scn", "SCN"};

// Nobody can tell what all viewers make of it, or where they paint it.
struct Unclear {};

// Some viewers show nothing through a matrix that presses everything flat, and others stretch it
// again; very large numbers run over in some.
bool is_odd(const Matrix& matrix) {
    constexpr double smallest = 1e-6, largest = 1e5;
    const auto& [a, b, c, d, e, f] = matrix;
    const auto is_large = [](double number) { return !(std::abs(number) <= largest); };
    return std::ranges::any_of(std::array{a, b, c, d, e, f}, is_large) ||
           std::abs(a * d - b * c) < smallest;
}

// Thinner on the page than what every viewer draws.
bool is_flat(const Matrix& place, double width, double height) {
    constexpr double hair = 0.5;  // in points
    const auto& [a, b, c, d, e, f] = place;
    const double longest = std::max(std::hypot(a, b) * width, std::hypot(c, d) * height);
    return std::abs((a * d - b * c) * width * height) <= hair * longest;
}

// With more or fewer numbers than it needs, a frame is where each viewer thinks it is, and so is a
// slanted one.
bool has_plain_frame(QPDFObjectHandle form) {
    constexpr double rounding = 0.001;
    const auto has_numbers = [&](const char* key, int count) {
        QPDFObjectHandle list = form.getKey(key);
        if (!list.isArray() || list.getArrayNItems() != count) return false;
        const std::vector<QPDFObjectHandle> items = list.getArrayAsVector();
        return std::ranges::all_of(items, [](QPDFObjectHandle item) { return item.isNumber(); });
    };
    const auto& [a, b, c, d, e, f] = pdfobj::matrix_of(form.getKey("/Matrix"));
    return has_numbers("/BBox", 4) && (!form.hasKey("/Matrix") || has_numbers("/Matrix", 6)) &&
           std::abs(a * c + b * d) <= rounding * std::hypot(a, b) * std::hypot(c, d);
}

// Fonts can paint anything anywhere, and not every viewer shows all of their letters. Those of a
// Type 3 font are drawings: viewers believe what it says of their size, and can take what they are
// made of from another page. So do fonts that the look does not bring itself.
bool has_odd_letters(QPDFObjectHandle font) {
    if (!font.isDictionary() || font.getKey("/Subtype").isNameAndEquals("/Type3")) return true;
    QPDFObjectHandle file = pdfobj::font_file(font);
    if (!file.isStream()) return !pdfobj::is_plain_resource("/Font", font);
    Bytes program;
    pdfobj::append_decoded_data(program, file);
    const pdfobj::FontFace face(program);
    if (!face.good()) return true;
    const pdfobj::LetterBox box = pdfobj::in_thousandths(pdfobj::box_around_all(face), face);
    return box.bottom < -600 || box.top > 1400 || std::max(-box.left, box.right) > 2000;
}

// Transparency as all know it, and what changes nothing on a screen.
bool is_plain_state(QPDFObjectHandle state) {
    static const std::map<std::string, std::string_view> known{
        {"/BM", "null /Normal /Compatible /Multiply"},
        {"/SMask", "null /None"},
        {"/AIS", "null false"},
        {"/OP", "null false"},
        {"/op", "null false"}};
    return std::ranges::all_of(known, [&](const auto& entry) {
        return has_word(entry.second, state.getKeyIfDict(entry.first).unparseResolved());
    });
}

// The codes that have no letter: without a program, some readers find one all the same.
std::string nameless_codes(QPDFObjectHandle font) {
    std::string codes;
    if (!font.isDictionary() || pdfobj::font_file(font).isStream()) return codes;
    for (const auto& [code, name] : pdfobj::read_glyph_names(font.getKey("/Encoding")))
        if (name == ".notdef") codes += static_cast<char>(code);
    return codes;
}

struct State {
    Matrix place = {};  // on the page
    double width = 1;   // of lines
    Matrix text = {};
    double letter_height = 1, stretch = 1;  // of the font, before it is placed
    std::string nameless_codes = {};        // of the font
    bool is_veiled = false;
};

// Follows a look with all that it draws.
class LookReading {
  public:
    explicit LookReading(OtherReaders& others) : others_(others) {}

    void read(QPDFObjectHandle form, State state, int depth = 0) {
        constexpr int deepest = 12, most_forms = 200;
        constexpr std::size_t largest_form = 1 << 20;
        QPDFObjectHandle entries = form.getDict();
        QPDFObjectHandle resources = entries.getKey("/Resources");
        Bytes bytes;
        if (depth > deepest || ++form_count_ > most_forms || !has_plain_frame(entries) ||
            !pdfobj::append_decoded_data(bytes, form, largest_form)) {
            throw Unclear();
        }
        move(state, pdfobj::matrix_of(entries.getKey("/Matrix")));
        const Rect frame = pdfobj::read_rect(entries.getKey("/BBox"))->normalised();
        // Some readers heed what stands for the plain colours, or has their names.
        QPDFObjectHandle spaces = resources.getKeyIfDict("/ColorSpace");
        for (const char* plain : {"/DefaultGray", "/DefaultRGB", "/DefaultCMYK", "/DeviceGray",
                                  "/DeviceRGB", "/DeviceCMYK"})
            require(spaces.getKeyIfDict(plain).isNull());
        require(pdfobj::is_plain_resource("/XObject", form) && !entries.hasKey("/OC") &&
                !is_flat(state.place, frame.width(), frame.height()));
        const std::string_view content = as_text(bytes);
        static const std::set<std::string_view> of_letters_and_pages{"BI", "BX", "EX",
                                                                     "d0", "d1", "sh"};
        pdfobj::PlainContent grammar(content, true);
        pdfobj::PlainNames names(content, resources, known_);
        std::vector<State> states{state};  // of those that are open
        const bool is_whole = pdfobj::for_each_operation(content, [&](const Operation& operation) {
            if (!grammar.takes(operation) || of_letters_and_pages.contains(operation.name))
                throw Unclear();
            require(names.takes(operation));
            require(operation.name != "q" || grammar.is_complete());  // not within a text
            follow(operation, resources, states, depth);
            return true;
        });
        if (!is_whole || !grammar.is_complete()) throw Unclear();
    }

  private:
    void require(bool is_alike) { others_.show_alike &= is_alike; }

    // Numbers lose their last digits on the way to a far place and back.
    static void move(State& state, const Matrix& matrix) {
        state.place = matrix.then(state.place);
        if (is_odd(matrix) || is_odd(state.place)) throw Unclear();
    }

    void follow(const Operation& operation, QPDFObjectHandle resources, std::vector<State>& states,
                int depth) {
        const std::string_view name = operation.name;
        const auto& operands = operation.operands;
        State& state = states.back();
        const auto resource = [&](const char* kind) {
            return pdfobj::resource(resources, kind, operands[0]);
        };
        if (pdfobj::builds_path(name)) return add_to_path(operation, state.place);
        if (pdfobj::ends_path(name)) return paint_path(name, state);
        if (name == "q") return states.push_back(State(state));
        if (name == "Q") return states.pop_back();
        if (name == "cm") return move(state, pdfobj::matrix_operand(operands));
        if (name == "w") state.width = pdfobj::number_operand(operands[0]);
        constexpr double longest_spike = 100;
        if (name == "M") require(pdfobj::number_operand(operands[0]) <= longest_spike);
        if (name == "gs") check_state(resource("/ExtGState"), state);
        if (name == "BDC" || name == "BMC") require(operands[0] != "/OC");
        if (name == "Do") draw(resource("/XObject"), state, depth);
        // Not all readers begin with black in a new colour space.
        require(!std::exchange(awaits_colour_, name == "cs" || name == "CS") ||
                colours.contains(name));
        follow_text(operation, resources, state);
    }

    // A mask can be made to tell at which size it is drawn.
    void check_state(QPDFObjectHandle chosen, State& state) {
        for (const char* key : {"/Font", "/LW", "/ML"})
            if (chosen.hasKey(key)) throw Unclear();
        for (const char* key : {"/ca", "/CA"})
            if (chosen.hasKey(key) && !chosen.getKey(key).isNumber()) throw Unclear();
        QPDFObjectHandle transfer = chosen.getKeyIfDict("/SMask").getKeyIfDict("/TR");
        if (transfer.isStream() || transfer.isDictionary()) throw Unclear();
        require(is_plain_state(chosen));
        state.is_veiled |= pdfobj::number_of(chosen.getKeyIfDict("/ca")).value_or(1) < 1;
    }

    void draw(QPDFObjectHandle object, const State& state, int depth) {
        QPDFObjectHandle subtype =
            object.isStream() ? object.getDict().getKey("/Subtype") : QPDFObjectHandle::newNull();
        // Not all viewers put a veil over what is drawn within it.
        require(!state.is_veiled || !subtype.isNameAndEquals("/Form"));
        if (subtype.isNameAndEquals("/Form")) return read(object, state, depth + 1);
        if (!subtype.isNameAndEquals("/Image")) throw Unclear();
        others_.has_signs = true;
        if (is_flat(state.place, 1, 1)) others_.painted.push_back(state.place.bounds({0, 0, 1, 1}));
    }

    void follow_text(const Operation& operation, QPDFObjectHandle resources, State& state) {
        const std::string_view name = operation.name;
        const auto& operands = operation.operands;
        if (name == "BT") state.text = {};
        if (name == "Tm") {
            state.text = pdfobj::matrix_operand(operands);
            if (is_odd(state.text)) throw Unclear();
        }
        if (name == "Tz") state.stretch = pdfobj::number_operand(operands[0]) / 100;
        if (name == "Tr" && pdfobj::number_operand(operands[0]) != 0) throw Unclear();
        if (name == "Tf") {
            QPDFObjectHandle font = pdfobj::resource(resources, "/Font", operands[0]);
            if (has_odd_letters(font)) throw Unclear();
            state.letter_height = pdfobj::number_operand(operands[1]);
            state.nameless_codes = nameless_codes(font);
            require(pdfobj::font_file(font).isStream() ||
                    font.getKey("/BaseFont").unparseResolved().find('+') == std::string::npos);
        }
        if (name != "Tj" && name != "TJ" && name != "'" && name != "\"") return;
        // Nobody sees letters that are pressed flat, but all find them in the page's text.
        const double height = state.letter_height == 0 ? 1 : std::abs(state.letter_height);
        if (is_flat(state.text.then(state.place), height * std::abs(state.stretch), height))
            throw Unclear();
        const auto pieces =
            name == "TJ" ? pdfobj::array_elements(operands[0]) : std::vector{operands.back()};
        for (const std::string_view piece : pieces) {
            const std::string codes = pdfobj::string_operand(piece);
            others_.has_signs |= codes.find_first_not_of(' ') != std::string::npos;
            require(codes.find_first_of(state.nameless_codes) == std::string::npos);
        }
    }

    void add_to_path(const Operation& operation, const Matrix& place) {
        const std::vector<double> numbers = pdfobj::number_operands(operation.operands);
        if (operation.name == "re") {
            path_.push_back(place.bounds(
                {numbers[0], numbers[1], numbers[0] + numbers[2], numbers[1] + numbers[3]}));
            return;
        }
        for (std::size_t i = 0; i < numbers.size(); i += 2) {
            const Point point = place.apply({numbers[i], numbers[i + 1]});
            if (operation.name == "m") path_.push_back({point.x, point.y, point.x, point.y});
            Rect& all = path_.back();
            all = {std::min(all.left, point.x), std::min(all.bottom, point.y),
                   std::max(all.right, point.x), std::max(all.top, point.y)};
        }
    }

    // PDFium bends lines that come from far away, and does not draw all that others do: dots where
    // the pen is put down without moving, and what is flat.
    void paint_path(std::string_view painting, const State& state) {
        constexpr double farthest = 1e4, smallest = 0.05;  // in points
        const auto lines = std::exchange(path_, {});
        if (painting == "n") return;
        const bool has_pen = std::string_view("SsBb").find(painting[0]) != std::string_view::npos;
        const Rect pen = state.place.bounds({0, 0, state.width, state.width});
        const double width = has_pen ? std::max(pen.width(), pen.height()) : 0;
        require(!has_pen || !is_flat(state.place, 1, 1));
        for (const Rect& line : lines) {
            if (std::max({-line.left, -line.bottom, line.right, line.top, width}) > farthest)
                throw Unclear();
            const auto [less, more] = std::minmax({line.width(), line.height()});
            if ((has_pen ? more : less) > smallest) continue;
            const double reach = width / 2 + smallest;
            others_.painted.push_back(
                {line.left - reach, line.bottom - reach, line.right + reach, line.top + reach});
        }
    }

    OtherReaders& others_;
    pdfobj::PlainNames::Known known_;
    int form_count_ = 0;
    bool awaits_colour_ = false;
    std::vector<Rect> path_;  // around the parts that are drawn without lifting the pen
};

// Viewers fill the places of these themselves, as they have no look.
bool is_filled(QPDFObjectHandle annotation) {
    QPDFObjectHandle subtype = annotation.getKey("/Subtype");
    QPDFObjectHandle characteristics = annotation.getKey("/MK");
    return !characteristics.getKeyIfDict("/BG").isNull() ||
           !characteristics.getKeyIfDict("/BC").isNull() || annotation.hasKey("/IC") ||
           subtype.isNameAndEquals("/Stamp") || subtype.isNameAndEquals("/Highlight") ||
           (subtype.isNameAndEquals("/FreeText") && annotation.hasKey("/C"));
}

}  // namespace

OtherReaders other_readers_of(QPDFObjectHandle annotation) {
    OtherReaders others;
    QPDFObjectHandle looks = annotation.getKey("/AP"), look = pdfobj::shown_look(annotation);
    const bool is_box = pdfobj::inherited(annotation, "/FT").isNameAndEquals("/Btn");
    const bool is_off = is_box && annotation.getKey("/AS").isNameAndEquals("/Off");
    const auto room = pdfobj::room_without_appearance(annotation);
    if (!room || (look.isNull() && !looks.isNull() && is_off)) return others;
    // Only boxes have several looks: elsewhere some readers find none, and draw their own.
    const bool is_found = look.isStream() && (looks.getKeyIfDict("/N").isStream() || is_box);
    constexpr long long hidden = 1 | 2;  // to some, or to all
    QPDFObjectHandle flags = annotation.getKey("/F");
    others.show_alike =
        (flags.isNull() || (flags.isInteger() && !(flags.getIntValue() & hidden))) &&
        !annotation.hasKey("/OC") && !annotation.hasKey("/Kids") &&
        !annotation.getKey("/Subtype").isNameAndEquals("/Popup") && (looks.isNull() || is_found) &&
        pdfobj::has_usual_look(annotation);
    const bool is_drawn_anew =
        !is_found || annotation.getKey("/Subtype").isNameAndEquals("/Highlight");
    if (is_drawn_anew && is_filled(annotation) && !pdfobj::is_marker(annotation))
        others.painted.push_back(*room);
    if (look.isStream()) {
        const auto shown = pdfobj::shown_appearance(annotation);
        others.is_clear = shown && !is_odd(shown->place);
        try {
            if (others.is_clear) LookReading(others).read(look, {.place = shown->place});
        } catch (const Unclear&) {
            others.is_clear = others.show_alike = false;
        }
    }
    // Markers without a look are drawn alike, or not at all where they are white.
    const bool is_sign = annotation.getKey("/Subtype").isNameAndEquals("/Text");
    if (!others.show_alike || (is_sign && !look.isStream())) others.rooms.push_back(*room);
    return others;
}

}  // namespace orvan::pdf
