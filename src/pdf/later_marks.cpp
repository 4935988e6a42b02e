#include "later_marks.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <set>
#include <utility>

#include "base/numbers.h"
#include "morvel/changes/parts.h"
#include "pdfobj/appearances/form.h"
#include "pdfobj/appearances/shown.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/fonts/encodings.h"
#include "pdfobj/fonts/letter_extremes.h"
#include "pdfobj/operand.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/pictures/picture.h"
#include "pdfobj/raw_object.h"
#include "pdfobj/resources.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/annotation_places.h"
#include "pdfobj/syntax.h"
#include "pdfobj/usage.h"

namespace orvan::pdf {

namespace {

using pdfobj::Operation;

constexpr std::size_t largest_form = 1 << 20;
constexpr const char* everywhere = "[-99999 -99999 99999 99999]";

using Operators = std::map<std::string_view, std::string_view>;

// The operands of each: n is a number, / a name, s a string, a an array.
const Operators drawing{
    {"q", ""},     {"Q", ""},       {"cm", "nnnnnn"}, {"w", "n"},     {"J", "n"},
    {"j", "n"},    {"M", "n"},      {"m", "nn"},      {"l", "nn"},    {"v", "nnnn"},
    {"y", "nnnn"}, {"c", "nnnnnn"}, {"h", ""},        {"re", "nnnn"}, {"S", ""},
    {"s", ""},     {"f", ""},       {"F", ""},        {"f*", ""},     {"B", ""},
    {"B*", ""},    {"b", ""},       {"b*", ""},       {"n", ""},      {"Do", "/"}};
const Operators writing{
    {"q", ""},    {"Q", ""},     {"cm", "nnnnnn"}, {"BT", ""},       {"ET", ""},  {"Tc", "n"},
    {"Tw", "n"},  {"Tz", "n"},   {"TL", "n"},      {"Tf", "/n"},     {"Tr", "n"}, {"Ts", "n"},
    {"Td", "nn"}, {"TD", "nn"},  {"T*", ""},       {"Tm", "nnnnnn"}, {"Tj", "s"}, {"TJ", "a"},
    {"'", "s"},   {"\"", "nns"}, {"Do", "/"}};
// Colours, clips and the like: without them nothing is marked less.
const Operators effects{{"W", ""},     {"W*", ""},    {"d", "an"}, {"ri", "/"},   {"i", "n"},
                        {"gs", "/"},   {"g", "n"},    {"G", "n"},  {"rg", "nnn"}, {"RG", "nnn"},
                        {"k", "nnnn"}, {"K", "nnnn"}, {"cs", "/"}, {"CS", "/"},   {"BMC", "/"},
                        {"MP", "/"},   {"EMC", ""}};
const std::set<std::string_view> effects_of_any_kind{"sc", "SC", "scn", "SCN", "BDC", "DP"};
const std::set<std::string_view> colours_of_fill{"cs", "g", "rg", "k", "sc", "scn"},
    colours_of_pen{"CS", "G", "RG", "K", "SC", "SCN"};

bool fits(std::string_view operand, char kind) {
    constexpr double largest = 1e6;  // some viewers cut off what is larger
    const bool is_string =
        operand.starts_with('(') || (operand.starts_with('<') && !operand.starts_with("<<"));
    if (kind == 's') return is_string;
    if (kind != 'n') return operand.starts_with(kind == 'a' ? '[' : '/');
    const auto number = parse_number<double>(operand);
    return number && std::abs(*number) <= largest;
}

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

QPDFObjectHandle resource(QPDFObjectHandle resources, const char* kind, const Operation& user) {
    return pdfobj::resource(resources, kind, user.operands[0]);
}

// A mask can be made to tell at which size it is drawn.
void check_state(QPDFObjectHandle state) {
    for (const char* key : {"/Font", "/LW", "/ML"})
        if (state.hasKey(key)) throw Unclear();
    QPDFObjectHandle transfer = state.getKeyIfDict("/SMask").getKeyIfDict("/TR");
    if (transfer.isStream() || transfer.isDictionary()) throw Unclear();
}

// Some viewers paint with inks that are none.
void check_colours(QPDFObjectHandle space) {
    if (space.unparseResolved().find(" /None ") != std::string::npos) throw Unclear();
}

// Where a font has no letters of its own, viewers look for them by their names, and know different
// ones: "one.alt" and "uni0031" are a 1 to some, and any other digit to the rest.
bool has_odd_names(QPDFObjectHandle font) {
    QPDFObjectHandle names = font.getKey("/Encoding").getKeyIfDict("/Differences");
    if (!names.isArray()) return false;
    const std::vector<QPDFObjectHandle> items = names.getArrayAsVector();
    return std::ranges::any_of(items, [](QPDFObjectHandle item) {
        const std::string name = item.isName() ? item.getName().substr(1) : "space";
        const auto is_letter = [](char c) {
            return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
        };
        return name != ".notdef" && (!std::ranges::all_of(name, is_letter) ||
                                     pdfobj::character_of_glyph_name(name) == 0);
    });
}

// Fonts can paint anything anywhere, and not every viewer shows all of their letters. Those of a
// Type 3 font are drawings: viewers believe what it says of their size, and can take what they are
// made of from another page. So do fonts that the look does not bring itself.
bool has_odd_letters(QPDFObjectHandle font) {
    if (!font.isDictionary() || font.getKey("/Subtype").isNameAndEquals("/Type3")) return true;
    QPDFObjectHandle file = pdfobj::font_file(font);
    if (!file.isStream()) return has_odd_names(font);
    Bytes program;
    pdfobj::append_decoded_data(program, file);
    const pdfobj::FontFace face(program);
    if (!face.good()) return true;
    const pdfobj::LetterBox box = pdfobj::in_thousandths(pdfobj::box_around_all(face), face);
    return box.bottom < -600 || box.top > 1400 || std::max(-box.left, box.right) > 2000;
}

// As the eye weighs colours: black print can be read through it. False for unusual colours.
bool is_light(const std::vector<double>& colour) {
    constexpr double darkest = 0.25;
    if (colour.size() == 1) return colour[0] >= darkest;
    if (colour.size() == 3) return 0.3 * colour[0] + 0.59 * colour[1] + 0.11 * colour[2] >= darkest;
    return colour.size() == 4 &&
           (1 - colour[3]) * (1 - 0.3 * colour[0] - 0.59 * colour[1] - 0.11 * colour[2]) >= darkest;
}

struct State {
    Matrix place = {};          // on the page
    double width = 1;           // of lines
    std::size_t code_size = 1;  // of the font's letters, in bytes
    Matrix text = {};
    double letter_height = 1, stretch = 1;  // of the font, before it is placed

