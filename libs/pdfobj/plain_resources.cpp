/*
 * Judges whether fonts, pictures, forms, colour spaces, shadings and graphics states are of a
 * plain form, by their entries and in part by their decoded data. is_plain_resource() picks the
 * check for a group, and colour_parts() serves the checks that depend on colours, calling itself
 * for spaces within spaces. PlainNames goes through the operations of a drawing in order, looks up
 * what they name and keeps the answers in a map that its caller owns. It also follows how many
 * numbers the fill and pen colours take, across q and Q.
 */
#include "plain_resources.h"

#include <algorithm>
#include <array>
#include <set>

#include "base/word_list.h"
#include "fonts/encodings.h"
#include "fonts/font_face.h"
#include "operand.h"
#include "pictures/stored_samples.h"
#include "stream_data.h"
#include "structure/dictionary_parts.h"
#include "structure/object_set.h"
#include "usage.h"

namespace orvan::pdfobj {

namespace {

// /SMask, /Mask and /Decode matter here to drop_unknown_entries(): is_plain_picture() takes them
// out before it compares the rest with this list.
constexpr std::string_view of_pictures =
    "/Width /Height /ImageMask /BitsPerComponent /Interpolate /ColorSpace /Intent /SMask /Mask "
    "/Decode /Matte /OC";
constexpr std::string_view of_forms = "/FormType /BBox /Matrix /Resources /Group /OC";

// Or nobody draws it. Programs mark entries of their own: "PTEX.FileName".
bool is_known(std::string_view key, std::string_view known) {
    return has_word(known, key) || key.find_first_of(".:_") != std::string::npos ||
           has_word(
               "/Type /Subtype /Length /Filter /DecodeParms /Name /Metadata /StructParent "
               "/StructParents /LastModified /PieceInfo /ID /OPI /DL",
               key);
}

bool has_only(const QpdfEntries& entries, std::string_view known) {
    return std::ranges::all_of(entries,
                               [&](const auto& entry) { return is_known(entry.first, known); });
}

bool is_one_of(QPDFObjectHandle name, std::string_view names) {
    return name.isName() && has_word(names, name.getName());
}

bool are_numbers(QPDFObjectHandle list, std::size_t count) {
    const std::vector<QPDFObjectHandle> items = items_of(list);
    return list.isArray() && items.size() == count &&
           std::ranges::all_of(items, [](const auto& item) { return number_of(item).has_value(); });
}

// Readers look into the profile, or go by the number of its colours.
bool is_plain_profile(QPDFObjectHandle profile, std::size_t parts, int depth) {
    // The index is the number of parts: one asks for "GRAY", three for "RGB " with its blank. Two
    // have no name here, so a profile with a full header is then refused.
    constexpr std::array<std::string_view, 5> names{"", "GRAY", "", "RGB ", "CMYK"};
    constexpr std::size_t header = 128, place_of_name = 16;
    QPDFObjectHandle other = profile.getDict().getKey("/Alternate");
    Bytes data;
    append_decoded_data(data, profile);
    // Data shorter than the header has no name to compare and passes. An /Alternate, if there is
    // one, must be plain and have as many parts.
    return (other.isNull() || colour_parts(other, depth + 1) == parts) &&
           (data.size() < header || as_text(data).substr(place_of_name, 4) == names.at(parts));
}

// Has a colour for each number up to its last one.
bool is_plain_palette(QPDFObjectHandle space, int depth) {
    const std::optional<ColorSpace> known = read_color_space(space);
    // A last number that is missing becomes -1 and is refused. With 15 as the last and 3 channels,
    // the palette must hold at least 48 values.
    const double last = number_of(space.getArrayItem(2)).value_or(-1);
    return known && known->palette && colour_parts(known->object, depth + 1) && last >= 0 &&
           static_cast<double>(known->palette->size()) >= (last + 1) * known->channels;
}

// Some readers go by the name of an ink and not by its shade of grey, which has to be the same.
bool darkens_evenly(QPDFObjectHandle function) {
    constexpr int black = 255, rounding = 2;
    Bytes shades;
    if (function.isStream()) append_decoded_data(shades, function);
    const auto last = static_cast<int>(shades.size()) - 1;
    for (int i = 0; i <= last; ++i) {
        // The shade has to fall in a straight line: three samples must lie within 2 of 255, 128
        // and 0. max() keeps a single sample from dividing by zero.
        const int even = black - black * i / std::max(last, 1);
        if (std::abs(even - shades[static_cast<std::size_t>(i)]) > rounding) return false;
    }
    // Fewer than two samples show no slope, and a function that is no stream has none here, so
    // both are refused.
    return last > 0;
}

// Some readers take a mask in other colours, or one that has a mask itself, for none.
bool is_plain_mask(QPDFObjectHandle mask, const char* key, std::string_view value) {
    // A mask with a mask of its own is refused before is_plain_resource() is asked, so this way
    // back into the picture check goes only one level deep.
    return mask.isStream() && mask.getDict().getKey(key).unparseResolved() == value &&
           !mask.getDict().hasKey("/SMask") && !mask.getDict().hasKey("/Mask") &&
           is_plain_resource("/XObject", mask);
}

// What is left out or turned round: a pair of numbers for each part of a colour.
bool are_plain_pairs(QPDFObjectHandle list, std::size_t parts, bool is_order) {
    std::vector<QPDFObjectHandle> items = items_of(list);
    // For /Decode each pair must be 0 1 or 1 0; an item that is no number equals neither. The
    // bound keeps an odd list from being read past its end, and the count below refuses it.
    for (std::size_t i = 0; is_order && i + 1 < items.size(); i += 2) {
        const auto first = number_of(items[i]), second = number_of(items[i + 1]);
        if (!(first == 0 && second == 1) && !(first == 1 && second == 0)) return false;
    }
    return items.size() == 2 * parts && std::ranges::all_of(items, [&](QPDFObjectHandle item) {
               return is_order || item.isInteger();
           });
}

// With all of its samples, in colours that are there.
bool is_plain_picture(PackedStream picture) {
    const auto take = [&](const char* key) {
        QPDFObjectHandle value = entry(picture.entries, key);
        picture.entries.erase(key);
        return value;
    };
    QPDFObjectHandle veil = take("/SMask"), mask = take("/Mask"), order = take("/Decode");
    QPDFObjectHandle space = entry(picture.entries, "/ColorSpace");
    const std::string stencil = entry(picture.entries, "/ImageMask").unparseResolved();
    const auto parts = stencil == "true" ? 1 : colour_parts(space);
    if (!has_only(picture.entries, of_pictures) || !has_word("true false null", stencil) ||
        (!veil.isNull() && !is_plain_mask(veil, "/ColorSpace", "/DeviceGray")) ||
        (veil.isNull() && mask.isStream() && !is_plain_mask(mask, "/ImageMask", "true")))
        return false;
    // A picture without filters is handled as one under /FlateDecode, so the tests by name need no
    // case for it. Otherwise the last filter decides, as it is the one that yields the samples.
    StreamFilter last =
        picture.filters.empty() ? make_filter("/FlateDecode") : picture.filters.back();
    const bool has_palette = space.isArray() && is_one_of(space.getArrayItem(0), "/Indexed");
    // JPEG 2000 data has its own size and can have its own colours, so this case returns before
    // the size is asked for and lets /ColorSpace be missing.
    if (is_one_of(last.name, "/JPXDecode")) {
        return stencil != "true" && order.isNull() && (space.isNull() || parts) &&
               (!has_palette || picture.entries.contains("/BitsPerComponent"));
    }
    // Zero parts stands for odd colours as well as a bare /Pattern, and has to be ruled out before
    // *parts is read. A /Mask that lists colours is taken only without /Decode.
    const auto size = pixel_size(picture.entries);
    if (!size || parts.value_or(0) == 0 ||
        (space.isArray() && is_one_of(space.getArrayItem(0), "/Lab")) ||
        (!order.isNull() && (has_palette || !are_plain_pairs(order, *parts, true))) ||
        (mask.isArray() && !(order.isNull() && are_plain_pairs(mask, *parts, false))))
        return false;
    if (is_one_of(last.name, "/CCITTFaxDecode /JBIG2Decode")) {
        QPDFObjectHandle width = last.parameters.getKeyIfDict("/Columns");
        return *parts == 1 && (width.isNull() || number_of(width) == size->width);
    }
    if (!has_palette && !is_one_of(last.name, "/DCTDecode"))
        return stored_samples(picture, *size).has_value();
    if (is_one_of(last.name, "/DCTDecode")) {
        constexpr std::string_view end_of_jpeg = "\xff\xd9";
        // Bytes may follow the end marker, as it is searched for anywhere in the data, but data
        // without one is refused.
        const auto jpeg = unpack(picture, Predictor::Undo);
        if (!jpeg || as_text(jpeg->data).rfind(end_of_jpeg) == std::string_view::npos) return false;
    }
    if (last.parameters.isDictionary()) last.parameters.removeKey("/ColorTransform");
    return stencil != "true" && decode_picture(picture, {1, 1});
}

// Readers end such a drawing at different depths.
bool leads_to(QPDFObjectHandle resources, ObjectId drawing, ObjectSet& seen) {
    // `seen` lets each form be entered only once, so forms that name each other in a ring cannot
    // keep the search going. The drawing is found at any depth below itself.
    QPDFObjectHandle things = entry_of(resources, "/XObject");
    return things.isDictionary() && std::ranges::any_of(things.getDictAsMap(), [&](const auto& it) {
               QPDFObjectHandle form = it.second;
               return id_of(form) == drawing ||
                      (form.isFormXObject() && seen.insert(id_of(form)).second &&
                       leads_to(form.getDict().getKey("/Resources"), drawing, seen));
           });
}

bool is_plain_form(QPDFObjectHandle form) {
    // getDict() comes before the test for a form, so the caller has to pass a stream, as
    // is_plain_resource() does.
    QPDFObjectHandle entries = form.getDict(), matrix = entries.getKey("/Matrix");
    ObjectSet seen;
    return form.isFormXObject() && has_only(entries.getDictAsMap(), of_forms) &&
           are_numbers(entries.getKey("/BBox"), 4) && (matrix.isNull() || are_numbers(matrix, 6)) &&
           !leads_to(entries.getKey("/Resources"), id_of(form), seen);
}

bool is_plain_state(QPDFObjectHandle state) {
    return state.isDictionary() &&
           has_only(state.getDictAsMap(),
                    "/ca /CA /LW /LC /LJ /ML /RI /OP /op /OPM /SA /AIS /TK /SM /FL /HT /HT2 /BG "
                    "/BG2 /UCR /UCR2 /TR /TR2 /BM /SMask") &&
           std::ranges::all_of(state.getDictAsMap(), [](const auto& entry) {
               return has_word("/ca /CA /LW /ML", entry.first) ? number_of(entry.second).has_value()
                      : has_word("/TR /TR2", entry.first)
                          ? is_one_of(entry.second, "/Identity /Default")
                          : true;
           });
}

bool is_plain_shading(QPDFObjectHandle shading) {
    QPDFObjectHandle entries = entries_of(shading);
    std::vector<QPDFObjectHandle> place = values_under(entries, "/Coords");
    // Gives one half of /Coords, the start or the end. [0 0 100 0] has (0, 0) and (100, 0) and
    // passes, while [5 5 5 5] ends where it starts and is refused. The three numbers of each
    // circle are split the same way.
    const auto numbers = [&](std::size_t from) {
        std::vector<std::optional<double>> half;
        for (std::size_t i = 0; i < place.size() / 2; ++i)
            half.push_back(number_of(place[from + i]));
        return half;
    };
    return colour_parts(entry_of(entries, "/ColorSpace")) && !entries.hasKey("/Background") &&
           (place.empty() || numbers(0) != numbers(place.size() / 2));
}

// Where a font has no letters of its own, viewers look for them by their names, and know different
// ones: "one.alt" and "uni0031" are a 1 to some, and any other digit to the rest.
bool has_plain_names(QPDFObjectHandle font) {
    QPDFObjectHandle encoding = font.getKey("/Encoding");
    if (is_one_of(font.getKey("/BaseFont"), "/Symbol /ZapfDingbats")) return true;
    if (encoding.isName())
        return is_one_of(encoding,
                         "/WinAnsiEncoding /MacRomanEncoding /StandardEncoding /PDFDocEncoding");
    return std::ranges::all_of(read_glyph_names(encoding), [](const auto& letter) {
        const auto& [code, name] = letter;
        if (name == ".notdef") return code <= ' ' || code > '~';
        const bool is_word = std::ranges::all_of(
            name, [](char c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); });
        // Digits and dots fail is_word, so "uni0031" is refused, while names with "afii" in front
        // may have digits. Either kind must also lead to a character.
        return (is_word || name.starts_with("afii")) && character_of_glyph_name(name) != 0;
    });
}

// Unless the font is of usual letters, which it names, each reader looks for them in another one of
// the program's tables.
bool do_tables_agree(QPDFObjectHandle font, const FontFace& face) {
    constexpr long long has_usual_letters = 32;
    QPDFObjectHandle flags = entry_of(font.getKey("/FontDescriptor"), "/Flags");
    if (is_one_of(font.getKey("/Encoding"), "/WinAnsiEncoding /MacRomanEncoding") &&
        flags.isInteger() && (flags.getIntValue() & has_usual_letters) != 0)
        return true;
    for (FT_ULong code = '!'; code <= '~'; ++code) {
        // Glyph 0 means a missing letter and is in the set from the start, so a third entry means
        // that two tables give different glyphs: {0, 36} agrees, {0, 36, 68} does not.
        std::set<FT_UInt> glyphs{0};
        for (const FT_ULong row : {0x0000, 0xF000})
            for (const FT_UInt glyph : face.glyphs_in_all_maps(row + code))
                glyphs.insert(glyph);
        if (glyphs.size() > 2) return false;
    }
    return true;
}

// One for each letter from the first to the last.
bool has_plain_widths(QPDFObjectHandle font) {
    constexpr double widest = 32767;
    const std::vector<QPDFObjectHandle> widths = values_under(font, "/Widths");
    const double first = number_of(font.getKey("/FirstChar")).value_or(-1);
    // 95 widths from 32 on need 126 as /LastChar. A missing /FirstChar becomes -1 and fails, and a
    // width that is no number takes the limit itself and fails too. A font without widths passes.
    return widths.empty() ||
           (first >= 0 && number_of(font.getKey("/LastChar")) == first + widths.size() - 1 &&
            std::ranges::all_of(widths, [&](const auto& width) {
                return std::abs(number_of(width).value_or(widest)) < widest;
            }));
}

bool is_plain_font(QPDFObjectHandle font) {
    QPDFObjectHandle kind = entry_of(font, "/Subtype");
    if (is_one_of(kind, "/Type3")) return true;
    if (!is_one_of(kind, "/Type1 /MMType1 /TrueType /Type0") || !has_plain_widths(font) ||
        !font.getKey("/BaseFont").isName())
        return false;
    QPDFObjectHandle file = font_file(font);
    Bytes program;
    if (file.isStream()) append_decoded_data(program, file);
    const FontFace face(program);
    // A program that cannot be read counts like none at all. The letters then have to be found by
    // their names, and a /Type0 font with an Identity encoding, whose codes name no letters, is
    // refused.
    if (face.good()) return !is_one_of(kind, "/TrueType") || do_tables_agree(font, face);
    return is_one_of(kind, "/Type0")
               ? !is_one_of(font.getKey("/Encoding"), "/Identity-H /Identity-V")
               : has_plain_names(font);
}

}  // namespace

