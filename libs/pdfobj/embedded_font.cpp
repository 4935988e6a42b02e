/*
 * Turns a TrueType subset into the PDF objects of a composite font. make_font_objects settles all
 * numbers first, so that the objects can refer to each other, and then fills them from the helpers
 * for widths, descriptor and Unicode map. One tagged name goes into each object that names the
 * font. add_font adds the objects in the order in which they come, so the references hold only if
 * each gets the number that was planned for it.
 */
#include "embedded_font.h"

#include <algorithm>
#include <numeric>

#include "base/deflate.h"
#include "base/text_order.h"
#include "fonts/to_unicode.h"

namespace orvan::pdfobj {

namespace {

// Bits 1, 6 and 7 of a descriptor's /Flags, counted from 1.
constexpr std::uint32_t fixed_pitch_flag = 1;
constexpr std::uint32_t nonsymbolic_flag = 32;
constexpr std::uint32_t italic_flag = 64;

// Six letters that tell this subset from others of the same font; always the same for the same one.
std::string subset_tag(const SubsetFont& font) {
    std::uint64_t hash = 0xCBF29CE484222325;  // FNV-1a
    for (const char c : font.font_name) {
        hash = (hash ^ static_cast<std::uint8_t>(c)) * 0x100000001B3;
    }
    // The length of the program goes in too, so that two subsets under one name but with different
    // lengths get different hashes.
    hash ^= font.font_program.size();
    std::string tag;
    // Each letter takes the next five bits of the hash, from the lowest up. Values from 26 on wrap
    // around: 27 becomes 1, which is 'B'.
    for (int i = 0; i < 6; ++i)
        tag += static_cast<char>('A' + (hash >> 5 * i & 31) % 26);
    // PDF wants a subset's name to be six capital letters, a plus sign and the font's own name.
    return tag + '+';
}

// The length is that of the data as stored, so whoever packs it has to do so before. It is read
// before the data is moved away.
Stream make_stream(Dictionary dictionary, Bytes data) {
    dictionary.set("Length", data.size());
    return {std::move(dictionary), std::move(data)};
}

// In thousandths of an em: the one for most glyphs, and the others'.
std::pair<std::int64_t, Array> widths_of(const SubsetFont& font) {
    // The division drops the fraction: an advance of 1229 with 2048 units per em becomes 600.
    // units_per_em must not be zero, here and in the descriptor.
    std::vector<std::int64_t> widths;
    for (const std::uint32_t advance : font.advances)
        widths.push_back(advance * 1000 / font.metrics.units_per_em);
    // There must be at least one advance, since their count is the divisor.
    const std::int64_t mean = std::reduce(widths.begin(), widths.end()) / std::ssize(widths);
    Array others;
    // The form of /W: a glyph's number, then an array of widths from that glyph on, here always
    // with one. Glyph 3 with a width of 250 gives 3 [250]. Glyphs that are left out take /DW.
    for (std::size_t glyph = 0; glyph < widths.size(); ++glyph) {
        if (widths[glyph] == mean) continue;
        others.emplace_back(glyph);
        others.emplace_back(Array{widths[glyph]});
    }
    return {mean, std::move(others)};
}

// The name must be the one that the fonts give as /BaseFont, and `program` the number of the
// stream with the TrueType data, which is what /FontFile2 stands for.
Dictionary font_descriptor(const SubsetFont& font, const Name& name, ObjectId program) {
    const fonts::Metrics& metrics = font.metrics;
    // Keeps the sign and rounds towards zero: -430 of 2048 units becomes -209.
    const auto scaled = [&](std::int16_t value) {
        return std::int64_t{value} * 1000 / metrics.units_per_em;
    };
    Array bbox;
    for (const std::int16_t side : metrics.bbox)
        bbox.emplace_back(scaled(side));
    // Nonsymbolic is set for every subset, whatever letters it holds; the other two depend on the
    // metrics.
    const std::uint32_t flags = nonsymbolic_flag | (metrics.fixed_pitch ? fixed_pitch_flag : 0) |
                                (metrics.italic_angle != 0 ? italic_flag : 0);
    return {{"Type", Name{"FontDescriptor"}},
            {"FontName", name},
            {"Flags", flags},
            {"FontBBox", std::move(bbox)},
            {"ItalicAngle", metrics.italic_angle},
            {"Ascent", scaled(metrics.ascender)},
            {"Descent", scaled(metrics.descender)},
            {"CapHeight", scaled(metrics.cap_height)},
            {"StemV", metrics.bold ? 120 : 80},
            {"FontFile2", program}};
}

// Makes the text searchable and lets it be copied.
std::string to_unicode_program(const SubsetFont& font) {
    std::string map_name = font.font_name;
    std::ranges::replace(map_name, '-', '_');
    std::map<std::size_t, std::string> letters;
    // Glyph 0 is the one for missing characters and stands for no text. A glyph whose text is
    // empty, or is so after without_joining, gets no entry either.
    for (std::size_t glyph = 1; glyph < font.texts.size(); ++glyph) {
        std::u32string text;
        for (const char32_t character : font.texts[glyph])
            text += without_joining(character);
        if (!text.empty()) letters[glyph] = utf16_of(text);
    }
    return make_to_unicode(letters, 2, map_name);
}

}  // namespace

std::vector<std::pair<ObjectId, Value>> make_font_objects(const SubsetFont& font,
                                                          std::uint32_t first_number) {
    // With first_number 10 the program is 10 and the composite font 14. The objects must be
    // appended below in this same order, because add_font goes by their position and answers the
    // last.
    const ObjectId program{first_number}, descriptor{first_number + 1}, cid_font{first_number + 2},
        to_unicode{first_number + 3}, composite{first_number + 4};
    const Name name{subset_tag(font) + font.font_name};
    auto [width, other_widths] = widths_of(font);

    std::vector<std::pair<ObjectId, Value>> objects;
    // /Length1 is the size of the program before packing; make_stream adds the packed one as
    // /Length.
    Dictionary program_entries{{"Length1", font.font_program.size()},
                               {"Filter", Name{"FlateDecode"}}};
    objects.emplace_back(program,
                         make_stream(std::move(program_entries), deflate(font.font_program)));
    objects.emplace_back(descriptor, font_descriptor(font, name, program));
    // With an identity map from CID to glyph, the keys of /W, the codes in the text and the glyph
    // numbers of the program are all the same numbers.
    objects.emplace_back(cid_font,
                         Dictionary{{"Type", Name{"Font"}},
                                    {"Subtype", Name{"CIDFontType2"}},
                                    {"BaseFont", name},
                                    {"CIDSystemInfo", Dictionary{{"Registry", String{"Adobe"}},
                                                                 {"Ordering", String{"Identity"}},
                                                                 {"Supplement", 0}}},
                                    {"W", std::move(other_widths)},
                                    {"DW", width},
                                    {"FontDescriptor", descriptor},
                                    {"CIDToGIDMap", Name{"Identity"}}});
    // Stored without packing, hence no /Filter.
    objects.emplace_back(to_unicode, make_stream({}, to_bytes(to_unicode_program(font))));
    // Identity-H takes each two bytes of a string, the high one first, as a CID: 0x01 0x05 is
    // glyph 261.
    objects.emplace_back(composite, Dictionary{{"Type", Name{"Font"}},
                                               {"Subtype", Name{"Type0"}},
                                               {"BaseFont", name},
                                               {"Encoding", Name{"Identity-H"}},
                                               {"DescendantFonts", Array{cid_font}},
                                               {"ToUnicode", to_unicode}});
    return objects;
}

QPDFObjectHandle add_font(const Document& document, const SubsetFont& font) {
    // The highest number in use, plus one. Nothing else may add an object to the document until
    // the loop is done, or the references point to the wrong ones.
    const auto first = static_cast<std::uint32_t>(document.qpdf().getObjectCount()) + 1;
    QPDFObjectHandle added;
    // The planned id isn't handed on: add_object has to arrive at the same one by itself.
    for (const auto& [id, value] : make_font_objects(font, first))
        added = add_object(document, value);
    return added;
}

}  // namespace orvan::pdfobj
