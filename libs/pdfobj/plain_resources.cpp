#include "plain_resources.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>

#include "base/image.h"
#include "base/images/jpeg.h"
#include "base/word_list.h"
#include "fonts/encodings.h"
#include "fonts/font_face.h"
#include "operand.h"
#include "pictures/stored_samples.h"
#include "resources.h"
#include "stream_data.h"
#include "structure/dictionary_parts.h"
#include "structure/object_set.h"
#include "usage.h"

namespace orvan::pdfobj {

namespace {

// What nobody draws; programs mark entries of their own: "PTEX.FileName".
bool is_unseen(std::string_view key) {
    return key.find_first_of(".:_") != std::string_view::npos ||
           has_word(
               "/Type /Subtype /Length /Filter /DecodeParms /Name /Metadata /StructParent "
               "/StructParents /LastModified /PieceInfo /ID /OPI /ImageName /ColorTransform",
               key);
}

bool has_only(const QpdfEntries& entries, std::string_view known) {
    return std::ranges::all_of(entries, [&](const auto& entry) {
        return has_word(known, entry.first) || is_unseen(entry.first);
    });
}

bool is_one_of(QPDFObjectHandle name, std::string_view names) {
    return name.isName() && has_word(names, name.getName());
}

std::vector<double> numbers_of(QPDFObjectHandle list) {
    std::vector<double> numbers;
    if (!list.isArray()) return numbers;
    for (const QPDFObjectHandle& item : list.getArrayAsVector())
        numbers.push_back(number_of(item).value_or(NAN));
    return std::ranges::any_of(numbers, [](double number) { return std::isnan(number); })
               ? std::vector<double>()
               : numbers;
}

// Readers look into the profile, or go by the number of its colours.
bool is_plain_profile(QPDFObjectHandle profile, std::size_t parts, int depth) {
    constexpr std::array<std::string_view, 5> names{"", "GRAY", "", "RGB ", "CMYK"};
    constexpr std::size_t header = 128, place_of_name = 16;
    QPDFObjectHandle other = profile.getDict().getKey("/Alternate");
    if (!other.isNull() && colour_parts(other, depth + 1) != parts) return false;
    Bytes data;
    append_decoded_data(data, profile);
    return data.size() < header || as_text(data).substr(place_of_name, 4) == names.at(parts);
}

// Has a colour for each number up to the last.
bool is_plain_palette(std::vector<QPDFObjectHandle> items, int depth) {
    const auto parts = colour_parts(items[1], depth + 1);
    QPDFObjectHandle last = items[2], table = items[3];
    if (!parts || !last.isInteger() || last.getIntValue() < 0 || last.getIntValue() > 255)
        return false;
    Bytes colours;
    if (table.isStream()) append_decoded_data(colours, table);
    if (table.isString()) append(colours, table.getStringValue());
    return colours.size() >= *parts * static_cast<std::size_t>(last.getIntValue() + 1);
}

// What readers do with samples before they are colours: nothing, or they turn them round.
bool is_plain_order(QPDFObjectHandle order, std::size_t parts, double most) {
    const std::vector<double> numbers = numbers_of(order);
    for (std::size_t i = 0; i + 1 < numbers.size(); i += 2) {
        const auto [low, high] = std::minmax({numbers[i], numbers[i + 1]});
        if (low != 0 || high != most) return false;
    }
    return order.isNull() || numbers.size() == 2 * parts;
}

// Some readers go by the name of an ink, and some think that none of it is white: grey has to be
// what they make of it.
bool darkens_evenly(QPDFObjectHandle function) {
    constexpr int rounding = 2;
    if (!function.isStream()) {
        return function.isDictionary() && numbers_of(function.getKey("/C0")) == std::vector{1.0} &&
               numbers_of(function.getKey("/C1")) == std::vector{0.0} &&
               number_of(function.getKey("/N")) == 1;
    }
    Bytes samples;
    append_decoded_data(samples, function);
    const auto last = static_cast<int>(samples.size()) - 1;
    for (int i = 0; i <= last; ++i) {
        if (std::abs(255 - 255 * i / std::max(last, 1) - samples[static_cast<std::size_t>(i)]) >
            rounding)
            return false;
    }
    return number_of(function.getDict().getKey("/BitsPerSample")) == 8 &&
           is_plain_order(function.getDict().getKey("/Decode"), 1, 1);
}

bool has_palette(QPDFObjectHandle space) {
    return space.isArray() && space.getArrayNItems() == 4 &&
           space.getArrayItem(0).isNameAndEquals("/Indexed");
}

// All samples are there, as many as the entries say, and so are their colours.
bool has_plain_samples(PackedStream picture, std::size_t parts) {
    const auto size = pixel_size(picture.entries);
    QPDFObjectHandle space = entry(picture.entries, "/ColorSpace");
    StreamFilter last =
        picture.filters.empty() ? make_filter("/FlateDecode") : picture.filters.back();
    if (!size) return false;
    if (last.name.isNameAndEquals("/JBIG2Decode")) return parts == 1;
    if (last.name.isNameAndEquals("/CCITTFaxDecode")) {
        constexpr double usual_width = 1728;
        const auto width = number_of(last.parameters.getKeyIfDict("/Columns"));
        return parts == 1 && width.value_or(usual_width) == size->width;
    }
    if (last.name.isNameAndEquals("/DCTDecode")) {
        const auto data = unpack(picture, Predictor::Undo);
        const images::JpegHeader header =
            data ? images::read_jpeg_header(data->data) : images::JpegHeader();
        return PixelSize{header.width, header.height} == *size && header.channels == parts;
    }
    if (!has_palette(space)) return stored_samples(picture, *size).has_value();
    // Whatever its colours are, there have to be as many.
    const auto count = static_cast<std::size_t>(space.getArrayItem(2).getIntValue()) + 1;
    picture.entries["/ColorSpace"] = QPDFObjectHandle::newArray(
        {space.getArrayItem(0), QPDFObjectHandle::newName("/DeviceGray"), space.getArrayItem(2),
         QPDFObjectHandle::newString(std::string(count, ' '))});
    return decode_picture(picture, {1, 1}).has_value();
}

bool is_plain_picture(PackedStream picture);

// Some readers take a mask in other colours, or one with a mask, for none.
bool is_plain_mask(QPDFObjectHandle mask, bool is_stencil) {
    const auto packed = mask.isStream() ? read_stream(mask) : std::nullopt;
    return packed && entry(packed->entries, "/SMask").isNull() &&
           entry(packed->entries, "/Mask").isNull() &&
           (is_stencil ? entry(packed->entries, "/ImageMask").unparseResolved() == "true"
                       : entry(packed->entries, "/ColorSpace").isNameAndEquals("/DeviceGray")) &&
           is_plain_picture(*packed);
}

// Colours that are left out: the least and the largest number of each.
bool are_plain_limits(QPDFObjectHandle limits, std::size_t parts) {
    std::vector<QPDFObjectHandle> items = items_of(limits);
    return items.size() == 2 * parts &&
           std::ranges::all_of(items, [](QPDFObjectHandle item) { return item.isInteger(); });
}

bool is_plain_picture(PackedStream picture) {
    const auto value = [&](const char* key) { return entry(picture.entries, key); };
    const std::string stencil = value("/ImageMask").unparseResolved();
    QPDFObjectHandle veil = value("/SMask"), mask = value("/Mask"), order = value("/Decode");
    QPDFObjectHandle space = value("/ColorSpace"), depth = value("/BitsPerComponent");
    if (!has_only(picture.entries,
                  "/Width /Height /ImageMask /BitsPerComponent /Interpolate /ColorSpace /Intent "
                  "/SMask /Mask /Decode /Matte /OC") ||
        !has_word("true false null", stencil) || (!veil.isNull() && !is_plain_mask(veil, false)) ||
        (veil.isNull() && mask.isStream() && !is_plain_mask(mask, true)))
        return false;
    const bool is_stencil = stencil == "true";
    const auto parts = is_stencil ? std::optional<std::size_t>(1) : colour_parts(space);
    const auto is_packed_as = [&](const char* filter) {
        return !picture.filters.empty() && picture.filters.back().name.isNameAndEquals(filter);
    };
    if (is_packed_as("/JPXDecode")) {
        return !is_stencil && order.isNull() && (space.isNull() || parts) &&
               (!has_palette(space) || depth.isInteger());
    }
    const double most = has_palette(space) ? std::exp2(number_of(depth).value_or(0)) - 1 : 1;
    const bool is_lab = space.isArray() && space.getArrayItem(0).isNameAndEquals("/Lab");
    if (parts.value_or(0) == 0 || is_lab || (is_stencil && is_packed_as("/DCTDecode")) ||
        !is_plain_order(order, *parts, most) ||
        (mask.isArray() && !(order.isNull() && are_plain_limits(mask, *parts))))
        return false;
    for (const char* key : {"/SMask", "/Mask", "/Decode"})
        picture.entries.erase(key);
    try {
        return has_plain_samples(std::move(picture), *parts);
    } catch (const ImageError&) {
        return false;
    }
}

// Readers end such a drawing at different depths.
bool leads_to(QPDFObjectHandle resources, ObjectId drawing, ObjectSet& seen) {
    QPDFObjectHandle things = entry_of(resources, "/XObject");
    if (!things.isDictionary()) return false;
    for (const auto& [name, thing] : things.getDictAsMap()) {
        QPDFObjectHandle form = thing;
        if (id_of(form) == drawing) return true;
        if (form.isFormXObject() && seen.insert(id_of(form)).second &&
            leads_to(form.getDict().getKey("/Resources"), drawing, seen))
            return true;
    }
    return false;
}

bool is_plain_form(const QpdfEntries& entries) {
    QPDFObjectHandle matrix = entry(entries, "/Matrix");
    return has_only(entries, "/FormType /BBox /Matrix /Resources /Group /OC") &&
           numbers_of(entry(entries, "/BBox")).size() == 4 &&
           (matrix.isNull() || numbers_of(matrix).size() == 6);
}

// With values that change nothing on a screen, or the same for all.
bool is_plain_state(QPDFObjectHandle state) {
    if (!state.isDictionary()) return false;
    const auto is_number = [&](const char* key) {
        return !state.hasKey(key) || number_of(state.getKey(key));
    };
    const auto is_usual = [&](const char* key) {
        return !state.hasKey(key) || is_one_of(state.getKey(key), "/Identity /Default");
    };
    return has_only(state.getDictAsMap(),
                    "/ca /CA /LW /LC /LJ /ML /D /RI /OP /op /OPM /SA /AIS /TK /SM /FL /HT /HT2 /BG "
                    "/BG2 /UCR /UCR2 /TR /TR2 /BM /SMask") &&
           is_number("/ca") && is_number("/CA") && is_number("/LW") && is_number("/ML") &&
           is_usual("/TR") && is_usual("/TR2");
}

bool is_plain_shading(QPDFObjectHandle shading) {
    QPDFObjectHandle entries = entries_of(shading);
    const std::vector<double> place = numbers_of(entries.getKeyIfDict("/Coords"));
    const auto half = static_cast<std::ptrdiff_t>(place.size() / 2);
    return colour_parts(entries.getKeyIfDict("/ColorSpace")) && !entries.hasKey("/Background") &&
           (place.empty() ||
            !std::equal(place.begin(), place.begin() + half, place.begin() + half));
}

// Where a font has no letters of its own, viewers look for them by their names, and know different
// ones: "one.alt" and "uni0031" are a 1 to some, and any other digit to the rest. So is a usual
// code that has no letter.
bool has_plain_names(QPDFObjectHandle font) {
    QPDFObjectHandle encoding = font.getKey("/Encoding");
    if (is_one_of(font.getKey("/BaseFont"), "/Symbol /ZapfDingbats")) return true;
    if (encoding.isName())
        return is_one_of(encoding,
                         "/WinAnsiEncoding /MacRomanEncoding /StandardEncoding /PDFDocEncoding");
    long long code = 0;
    for (QPDFObjectHandle item : items_of(encoding.getKeyIfDict("/Differences"))) {
        if (item.isInteger()) code = item.getIntValue();
        if (!item.isName()) continue;
        const std::string name = item.getName().substr(1);
        const bool is_usual = code > ' ' && code <= '~';
        const bool is_word = std::ranges::all_of(
            name, [](char c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); });
        const bool has_letter =
            (is_word || name.starts_with("afii")) && character_of_glyph_name(name) != 0;
        if (!has_letter && (is_usual || name != ".notdef")) return false;
        ++code;
    }
    return true;
}

bool is_plain_font(QPDFObjectHandle font) {
    if (!font.isDictionary()) return false;
    QPDFObjectHandle kind = font.getKey("/Subtype"), file = font_file(font);
    if (kind.isNameAndEquals("/Type3")) return true;
    if (!is_one_of(kind, "/Type1 /MMType1 /TrueType /Type0") || !font.getKey("/BaseFont").isName())
        return false;
    Bytes program;
    if (file.isStream()) append_decoded_data(program, file);
    if (FontFace(program).good()) return true;
    return kind.isNameAndEquals("/Type0")
               ? !is_one_of(font.getKey("/Encoding"), "/Identity-H /Identity-V")
               : has_plain_names(font);
}

}  // namespace