bool drop_unknown_entries(QPDFObjectHandle drawing) {
    QPDFObjectHandle entries = drawing.getDict();
    const bool is_picture = is_one_of(entries.getKey("/Subtype"), "/Image");
    bool has_changed = false;
    // getKeys() returns a set of its own, so removing entries does not upset the loop. has_only()
    // asks is_known() too, so what stays here also passes there.
    for (const std::string& key : entries.getKeys()) {
        if (is_known(key, is_picture ? of_pictures : of_forms)) continue;
        entries.removeKey(key);
        has_changed = true;
    }
    return has_changed;
}

std::optional<std::size_t> colour_parts(QPDFObjectHandle space, int depth) {
    constexpr int deepest = 4;
    std::vector<QPDFObjectHandle> items = items_of(space);
    // The limit ends the calls for a space that has itself as its base.
    if (items.empty() || depth > deepest) return std::nullopt;
    const std::string name = items[0].unparseResolved();
    if (name == "/Pattern") return items.size() == 1 ? 0 : colour_parts(items[1], depth + 1);
    const std::optional<std::size_t> parts = stored_channels(space);
    const auto is_plain = [&] {
        // Past this line `parts` has a value and items[1] exists. A name alone is plain only for
        // the /Device spaces.
        if (!parts || items.size() == 1) return parts && name.starts_with("/Device");
        if (name == "/ICCBased") return is_plain_profile(items[1], *parts, depth);
        if (has_word("/CalGray /CalRGB /Lab", name))
            return are_numbers(entry_of(items[1], "/WhitePoint"), 3) &&
                   number_of(entry_of(items[1], "/Gamma")).value_or(1) > 0;
        // The ink spaces have four items: [/Separation /Gold /DeviceGray f] has a name, an ink,
        // another space and a function, and is plain only when f darkens evenly.
        if (items.size() < 4) return false;
        if (name == "/Indexed") return is_plain_palette(space, depth);
        return colour_parts(items[2], depth + 1) &&
               (!is_one_of(items[2], "/DeviceGray") || darkens_evenly(items[3])) &&
               std::ranges::none_of(items_of(items[1]),
                                    [](const auto& ink) { return is_one_of(ink, "/None"); });
    };
    return is_plain() ? parts : std::nullopt;
}

