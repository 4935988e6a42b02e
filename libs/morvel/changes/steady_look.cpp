#include "steady_look.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <vector>

#include "field_value.h"
#include "object_equality.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/fonts/encodings.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/reachable_objects.h"
#include "pdfobj/stream_data.h"

namespace morvel {

namespace {

bool is_layer(QPDFObjectHandle dictionary) {
    QPDFObjectHandle type = dictionary.getKey("/Type");
    return dictionary.hasKey("/OC") || type.isNameAndEquals("/OCG") ||
           type.isNameAndEquals("/OCMD");
}

// Fonts may have these, or show nothing or something else in their place.
bool is_sign(const std::string& glyph) {
    if (glyph == ".notdef") return false;
    const char32_t character = orvan::pdfobj::character_of_glyph_name(glyph);
    constexpr char32_t lozenge = 0x25CA;  // in every list of a Macintosh
    return character == 0 || (character >= 0x2500 && character < 0x27C0 && character != lozenge);
}

// Its letters come from whatever fonts the reader has. Those of simple fonts are much the same
// everywhere, but for signs.
bool is_font_of_the_reader(QPDFObjectHandle dictionary) {
    if (dictionary.getKey("/Subtype").isNameAndEquals("/Type3")) return true;  // small pictures
    QPDFObjectHandle base = dictionary.getKey("/BaseFont");
    if (!base.isName() || dictionary.hasKey("/DescendantFonts")) return false;
    QPDFObjectHandle descriptor = dictionary.getKey("/FontDescriptor");
    for (const char* program : {"/FontFile", "/FontFile2", "/FontFile3"}) {
        if (!descriptor.getKeyIfDict(program).isNull()) return false;
    }
    const std::string name = base.getName();
    if (dictionary.hasKey("/CIDSystemInfo") || name.find("Wingdings") != name.npos ||
        name.find("Webdings") != name.npos) {
        return true;
    }
    QPDFObjectHandle differences = dictionary.getKey("/Encoding").getKeyIfDict("/Differences");
    return differences.isArray() &&
           std::ranges::any_of(differences.getArrayAsVector(), [](QPDFObjectHandle glyph) {
               return glyph.isName() && is_sign(glyph.getName().substr(1));
           });
}

// Viewers differ in which they can read. Those that are objects are seen to when they are drawn.
bool has_inline_picture(QPDFObjectHandle form) {
    constexpr std::size_t largest_form = 1 << 20;
    orvan::Bytes content;
    if (!orvan::pdfobj::append_decoded_data(content, form, largest_form)) return true;
    bool found = false;
    orvan::pdfobj::for_each_operation(orvan::as_text(content),
                                      [&](const orvan::pdfobj::Operation& operation) {
                                          found = operation.name == "BI";
                                          return !found;
                                      });
    return found;
}

// Drawn with help from elsewhere, otherwise on paper, or in ways that few viewers agree on.
bool is_rare_drawing(QPDFObjectHandle dictionary) {
    for (const char* key : {"/Alternates", "/OPI", "/Ref", "/Subtype2"}) {
        if (dictionary.hasKey(key)) return true;
    }
    if (dictionary.getKey("/Subtype").isNameAndEquals("/PS")) return true;
    if (dictionary.getKey("/SMask").isDictionary()) return true;  // in pictures it is a stream
    QPDFObjectHandle blending = dictionary.getKey("/BM");
    return !blending.isNull() && !blending.isNameAndEquals("/Normal") &&
           !blending.isNameAndEquals("/Multiply");
}

// Not all viewers clip to a box that is next to nothing.
bool has_plain_box(QPDFObjectHandle form) {
    constexpr double least_side = 0.1;
    const auto box = orvan::pdfobj::read_rect(form.getDict().getKey("/BBox"));
    return box && std::abs(box->right - box->left) >= least_side &&
           std::abs(box->top - box->bottom) >= least_side;
}

// Also true for what is too large to be searched.
bool reaches_uncertain_look(QPDFObjectHandle start) {
    constexpr std::size_t most_objects = 20'000;
    constexpr int most_forms = 12;  // viewers go differently deep
    int form_count = 0;
    std::set<orvan::pdfobj::ObjectId> seen;
    std::vector<QPDFObjectHandle> rest{start};
    for (std::size_t count = 0; !rest.empty(); ++count) {
        QPDFObjectHandle object = rest.back();
        rest.pop_back();
        if (object.isIndirect() && !seen.insert(orvan::pdfobj::id_of(object)).second) continue;
        QPDFObjectHandle dictionary = object.isStream() ? object.getDict() : object;
        if (count == most_objects) return true;
        const bool is_form = object.isStream() && dictionary.hasKey("/BBox");
        if (is_form && (++form_count > most_forms || has_inline_picture(object))) return true;
        if (dictionary.isDictionary() &&
            (is_layer(dictionary) || is_font_of_the_reader(dictionary) ||
             is_rare_drawing(dictionary))) {
            return true;
        }
        for (QPDFObjectHandle& value : orvan::pdfobj::values_of(object)) {
            if (value.isArray() || value.isDictionary() || value.isStream()) rest.push_back(value);
        }
    }
    return false;
}

}  // namespace

bool has_steady_look(QPDFObjectHandle widget) {
    // Invisible (which is for unknown types), Print, ReadOnly, Locked and LockedContents
    constexpr long long harmless_flags = 0x01 | 0x04 | 0x40 | 0x80 | 0x200;
    QPDFObjectHandle flags = widget.getKey("/F");
    if (!flags.isNull() && !flags.isInteger()) return false;
    if (flags.isInteger() && (flags.getIntValue() & ~harmless_flags)) return false;
    // Not all viewers know these.
    if (widget.hasKey("/BM") || widget.hasKey("/CA") || widget.hasKey("/ca")) return false;
    QPDFObjectHandle appearances = widget.getKey("/AP");
    QPDFObjectHandle normal = appearances.getKeyIfDict("/N");
    if (is_signature_field(widget) && normal.isDictionary()) return false;
    if (normal.isNull() && widget.getKey("/MK").getKeyIfDict("/BG").isArray()) return false;
    if (normal.isStream() && !has_plain_box(normal)) return false;
    for (const char* state : {"/R", "/D"}) {
        QPDFObjectHandle other = appearances.getKeyIfDict(state);
        if (normal.isStream() && !other.isNull() && !objects_equal(normal, other)) return false;
    }
    return !widget.hasKey("/OC") && !reaches_uncertain_look(appearances);
}

}  // namespace morvel
