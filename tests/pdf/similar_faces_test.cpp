/*
 * Cuts pieces out of the DejaVu fonts, puts them into an empty PDF, reads them back as fonts of
 * that document and asks same_design for a face that can draw further text in the same design. The
 * fixture gives fontconfig an empty configuration, so that the fonts installed on the machine have
 * no say in the result. One test then hands fontconfig a single altered font file to show that
 * faces from there are found too.
 */
#include "pdf/similar_faces.h"

#include <fontconfig/fontconfig.h>
#include <gtest/gtest.h>

#include "base/file.h"
#include "base/fonts/dejavu.h"
#include "base/fonts/truetype.h"
#include "pdfobj/carried_font.h"
#include "pdfobj/page_painting.h"
#include "support/pdf_builder.h"
#include "support/temp_folder.h"

namespace orvan::pdf {
namespace {

class SimilarFaces : public testing::Test {
  protected:
    SimilarFaces() {
        // Fontconfig reads this variable when it loads its configuration, so it is set before a
        // test body asks for a face. A configuration without folders names no fonts.
        write_file(folder / "fonts.conf", as_bytes("<fontconfig/>"));
        ::setenv("FONTCONFIG_FILE", (folder / "fonts.conf").c_str(), 1);
    }

    // A font of a document that has no more than these letters.
    std::shared_ptr<const pdfobj::FontCodes> cut_font(ByteView program, const char* name,
                                                      const char* letters, double width = 1) {
        pdfobj::CarriedFont font(program, name, pdfobj::CarriedFont::Missing::AsBoxes, {width, 1});
        // The cut holds what has been shown before, so show() has to come ahead of cut().
        font.show(letters);
        return table.read(pdfobj::add_font(document, font.cut()));
    }

    const TempFolder folder;
    const pdfobj::Document document = pdfobj::Document::open(share(text_pdf({""})));
    pdfobj::FontTable table{[](const std::string&, char32_t) { return 0.5; }};
};

TEST_F(SimilarFaces, OfTheSameDesignAreFoundByTheirLetters) {
    // Apart from the Arabic and the Chinese case, "2" is wanted, which none of the cut fonts
    // holds, so a face must be found by the letters that are there. "F1" gives no hint by name,
    // and letters at 0.9 of their width must match no face even though the name fits.
    const struct {
        const char* what;
        std::shared_ptr<const pdfobj::FontCodes> font;
        FontFlags wanted;
        std::u32string text;
        std::string face;
    } cases[] = {
        {"under any name",
         cut_font(fonts::dejavu_serif(), "F1", "total 1"),
         {},
         U"2",
         "DejaVuSerif"},
        {"without letters to compare",
         cut_font(fonts::dejavu_sans(), "DejaVuSans", "\u0633\u0646\u062A"),
         {},
         U"\u062B",
         "DejaVuSans"},
        {"in bold",
         cut_font(fonts::dejavu_sans(), "DejaVuSans", "total"),
         {.bold = true},
         U"2",
         "DejaVuSans-Bold"},
        {"narrower letters",
         cut_font(fonts::dejavu_sans(), "DejaVuSans", "total", 0.9),
         {},
         U"2",
         "none"},
        {"letters that it lacks",
         cut_font(fonts::dejavu_sans(), "DejaVuSans", "total"),
         {},
         U"\u6F22",
         "none"},
    };
    for (const auto& test : cases) {
        const auto face = same_design(*test.font, {}, test.wanted, test.text);
        // An empty result counts as "none", which is what the last two cases expect.
        EXPECT_EQ(face ? face->name : "none", test.face) << test.what;
    }
}

// The program has no slanted faces of its own.
TEST_F(SimilarFaces, ComeFromTheComputerAsWell) {
    const auto font = cut_font(fonts::dejavu_serif(), "DejaVuSerifItalic", "total");
    const FontFlags italic{.italic = true};
    EXPECT_FALSE(same_design(*font, italic, italic, U"2"));

    const ByteView upright = fonts::dejavu_serif();
    Bytes slanted(upright.begin(), upright.end());
    const fonts::Font file(upright);
    // The flags for italic and regular are a big-endian 16-bit field 62 bytes into the OS/2 table.
    // The subtraction gives an offset into the file because the table is a view of the same
    // memory. The low byte is the second one, hence the + 1 below, and writing 1 sets italic and
    // clears regular. The outlines stay upright, so they still match the font cut from the same
    // program.
    const auto style = file.table("OS/2").bytes().data() - upright.data() + 62;
    slanted[static_cast<std::size_t>(style) + 1] = 1;  // italic, not regular
    write_file(folder / "slanted.ttf", slanted);
    const std::string path = (folder / "slanted.ttf").string();
    // A null configuration means the current one, which keeps the added file after this test.
    ASSERT_TRUE(FcConfigAppFontAddFile(nullptr, reinterpret_cast<const FcChar8*>(path.c_str())));
    const auto other = cut_font(upright, "DejaVuSerif,Italic", "total");
    const auto face = same_design(*other, italic, italic, U"2");
    ASSERT_TRUE(face);
    EXPECT_TRUE(face->is_italic);
    // No bytes were added to the copy, so the size shows that the whole file came back; only
    // is_italic tells it from the built-in upright face.
    EXPECT_EQ(face->program.size(), slanted.size());
}

}  // namespace
}  // namespace orvan::pdf