    struct Paint {
        bool has_plain_colours = true, is_light = false;
    };
    Paint fill = {}, pen = {};
    bool multiplies = false;  // as markers do
};

std::string drawn_point(const Point& point) {
    return pdfobj::drawn_number(point.x) + pdfobj::drawn_number(point.y);
}

// A part of a path that is drawn without lifting the pen.
struct Line {
    Point start;
    Rect on_page;
};

// Copies a look so that it paints in the colour that is set, and without any effect. Its text is
// copied apart, as what is cut off by a frame can be copied all the same; once more with letters
// that every viewer has, as fonts can show anything.
class LookCopy {
  public:
    enum class Part { Drawing, Text, PlainText };

    LookCopy(const pdfobj::Document& document, Part part) : document_(document), part_(part) {}

    // The paths and flat pictures that were painted, as thin lines on the page itself: viewers
    // leave out different ones of those that a matrix or a frame makes flat.
    QPDFObjectHandle traces() const {
        QPDFObjectHandle form =
            pdfobj::new_form_xobject(document_, QPDFObjectHandle::newDictionary(), traces_, 1, 1);
        form.getDict().replaceKey("/BBox", QPDFObjectHandle::parse(everywhere));
        return form;
    }

    QPDFObjectHandle of(QPDFObjectHandle form, State state = {}, int depth = 0) {
        constexpr int deepest = 12, most_forms = 200;
        Bytes bytes;
        if (depth > deepest || ++form_count_ > most_forms ||
            !pdfobj::append_decoded_data(bytes, form, largest_form)) {
            throw Unclear();
        }
        const Matrix matrix = pdfobj::matrix_of(form.getDict().getKey("/Matrix"));
        if (!has_plain_frame(form.getDict())) throw Unclear();
        move(state, matrix);
        const auto box = pdfobj::read_rect(form.getDict().getKey("/BBox"));
        if (!box) throw Unclear();
        const Rect frame = box->normalised();
        const bool is_cut =
            part_ == Part::Drawing && !is_flat(state.place, frame.width(), frame.height());
        traces_ += is_cut ? "q " + drawn_frame(frame, state.place) + "W n\n" : "q ";
        QPDFObjectHandle resources = form.getDict().getKey("/Resources");
        QPDFObjectHandle objects = QPDFObjectHandle::newDictionary();
        const std::string content = rewrite(as_text(bytes), resources, objects, state, depth);
        traces_ += "Q\n";
        QPDFObjectHandle copy =
            pdfobj::new_form_xobject(document_, QPDFObjectHandle::newDictionary(), content, 1, 1);
        QPDFObjectHandle entries = copy.getDict();
        entries.replaceKey(
            "/BBox", is_cut ? form.getDict().getKey("/BBox") : QPDFObjectHandle::parse(everywhere));
        entries.replaceKey("/Matrix",
                           QPDFObjectHandle::parse("[" + pdfobj::matrix_operands(matrix) + "]"));
        QPDFObjectHandle own = entries.getKey("/Resources");
        own.replaceKey("/XObject", objects);
        own.replaceKey("/Font", part_ == Part::Text
                                    ? resources.getKeyIfDict("/Font")
                                    : QPDFObjectHandle::parse("<</F<</Type/Font/Subtype/Type1"
                                                              "/BaseFont/Helvetica>>>>"));
        return copy;
    }

