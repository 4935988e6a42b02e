/*
 * Judges whether PDF readers can be expected to draw an annotation in the same way. is_shown_alike
 * settles what the annotation's own entries decide and hands its appearance stream to AlikeForms,
 * which follows the drawing operations, also through nested forms. On the way it asks the helpers
 * about fonts, pictures, colour spaces and graphics states. Dictionaries are compared with lists
 * of known entries, so an unfamiliar entry gives false. AlikeForms carries state from one
 * operation to the next and is made anew for each annotation.
 */
#include "alike_looks.h"

#include <algorithm>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "base/numbers.h"
#include "pdfobj/appearances/shown.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/operand.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/pictures/picture.h"
#include "pdfobj/resources.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/annotation_places.h"
#include "pdfobj/syntax.h"
#include "pdfobj/usage.h"

namespace orvan::pdf {

namespace {

using pdfobj::Operation;
using Words = std::set<std::string>;

// Anything but a dictionary gives false, also null, so callers must ask first about an entry that
// may be missing.
bool has_only(QPDFObjectHandle dictionary, const Words& known) {
    return dictionary.isDictionary() &&
           std::ranges::all_of(dictionary.getKeys(),
                               [&](const std::string& key) { return known.contains(key); });
}

// A space has to be readable, and /Separation is refused even if it is.
bool is_plain_space(QPDFObjectHandle space) {
    return pdfobj::read_color_space(space) &&
           !(space.isArray() && space.getArrayItem(0).isNameAndEquals("/Separation"));
}

// Transparency as all know it, and what changes nothing on a screen.
bool is_plain_state(QPDFObjectHandle state) {
    static const Words shown_alike{"/Type", "/ca", "/CA", "/SA", "/OPM",
                                   "/TK",   "/SM", "/FL", "/RI"};
    // Entries in `shown_alike` may have any value; those in `known` need one of the values listed.
    // So /ca 0.5 passes, while /BM /Screen and an /SMask that is a dictionary do not.
    return state.isDictionary() && std::ranges::all_of(state.getDictAsMap(), [](const auto& entry) {
               static const std::map<std::string, Words> known{
                   {"/BM", {"/Normal", "/Compatible", "/Multiply"}},
                   {"/SMask", {"/None"}},
                   {"/AIS", {"false"}},
                   {"/OP", {"false"}},
                   {"/op", {"false"}}};
               const auto values = known.find(entry.first);
               return values == known.end() ? shown_alike.contains(entry.first)
                                            : values->second.contains(
                                                  QPDFObjectHandle(entry.second).unparseResolved());
           });
}

// With all of its samples, in colours that need no guess.
bool is_plain_picture(QPDFObjectHandle image) {
    static const Words known{"/Type",        "/Subtype",     "/Width",       "/Height",
                             "/ImageMask",   "/Filter",      "/DecodeParms", "/BitsPerComponent",
                             "/Interpolate", "/Length",      "/ColorSpace",  "/Name",
                             "/Intent",      "/Metadata",    "/SMask",       "/Mask",
                             "/Decode",      "/StructParent"};
    QPDFObjectHandle entries = image.getDict(), mask = entries.getKey("/SMask");
    if (!has_only(entries, known)) return false;
    // A soft mask goes before /Mask. A /Mask that is an array of colours is no stream and needs no
    // check of its own.
    if (mask.isNull()) mask = entries.getKey("/Mask");
    // A mask is a picture too and has to meet the same rules, but may have no soft mask itself.
    if (mask.isStream() && (mask.getDict().hasKey("/SMask") || !is_plain_picture(mask)))
        return false;
    QPDFObjectHandle is_stencil = entries.getKey("/ImageMask");
    // A stencil has no colour space, as it is painted in the current colour, so it is done before
    // colours are asked for. Only here may /Decode be present.
    if (is_stencil.isBool() && is_stencil.getBoolValue()) return true;
    const auto packed = pdfobj::read_stream(image);
    return packed && !entries.hasKey("/Decode") && is_plain_space(entries.getKey("/ColorSpace")) &&
           pdfobj::decode_picture(*packed, {1, 1});
}

// The codes that have no letter: without a program, some readers find one all the same.
std::string nameless_codes(QPDFObjectHandle font) {
    QPDFObjectHandle names = font.getKeyIfDict("/Encoding").getKeyIfDict("/Differences");
    std::string codes;
    if (!names.isArray() || pdfobj::font_file(font).isStream()) return codes;
    long long code = 0;
    for (QPDFObjectHandle item : names.getArrayAsVector()) {
        // A number sets the code for the next name, and each name moves on by one: [65 /A /.notdef
        // 70 /.notdef] gives the codes 66 and 70.
        if (item.isInteger()) code = item.getIntValue();
        if (item.isNameAndEquals("/.notdef")) codes += static_cast<char>(code);
        if (item.isName()) ++code;
    }
    return codes;
}

// True also for a stream without filters, as long as it can be read.
bool has_plain_filters(QPDFObjectHandle stream) {
    static const Words known{"/FlateDecode", "/LZWDecode", "/ASCII85Decode", "/ASCIIHexDecode",
                             "/RunLengthDecode"};
    const auto packed = pdfobj::read_stream(stream);
    return packed && std::ranges::all_of(packed->filters, [](pdfobj::StreamFilter filter) {
               return known.contains(filter.name.unparseResolved());
           });
}

// Walks a form and all forms within it. The count of forms runs through the whole walk while the
// depth is that of one branch, so a form that draws itself comes to an end, and so does one that
// spreads out widely.
class AlikeForms {
  public:
    bool contain(QPDFObjectHandle form, int depth = 0) {
        static const Words known{"/Type",      "/Subtype",      "/FormType",      "/BBox",
                                 "/Matrix",    "/Resources",    "/Group",         "/Name",
                                 "/Length",    "/Filter",       "/DecodeParms",   "/LastModified",
                                 "/PieceInfo", "/StructParent", "/StructParents", "/Metadata"};
        // The outermost form has depth 0, so 13 levels may be nested. A form drawn repeatedly
        // counts each time, and each may unpack to at most 1 MiB.
        constexpr int deepest = 12, most_forms = 200;
        constexpr std::size_t largest_form = 1 << 20;
        QPDFObjectHandle resources = form.getDict().getKey("/Resources");
        QPDFObjectHandle group = form.getDict().getKey("/Group");
        Bytes content;
        if (depth > deepest || ++count_ > most_forms || !has_only(form.getDict(), known) ||
            !(group.isNull() || has_only(group, {"/Type", "/S", "/CS", "/I"})) ||
            !has_plain_filters(form) || !pdfobj::append_decoded_data(content, form, largest_form)) {
            return false;
        }
        // Some readers heed what stands for the plain colours.
        QPDFObjectHandle spaces = resources.getKeyIfDict("/ColorSpace");
        for (const char* plain : {"/DefaultGray", "/DefaultRGB", "/DefaultCMYK"})
            if (!spaces.getKeyIfDict(plain).isNull()) return false;
        std::vector<Colours> states(1);
        // Kept beside the answer of for_each_operation, so that a refused operation counts
        // whatever that call makes of the stop.
        bool is_alike = true;
        return pdfobj::for_each_operation(as_text(content),
                                          [&](const Operation& operation) {
                                              return is_alike = follow(operation, resources, states,
                                                                       depth);
                                          }) &&
               is_alike;
    }

