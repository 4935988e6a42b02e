#include "steady_look.h"

#include <algorithm>
#include <set>
#include <vector>

#include "field_value.h"
#include "object_equality.h"
#include "pdfobj/reachable_objects.h"

namespace morvel {

namespace {

bool is_layer(QPDFObjectHandle dictionary) {
    QPDFObjectHandle type = dictionary.getKey("/Type");
    return dictionary.hasKey("/OC") || type.isNameAndEquals("/OCG") ||
           type.isNameAndEquals("/OCMD");
}

// Its letters come from whatever fonts the reader has. Those of simple fonts are much the same
// everywhere, but for signs.
bool is_font_of_the_reader(QPDFObjectHandle dictionary) {
    QPDFObjectHandle base = dictionary.getKey("/BaseFont");
    if (!base.isName() || dictionary.hasKey("/DescendantFonts")) return false;
    QPDFObjectHandle descriptor = dictionary.getKey("/FontDescriptor");
    for (const char* program : {"/FontFile", "/FontFile2", "/FontFile3"}) {
        if (!descriptor.getKeyIfDict(program).isNull()) return false;
    }
    const std::string name = base.getName();
    return dictionary.hasKey("/CIDSystemInfo") || name.find("Wingdings") != name.npos ||
           name.find("Webdings") != name.npos;
}

// Pictures of these kinds are drawn by some viewers only.
bool is_rare_picture(QPDFObjectHandle dictionary) {
    if (!dictionary.getKey("/Subtype").isNameAndEquals("/Image")) return false;
    QPDFObjectHandle filters = dictionary.getKey("/Filter");
    const auto is_rare = [](QPDFObjectHandle filter) {
        return filter.isNameAndEquals("/JPXDecode") || filter.isNameAndEquals("/JBIG2Decode") ||
               filter.isNameAndEquals("/Crypt");
    };
    return filters.isArray() ? std::ranges::any_of(filters.getArrayAsVector(), is_rare)
                             : is_rare(filters);
}

// Drawn with help from elsewhere, otherwise on paper, or in ways that few viewers agree on.
bool is_rare_drawing(QPDFObjectHandle dictionary) {
    for (const char* key : {"/Alternates", "/OPI", "/Ref", "/PS"}) {
        if (dictionary.hasKey(key)) return true;
    }
    if (dictionary.getKey("/Subtype").isNameAndEquals("/PS")) return true;
    if (dictionary.getKey("/SMask").isDictionary()) return true;  // in pictures it is a stream
    QPDFObjectHandle blending = dictionary.getKey("/BM");
    return !blending.isNull() && !blending.isNameAndEquals("/Normal") &&
           !blending.isNameAndEquals("/Multiply");
}

// Also true for what is too large to be searched.
bool reaches_uncertain_look(QPDFObjectHandle start) {
    constexpr std::size_t most_objects = 20'000;
    std::set<orvan::pdfobj::ObjectId> seen;
    std::vector<QPDFObjectHandle> rest{start};
    for (std::size_t count = 0; !rest.empty(); ++count) {
        QPDFObjectHandle object = rest.back();
        rest.pop_back();
        if (object.isIndirect() && !seen.insert(orvan::pdfobj::id_of(object)).second) continue;
        QPDFObjectHandle dictionary = object.isStream() ? object.getDict() : object;
        if (count == most_objects) return true;
        if (dictionary.isDictionary() &&
            (is_layer(dictionary) || is_font_of_the_reader(dictionary) ||
             is_rare_picture(dictionary) || is_rare_drawing(dictionary))) {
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
    constexpr long long no_view = 0x20, toggle_no_view = 0x100;
    QPDFObjectHandle flags = widget.getKey("/F");
    if (flags.isInteger() && (flags.getIntValue() & (no_view | toggle_no_view))) return false;
    // Not all viewers know these.
    if (widget.hasKey("/BM") || widget.hasKey("/CA") || widget.hasKey("/ca")) return false;
    QPDFObjectHandle appearances = widget.getKey("/AP");
    QPDFObjectHandle normal = appearances.getKeyIfDict("/N");
    if (is_signature_field(widget) && normal.isDictionary()) return false;
    if (normal.isNull() && widget.getKey("/MK").getKeyIfDict("/BG").isArray()) return false;
    for (const char* state : {"/R", "/D"}) {
        QPDFObjectHandle other = appearances.getKeyIfDict(state);
        if (normal.isStream() && !other.isNull() && !objects_equal(normal, other)) return false;
    }
    return !widget.hasKey("/OC") && !reaches_uncertain_look(appearances);
}

}  // namespace morvel