  private:
    std::string rewrite(std::string_view content, QPDFObjectHandle resources,
                        QPDFObjectHandle objects, State state, int depth) {
        std::string copy;
        std::size_t end = 0;
        std::vector<State> states{state};  // of those that are open
        const bool is_whole = pdfobj::for_each_operation(content, [&](const Operation& operation) {
            if (part_ == Part::Drawing) check(operation, resources, content, end);
            follow(operation, resources, states.back());
            const Operators& wanted = part_ == Part::Drawing ? drawing : writing;
            if (!has_its_operands(operation, wanted)) return true;
            if (operation.name == "q") states.push_back(states.back());
            if (operation.name == "Q") states.pop_back();
            if (states.empty()) throw Unclear();
            if (operation.name == "cm")
                move(states.back(), pdfobj::matrix_operand(operation.operands));
            if (operation.name == "Do") {
                QPDFObjectHandle copied =
                    copy_object(resource(resources, "/XObject", operation), states.back(), depth);
                if (copied.isNull()) return true;
                const std::string name = "/O" + std::to_string(objects.getKeys().size());
                objects.replaceKey(name, copied);
                copy += name + " Do\n";
                return true;
            }
            copy += written(operation, content, states.back()) + "\n";
            if (part_ == Part::Drawing) follow_path(operation, states.back());
            return true;
        });
        if ((!is_whole && part_ == Part::Drawing) || !path_.empty()) throw Unclear();
        for (std::size_t i = 1; i < states.size(); ++i)
            copy += "Q ";
        return copy;
    }

    // Numbers lose their last digits on the way to a far place and back.
    static void move(State& state, const Matrix& matrix) {
        state.place = matrix.then(state.place);
        if (is_odd(matrix) || is_odd(state.place)) throw Unclear();
    }

