#include "pdfobj/carried_font.h"

#include <fontconfig/fontconfig.h>
#include <gtest/gtest.h>

#include <algorithm>

#include "base/file.h"
#include "base/fonts/dejavu.h"
#include "base/fonts/outline_font.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/stream_data.h"
#include "support/pdf_builder.h"
#include "support/pdf_reading.h"

namespace orvan::pdfobj {
namespace {

// A page with these lines below each other.
Bytes page_with(const std::vector<std::string>& lines) {
    const Document document = Document::open(share(text_pdf({""})));
    CarriedFont font(fonts::dejavu_sans(), "Sans");
    std::string content = "BT /New 24 Tf 26 TL 50 700 Td ";
    for (const std::string& line : lines)
        content += font.show(line) + " Tj T* ";
    QPDFObjectHandle page = document.object({4});
    page.getKey("/Resources").getKey("/Font").replaceKey("/New", add_font(document, font.cut()));
    page.replaceKey("/Contents", new_stream(document, as_bytes(content + "ET")));
    return write_document(document);
}

TEST(CarriedFont, TextsOfAllLanguagesAreReadInTheirOrder) {
    for (const std::string line : {
             "Уговор čšž é 12,50", "Ugovor שלום, kraj",
             "שָׁלוֹם",          // with vowel points
             "السلام عليكم",  // letters that join, two of them as one
             "مُحَمَّد",
             "xe\u0301y",  // an accent of its own
         }) {
        std::string read = pages_of(page_with({line}));
        for (const std::string mark : {"\u202A", "\u202B", "\u202C"}) {  // which pdftotext adds
            for (std::size_t at; (at = read.find(mark)) != std::string::npos;)
                read.erase(at, mark.size());
        }
        EXPECT_EQ(read, line + "|");
    }
}

TEST(CarriedFont, WidthsAddUpAndPointsTakeNoRoom) {
    const CarriedFont font(fonts::dejavu_sans(), "Sans");
    EXPECT_NEAR(font.width("AVé"), font.width("A") + font.width("V") + font.width("é"), 1e-9);
    EXPECT_NEAR(font.width("שָׁלוֹם"), font.width("שלום"), 1e-9);
    EXPECT_LT(font.width("لا"), font.width("ل") + font.width("ا"));
}

// A letter that no face of the program has, as a black square, among the computer's fonts.
TEST(CarriedFont, TakesLettersFromTheComputersFonts) {
    const std::string letter = "\U00013000";
    const CarriedFont before(fonts::dejavu_sans(), "Sans", CarriedFont::Missing::AsBoxes);
    EXPECT_FALSE(before.covers(U"\U00013000"));

    const TempFolder folder;
    const Point a{0, 0}, b{1, 0}, c{1, 1}, d{0, 1};
    write_file(folder / "square.otf",
               fonts::make_font({{U'\U00013000', 1, {{a, {{a, b, b}, {b, c, c}, {c, d, d}}}}}}));
    const std::string path = (folder / "square.otf").string();
    ASSERT_TRUE(FcConfigAppFontAddFile(nullptr, reinterpret_cast<const FcChar8*>(path.c_str())));
    const Bytes file = page_with({letter});
    EXPECT_EQ(pages_of(file), letter + "|");
    write_file(folder / "a.pdf", file);
    const std::string picture =
        output_of("pdftoppm", {"-r", "72", "-gray", "-aa", "no", (folder / "a.pdf").string()});
    EXPECT_NEAR(static_cast<double>(std::ranges::count(picture.substr(15), '\0')), 24 * 24, 60);
}

}  // namespace
}  // namespace orvan::pdfobj