  private:
    // How many numbers the colours have.
    struct Colours {
        // Content begins in DeviceGray, which takes one number, for filling and for the pen.
        std::size_t fill = 1, pen = 1;
    };

    // False refuses the whole form. Operators that are not named here pass, such as those that
    // build paths.
    bool follow(const Operation& operation, QPDFObjectHandle resources,
                std::vector<Colours>& states, int depth) {
        static const std::set<std::string_view> with_operands{"cs", "CS", "gs", "Do",  "Tf", "Tj",
                                                              "TJ", "'",  "\"", "BDC", "BMC"};
        const std::string_view name = operation.name;
        // The branches below read the first or the last operand of these without asking again.
        if (operation.operands.empty() && with_operands.contains(name)) return false;
        const auto resource = [&](const char* kind) {
            return pdfobj::resource(resources, kind, operation.operands[0]);
        };
        // Capital letters sort before 'a', and the colour operators for the pen are the capital
        // ones: CS, SC, SCN, G, RG and K.
        const bool is_of_pen = name[0] < 'a';
        std::size_t& count = is_of_pen ? states.back().pen : states.back().fill;
        // Not all readers begin with black in a new colour space.
        if (std::exchange(awaits_colour_, false) && !name.starts_with(is_of_pen ? "SC" : "sc"))
            return false;
        // `count` refers into this vector and may dangle once it has grown or shrunk, so nothing
        // below may use it for q or Q. The last entry is never removed, which keeps back() valid
        // when there are more Q than q.
        if (name == "q") states.push_back(states.back());
        if (name == "Q" && states.size() > 1) states.pop_back();
        if (name == "g" || name == "G" || name == "rg" || name == "RG" || name == "k" ||
            name == "K")
            count = operation.operands.size();
        if (name == "cs" || name == "CS") {
            const std::string_view asked = operation.operands[0];
            // Device spaces are named directly; any other name is looked up in the resources.
            QPDFObjectHandle space = asked.starts_with("/Device")
                                         ? QPDFObjectHandle::newName(std::string(asked))
                                         : resource("/ColorSpace");
            if (!is_plain_space(space)) return false;
            // A palette sets the count to 0, so a colour chosen by its index, as in `2 sc`, is
            // refused below.
            count = pdfobj::read_color_space(space)->palette
                        ? 0
                        : pdfobj::read_color_space(space)->channels;
            awaits_colour_ = true;
        }
        if (name == "sc" || name == "scn" || name == "SC" || name == "SCN") {
            // The operands must match the space and all be numbers: after /DeviceRGB, `1 0 0 scn`
            // passes, while `1 0 scn` and a pattern such as `/P1 scn` do not.
            return operation.operands.size() == count &&
                   std::ranges::all_of(operation.operands, [](std::string_view operand) {
                       return parse_number<double>(operand).has_value();
                   });
        }
        if (name == "Tf") {
            QPDFObjectHandle font = resource("/Font");
            // Kept for the strings that follow, which are shown in this font.
            nameless_codes_ = nameless_codes(font);
            // A '+' in the name, as in /ABCDEF+Name, marks a subset, which needs its own program;
            // without one, readers choose different substitutes.
            return pdfobj::font_file(font).isStream() ||
                   font.getKeyIfDict("/BaseFont").unparseResolved().find('+') == std::string::npos;
        }
        if (name == "Tj" || name == "TJ" || name == "'" || name == "\"") {
            // The text is the last operand, since the operator " has two spacings before it. TJ
            // has an array, whose elements are looked at one by one. If the font has no nameless
            // codes, nothing is found and the text passes.
            const std::string_view shown = operation.operands.back();
            const auto pieces = name == "TJ" ? pdfobj::array_elements(shown) : std::vector{shown};
            return std::ranges::none_of(pieces, [&](std::string_view piece) {
                return pdfobj::string_operand(piece).find_first_of(nameless_codes_) !=
                       std::string::npos;
            });
        }
        if (name == "gs") return is_plain_state(resource("/ExtGState"));
        // Content marked /OC belongs to a layer, which may be shown or hidden; other marks do not
        // alter the drawing.
        if (name == "BDC" || name == "BMC") return operation.operands[0] != "/OC";
        // Shadings and inline pictures are refused. What remains below is Do.
        if (name != "Do") return name != "sh" && name != "BI";
        QPDFObjectHandle object = resource("/XObject");
        if (!object.isStream()) return false;
        return object.getDict().getKey("/Subtype").isNameAndEquals("/Form")
                   ? contain(object, depth + 1)
                   : is_plain_picture(object);
    }