    static std::string drawn_frame(const Rect& frame, const Matrix& place) {
        return drawn_point(place.apply({frame.left, frame.bottom})) + "m " +
               drawn_point(place.apply({frame.right, frame.bottom})) + "l " +
               drawn_point(place.apply({frame.right, frame.top})) + "l " +
               drawn_point(place.apply({frame.left, frame.top})) + "l h ";
    }

    void add_to_path(const Operation& operation, const Matrix& place) {
        const bool is_frame = operation.name == "re", is_new = is_frame || operation.name == "m";
        if (!is_new && path_.empty()) throw Unclear();
        const std::vector<double> numbers = pdfobj::number_operands(operation.operands);
        if (is_frame) {
            const Rect frame{numbers[0], numbers[1], numbers[0] + numbers[2],
                             numbers[1] + numbers[3]};
            const Rect on_page = place.bounds(frame);
            path_.push_back({place.apply({frame.left, frame.bottom}), on_page});
            path_text_ += drawn_frame(frame, place);
            return;
        }
        for (std::size_t i = 0; i < numbers.size(); i += 2) {
            const Point point = place.apply({numbers[i], numbers[i + 1]});
            if (is_new) path_.push_back({point, {point.x, point.y, point.x, point.y}});
            Rect& all = path_.back().on_page;
            all = {std::min(all.left, point.x), std::min(all.bottom, point.y),
                   std::max(all.right, point.x), std::max(all.top, point.y)};
            path_text_ += drawn_point(point);
        }
        path_text_.append(operation.name) += ' ';
    }

    // PDFium bends lines that come from far away, and does not draw all that others do: dots where
    // the pen is put down without moving, and what is flat.
    void paint_path(std::string_view painting, const State& state) {
        constexpr double farthest = 1e4, smallest_move = 0.05;  // in points
        const auto lines = std::exchange(path_, {});
        const std::string path = std::exchange(path_text_, {});
        if (painting == "n") return;
        const bool has_pen = std::string_view("SsBb").find(painting[0]) != std::string_view::npos;
        const Rect pen = state.place.bounds({0, 0, state.width, state.width});
        const double width = has_pen ? std::max(pen.width(), pen.height()) : 0;
        const std::string set_pen = "1 J " + pdfobj::drawn_number(width) + "w ";
        const bool is_pen_flat = is_flat(state.place, state.width, state.width);
        traces_ += (is_pen_flat ? set_pen : "1 J 0 w ") + path + "S\n" + set_pen;
        for (const auto& [start, place] : lines) {
            if (std::max({-place.left, -place.bottom, place.right, place.top, width}) > farthest)
                throw Unclear();
            const std::string point = drawn_point(start);
            if (std::max(place.width(), place.height()) <= smallest_move)
                traces_ += point + "m " + point + "l S\n";
        }
    }

    void follow_path(const Operation& operation, State& state) {
        static const std::set<std::string_view> steps{"m", "l", "c", "v", "y", "re", "h"},
            settings{"w", "J", "j", "M"},
            paintings{"S", "s", "f", "F", "f*", "B", "B*", "b", "b*", "n"};
        const std::string_view name = operation.name;
        if (name == "w") state.width = pdfobj::number_operand(operation.operands[0]);
        if (steps.contains(name)) add_to_path(operation, state.place);
        if (paintings.contains(name)) paint_path(name, state);
        if (!path_.empty() && !steps.contains(name) && !settings.contains(name)) throw Unclear();
    }

    static void choose(const Operation& operation, QPDFObjectHandle resources,
                       State::Paint& paint) {
        const std::string_view name = operation.name;
        if (name == "cs" || name == "CS") {
            QPDFObjectHandle space = resource(resources, "/ColorSpace", operation);
            paint.has_plain_colours =
                operation.operands[0].starts_with("/Device") ||
                (space.isArray() && space.getArrayItem(0).isNameAndEquals("/ICCBased"));
        }
        const bool is_known = paint.has_plain_colours || (name[0] | 0x20) != 's';
        paint.is_light = is_known && is_light(pdfobj::number_operands(operation.operands));
    }

