#include "steady_look.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <vector>

#include "field_value.h"
#include "pdfobj/fonts/encodings.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/reachable_objects.h"
#include "plain_drawing.h"

namespace morvel {

using orvan::pdfobj::id_of;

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

// Only some viewers heed all that a graphics state can hold, or go by what is no share of one.
bool is_rare_state(QPDFObjectHandle dictionary) {
    const auto is_odd_opacity = [&](const char* key) {
        QPDFObjectHandle value = dictionary.getKey(key);
        const auto share = orvan::pdfobj::number_of(value);
        return !value.isNull() && !(share && *share >= 0 && *share <= 1);
    };
    return is_odd_opacity("/ca") || is_odd_opacity("/CA") || dictionary.hasKey("/LW") ||
           dictionary.getKey("/D").isArray() || dictionary.getKey("/Font").isArray();
}

bool is_veil(QPDFObjectHandle dictionary) {
    const auto lets_through = [&](const char* key) {
        return orvan::pdfobj::number_of(dictionary.getKey(key)).value_or(1) < 1;
    };
    return lets_through("/ca") || lets_through("/CA");
}

// Some viewers paint with inks that others leave out.
bool is_rare_colour_space(QPDFObjectHandle array) {
    if (array.getArrayNItems() < 2) return false;
    QPDFObjectHandle family = array.getArrayItem(0);
    if (family.isNameAndEquals("/Pattern")) return true;
    QPDFObjectHandle inks = array.getArrayItem(1);
    const auto is_none = [](QPDFObjectHandle ink) { return ink.isNameAndEquals("/None"); };
    if (family.isNameAndEquals("/Separation")) return is_none(inks);
    if (!family.isNameAndEquals("/DeviceN")) return false;
    return !inks.isArray() || std::ranges::any_of(inks.getArrayAsVector(), is_none);
}

// A stencil is open or closed; what lies between means something else to each viewer.
bool is_rare_picture(QPDFObjectHandle dictionary) {
    QPDFObjectHandle range = dictionary.getKey("/Decode");
    if (!range.isArray() || range.getArrayNItems() != 2) return false;
    const auto from = orvan::pdfobj::number_of(range.getArrayItem(0));
    const auto to = orvan::pdfobj::number_of(range.getArrayItem(1));
    return !from || !to || std::min(*from, *to) != 0 || std::max(*from, *to) != 1;
}

// Drawn with help from elsewhere, otherwise on paper, or in ways that few viewers agree on.
bool is_rare_drawing(QPDFObjectHandle dictionary) {
    for (const char* key : {"/Alternates", "/OPI", "/Ref", "/Subtype2"}) {
        if (dictionary.hasKey(key)) return true;
    }
    if (dictionary.getKey("/Subtype").isNameAndEquals("/PS")) return true;
    if (dictionary.getKey("/SMask").isDictionary()) return true;  // in pictures it is a stream
    QPDFObjectHandle blending = dictionary.getKey("/BM");
    return !blending.isNull() && !blending.isNameAndEquals("/Normal");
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
    // Not all viewers put a veil over what is drawn as a group.
    bool has_veil = false, has_group = false;
    std::set<orvan::pdfobj::ObjectId> seen;
    std::vector<QPDFObjectHandle> rest{start};
    for (std::size_t count = 0; !rest.empty(); ++count) {
        QPDFObjectHandle object = rest.back();
        rest.pop_back();
        if (object.isIndirect() && !seen.insert(orvan::pdfobj::id_of(object)).second) continue;
        QPDFObjectHandle dictionary = object.isStream() ? object.getDict() : object;
        if (count == most_objects) return true;
        const bool is_form = object.isStream() && dictionary.hasKey("/BBox");
        if (is_form && (++form_count > most_forms || !is_plain_drawing(object))) return true;
        has_group = has_group || (is_form && form_count > 1 && dictionary.hasKey("/Group"));
        has_veil = has_veil || (dictionary.isDictionary() && is_veil(dictionary));
        if (has_group && has_veil) return true;
        if (dictionary.isDictionary() &&
            (is_layer(dictionary) || is_font_of_the_reader(dictionary) ||
             is_rare_drawing(dictionary) || is_rare_state(dictionary) ||
             is_rare_picture(dictionary))) {
            return true;
        }
        if (object.isArray() && is_rare_colour_space(object)) return true;
        for (QPDFObjectHandle& value : orvan::pdfobj::values_of(object)) {
            if (value.isIndirect() && value.isNull()) return true;  // others may be able to read it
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
    QPDFObjectHandle characteristics = widget.getKey("/MK");
    for (const char* drawn : {"/BG", "/BC"}) {  // as a ground or a border of any width
        if (normal.isNull() && !characteristics.getKeyIfDict(drawn).isNull()) return false;
    }
    if (normal.isStream() && !has_plain_box(normal)) return false;
    for (const char* state : {"/R", "/D"}) {
        QPDFObjectHandle other = appearances.getKeyIfDict(state);
        if (normal.isStream() && !other.isNull() && id_of(normal) != id_of(other)) return false;
    }
    return !widget.hasKey("/OC") && !reaches_uncertain_look(appearances);
}

}  // namespace morvel
