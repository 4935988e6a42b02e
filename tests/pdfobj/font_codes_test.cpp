/*
 * Checks which codes FontCodes gives for a text that is to be written in a font of a document, and
 * which text it reads from a code. Each test puts a font dictionary together, adds a /ToUnicode
 * map, a font program or both as streams, and asks code_of, text or ink. The map, the names of the
 * letters, the widths and the outlines may contradict each other. The tests fix which of them is
 * believed, and where writing has to be refused though reading still gives a text.
 */
#include "pdfobj/fonts/font_codes.h"

#include <gtest/gtest.h>

#include "base/fonts/dejavu.h"
#include "base/fonts/outline_font.h"
#include "pdfobj/fonts/font_face.h"
#include "pdfobj/stream_data.h"
#include "support/pdf_builder.h"

namespace orvan::pdfobj {
namespace {

// Writes a CFF index: a count of two bytes, the size of an offset, the offsets and then the data.
// Offsets count from 1 and have one byte each, so the values together must stay below 255 bytes.
// "Adobe" and "Identity" give 0 2 1, the offsets 1 6 14 and their 13 letters.
Bytes index_of(const std::vector<Bytes>& values) {
    Bytes out{0, static_cast<std::uint8_t>(values.size()), 1, 1};
    std::uint8_t place = 1;
    for (const Bytes& value : values)
        out.push_back(place = static_cast<std::uint8_t>(place + value.size()));
    for (const Bytes& value : values)
        append(out, value);
    return out;
}

// Bare CFF data as layout programs embed it. The letter, a square of half an em, is the first
// glyph, but its number for documents (CID) is 72.
Bytes font_with_cids() {
    // An empty index is its count alone, without offsets.
    const Bytes no_subroutines{0, 0};
    // Format 0, then one CID of two bytes for each glyph after .notdef: glyph 1 has CID 72.
    const Bytes charset{0, 0, 72};
    const Bytes dictionary_choice{0, 0, 0};
    // The first glyph, .notdef, only ends. In the second 139 means 0, and 28 begins a number of
    // two bytes: 1 244 is 500 and 254 12 is -500. So it moves to the origin and draws lines of 500
    // to the right, 500 up and 500 back.
    const Bytes drawings =
        index_of({{14}, {139, 139, 21, 28, 1, 244, 28, 1, 244, 28, 254, 12, 6, 14}});
    const Bytes private_part = index_of({{139, 139, 18}});
    const Bytes names = index_of({to_bytes("F")});
    const Bytes strings = index_of({to_bytes("Adobe"), to_bytes("Identity")});
    // Makes the top dictionary for parts that begin at the given place. Each offset takes three
    // bytes whatever its value, so top(0) has the same size as the final one and can be measured
    // before the places are known.
    const auto top = [&](std::size_t at) {
        Bytes out{0xF8, 0x1B, 0xF8, 0x1C, 139, 12, 30};  // Adobe, Identity, 0
        const auto add_place = [&](std::initializer_list<std::uint8_t> key, const Bytes& part) {
            out.push_back(28);
            append_big_endian(out, at, 2);
            out.insert(out.end(), key);
            at += part.size();
        };
        // The place moves on by the size of each part, so the order of these calls must be that of
        // the parts in the loop that writes the font.
        add_place({15}, charset);
        add_place({12, 37}, dictionary_choice);
        add_place({17}, drawings);
        add_place({12, 36}, private_part);
        return index_of({out});
    };
    Bytes font{1, 0, 4, 1};
    append(font, names);
    const std::size_t begin = font.size() + top(0).size() + strings.size() + no_subroutines.size();
    for (const Bytes& part : {top(begin), strings, no_subroutines, charset, dictionary_choice,
                              drawings, private_part}) {
        append(font, part);
    }
    return font;
}

TEST(FontCodes, FindsTheLettersOfFontsThatNumberThemAnew) {
    const Document document = Document::open(share(text_pdf({""})));
    QPDFObjectHandle font = QPDFObjectHandle::parse(
        "<</Type/Font/Subtype/Type0/BaseFont/F/Encoding/Identity-H/DescendantFonts[<</Type/Font"
        "/Subtype/CIDFontType0/BaseFont/F/DW 600/FontDescriptor<<>>>>]>>");
    font.getKey("/DescendantFonts")
        .getArrayItem(0)
        .getKey("/FontDescriptor")
        .replaceKey("/FontFile3", new_stream(document, font_with_cids()));
    // Code 0x48 is 72, the CID of the square, and the map calls it "A". The program itself has
    // only two glyphs, so 72 cannot be meant as the number of a glyph.
    font.replaceKey("/ToUnicode",
                    new_stream(document, as_bytes("1 beginbfchar <0048> <0041> endbfchar")));
    const FontCodes codes(font, [](const std::string&, char32_t) { return 0.5; });
    EXPECT_EQ(codes.code_of(U"A"), 72u);
    const std::optional<Rect> ink = codes.ink(72);
    ASSERT_TRUE(ink);
    // The side of 500 units in an em of 1000 makes 0.5.
    EXPECT_EQ(ink->right, 0.5);
    EXPECT_EQ(ink->top, 0.5);
}

// Documents say "i" of the ligature "ffi" and "l" of a small capital, so that they can be found.
TEST(FontCodes, WriteALetterOnlyWithWhatTheFontCallsSo) {
    const Document document = Document::open(share(text_pdf({""})));
    const auto codes = [&](const char* differences, const char* texts) {
        QPDFObjectHandle font = QPDFObjectHandle::parse(
            std::string("<</Type/Font/Subtype/Type1/BaseFont/F/Encoding<</BaseEncoding"
                        "/WinAnsiEncoding/Differences[") +
            differences + "]>>>>");
        font.replaceKey("/ToUnicode", new_stream(document, as_bytes(texts)));
        return FontCodes(font, [](const std::string&, char32_t) { return 0.5; });
    };
    // Code 0x1E says "i" but is named f_f_i, and 0x4C says "l" but is "L" in WinAnsiEncoding. Both
    // come before the true letters of the range from 0x61, which have to win nevertheless.
    const FontCodes named =
        codes("30/f_f_i", "3 beginbfrange <1E><1E><0069> <4C><4C><006C> <61><7A><0061> endbfrange");
    EXPECT_EQ(named.code_of(U"i"), 'i');
    EXPECT_EQ(named.code_of(U"l"), 'l');
    // Read as it stands, <74006900> is U+7400 U+6900; with the bytes of each pair swapped it is
    // "ti".
    EXPECT_EQ(codes("", "1 beginbfchar <58> <74006900> endbfchar").code_of(U"ti"), 'X')
        << "with its bytes swapped, as Ghostscript writes it";
    EXPECT_EQ(codes("", "1 beginbfchar <58> <6600CF00> endbfchar").code_of(U"ffi"), 'X');
    // Here the names a, b and c contradict the texts x, y and z for every letter that the map
    // lists, and the texts are believed.
    const FontCodes with_made_up_names =
        codes("65/a/b/c", "1 beginbfrange <41><43><0078> endbfrange");
    EXPECT_EQ(with_made_up_names.code_of(U"x"), 'A');
    QPDFObjectHandle numbered =
        QPDFObjectHandle::parse("<</Type/Font/Subtype/TrueType/BaseFont/F>>");
    numbered.replaceKey(
        "/ToUnicode",
        new_stream(document, as_bytes("2 beginbfrange <41><41><0078> <61><7A><0061> endbfrange")));
    // Without names, both 0x41 and 0x78 say "x", and the first of them is taken.
    const FontCodes by_first_use(numbered, [](const std::string&, char32_t) { return 0.5; });
    EXPECT_EQ(by_first_use.code_of(U"x"), 'A');
}

// So it is with fonts that number their letters, where the program has the last word.
TEST(FontCodes, BelieveNoTextThatTheProgramOfTheFontContradicts) {
    const Document document = Document::open(share(text_pdf({""})));
    const Bytes program(fonts::dejavu_sans().begin(), fonts::dejavu_sans().end());
    const FontFace face(program);
    // With Identity-H and no map from CIDs to glyphs, the code of a letter is the number of its
    // glyph in the program.
    const auto code = [&](char32_t letter) { return face.glyph_by_character(letter); };
    QPDFObjectHandle font = QPDFObjectHandle::parse(
        "<</Type/Font/Subtype/Type0/BaseFont/F/Encoding/Identity-H/DescendantFonts[<</Type/Font"
        "/Subtype/CIDFontType2/BaseFont/F/DW 600/FontDescriptor<<>>>>]>>");
    font.getKey("/DescendantFonts")
        .getArrayItem(0)
        .getKey("/FontDescriptor")
        .replaceKey("/FontFile2", new_stream(document, program));
    std::string texts = "6 beginbfchar ";
    // The letter "c" is said to be an "e"; "A" is a Cyrillic one, which looks the same.
    for (const auto& [letter, text] :
         {std::pair(U'a', U'a'), std::pair(U'b', U'b'), std::pair(U'c', U'e'),
          std::pair(U'd', U'd'), std::pair(U'A', U'\u0410'), std::pair(U'f', U'f')}) {
        char entry[32];
        std::snprintf(entry, sizeof entry, "<%04X> <%04X> ", code(letter),
                      static_cast<unsigned>(text));
        texts += entry;
    }
    font.replaceKey("/ToUnicode", new_stream(document, as_bytes(texts + "endbfchar")));
    const FontCodes codes(font, [](const std::string&, char32_t) { return 0.5; });
    EXPECT_EQ(codes.code_of(U"b"), code('b'));
    // Only the glyph of "c" claims to be an "e", and its shape speaks against that. No code may be
    // offered for writing, though text still reads the letter as the document states it.
    EXPECT_EQ(codes.code_of(U"e"), std::nullopt);
    EXPECT_EQ(codes.code_of(U"\u0410"), code('A'));
    EXPECT_EQ(codes.text(code('c')), U"e");
}

// A maker of many documents says that its blanks are tabs. Others number all letters up to theirs.
TEST(FontCodes, WriteABlankWithTheLetterThatIsCalledATab) {
    const Document document = Document::open(share(text_pdf({""})));
    const auto codes = [&](const char* texts) {
        QPDFObjectHandle font = QPDFObjectHandle::parse(
            "<</Type/Font/Subtype/TrueType/BaseFont/F/FirstChar 33/LastChar 34/Widths[498 226]>>");
        font.replaceKey("/ToUnicode", new_stream(document, as_bytes(texts)));
        return FontCodes(font, [](const std::string&, char32_t) { return 0.5; });
    };
    // Code 0x22 is 34 and the only one that could be a blank, so its tab is read and written as
    // one. In the last check the tab is 33, and the real blank at 34 goes first.
    const FontCodes with_tab = codes("2 beginbfchar <21> <0065> <22> <0009> endbfchar");
    EXPECT_EQ(with_tab.text(34), U" ");
    EXPECT_EQ(with_tab.code_of(U" "), 34u);
    EXPECT_EQ(codes("2 beginbfchar <21> <0009> <22> <0020> endbfchar").code_of(U" "), 34u);
}

// What is read as "E" and "H" may be an "e" and an "h" to the eye, when a font has lost its names.
TEST(FontCodes, WriteNothingWhereCapitalsAreOfAllHeights) {
    // Makes a font whose letters are plain boxes, with an "E" of the given height beside an "H" of
    // 700, and asks for a code for "H". Equal heights allow it. At 450 the "E" could be a small
    // letter, so neither name can be relied on.
    const auto can_write = [](double height) {
        const auto box = [](char32_t character, double top) {
            const fonts::GlyphOutline outline({{{0, 0}, {0, top}, {400, top}, {400, 0}}});
            return fonts::LetterOutline{character, {500, outline}};
        };
        const Document document = Document::open(share(text_pdf({""})));
        QPDFObjectHandle font = QPDFObjectHandle::parse(
            "<</Type/Font/Subtype/TrueType/BaseFont/F/FontDescriptor<<>>/FirstChar 69/LastChar 72"
            "/Widths[500 500 500 500]>>");
        font.getKey("/FontDescriptor")
            .replaceKey("/FontFile2",
                        new_stream(document, fonts::make_font({box('E', height), box('H', 700)})));
        return FontCodes(font, [](const std::string&, char32_t) { return 0.5; }).code_of(U"H");
    };
    EXPECT_TRUE(can_write(700));
    EXPECT_FALSE(can_write(450));
}

// Some programs state one and the same width for all letters that the document does not use.
TEST(FontCodes, WriteNoLetterThatTheDocumentGivesNoRoom) {
    const Document document = Document::open(share(text_pdf({""})));
    const Bytes program(fonts::dejavu_sans().begin(), fonts::dejavu_sans().end());
    QPDFObjectHandle font = QPDFObjectHandle::parse(
        "<</Type/Font/Subtype/TrueType/BaseFont/F/Encoding/WinAnsiEncoding/FirstChar 0/LastChar 255"
        "/FontDescriptor<<>>>>");
    font.getKey("/FontDescriptor").replaceKey("/FontFile2", new_stream(document, program));
    // 254 of the 256 codes share the width 300, which marks them as unused, so "L" is refused
    // although the program has it. The width of "b" stands out from these and is accepted, even if
    // it is not the one in the program.
    std::vector<QPDFObjectHandle> widths(256, QPDFObjectHandle::newInteger(300));
    widths['a'] = QPDFObjectHandle::newInteger(613);
    widths['b'] = QPDFObjectHandle::newInteger(800);  // on purpose
    font.replaceKey("/Widths", QPDFObjectHandle::newArray(widths));
    const FontCodes codes(font, [](const std::string&, char32_t) { return 0.5; });
    EXPECT_EQ(codes.code_of(U"a"), 'a');
    EXPECT_EQ(codes.code_of(U"b"), 'b');
    EXPECT_EQ(codes.code_of(U"L"), std::nullopt);
}

}  // namespace
}  // namespace orvan::pdfobj