    void follow(const Operation& operation, QPDFObjectHandle resources, State& state) {
        const std::string_view name = operation.name;
        const auto& operands = operation.operands;
        if (name == "Tf" && !operands.empty()) {
            QPDFObjectHandle font = resource(resources, "/Font", operation);
            state.code_size = font.getKeyIfDict("/Encoding").isNameAndEquals("/Identity-H") ? 2 : 1;
        }
        if (name == "gs") {
            QPDFObjectHandle mode =
                resource(resources, "/ExtGState", operation).getKeyIfDict("/BM");
            if (!mode.isNull()) state.multiplies = mode.isNameAndEquals("/Multiply");
        }
        if (colours_of_fill.contains(name)) choose(operation, resources, state.fill);
        if (colours_of_pen.contains(name)) choose(operation, resources, state.pen);
        if (!has_its_operands(operation, writing)) return;
        if (name == "BT") state.text = {};
        if (name == "Tm") state.text = pdfobj::matrix_operand(operands);
        if (name == "Tf") state.letter_height = pdfobj::number_operand(operands[1]);
        if (name == "Tz") state.stretch = pdfobj::number_operand(operands[0]) / 100;
        // Nobody sees letters that are pressed flat, but all find them in the page's text.
        const double height = state.letter_height == 0 ? 1 : std::abs(state.letter_height);
        const double width = height * std::abs(state.stretch);
        const bool is_shown = name == "Tj" || name == "TJ" || name == "'" || name == "\"";
        if (is_shown && is_flat(state.text.then(state.place), width, height)) throw Unclear();
    }

    static bool has_its_operands(const Operation& operation, const Operators& operators) {
        const auto known = operators.find(operation.name);
        return known != operators.end() &&
               std::ranges::equal(operation.operands, known->second, fits);
    }

    // Some viewers cut off what is long, and take some bytes for blanks. Honest names are plain.
    static void check_word(std::string_view word, bool /*is_entry*/) {
        constexpr std::size_t longest_word = 127;
        constexpr std::string_view signs = "/_-+.:";
        const auto is_plain = [&](char c) {
            return pdfobj::is_digit(c) || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') ||
                   signs.find(c) != signs.npos;
        };
        if (word[0] == '(' || word[0] == '<') return;
        if (word.size() > longest_word || word == "/" ||
            (word[0] == '/' && !std::ranges::all_of(word, is_plain))) {
            throw Unclear();
        }
    }

    // `end` is that of the last word: nothing but white space and comments may lie between them.
    static void check(const Operation& operation, QPDFObjectHandle resources,
                      std::string_view content, std::size_t& end) {
        const std::string_view name = operation.name;
        std::vector<std::string_view> words = operation.operands;
        words.push_back(name);
        for (const std::string_view word : words) {
            const auto begin = static_cast<std::size_t>(word.data() - content.data());
            if (pdfobj::skip_space(content, end) != begin) throw Unclear();
            end = begin + word.size();
            pdfobj::read_raw_value(word, 0, check_word);
        }
        if (effects_of_any_kind.contains(name)) return;
        if (!has_its_operands(operation, drawing) && !has_its_operands(operation, writing) &&
            !has_its_operands(operation, effects)) {
            throw Unclear();
        }
        if (name == "gs") check_state(resource(resources, "/ExtGState", operation));
        if (name == "cs" || name == "CS")
            check_colours(resource(resources, "/ColorSpace", operation));
        const bool places = name == "cm" || name == "Tm";
        if ((name == "Tf" && has_odd_letters(resource(resources, "/Font", operation))) ||
            (places && is_odd(pdfobj::matrix_operand(operation.operands))) ||
            (name == "w" && operation.operands[0].starts_with('-')) ||
            (name == "Tr" && pdfobj::number_operand(operation.operands[0]) != 0)) {
            throw Unclear();
        }
    }

