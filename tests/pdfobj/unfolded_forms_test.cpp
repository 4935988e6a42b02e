/*
 * Checks that moving the content of form XObjects into the page that draws them does not change
 * how the page looks. Each case builds a small document, renders it, unfolds its forms, puts the
 * new text into the page and renders again. The two pictures must be equal, and the flags must
 * tell which forms were left as forms because they could not or need not be unfolded.
 */
#include "pdfobj/unfolded_forms.h"

#include <gtest/gtest.h>

#include "pdfobj/content_stream.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/page_tree.h"
#include "support/pdf_builder.h"
#include "support/pdf_reading.h"

namespace orvan::pdfobj {
namespace {

std::string font(const std::string& name) {
    return "<</Type/Font/Subtype/Type1/Encoding/WinAnsiEncoding/BaseFont/" + name + ">>";
}

// The page draws its own text and then forms: /X is the one with these entries and this content, /Y
// an inner one.
Document page_with_form(const std::string& page, const std::string& entries,
                        const std::string& form) {
    // A gradient from red to blue for x from 0 to 100. The pattern matrix halves and shifts it, so
    // within the form it runs from 20 to 70.
    const std::string shading =
        "<</ShadingType 2/ColorSpace/DeviceRGB/Coords[0 0 100 0]/Extend[true true]/Function<<"
        "/FunctionType 2/N 1/Domain[0 1]/C0[1 0 0]/C1[0 0 1]>>>>";
    // The place in this list is the object number: /X is 5, /Y is 6 and the layers are 7 and 8.
    // /F1 is a different font in the page, in /X and in /Y, so text that kept the bare name would
    // change its look. /Y also ends with a Q too many and an open path, which must not reach what
    // follows. Its box covers x 0 to 44 and y 40 to 70 once its matrix is applied.
    return Document::open(share(build_pdf(
        {"<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[7 0 R 8 0 R]/D<</OFF[8 0 R]>>>>>>",
         "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 200 200]/Resources<</Font<</F1 " +
             font("Helvetica") + ">>/ExtGState<</G<</ca .5>>>>/XObject<</X 5 0 R>>>>>>",
         "<</Type/Page/Parent 2 0 R/Contents 4 0 R>>", stream_object(page),
         stream_object(form, "/Type/XObject/Subtype/Form" + entries + "/Resources<</Font<</F1 " +
                                 font("Courier-Bold") + ">>/XObject<</Y 6 0 R>>/Pattern<</P<<" +
                                 "/PatternType 2/Matrix[.5 0 0 .5 20 0]/Shading " + shading +
                                 ">>>>/ExtGState<</B<</BM/Multiply>>>>>>"),
         stream_object("BT /F1 9 Tf 5 5 Td (inner) Tj ET Q Q 0 0 m",
                       "/Type/XObject/Subtype/Form/BBox[0 0 22 30]/Matrix[2 0 0 1 0 40]"
                       "/Resources<</Font<</F1 " +
                           font("Times-Roman") + ">>>>"),
         "<</Type/OCG/Name(seen)>>", "<</Type/OCG/Name(hidden)>>"})));
}

std::string picture_of(const Document& document) {
    // pdftoppm reads a file and, without a name for its output, writes the image to standard
    // output. At 100 dpi the 200 point page is about 278 pixels wide.
    const TempFolder folder;
    write_file(folder / "a.pdf", write_document(document, {}));
    return output_of("pdftoppm", {"-r", "100", folder / "a.pdf"});
}

TEST(UnfoldForms, LeavesThePictureAsItIs) {
    const std::string text = "BT /F1 12 Tf 10 20 Td (words) Tj ET ";
    // The last text sets no font and the square no colour: both rely on the state from before the
    // form, so anything that leaks out of the form shows up in the picture.
    const std::string draws =
        "BT /F1 12 Tf 10 150 Td (own) Tj ET q .9 .1 -.1 .9 30 10 cm /X Do Q "
        "0 0 20 20 re f BT 10 100 Td (more) Tj ET";
    const struct {
        const char* what;
        std::string page;
        std::string entries;
        std::string form;
        // One entry for each time that a form is drawn, also for one within another, so "drawn
        // twice" and "one in another" have two.
        std::vector<bool> is_kept;
    } cases[] = {
        {"a font of the same name", draws, "/BBox[0 0 99 99]", text, {false}},
        {"turned and cut off", draws, "/BBox[0 0 30 99]/Matrix[0 1 -1 0 60 0]", text, {false}},
        {"leaves all open",
         draws,
         "/BBox[0 0 99 99]",
         "q q 1 0 0 rg /A BMC 5 5 9 9 re " + text + "BT 30 0 0 30 re",
         {false}},
        {"a pattern",
         draws,
         "/BBox[0 0 99 99]",
         "/Pattern cs /P scn 0 0 90 15 re f " + text,
         {false}},
        {"one in another", draws, "/BBox[0 0 99 99]", text + "/Y Do 3 3 4 4 re f", {false, false}},
        {"drawn twice", "/X Do 1 0 0 1 50 50 cm /X Do", "/BBox[0 0 99 99]", text, {false, false}},
        {"in a layer", draws, "/BBox[0 0 99 99]/OC 7 0 R", text, {false}},
        {"in a hidden layer", draws, "/BBox[0 0 99 99]/OC 8 0 R", text, {false}},
        {"a group", draws, "/BBox[0 0 99 99]/Group<</S/Transparency/I true>>", text, {false}},
        {"a group that mixes colours",
         draws,
         "/BBox[0 0 99 99]/Group<</S/Transparency/I true>>",
         "/B gs " + text,
         {true}},
        {"shines through", "/G gs " + draws, "/BBox[0 0 99 99]", text + text, {true}},
        {"no text", draws, "/BBox[0 0 99 99]", "0 0 9 9 re f", {true}},
        {"breaks off", draws, "/BBox[0 0 99 99]", text + "[ (", {true}},
    };
    for (const auto& test : cases) {
        const Document document = page_with_form(test.page, test.entries, test.form);
        // Taken before set_page_content, which changes this same document.
        const std::string before = picture_of(document);
        QPDFObjectHandle page = page_at(document, 0);
        const UnfoldedContent unfolded = unfold_forms(document, page, page_content(page).text);
        EXPECT_EQ(unfolded.is_kept, test.is_kept) << test.what;
        const bool is_listed = test.is_kept.front();
        // One former name is expected once /X is unfolded, even in the cases with two draws, and
        // none where it is kept.
        EXPECT_EQ(unfolded.former_names.size(), is_listed ? 0U : 1U) << test.what;
        set_page_content(document, page, {unfolded.text});
        // Compared inside EXPECT_TRUE because EXPECT_EQ would print both images in full when they
        // differ.
        EXPECT_TRUE(picture_of(document) == before) << test.what << unfolded.text;
    }
}

}  // namespace
}  // namespace orvan::pdfobj
