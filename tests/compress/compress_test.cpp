/*
 * Runs compress on small PDF files built in memory and judges the outcome by opening it again, by
 * its size and by drawing it before and after. page_with lays out files of one page and puts four
 * objects of its own in front, so whatever a test hands over is numbered from 5. The tests rely on
 * these numbers, both in the PDF text they write and when they look into the result. Comparing
 * pictures and counting pages goes through output_of, which needs pdftoppm and qpdf on the
 * machine.
 */
#include "compress/compress.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "base/deflate.h"
#include "base/file.h"
#include "base/fonts/dejavu.h"
#include "pdfobj/fonts/font_face.h"
#include "pdfobj/full_writer.h"
#include "support/pdf_builder.h"
#include "support/temp_folder.h"

namespace orvan::compress {
namespace {

// The callback that compress asks for ignores what it is told, and no password is given; a test
// that needs one calls compress itself.
Result compressed(const Bytes& file, Level level) {
    return compress(share(file), {level}, [](std::size_t, std::size_t) {});
}

// Nothing here checks that the samples fill size times size pixels in the format that the entries
// describe. The entries are joined straight to the name of the filter, so they have to begin with
// a slash.
std::string image_object(int size, const std::string& samples, const std::string& entries) {
    const std::string side = std::to_string(size);
    return stream_object(
        std::string(as_text(deflate(as_bytes(samples)))),
        "/Subtype/Image/Width " + side + "/Height " + side + "/Filter/FlateDecode" + entries);
}

// Something like a photograph: no two pixels are quite alike.
std::string noisy_samples(int size, int channels) {
    std::string samples;
    // Starting from 1 each time, and with unsigned numbers that wrap in a defined way, the samples
    // are the same in every run.
    unsigned random = 1;
    for (int i = 0; i < size * size * channels; ++i) {
        random = random * 1103515245 + 12345;
        // The row divided by 4 gives a slow slope from top to bottom, and the generator adds 0 to
        // 23. In a picture of 600 rows the last one has 599 / 4 = 149, so no sample exceeds 172
        // and the slope never wraps within a byte.
        samples += static_cast<char>(i / (size * channels) / 4 + (random >> 16) % 24);
    }
    return samples;
}

// One page that draws object 5, and whatever objects follow.
Bytes page_with(const std::string& content, std::vector<std::string> objects,
                const std::string& catalog_entries = "") {
    // Has to be asked before the insertion below, after which objects[0] is the catalog. A font
    // dictionary begins with "<</Type/Font", where the name stands at place 7; a "/Font" further
    // back, as among the resources of a form, does not count. The list must not be empty.
    const std::string font = objects[0].find("/Font") < 10 ? "/Font<</F 5 0 R>>" : "";
    // These become objects 1 to 4, which is why they can name each other, and the first object of
    // the caller as 5, by number.
    objects.insert(objects.begin(),
                   {"<</Type/Catalog/Pages 2 0 R" + catalog_entries + ">>",
                    "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                    "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Contents 4 0 R"
                    "/Resources<</XObject<</X 5 0 R>>" +
                        font + ">>>>",
                    stream_object(content)});
    return build_pdf(objects);
}

// Takes the number that the object had in the input too: the tests count on compress keeping the
// numbers of the objects they look up.
QPDFObjectHandle object(const pdfobj::Document& document, std::uint32_t number) {
    return document.object({number, 0});
}

// Works for streams only, since it asks for the dictionary of one. The value comes back as PDF
// text, so a name keeps its slash: "/DCTDecode", but "225".
std::string entry(const pdfobj::Document& document, std::uint32_t number, const char* key) {
    return object(document, number).getDict().getKey(key).unparseResolved();
}

// The command runs inside the folder, reads in.pdf and has to leave its answer in a file called
// out. A command that fails is noted with EXPECT, as ASSERT cannot be used in a function that
// returns a value.
std::string output_of(const std::string& command, const Bytes& file) {
    const TempFolder folder;
    write_file(folder / "in.pdf", file);
    const std::string line = "cd " + folder.path().string() + " && " + command;
    EXPECT_EQ(std::system(line.c_str()), 0) << command;
    return std::string(as_text(read_file(folder / "out")));
}

// At 72 dots per inch one unit of the page is one pixel, so the page of page_with becomes 300 by
// 300 pixels. The format is not compressed, and equal pictures are equal strings.
std::string picture_of(const Bytes& file) {
    return output_of("pdftoppm -r 72 in.pdf > out", file);
}

TEST(Compress, ImagesComeDownToTheResolutionTheyAreDrawnAt) {
    const std::string photo =
        image_object(600, noisy_samples(600, 3), "/ColorSpace/DeviceRGB/BitsPerComponent 8");
    // The form draws the image larger than the page itself does: 1.5 inches.
    const std::string form = stream_object("54 0 0 54 0 0 cm /I Do",
                                           "/Subtype/Form/BBox[0 0 300 300]/Matrix[2 0 0 2 0 0]"
                                           "/Resources<</XObject<</I 6 0 R>>>>");
    const Bytes file = page_with("/X Do", {form, photo});
    // The matrix of the form doubles the 54 units to 108, which is 1.5 inches. Hence 225 pixels
    // stand for 150 per inch at Medium, and 150 pixels for 100 per inch at Strong.
    for (const auto& [level, side] : {std::pair{Level::Medium, "225"}, {Level::Strong, "150"}}) {
        const Result result = compressed(file, level);
        EXPECT_EQ(result.images_recompressed, 1u);
        EXPECT_LT(result.file->size(), file.size() / 5);
        const pdfobj::Document document = pdfobj::Document::open(result.file);
        EXPECT_EQ(entry(document, 6, "/Width"), side);
        EXPECT_EQ(entry(document, 6, "/Height"), side);
        EXPECT_EQ(entry(document, 6, "/Filter"), "/DCTDecode");
    }
    // Light does not touch the resolution, however small the image is drawn.
    const pdfobj::Document light = pdfobj::Document::open(compressed(file, Level::Light).file);
    EXPECT_EQ(entry(light, 6, "/Width"), "600");
}

// Images whose exact samples matter keep them.
TEST(Compress, LeavesImagesAloneThatWouldChange) {
    // The images below are drawn 20 units wide, where 300 pixels are over 1000 per inch.
    // Resolution alone would therefore always be a reason to shrink them, and what keeps them must
    // be the property under test.
    const std::string rgb = "/ColorSpace/DeviceRGB/BitsPerComponent 8";
    const std::string grey = "/ColorSpace/DeviceGray/BitsPerComponent 8";
    const std::string photo = noisy_samples(300, 3);
    const std::string mask = image_object(300, noisy_samples(300, 1), grey);
    // The image becomes object 5, whose width is compared with kept_size; what names the case when
    // it fails.
    struct Case {
        const char* what;
        std::string image;
        std::string kept_size;  // of object 6, the soft mask
    };
    const Case cases[] = {
        {"colour key", image_object(300, photo, rgb + "/Mask[0 9 0 9 0 9]"), "300"},
        {"colours multiplied by their opacity", image_object(300, photo, rgb + "/SMask 7 0 R"),
         "300"},
        {"Lab",
         image_object(300, photo, "/ColorSpace[/Lab<</WhitePoint[1 1 1]>>]/BitsPerComponent 8"),
         "300"},
    };
    for (const Case& c : cases) {
        // Object 6 is a plain soft mask and object 7 one with /Matte, which says that the colours
        // were already multiplied by the opacity. Only the second case refers to object 7.
        const Bytes file = page_with(
            "20 0 0 20 0 0 cm /X Do",
            {c.image, mask, image_object(300, noisy_samples(300, 1), grey + "/Matte[0 0 0]")});
        const Result result = compressed(file, Level::Strong);
        const pdfobj::Document document = pdfobj::Document::open(result.file);
        EXPECT_EQ(entry(document, 5, "/Width"), c.kept_size) << c.what;
        EXPECT_EQ(result.images_recompressed, 0u) << c.what;
    }

    // The counterpart: a soft mask without /Matte does not protect the image. At 100 pixels per
    // inch, 20 units need 20 / 72 * 100 = 27.8 pixels, hence 28, while the mask keeps its 300.
    const Bytes file =
        page_with("20 0 0 20 0 0 cm /X Do", {image_object(300, photo, rgb + "/SMask 6 0 R"), mask});
    const pdfobj::Document document = pdfobj::Document::open(compressed(file, Level::Strong).file);
    EXPECT_EQ(entry(document, 5, "/Width"), "28");
    EXPECT_EQ(entry(document, 6, "/Width"), "300");
}

TEST(Compress, BilevelImagesKeepEveryPixel) {
    // Rings all over: shapes as in a drawing, where fax compression is at its best.
    std::string rows;
    // Eight pixels go into a byte, the leftmost in the highest bit, so a row takes 100 bytes. A
    // bit is set where the squared distance from (310, 290), divided by 9000, is a multiple of 4:
    // in a disc of radius 94, then in a ring from about 190 to 212, and so on.
    for (int y = 0; y < 800; ++y) {
        for (int x = 0; x < 800; x += 8) {
            int byte = 0;
            for (int bit = 0; bit < 8; ++bit) {
                const int dx = x + bit - 310, dy = y - 290;
                byte = byte * 2 + ((dx * dx + dy * dy) / 9000 % 4 == 0);
            }
            rows += static_cast<char>(byte);
        }
    }
    // The same bits as grey, as a stencil, as an inverted stencil and with a palette of two
    // colours. Each gives 0 and 1 another meaning, which has to survive the change of filter; the
    // filter's name alone would not show black and white swapped, but the pictures do.
    for (const char* entries :
         {"/ColorSpace/DeviceGray/BitsPerComponent 1", "/ImageMask true",
          "/ImageMask true/Decode[1 0]",
          "/ColorSpace[/Indexed/DeviceRGB 1<FF0000000080>]/BitsPerComponent 1"}) {
        const Bytes file =
            page_with("250 0 0 250 9 9 cm /X Do", {image_object(800, rows, entries)});
        const Result result = compressed(file, Level::Medium);
        const pdfobj::Document document = pdfobj::Document::open(result.file);
        EXPECT_EQ(entry(document, 5, "/Filter"), "/CCITTFaxDecode") << entries;
        EXPECT_EQ(picture_of(*result.file), picture_of(file)) << entries;
    }
}

TEST(Compress, EqualStreamsBecomeOneAndLostObjectsGo) {
    const std::string image =
        image_object(100, noisy_samples(100, 1), "/ColorSpace/DeviceGray/BitsPerComponent 8");
    // The second cm works in space already scaled by 90, so it moves B by 90 units up and to the
    // right. The two images do not overlap, and losing either one shows in the picture.
    const std::string form = stream_object("90 0 0 90 0 0 cm /A Do 1 0 0 1 1 1 cm /B Do",
                                           "/Subtype/Form/BBox[0 0 300 300]"
                                           "/Resources<</XObject<</A 6 0 R/B 7 0 R>>>>");
    // The images are objects 6, 7 and 8. The form uses 6 and 7, which must become one; nothing
    // refers to 8, which must go.
    const Bytes file = page_with("/X Do", {form, image, image, image});
    const Result result = compressed(file, Level::Light);
    const pdfobj::Document document = pdfobj::Document::open(result.file);
    int images = 0;
    for (QPDFObjectHandle found : document.qpdf().getAllObjects()) {
        images += found.isStream() && found.getDict().getKey("/Subtype").isNameAndEquals("/Image");
    }
    EXPECT_EQ(images, 1);
    EXPECT_EQ(picture_of(*result.file), picture_of(file));
}

// The first standard for archives allows plain objects only.
TEST(Compress, ArchiveFilesStayWhatTheySayTheyAre) {
    // The claim counts as an element and as an attribute. Another part of the standard, or the
    // words "Part 1" in a title, must not hold the packing back.
    const std::pair<const char*, bool> cases[] = {{"<pdfaid:part>1</pdfaid:part>", false},
                                                  {"<rdf:Description pdfaid:part=\"1\">", false},
                                                  {"<pdfaid:part>2</pdfaid:part>", true},
                                                  {"<dc:title>Part 1</dc:title>", true}};
    for (const auto& [claim, is_packed] : cases) {
        // The 20,000 spaces give every case something to save, so that a smaller file is expected
        // even where object streams are not allowed.
        const Bytes file = page_with("",
                                     {stream_object(std::string(20'000, ' ')),
                                      stream_object(claim, "/Type/Metadata/Subtype/XML")},
                                     "/Other 5 0 R/Metadata 6 0 R");
        const Result result = compressed(file, Level::Light);
        EXPECT_LT(result.file->size(), file.size());
        // The dictionary of an object stream is itself plain text in the file, so a search through
        // the raw bytes finds it.
        EXPECT_EQ(as_text(*result.file).find("/ObjStm") != std::string_view::npos, is_packed)
            << claim;
    }
}

TEST(Compress, ReturnsWhatCannotGetSmaller) {
    const SharedBytes once = compressed(text_pdf({"Hello"}), Level::Medium).file;
    // The first pass has already saved what it can at this level, so the second has nothing to
    // gain and must hand back its input.
    const Result again = compress(once, {Level::Medium}, [](std::size_t, std::size_t) {});
    EXPECT_EQ(again.file, once);
}

// QPDF tells what it could not read in the words of its warnings only: this notices when a new
// version says it differently.
TEST(Compress, LeavesFilesAloneWhoseObjectsCannotBeRead) {
    const auto file_with = [](const std::string& object) {
        return page_with("/X Do", {stream_object(std::string(20'000, ' ')), object},
                         "/Other 6 0 R");
    };
    const auto is_left_alone = [](const Bytes& file) {
        return *compressed(file, Level::Medium).file == file;
    };
    // Shows that the file does shrink when object 6 is sound. Without this, the checks below would
    // also pass if such files were never compressed.
    EXPECT_FALSE(is_left_alone(file_with("<</A 1>>")));
    // In turn: an unknown word, a key that is no name, a key without a value, a run of stray
    // closing brackets, and arrays nested 600 deep.
    for (const std::string& broken :
         {std::string("[1 unknown]"), std::string("<</A 1 (no key) 2>>"), std::string("<</A 1/B>>"),
          std::string("[ ) ) ) ) ) ) ) ) ) ) ) ) ) ) ) ) ) ]"),
          std::string(600, '[') + std::string(600, ']')}) {
        EXPECT_TRUE(is_left_alone(file_with(broken))) << broken.substr(0, 40);
    }
}

TEST(Compress, KeepsTheProtection) {
    const pdfobj::Document open = pdfobj::Document::open(share(text_pdf({"One", "Two", "Three"})));
    const auto protection = pdfobj::Protection::create("user", "owner", {});
    const SharedBytes file = share(pdfobj::write_document(open, {.protection = &protection}));
    // Only the user's password is given here, yet the owner's must still open the result below:
    // both have to be carried over.
    const Result result = compress(file, {Level::Medium, "user"}, [](std::size_t, std::size_t) {});
    EXPECT_LT(result.file->size(), file->size());
    EXPECT_THROW(pdfobj::Document::open(result.file), pdfobj::PdfError);
    EXPECT_TRUE(pdfobj::Document::open(result.file, {.password = "owner"}).encrypted());
}

// A whole font file of which the page shows three letters.
std::vector<std::string> whole_font() {
    const ByteView font = fonts::dejavu_sans();
    return {
        "<</Type/Font/Subtype/Type0/BaseFont/Sans/Encoding/Identity-H"
        "/DescendantFonts[6 0 R]/ToUnicode 9 0 R>>",
        "<</Type/Font/Subtype/CIDFontType2/BaseFont/Sans/CIDSystemInfo<</Registry(Adobe)"
        "/Ordering(Identity)/Supplement 0>>/FontDescriptor 7 0 R/DW 600>>",
        "<</Type/FontDescriptor/FontName/Sans/Flags 32/FontBBox[0 0 1000 1000]/ItalicAngle 0"
        "/Ascent 900/Descent -200/CapHeight 700/StemV 80/FontFile2 8 0 R>>",
        stream_object(std::string(as_text(deflate(font))), "/Filter/FlateDecode"),
        // On one line, as some programs write it.
        stream_object("begincmap /CMapName /X def 1 begincodespacerange <0000><FFFF> "
                      "endcodespacerange 1 beginbfrange <0001><00FF><001E> endbfrange endcmap")};
}

std::string letters_of_font() {
    const pdfobj::FontFace font(fonts::dejavu_sans());
    std::string hex = "<";
    for (const char32_t letter : U"Žđo") {
        // The loop also meets the zero that ends the literal.
        if (letter == 0) continue;
        const FT_UInt glyph = font.glyph_by_character(letter);
        const std::uint8_t bytes[] = {static_cast<std::uint8_t>(glyph >> 8),
                                      static_cast<std::uint8_t>(glyph)};
        hex += hex_upper(bytes);
    }
    return hex + ">";
}

TEST(Compress, CutsFontsToTheGlyphsInUse) {
    const Bytes file =
        page_with("BT /F 80 Tf 9 99 Td " + letters_of_font() + " Tj ET", whole_font());
    const Result result = compressed(file, Level::Medium);
    EXPECT_EQ(result.fonts_reduced, 1u);
    EXPECT_LT(result.file->size(), 20'000u);
    EXPECT_EQ(picture_of(*result.file), picture_of(file));

    const pdfobj::Document document = pdfobj::Document::open(result.file);
    const auto map = object(document, 9).getStreamData();
    const std::string text(as_text(ByteView(map->getBuffer(), map->getSize())));
    // Only codes in use remain in the map: 52 + 1D = 6F and D3 + 1D = F0. The range ended at FF,
    // and a glyph beyond it has no entry, so three letters leave two lines.
    for (const char* part : {"begincmap", "begincodespacerange\n<0000> <FFFF>",
                             "2 beginbfchar\n<0052> <006F>\n<00D3> <00F0>\nendbfchar"})
        EXPECT_NE(text.find(part), std::string::npos) << text;
}

// The same with single-byte codes, which lead to glyphs through the font's character maps.
TEST(Compress, CutsFontsWithSingleByteCodes) {
    std::vector<std::string> objects = whole_font();
    objects[0] =
        "<</Type/Font/Subtype/TrueType/BaseFont/Sans/Encoding/WinAnsiEncoding"
        "/FontDescriptor 7 0 R>>";
    // The PDF escapes are octal: \351 is byte E9, an accented e, and \226 is byte 96, a dash whose
    // Unicode number is 2013. The code is thus not always the character, and the encoding has to
    // be followed to find the glyph.
    const Bytes file = page_with("BT /F 40 Tf 9 99 Td (W\\351\\226'`) Tj ET", objects);
    const Result result = compressed(file, Level::Medium);
    EXPECT_EQ(result.fonts_reduced, 1u);
    EXPECT_LT(result.file->size(), 20'000u);
    EXPECT_EQ(picture_of(*result.file), picture_of(file));
}

TEST(Compress, FontsForNewTextStayWhole) {
    // The form's default resources name the font, so text typed into a field later may need
    // letters that the page does not show.
    const Bytes file = page_with("BT /F 80 Tf 9 99 Td " + letters_of_font() + " Tj ET",
                                 whole_font(), "/AcroForm<</Fields[]/DR<</Font<</F 5 0 R>>>>>>");
    EXPECT_EQ(compressed(file, Level::Medium).fonts_reduced, 0u);
}

// Things that are part of themselves, and a page whose text breaks off, so that all its resources
// count as used.
TEST(Compress, ComesToAnEnd) {
    const std::string pattern =
        stream_object("0 0 5 5 re f",
                      "/PatternType 1/PaintType 1/TilingType 1/BBox[0 0 9 9]/XStep 9/YStep 9"
                      "/Resources<</Pattern<</P 5 0 R>>>>");
    // Without resources of its own, X can only be looked up in those of the page, where it is this
    // object again. Drawing itself twice, it would double the work at each level if nothing
    // stopped the descent.
    const std::string plain_pattern =
        stream_object("/X Do /X Do", "/PatternType 1/Subtype/Form/BBox[0 0 9 9]");
    const std::string font =
        "<</Type/Font/Subtype/Type3/FontBBox[0 0 1 1]/FontMatrix[1 0 0 1 0 0]/CharProcs<<>>"
        "/Encoding<</Differences[]>>/FirstChar 0/LastChar 0/Widths[0]"
        "/Resources<</Font<</F 5 0 R>>>>>>";
    // Nothing is expected of the results: the test passes if each call returns and throws nothing.
    for (const std::string& object : {pattern, plain_pattern, font}) {
        for (const char* content : {"/X Do", "/X Do BT /F 9 Tf (breaks off"})
            compressed(page_with(content, {object}), Level::Medium);
    }
}

// The object that the catalog names last stands in a wrong place. Looking for it finds a second
// page tree, which counts in some releases of QPDF for whoever has not read the first.
TEST(Compress, KeepsThePagesOfAFileThatHasOthersEachTime) {
    // Closes object 6 early and writes a second object 2 behind it, with two pages, that the
    // file's table of objects does not know.
    const std::string second = "null\nendobj\n2 0 obj\n<</Type/Pages/Kids[3 0 R 3 0 R]/Count 2>>";
    const Bytes file = page_with("/X Do", {"(a wrong place)", second}, "/Zed 5 0 R");
    std::string text(as_text(file));
    // The new number is as long as the old, so all offsets stay right, but the table now leads to
    // an object 7 where 5 should be.
    text.replace(text.find("5 0 obj"), 1, "7");
    EXPECT_EQ(output_of("qpdf --show-npages in.pdf > out",
                        *compressed(to_bytes(text), Level::Medium).file),
              "1\n");
}

}  // namespace
}  // namespace orvan::compress