    // What a marker leaves hides nothing: only its outline is traced.
    static std::string_view hiding_part(std::string_view painting, const State& state) {
        const auto has = [&](std::string_view kinds) {
            return kinds.find(painting[0]) != std::string_view::npos;
        };
        const bool fills = has("fFBb") && !(state.multiplies && state.fill.is_light);
        const bool strokes = has("SsBb") && !(state.multiplies && state.pen.is_light);
        if (fills && has("Bb") && !strokes) return painting.ends_with('*') ? "f*" : "f";
        if (strokes && has("Bb") && !fills) return painting[0] == 'b' ? "s" : "S";
        return fills || strokes ? painting : "n";
    }

    std::string written(const Operation& operation, std::string_view content,
                        const State& state) const {
        const std::string_view name = operation.name;
        if (part_ == Part::Drawing && pdfobj::ends_path(name))
            return std::string(hiding_part(name, state));
        if (part_ != Part::PlainText) return std::string(operation.written_in(content));
        if (name == "Tz") return {};
        if (name == "Tf") {
            const bool has_size = pdfobj::number_operand(operation.operands[1]) != 0;
            return "/F " + (has_size ? std::string(operation.operands[1]) : "1") + " Tf";
        }
        const bool is_shown = name == "Tj" || name == "TJ" || name == "'" || name == "\"";
        if (!is_shown) return std::string(operation.written_in(content));
        const std::size_t size = pdfobj::string_operand(operation.operands.back()).size();
        const std::string text((size + state.code_size - 1) / state.code_size, 'n');
        return (name == "'" || name == "\"" ? "T* (" : "(") + text + ") Tj";
    }

    // Null for what has no text.
    QPDFObjectHandle copy_object(QPDFObjectHandle object, State state, int depth) {
        QPDFObjectHandle subtype =
            object.isStream() ? object.getDict().getKey("/Subtype") : QPDFObjectHandle::newNull();
        if (subtype.isNameAndEquals("/Form")) return of(object, state, depth + 1);
        if (part_ != Part::Drawing) return QPDFObjectHandle::newNull();
        if (!subtype.isNameAndEquals("/Image")) throw Unclear();
        if (is_flat(state.place, 1, 1))
            traces_ += "0 w " + drawn_frame({0, 0, 1, 1}, state.place) + "S\n";
        return copy_picture(object);
    }

    static bool has_all_samples(QPDFObjectHandle image, std::uint64_t bits) {
        const auto size = pdfobj::pixel_size(image.getDict().getDictAsMap());
        Bytes data;
        return size && !image.getDict().hasKey("/Decode") &&
               pdfobj::append_decoded_data(data, image) &&
               data.size() >= (size->width * bits + 7) / 8 * size->height;
    }

    // A stencil in the colour that is set. PDFium cannot read all that others can: what it may not
    // know covers all of its place, and masks become stencils with each pixel that is not clear.
    QPDFObjectHandle copy_picture(QPDFObjectHandle image) const {
        QPDFObjectHandle dictionary = image.getDict();
        QPDFObjectHandle stencil = dictionary.getKey("/ImageMask"),
                         mask = dictionary.getKey("/SMask");
        if (stencil.isBool() && stencil.getBoolValue() && has_all_samples(image, 1)) {
            return new_stencil(dictionary, data_of(image));
        }
        if (mask.isStream() && mask.getDict().getKey("/BitsPerComponent").unparse() == "8" &&
            has_all_samples(mask, 8)) {
            return new_stencil(mask.getDict(), opened_where_seen(mask));
        }
        return new_stencil(QPDFObjectHandle::parse("<</Width 1/Height 1>>"), std::string(1, '\0'));
    }

    static std::string data_of(QPDFObjectHandle stream) {
        Bytes data;
        pdfobj::append_decoded_data(data, stream);
        return std::string(as_text(data));
    }