std::optional<std::size_t> colour_parts(QPDFObjectHandle space, int depth) {
    constexpr int deepest = 4;
    std::vector<QPDFObjectHandle> items = items_of(space);
    if (items.empty() || !items[0].isName() || depth > deepest) return std::nullopt;
    static const std::map<std::string, std::size_t> plain{
        {"/Pattern", 0}, {"/DeviceGray", 1}, {"/DeviceRGB", 3}, {"/DeviceCMYK", 4}};
    static const std::map<std::string, std::size_t> measured{
        {"/CalGray", 1}, {"/CalRGB", 3}, {"/Lab", 3}};
    const std::string name = items[0].getName();
    if (items.size() == 1) {
        const auto known = plain.find(name);
        return known == plain.end() ? std::nullopt : std::optional(known->second);
    }
    if (const auto known = measured.find(name); known != measured.end()) {
        QPDFObjectHandle gamma = items[1].getKeyIfDict("/Gamma");
        const bool is_plain = numbers_of(items[1].getKeyIfDict("/WhitePoint")).size() == 3 &&
                              number_of(gamma).value_or(1) > 0;
        return is_plain ? std::optional(known->second) : std::nullopt;
    }
    if (name == "/Pattern") return colour_parts(items[1], depth + 1);
    if (name == "/ICCBased") {
        const auto profile = read_color_space(space);
        if (!profile || !is_plain_profile(items[1], profile->channels, depth)) return std::nullopt;
        return profile->channels;
    }
    if (items.size() < 4) return std::nullopt;
    if (name == "/Indexed")
        return is_plain_palette(items, depth) ? std::optional<std::size_t>(1) : std::nullopt;
    const std::vector<QPDFObjectHandle> inks = items_of(items[1]);
    const auto is_none = [](QPDFObjectHandle ink) { return ink.isNameAndEquals("/None"); };
    const bool is_plain = (name == "/Separation" || name == "/DeviceN") &&
                          colour_parts(items[2], depth + 1) &&
                          std::ranges::none_of(inks, is_none) &&
                          (!items[2].isNameAndEquals("/DeviceGray") || darkens_evenly(items[3]));
    return is_plain ? std::optional(inks.size()) : std::nullopt;
}