bool is_plain_resource(std::string_view group, QPDFObjectHandle thing) {
    if (group == "/Font") return is_plain_font(thing);
    if (group == "/ExtGState") return is_plain_state(thing);
    if (group == "/ColorSpace") return colour_parts(thing).has_value();
    if (group == "/Shading") return is_plain_shading(thing);
    if (group != "/XObject") return !thing.isNull();
    if (!thing.isStream()) return false;
    const auto packed = read_stream(thing);
    if (!packed) return false;
    return is_one_of(thing.getDict().getKey("/Subtype"), "/Image") ? is_plain_picture(*packed)
                                                                   : is_plain_form(thing);
}

std::optional<std::size_t> PlainNames::look_at(const AskedResource& asked) {
    const std::string_view group = asked.group;
    QPDFObjectHandle thing = resource(resources_, asked.group, asked.name);
    // A name such as /DeviceRGB needs no entry in the resources: it stands for itself and is
    // judged as a space.
    if (group == "/ColorSpace" && thing.isNull())
        thing = QPDFObjectHandle::newName(name_operand(asked.name));
    // An indirect object unparses to its reference, so it is looked at once under whatever names,
    // and a later change to it does not alter the answer. The map keeps only a view of the group,
    // whose text must outlive it. A new entry starts without a value, which means refused.
    const auto [known, is_new] = known_.try_emplace({group, thing.unparse()});
    // A palette is for pictures: readers choose different colours when a number is too large.
    const bool has_palette = thing.isArray() && is_one_of(thing.getArrayItem(0), "/Indexed");
    if (is_new && group == "/ColorSpace" && !has_palette) known->second = colour_parts(thing);
    if (is_new && group != "/ColorSpace" && is_plain_resource(group, thing)) known->second = 0;
    return known->second;
}