    static std::string opened_where_seen(QPDFObjectHandle mask) {
        constexpr unsigned char faintest = 12;
        const auto size = *pdfobj::pixel_size(mask.getDict().getDictAsMap());
        const std::string samples = data_of(mask);
        const std::size_t row = (size.width + 7) / 8;
        std::string stencil(row * size.height, '\xFF');
        for (std::size_t y = 0; y < size.height; ++y) {
            for (std::size_t x = 0; x < size.width; ++x) {
                const auto opacity = static_cast<unsigned char>(samples[y * size.width + x]);
                if (opacity < faintest) continue;
                char& byte = stencil[y * row + x / 8];
                byte = static_cast<char>(byte & ~(0x80 >> x % 8));
            }
        }
        return stencil;
    }

    QPDFObjectHandle new_stencil(QPDFObjectHandle size, const std::string& data) const {
        QPDFObjectHandle image = document_.qpdf().newStream(data);
        image.replaceDict(
            QPDFObjectHandle::parse("<</Type/XObject/Subtype/Image/ImageMask true>>"));
        for (const char* key : {"/Width", "/Height"})
            image.getDict().replaceKey(key, size.getKey(key));
        image.getDict().replaceKey(
            "/Length", QPDFObjectHandle::newInteger(static_cast<long long>(data.size())));
        return image;
    }

    const pdfobj::Document& document_;
    Part part_;
    int form_count_ = 0;
    std::vector<Line> path_;
    std::string path_text_, traces_;
};

class MarkPage {
  public:
    explicit MarkPage(const pdfobj::Document& document) : document_(document) {}

    void add(const LaterMark& mark) {
        QPDFObjectHandle annotation = mark.annotation;
        hatch(mark.other_place, mark.colour);
        QPDFObjectHandle looks = annotation.getKeyIfDict("/AP");
        if (looks.getKeyIfDict("/N").isNull()) {
            hatch(pdfobj::room_without_appearance(annotation), mark.colour);
            if (is_filled(annotation)) fill(pdfobj::read_rect(annotation.getKey("/Rect")), mark);
        }
        for (auto [key, look] : looks.getDictAsMap()) {
            if (look.isStream()) add_look(mark, look);
            if (!look.isDictionary()) continue;
            for (const auto& [state, one] : look.getDictAsMap())
                add_look(mark, one);
        }
    }

    bool is_clear() const { return is_clear_; }

    void put_on(QPDFObjectHandle page) const {
        QPDFObjectHandle resources = QPDFObjectHandle::parse(
            "<</ExtGState<</M<</BM/Multiply>>>>>>");  // no mark hides one of another colour
        QPDFObjectHandle layers = QPDFObjectHandle::newDictionary();
        resources.replaceKey("/XObject", layers);
        std::string content = "/M gs\n";
        for (const auto& [colour, marks] : marks_) {
            // As a group, all marks of a colour are laid over the page at once. One by one each
            // would take as long as the whole page, and looks can have thousands of strokes.
            QPDFObjectHandle layer =
                pdfobj::new_form_xobject(document_, QPDFObjectHandle::newDictionary(), marks, 1, 1);
            layer.getDict().replaceKey("/BBox", QPDFObjectHandle::parse(everywhere));
            layer.getDict().replaceKey("/Group", QPDFObjectHandle::parse("<</S/Transparency>>"));
            layer.getDict().getKey("/Resources").replaceKey("/XObject", looks_);
            const std::string name = "/C" + std::to_string(static_cast<int>(colour));
            layers.replaceKey(name, layer);
            content += name + " Do\n";
        }
        page.replaceKey("/Resources", resources);
        page.replaceKey("/Contents", document_.qpdf().newStream(content));
        page.removeKey("/Annots");
    }