bool is_plain_resource(std::string_view group, QPDFObjectHandle thing) {
    if (group == "/Font") return is_plain_font(thing);
    if (group == "/ExtGState") return is_plain_state(thing);
    if (group == "/ColorSpace") return colour_parts(thing).has_value();
    if (group == "/Shading") return is_plain_shading(thing);
    if (group != "/XObject") return !thing.isNull();
    const auto packed = thing.isStream() ? read_stream(thing) : std::nullopt;
    if (!packed) return false;
    ObjectSet seen;
    return entry(packed->entries, "/Subtype").isNameAndEquals("/Image")
               ? is_plain_picture(*packed)
               : thing.isFormXObject() && is_plain_form(packed->entries) &&
                     !leads_to(thing.getDict().getKey("/Resources"), id_of(thing), seen);
}

std::optional<std::size_t> PlainNames::look_at(const AskedResource& asked) {
    const std::string_view group = asked.group;
    QPDFObjectHandle thing = resource(resources_, asked.group, asked.name);
    if (group == "/ColorSpace" && thing.isNull())
        thing = QPDFObjectHandle::newName(name_operand(asked.name));
    const auto [known, is_new] = known_.try_emplace({group, thing.unparse()});
    // Readers choose different colours of a palette when a number is too large.
    if (is_new && group == "/ColorSpace" && !has_palette(thing))
        known->second = colour_parts(thing);
    if (is_new && group != "/ColorSpace" && is_plain_resource(group, thing)) known->second = 0;
    return known->second;
}