// Readers that do not know its colours, or miss some of its data, see its end in different places.
bool PlainNames::has_plain_picture(const Operation& operation) const {
    constexpr std::size_t words = 12;  // "ID" and "EI" with the blanks around them
    const auto& entries = operation.operands;
    if (entries.empty()) return false;
    const std::string_view colours = image_entry(entries, "/ColorSpace", "/CS");
    const bool is_known =
        image_entry(entries, "/ImageMask", "/IM") == "true" ||
        (has_word("1 2 4 8", image_entry(entries, "/BitsPerComponent", "/BPC")) &&
         (has_word("/G /RGB /CMYK /DeviceGray /DeviceRGB /DeviceCMYK", colours) ||
          colours.starts_with('[') || colour_parts(resource(resources_, "/ColorSpace", colours))));
    const std::size_t size = known_image_size(entries);
    // The span runs from the last entry to the end of the operation, so it holds the words as well
    // as the data: a size of 300 allows 301 to 312 bytes. back() needs the test for no entries
    // above.
    const auto data =
        static_cast<std::size_t>(content_.data() + operation.end - entries.back().end());
    return is_known && (size == 0 || (size < data && data <= size + words));
}

bool PlainNames::takes(const Operation& operation) {
    const std::string_view name = operation.name;
    if (name == "BI") return has_plain_picture(operation);
    if (name == "q") saved_.push_back(parts_);
    if (name == "Q" && !saved_.empty()) {
        parts_ = saved_.back();
        saved_.pop_back();
    }
    // Capitals come before "a" in ASCII, so G, RG, K, CS and SCN use the second count, the pen's,
    // and their small forms the first.
    std::size_t& parts = parts_[name[0] < 'a' ? 1 : 0];
    if (has_word("g G rg RG k K", name)) parts = operation.operands.size();
    const std::optional<AskedResource> asked = asked_resource(operation);
    // After cs has chosen a space with three parts, sc with two numbers is refused.
    if (!asked) return !has_word("sc SC scn SCN", name) || operation.operands.size() == parts;
    if (asked->group == std::string_view("/Properties")) return true;
    const std::optional<std::size_t> found = look_at(*asked);
    if (found && has_word("cs CS", name)) parts = *found;
    return found.has_value();
}

}  // namespace orvan::pdfobj