  private:
    // Viewers fill the places of these themselves, as they have no look.
    static bool is_filled(QPDFObjectHandle annotation) {
        QPDFObjectHandle subtype = annotation.getKey("/Subtype");
        QPDFObjectHandle characteristics = annotation.getKey("/MK");
        return !characteristics.getKeyIfDict("/BG").isNull() ||
               !characteristics.getKeyIfDict("/BC").isNull() || annotation.hasKey("/IC") ||
               subtype.isNameAndEquals("/Stamp") || subtype.isNameAndEquals("/Highlight") ||
               (subtype.isNameAndEquals("/FreeText") && annotation.hasKey("/C"));
    }

    // Something will be seen there, but not what and where.
    void hatch(const std::optional<Rect>& room, morvel::MarkColour colour) {
        if (!room) return;
        const double middle = (room->left + room->right) / 2;
        marks_of(colour) += "q [0.7 1.8] 0 d " + pdfobj::drawn_number(room->width()) + "w " +
                            drawn_point({middle, room->bottom}) + "m " +
                            drawn_point({middle, room->top}) + "l S Q\n";
    }

    void fill(const std::optional<Rect>& rect, const LaterMark& mark) {
        if (!rect) return;
        QPDFObjectHandle annotation = mark.annotation;
        std::vector<double> colour;
        QPDFObjectHandle parts = annotation.getKey("/C");
        for (int i = 0; parts.isArray() && i < parts.getArrayNItems(); ++i)
            colour.push_back(pdfobj::number_of(parts.getArrayItem(i)).value_or(0));
        const bool is_marker =
            annotation.getKey("/Subtype").isNameAndEquals("/Highlight") && is_light(colour);
        marks_of(mark.colour) += drawn_point({rect->left, rect->bottom}) +
                                 drawn_point({rect->width(), rect->height()}) +
                                 (is_marker ? "re 0 w S\n" : "re f\n");
    }

    std::string& marks_of(morvel::MarkColour colour) {
        const char* colours[] = {"0 1 1 rg 0 1 1 RG\n", "1 0 1 rg 1 0 1 RG\n"};
        return marks_.try_emplace(colour, colours[static_cast<std::size_t>(colour)]).first->second;
    }

    void add_look(const LaterMark& mark, QPDFObjectHandle look) {
        QPDFObjectHandle annotation = mark.annotation;
        QPDFObjectHandle one = QPDFObjectHandle::parse("<</AP<<>>>>");
        one.replaceKey("/Rect", annotation.getKey("/Rect"));
        one.getKey("/AP").replaceKey("/N", look);
        const auto shown = pdfobj::shown_appearance(one);
        is_clear_ = is_clear_ && look.isStream() && shown && !is_odd(shown->place);
        if (!is_clear_) return;
        // Some viewers draw it themselves, in its own colour.
        if (annotation.getKey("/Subtype").isNameAndEquals("/Highlight"))
            fill(pdfobj::room_without_appearance(annotation), mark);
        try {
            for (const auto part :
                 {LookCopy::Part::Drawing, LookCopy::Part::Text, LookCopy::Part::PlainText}) {
                const std::string name = "/L" + std::to_string(looks_.getKeys().size());
                LookCopy copy(document_, part);
                looks_.replaceKey(name, copy.of(look, {.place = shown->place}));
                looks_.replaceKey(name + "T", copy.traces());
                marks_of(mark.colour) += pdfobj::drawing_of(*shown, name) + name + "T Do\n";
            }
        } catch (const Unclear&) {
            is_clear_ = false;
        }
    }

    const pdfobj::Document& document_;
    QPDFObjectHandle looks_ = QPDFObjectHandle::newDictionary();
    std::map<morvel::MarkColour, std::string> marks_;  // the operations that draw them
    bool is_clear_ = true;
};

}  // namespace

bool show_only_marks(const pdfobj::Document& document, QPDFObjectHandle page,
                     std::span<const LaterMark> marks) {
    MarkPage marked(document);
    for (const LaterMark& mark : marks)
        marked.add(mark);
    marked.put_on(page);
    return marked.is_clear();
}

}  // namespace orvan::pdf