bool PlainNames::takes(const Operation& operation) {
    const std::string_view name = operation.name;
    if (name == "BI") return has_plain_picture(operation);
    if (name == "q") saved_.push_back(parts_);
    if (name == "Q" && !saved_.empty()) {
        parts_ = saved_.back();
        saved_.pop_back();
    }
    std::size_t& parts = parts_[name[0] < 'a' ? 1 : 0];
    if (has_word("g G rg RG k K", name)) parts = operation.operands.size();
    const std::optional<AskedResource> asked = asked_resource(operation);
    if (!asked) return !has_word("sc SC scn SCN", name) || operation.operands.size() == parts;
    if (asked->group == std::string_view("/Properties")) return true;
    const std::optional<std::size_t> found = look_at(*asked);
    if (found && has_word("cs CS", name)) parts = *found;
    return found.has_value();
}

bool PlainNames::has_plain_picture(const Operation& operation) const {
    static const std::map<std::string_view, std::string_view> long_names{
        {"/W", "/Width"},
        {"/H", "/Height"},
        {"/BPC", "/BitsPerComponent"},
        {"/CS", "/ColorSpace"},
        {"/F", "/Filter"},
        {"/DP", "/DecodeParms"},
        {"/D", "/Decode"},
        {"/IM", "/ImageMask"},
        {"/I", "/Interpolate"},
        {"/L", "/Length"},
        {"/G", "/DeviceGray"},
        {"/RGB", "/DeviceRGB"},
        {"/CMYK", "/DeviceCMYK"},
        {"/AHx", "/ASCIIHexDecode"},
        {"/A85", "/ASCII85Decode"},
        {"/LZW", "/LZWDecode"},
        {"/Fl", "/FlateDecode"},
        {"/RL", "/RunLengthDecode"},
        {"/CCF", "/CCITTFaxDecode"},
        {"/DCT", "/DCTDecode"}};
    std::string dictionary = "<<";
    const auto add = [&](std::string_view word) {
        const auto known = long_names.find(word);
        dictionary.append(known == long_names.end() ? word : known->second) += ' ';
    };
    for (const std::string_view operand : operation.operands) {
        const bool is_list = operand.starts_with('[');
        if (is_list) dictionary += '[';
        std::ranges::for_each(is_list ? array_elements(operand) : std::vector{operand}, add);
        if (is_list) dictionary += ']';
    }
    PackedStream picture;
    try {
        picture.entries = QPDFObjectHandle::parse(dictionary + ">>").getDictAsMap();
    } catch (const QPDFExc&) {
        return false;
    }
    picture.filters = read_filters(picture.entries);
    if (const auto asked = asked_resource(operation)) {
        QPDFObjectHandle space = resource(resources_, asked->group, asked->name);
        if (!space.isNull()) picture.entries["/ColorSpace"] = space;
    }
    constexpr std::size_t word = 2;  // "ID" with a blank behind it, and "EI"
    const std::string_view last = operation.operands.empty() ? "" : operation.operands.back();
    const auto end = static_cast<std::size_t>(last.data() + last.size() - content_.data());
    const std::size_t data = content_.find("ID", end) + word + 1;
    if (last.empty() || data + word > operation.end) return false;
    picture.data = to_bytes(content_.substr(data, operation.end - word - data));
    return is_plain_picture(std::move(picture));
}

}  // namespace orvan::pdfobj
