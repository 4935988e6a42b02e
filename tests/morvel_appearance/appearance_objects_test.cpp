/*
 * Turns a finished drawing into numbered PDF objects, puts them into a small hand-written file and
 * lets outside programs say what they see there. The first test reads text and word boxes back at
 * four page rotations, the second follows an image and its mask from the object list into the
 * file. Both go through one page builder, which relies on the drawing's objects continuing its own
 * numbering, and through one helper that collects a program's output. The machine needs pdftotext,
 * pdfimages and qpdf on its path.
 */
#include "morvel/appearance/appearance_objects.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <regex>

#include "base/file.h"
#include "base/fonts/dejavu.h"
#include "build_paths.h"
#include "support/pdf_builder.h"
#include "support/temp_folder.h"

namespace morvel {
namespace {

using orvan::as_text;

// A square page whose middle carries the drawing in a signature field, shown with this rotation.
Bytes page_with(const Appearance& appearance, int quarter_turns) {
    // Object n stands at index n - 1. The page and the field are objects 3 and 4; their places are
    // held empty here so that the drawing's objects can follow from number 5.
    std::vector<std::string> objects{"<</Type/Catalog/Pages 2 0 R>>",
                                     "<</Type/Pages/Count 1/Kids[3 0 R]>>", "", ""};
    const AppearanceObjects drawn = make_appearance_objects(appearance, 5);
    for (const auto& [id, value] : drawn.objects) {
        // The file is built from the position in the list alone, so a gap or another order in the
        // drawing's numbers would make its references point at the wrong objects.
        EXPECT_EQ(id.number, objects.size() + 1);
        Bytes text;
        write_pdf_object(text, value);
        objects.emplace_back(as_text(text));
    }
    // The field is centred on (200, 200), the middle of the 400 by 400 page, so its edges keep
    // their distance from the middle at every quarter turn. A box of 240 by 60 gives the Rect 80
    // 170 320 230.
    const int half_width = static_cast<int>(appearance.bbox[2] / 2);
    const int half_height = static_cast<int>(appearance.bbox[3] / 2);
    const auto corner = [&](int sign) {
        return std::to_string(200 + sign * half_width) + " " +
               std::to_string(200 + sign * half_height) + " ";
    };
    objects[2] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 400]/Annots[4 0 R]/Rotate " +
                 std::to_string(quarter_turns * 90) + ">>";
    objects[3] = "<</Type/Annot/Subtype/Widget/FT/Sig/T(S)/F 132/Rect[" + corner(-1) + corner(1) +
                 "]/AP<</N " + std::to_string(drawn.form.number) + " 0 R>>>>";
    return orvan::build_pdf(objects);
}

std::string output_of(const std::string& command) {
    const orvan::TempFolder folder;
    const std::string file = (folder / "out").string();
    // A failing program is reported together with its command, and the output is still read, so
    // the caller's own checks run as well.
    EXPECT_EQ(std::system((command + " > " + file).c_str()), 0) << command;
    return std::string(as_text(orvan::read_file(file)));
}

TEST(AppearanceObjects, NamesStandUprightInTheBoxAndCanBeCopied) {
    const orvan::ByteView font = orvan::fonts::dejavu_sans();
    AppearanceText text{{{"Ђорђе Петровић"}, {"Živković-Ångström"}},
                        EmbeddedFont{std::make_shared<Bytes>(font.begin(), font.end()), "Sans"}};
    text.font_size = 10;

    const orvan::TempFolder folder;
    const std::string file = (folder / "page.pdf").string();
    for (int turns = 0; turns < 4; ++turns) {
        // On a page turned by 90 or 270 degrees the box is given as 60 by 240, so that it is seen
        // as 240 by 60 like the others.
        const bool sideways = turns % 2 == 1;
        const RectPlacement box{0, 0, sideways ? 60.0f : 240.0f, sideways ? 240.0f : 60.0f};
        const Appearance drawing = build_visible_appearance({text, box}, {}, {400, turns});
        orvan::write_file(file, page_with(drawing, turns));

        const std::string copied = output_of("pdftotext " + file + " -");
        EXPECT_TRUE(copied.starts_with("Ђорђе Петровић\nŽivković-Ångström\n")) << copied;
        const std::string boxes = output_of("pdftotext -bbox " + file + " -");
        const std::regex word("xMin=\"(.*?)\" yMin=\"(.*?)\" xMax=\"(.*?)\" yMax=\"(.*?)\"");
        int words = 0;
        for (std::sregex_iterator i(boxes.begin(), boxes.end(), word), end; i != end; ++i) {
            // Groups 1 to 4 are the left, top, right and bottom edge of a word.
            const auto side = [&](std::size_t n) { return std::stod((*i)[n]); };
            // These limits are the field as it is seen: 200 - 120, 200 - 30, 200 + 120 and 200 +
            // 30. They hold for all four turns because box and page turn together.
            EXPECT_GE(side(1), 80);
            EXPECT_GE(side(2), 170);
            EXPECT_LE(side(3), 320);
            EXPECT_LE(side(4), 230);
            // Every word here is longer than it is high, so a word lying on its side would be
            // taller than wide.
            EXPECT_GT(side(3) - side(1), side(4) - side(2)) << "not upright";
            ++words;
        }
        // Two words in the first line and one in the second, as the hyphen does not divide it. The
        // count also catches output in which the pattern finds nothing and the loop checks
        // nothing.
        EXPECT_EQ(words, 3) << boxes;
    }
}

TEST(AppearanceObjects, TransparentImageComesBehindItsMask) {
    const Bytes png = orvan::read_file(ORVAN_FIXTURES "/images/rgba-interlaced.png");
    const Appearance drawing =
        build_visible_appearance({AppearanceImage{png}, RectPlacement{0, 0, 80, 40}}, {}, {});
    const AppearanceObjects made = make_appearance_objects(drawing, 7);
    // Numbering starts at 7, so the mask is 7, the image 8 and the form that draws it 9. An object
    // comes after those it refers to.
    ASSERT_EQ(made.objects.size(), 3u);
    EXPECT_EQ(made.form.number, 9u);
    using orvan::pdfobj::Stream;
    const auto* image = made.objects[1].second.as<Stream>();
    ASSERT_TRUE(image);
    const orvan::pdfobj::Value* mask = image->dictionary.find("SMask");
    ASSERT_TRUE(mask && mask->as<orvan::pdfobj::ObjectId>());
    EXPECT_EQ(mask->as<orvan::pdfobj::ObjectId>()->number, 7u);

    const orvan::TempFolder folder;
    // The page builder makes the objects again, now from number 5, so this part does not depend on
    // the numbers above.
    orvan::write_file(folder / "a.pdf", page_with(drawing, 0));
    const std::string shown = output_of("pdfimages -list " + (folder / "a.pdf").string());
    EXPECT_NE(shown.find("smask"), std::string::npos) << shown;
    EXPECT_EQ(std::system(("qpdf --check " + (folder / "a.pdf").string() + " > /dev/null").c_str()),
              0);
}

}  // namespace
}  // namespace morvel
