/*
 * Checks fonts that are carried along in a PDF with no more than the letters used. A CarriedFont
 * turns text into codes or strings and remembers the letters, and cut() or embed() then makes the
 * smaller font from them. Results are judged from outside: text is extracted from finished pages,
 * glyphs are rendered with FreeType, and one page is turned into pixels. The remaining tests try
 * damaged font files and letters that come from fontconfig.
 */
#include "pdfobj/carried_font.h"

#include <fontconfig/fontconfig.h>
#include <gtest/gtest.h>

#include <algorithm>

#include "base/file.h"
#include "base/fonts/dejavu.h"
#include "base/fonts/outline_font.h"
#include "pdfobj/fonts/font_face.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/stream_data.h"
#include "support/pdf_builder.h"
#include "support/pdf_reading.h"

namespace orvan::pdfobj {
namespace {

// A page with this line.
Bytes page_with(const std::string& line) {
    const Document document = Document::open(share(text_pdf({""})));
    CarriedFont font(fonts::dejavu_sans(), "Sans");
    QPDFObjectHandle page = document.object({4});
    // The page can refer to the font before its program exists; embed() fills it in later.
    page.getKey("/Resources").getKey("/Font").replaceKey("/New", font.object(document));
    page.replaceKey("/Contents", new_stream(document, as_bytes("BT /New 24 Tf 50 700 Td " +
                                                               font.show(line) + " Tj ET")));
    // This has to follow show(), because the embedded program is cut to the letters shown until
    // then.
    font.embed(document);
    return write_document(document);
}

// What the pixels of a character add up to, 200 of them to the em, with their place and the
// advance.
std::vector<double> picture_of(const FontFace& face, std::uint32_t glyph) {
    FT_Set_Pixel_Sizes(face.get(), 200, 200);
    // Hinting is off so that the outlines alone are compared. A glyph that fails to load gives an
    // empty list, which differs in size from any picture.
    if (FT_Load_Glyph(face.get(), glyph, FT_LOAD_RENDER | FT_LOAD_NO_HINTING) != 0) return {};
    const FT_GlyphSlot slot = face.get()->glyph;
    double ink = 0;
    for (unsigned i = 0; i < slot->bitmap.rows * static_cast<unsigned>(slot->bitmap.pitch); ++i)
        ink += slot->bitmap.buffer[i] / 255.0;
    // FreeType gives the advance in 64ths of a pixel.
    return {ink, 1.0 * slot->bitmap_left, 1.0 * slot->bitmap_top, slot->advance.x / 64.0};
}

TEST(CarriedFont, TextsOfAllLanguagesAreReadInTheirOrder) {
    for (const std::string line : {
             "Уговор čšž é 12,50", "Ugovor שלום, kraj",
             "שָׁלוֹם",          // with vowel points
             "السلام عليكم",  // letters that join, two of them as one
             "مُحَمَّد",
             "xe\u0301y",  // an accent of its own
         }) {
        std::string read = pages_of(page_with(line));
        for (const std::string mark : {"\u202A", "\u202B", "\u202C"}) {  // which pdftotext adds
            // Searches from the start again after each removal until none is left, since a mark
            // can occur more than once in a line.
            for (std::size_t at; (at = read.find(mark)) != std::string::npos;)
                read.erase(at, mark.size());
        }
        EXPECT_EQ(read, line + "|");
    }
}

TEST(CarriedFont, WidthsAddUpAndPointsTakeNoRoom) {
    const CarriedFont font(fonts::dejavu_sans(), "Sans");
    // "AV" is a pair that fonts usually move closer together. The width must be the plain sum,
    // without such kerning.
    EXPECT_NEAR(font.width("AVé"), font.width("A") + font.width("V") + font.width("é"), 1e-9);
    EXPECT_NEAR(font.width("שָׁלוֹם"), font.width("שלום"), 1e-9);
    // Lam and alef join into one shape, which is narrower than the two letters apart.
    EXPECT_LT(font.width("لا"), font.width("ل") + font.width("ا"));
}

TEST(CarriedFont, KeepsShapesAndNothingElse) {
    const std::u32string text = U"Ђорђе Živković é ǻ 😀";  // composite letters among them
    CarriedFont font(fonts::dejavu_sans(), "Sans");
    // There is one code for each character, and the code is also the number of the glyph in the
    // cut font; the loop below relies on both.
    const std::vector<std::uint16_t> codes = font.codes(text);
    const SubsetFont cut = font.cut();
    EXPECT_LT(cut.font_program.size(), 5'000u);
    const FontFace whole(fonts::dejavu_sans());
    const FontFace part(cut.font_program);
    ASSERT_TRUE(part.good());
    for (std::size_t i = 0; i < text.size(); ++i) {
        // The whole font is asked by character and the cut one by code, as their glyph numbers
        // differ. Composite letters only look the same if the parts they are built from were taken
        // along.
        const std::vector<double> wanted = picture_of(whole, whole.glyph_by_character(text[i]));
        const std::vector<double> found = picture_of(part, codes[i]);
        ASSERT_EQ(found.size(), wanted.size());
        // The tolerance grows with the value: ink of 5000 may differ by 11, an offset of 10 by
        // about 1.
        for (std::size_t k = 0; k < wanted.size(); ++k)
            EXPECT_NEAR(found[k], wanted[k], 1 + wanted[k] / 500) << +text[i];
        EXPECT_EQ(part.glyph_by_character(text[i]), codes[i]);
    }
}

// Signatures take any font file.
TEST(CarriedFont, SurvivesDamagedFonts) {
    // A font cut down to two letters is small enough to damage at every byte, with four attempts
    // for each.
    CarriedFont font(fonts::dejavu_sans(), "Sans");
    font.show("éđ");
    const Bytes small = font.cut().font_program;
    const auto try_to_use = [](ByteView file) {
        // A FontError is an accepted answer to a damaged file. Another exception, a crash or an
        // overgrown result fails the test. The "ž" is not in the small font, so a missing letter
        // is tried as well.
        try {
            CarriedFont damaged(file, "Damaged", CarriedFont::Missing::AsBoxes);
            damaged.show("éđž");
            EXPECT_LT(damaged.cut().font_program.size(), 10'000u);
        } catch (const fonts::FontError&) {
        }
    };
    for (std::size_t i = 0; i < small.size(); ++i) {
        try_to_use(ByteView(small).first(i));
        // Flips the lowest bit, the highest bit and then all bits, for small changes, large ones
        // and changes of sign.
        for (const std::uint8_t bits : {0x01, 0x80, 0xFF}) {
            Bytes flipped = small;
            flipped[i] ^= bits;
            try_to_use(flipped);
        }
    }
}

// A letter that no face of the program has, as a black square, among the computer's fonts.
TEST(CarriedFont, TakesLettersFromTheComputersFonts) {
    const std::string letter = "\U0001F0D0";  // that no font has: it is no character yet
    const CarriedFont before(fonts::dejavu_sans(), "Sans", CarriedFont::Missing::AsBoxes);
    // Without this, the test could pass with a glyph that was there before the square is added.
    EXPECT_FALSE(before.covers(U"\U0001F0D0"));

    const TempFolder folder;
    const fonts::GlyphOutline square({{{0, 0}, {1000, 0}, {1000, 1000}, {0, 1000}}});
    write_file(folder / "square.otf", fonts::make_font({{U'\U0001F0D0', {1000, square}}}));
    const std::string path = (folder / "square.otf").string();
    ASSERT_TRUE(FcConfigAppFontAddFile(nullptr, reinterpret_cast<const FcChar8*>(path.c_str())));
    const Bytes file = page_with(letter);
    EXPECT_EQ(pages_of(file), letter + "|");
    write_file(folder / "a.pdf", file);
    // At 72 dots per inch a pixel is a point, so a square of one em at size 24 covers 24 by 24
    // pixels. Without smoothing its edges leave no grey.
    const std::string picture =
        output_of("pdftoppm", {"-r", "72", "-gray", "-aa", "no", (folder / "a.pdf").string()});
    // The first 15 bytes are the header of the grey picture, as in "P5", "612 792" and "255" with
    // their line breaks. Of the 576 black pixels expected, 60 may be off, roughly a row and a
    // column on the edges.
    EXPECT_NEAR(static_cast<double>(std::ranges::count(picture.substr(15), '\0')), 24 * 24, 60);
}

}  // namespace
}  // namespace orvan::pdfobj