    int count_ = 0;
    bool awaits_colour_ = false;
    std::string nameless_codes_;  // of the font
};

// Markers and the signs of notes, which every reader draws where it finds none. Some cut off what
// lies outside of the frame.
bool is_known_without_look(QPDFObjectHandle annotation) {
    static const Words markers{"/Highlight", "/Underline", "/Squiggly", "/StrikeOut"};
    const std::string kind = annotation.getKey("/Subtype").unparseResolved();
    const auto frame = pdfobj::read_rect(annotation.getKey("/Rect"));
    return kind == "/Text" ||
           (markers.contains(kind) && frame &&
            std::ranges::all_of(pdfobj::read_quads(annotation.getKey("/QuadPoints")),
                                [&](const Rect& quad) {
                                    // A quad may reach a little beyond the frame: with the left
                                    // side at 100, one that begins at 98.5 passes and one at 97
                                    // does not.
                                    constexpr double rounding = 2;
                                    // /Rect may name any two opposite corners, so they are put in
                                    // order before comparing.
                                    const Rect whole = frame->normalised();
                                    return quad.left >= whole.left - rounding &&
                                           quad.right <= whole.right + rounding &&
                                           quad.bottom >= whole.bottom - rounding &&
                                           quad.top <= whole.top + rounding;
                                }));
}

}  // namespace

bool is_shown_alike(QPDFObjectHandle annotation) {
    QPDFObjectHandle looks = annotation.getKey("/AP"), look = pdfobj::shown_look(annotation);
    // Layers, annotations with /Kids and popups are refused before any look is considered.
    if (annotation.hasKey("/OC") || annotation.hasKey("/Kids") ||
        annotation.getKey("/Subtype").isNameAndEquals("/Popup"))
        return false;
    if (looks.isNull()) return is_known_without_look(annotation);
    // Only boxes have several looks, of which "off" may lack: elsewhere some readers find none.
    const bool is_box = pdfobj::inherited(annotation, "/FT").isNameAndEquals("/Btn");
    if (look.isNull()) return is_box && annotation.getKey("/AS").isNameAndEquals("/Off");
    // For a box /N may be a dictionary with one look for each state, of which shown_look() has
    // given the current one. That it is a stream is asked first, as contain() reads its dictionary
    // at once.
    return look.isStream() && (looks.getKeyIfDict("/N").isStream() || is_box) &&
           AlikeForms().contain(look);
}

}  // namespace orvan::pdf
