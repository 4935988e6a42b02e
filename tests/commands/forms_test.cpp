/*
 * Checks how form fields are listed, filled, calculated, validated and reset, and how their values
 * look on the page afterwards. A test builds a PDF from strings, sends a patch to a widget by page
 * and annotation index, and reads the outcome from the listing, the saved objects, the text of the
 * pages or the ink that is drawn. Commits made through the fixture also compare the summary they
 * return with a fresh listing. Scripts that come with a form run only after a test has enabled
 * them; without that, the common number, range and sum calls still work.
 */
#include <gtest/gtest.h>

#include "support/drawn_box.h"
#include "support/open_file.h"
#include "support/pdf_builder.h"
#include "support/pdf_reading.h"

namespace orvan::commands {
namespace {

using nlohmann::json;

// The three kinds of patch: text for text fields, a tick for buttons, and option indices, not
// values, for choice fields.
json text_patch(const std::string& value) {
    return {{"kind", "text"}, {"value", value}};
}
json checked_patch(bool checked) {
    return {{"kind", "checked"}, {"checked", checked}};
}
json selection_patch(const std::vector<int>& indices) {
    return {{"kind", "selection"}, {"indices", indices}};
}

// Widget i is object i + 5 here, which the references in the tests and saved_widget() rely on.
// Objects that are no widgets therefore come last or are counted in.
class FormCommands : public OpenFile {
  protected:
    // A page with these widgets, the objects from 5 on, and an empty one.
    void open(const std::vector<std::string>& widgets, const std::string& form_entries = "",
              const std::string& page_entries = "") {
        std::string list;
        // Streams are numbered like the rest but kept out of the annotations and the fields. Other
        // helper objects, such as the parent of a radio group, do get into both lists, and the
        // listing has to cope with them.
        for (std::size_t i = 0; i < widgets.size(); ++i)
            if (!widgets[i].ends_with("endstream")) list += std::to_string(i + 5) + " 0 R ";
        open_objects("<</Fields[" + list +
                         "]/DA(/Helv 10 Tf 0 g)/DR<</Font<</Helv<</Type/Font/Subtype/Type1"
                         "/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>>>>>" +
                         form_entries + ">>",
                     list, page_entries, widgets);
    }
    void open_objects(const std::string& form, const std::string& annotations,
                      const std::string& page_entries, const std::vector<std::string>& more) {
        // Without a form the key is left out altogether, so that the document has widgets but no
        // interactive form.
        std::vector<std::string> objects = {
            "<</Type/Catalog/Pages 2 0 R" + (form.empty() ? "" : "/AcroForm" + form) + ">>",
            "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2/MediaBox[0 0 400 400]>>",
            "<</Type/Page/Parent 2 0 R/Annots[" + annotations + "]" + page_entries + ">>",
            "<</Type/Page/Parent 2 0 R>>"};
        objects.insert(objects.end(), more.begin(), more.end());
        OpenFile::open(build_pdf(objects));
    }
    // By default on the first page.
    std::string fill(const std::string& command, int widget, const json& patch, int page = 0) {
        return text(command, {{"page", page}, {"annotIndex", widget}, {"patch", patch}});
    }
    json commit(int widget, const json& patch) {
        const std::string answer = fill("commit_and_recompute", widget, patch);
        // An error comes back as a JSON string, so a test that expects an object fails on it
        // visibly.
        if (answer.starts_with("error")) return answer;
        json result = json::parse(answer);
        // Whoever shows the form after a commit uses this summary instead of asking again, so it
        // must not differ from what the listing says.
        EXPECT_EQ(result["summary"], listing());
        return result;
    }
    json listing() { return answer("list_form_fields"); }

    // One member of every row.
    std::string column(const char* key) {
        std::string all;
        const json form = listing();
        // Unlike a plain text, dump() keeps the quotes, so that a missing value, null, differs
        // from the text "null".
        for (const json& row : form["fields"])
            all += (all.empty() ? "" : " ") + row[key].dump();
        return all;
    }

    void save() {
        // Hides the inherited save() in order to run qpdf's check over each file that is saved
        // through it.
        OpenFile::save();
        output_of("qpdf", {"--check", out});
    }
    json saved_widget(int widget) {
        return saved_objects()["obj:" + std::to_string(widget + 5) + " 0 R"]["value"];
    }
};

std::string widget(const std::string& entries, int line = 0) {
    const std::string bottom = std::to_string(360 - 40 * line);
    const std::string top = std::to_string(380 - 40 * line);
    return "<</Subtype/Widget/Rect[20 " + bottom + " 220 " + top + "]" + entries + ">>";
}
// The script lands in a PDF string, where parentheses must be balanced or escaped. Most tests
// escape them.
std::string action(const std::string& key, const std::string& script) {
    return "/" + key + "<</S/JavaScript/JS(" + script + ")>>";
}

// /Tabs/R asks for rows, so the order follows the height on the page and not the list of
// annotations. The fields c and d lie on the same spot and keep the order they have there; e is
// hidden and left out.
TEST_F(FormCommands, AListingTellsWhatFieldsAreAndHold) {
    const std::string radio = "/Parent 12 0 R/AP<</N<</Off 3 0 R/";
    open({widget("/FT/Tx/T(a)/TU(Tip)/Ff 16781312/MaxLen 7/V(x)/Q 5/MK<</BG[0 0 0 .5]/BC[]>>", 3),
          widget("/FT/Btn/T(b)/Ff 65536/MK<</CA(Go)>>/A<</S/ResetForm>>", 1),
          widget("/FT/Ch/T(c)/Opt[[(a)(Apple)](b)]/V[(b)]/I[0]", 2),
          widget("/FT/Ch/T(d)/Ff 393216/Opt[(x) 5]/I[-1 2.7]", 2), widget("/FT/Tx/T(e)/F 2"),
          widget(radio + "A 3 0 R>>>>", 5), widget(radio + "B 3 0 R>>>>", 6),
          "<</T(r)/FT/Btn/Ff 32768/V/B/Kids[10 0 R 11 0 R]>>"},
         "", "/Tabs/R/Rotate 0");
    EXPECT_EQ(column("fieldName"), R"("b" "c" "d" "a" "r" "r")");
    EXPECT_EQ(column("annotIndex"), "1 2 3 0 5 6");
    EXPECT_EQ(column("tabIndex"), "0 1 2 3 4 5");
    EXPECT_EQ(column("kind"),
              R"("pushButton" "listBox" "comboBox" "text" "radioButton" "radioButton")");
    // For c the value "b" counts and not the /I that points to "a". For d, which has no value, /I
    // is all there is: -1 is raised to 0 and 2.7 cut to 2.
    EXPECT_EQ(column("selected"), "null [1] [0,2] null null null");
    EXPECT_EQ(column("checked"), "null null null null false true");
    EXPECT_EQ(column("resetButton"), "true false false false false false");
    const json rows = listing()["fields"];
    EXPECT_EQ(rows[1]["options"],
              json::parse(R"([{"label":"Apple","export":"a"},{"label":"b","export":"b"}])"));
    // One of the two options is a number, so none are reported.
    EXPECT_EQ(rows[2]["options"], nullptr);
    EXPECT_EQ(rows[2]["editableCombo"], true);
    // The flags are 16777216 for comb plus 4096 for several lines, and comb has no effect in a
    // field of several lines. The background is CMYK with half black, which makes a grey of 0.5.
    // An empty colour means none, and /Q 5 is brought down to 2.
    const json expected = json::parse(R"({"tooltip":"Tip","maxLen":7,"multiline":true,"comb":false,
        "alignment":2,"fillColor":[0.5,0.5,0.5],"borderColor":null,"fontName":"Helv",
        "fontSizePt":10.0,"textColor":[0.0,0.0,0.0],"value":"x"})");
    for (const auto& [key, value] : expected.items())
        EXPECT_EQ(rows[3][key], value) << key;
}

// Its fields were drawn in another order.
TEST_F(FormCommands, WhatIsSeenInAListIsWhatIsChosen) {
    // As programs leave it that store the label, and forget where the former option stood.
    open({widget("/FT/Ch/Ff 131072/T(a)/Opt[[(a)(A)][(b)(B)]]/V(B)/I[0]")});
    EXPECT_EQ(column("selected"), "[1]");
    // Choosing by index stores the export value "a", not the label that stood there before.
    commit(0, selection_patch({0}));
    EXPECT_EQ(column("selected") + column("value"), R"([0]"a")");
}

// /Tabs/S asks for the order of the structure tree, which is the reverse of the order on the page.
// The root names element 11 first, with "name", and then 9, whose first kid 10 holds "street"
// before its own "town". The field "untold" has no place in the tree and comes last.
TEST_F(FormCommands, ATaggedFormIsListedAsItIsRead) {
    const auto field = [](const std::string& name, const std::string& more) {
        return "<</Subtype/Widget/FT/Tx/T(" + name + ")/Rect[0 0 9 9]" + more + ">>";
    };
    const auto element = [](const std::string& parent, const std::string& kids) {
        return "<</Type/StructElem/S/Form/P " + parent + "/K" + kids + ">>";
    };
    OpenFile::open(
        build_pdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R 5 0 R 6 0 R 7 0 R]>>"
                   "/StructTreeRoot 8 0 R>>",
                   "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 400 400]>>",
                   "<</Type/Page/Parent 2 0 R/Annots[4 0 R 5 0 R 6 0 R 7 0 R]/Tabs/S>>",
                   field("untold", ""), field("town", "/StructParent 2"),
                   field("street", "/StructParent 1"), field("name", "/StructParent 0"),
                   "<</Type/StructTreeRoot/K[11 0 R 9 0 R]"
                   "/ParentTree<</Nums[0 11 0 R 1 10 0 R 2 9 0 R]>>>>",
                   element("8 0 R", "[10 0 R<</Type/OBJR/Obj 5 0 R>>]"),
                   element("9 0 R", "<</Type/OBJR/Obj 6 0 R>>"),
                   element("8 0 R", "[<</Type/OBJR/Obj 7 0 R>>]")}));
    EXPECT_EQ(column("fieldName"), R"("name" "street" "town" "untold")");
}

// The first two widgets are separate fields with the same name, so a value given to one has to
// reach the other.
TEST_F(FormCommands, ValuesReachEveryFieldOfTheNameAndEveryViewer) {
    open({widget("/FT/Tx/T(a)"), widget("/FT/Tx/T(a)", 1),
          widget("/FT/Ch/T(c)/Ff 131072/Opt[[(1)(One)][(2)(Two)]]", 2), widget("/FT/Btn/T(b)", 3),
          widget("/FT/Tx/T(secret)/Ff 8192", 4)});
    EXPECT_EQ(commit(0, text_patch("plain"))["affectedPages"], json({0}));
    // There are two options, so the index 7 is dropped and 1 remains. "2" is stored, but "Two" is
    // what the reader sees.
    commit(2, selection_patch({1, 7}));
    // The check box has no drawings that could name its state, so "Yes" is used.
    commit(3, checked_patch(true));
    commit(4, text_patch("abc"));
    EXPECT_EQ(column("value"), R"("plain" "plain" "2" "Yes" "abc")");
    save();
    EXPECT_EQ(pages_of(out), "plainplainTwo✔•••||");
    // The font of the form is WinAnsi, which has no Cyrillic and no č. The text must still be
    // drawn, and be read back as the same characters.
    commit(0, text_patch("Уговор čšž"));
    save();
    EXPECT_EQ(pages_of(out), "Уговор čšžУговор čšžTwo✔•••||");
    // The flag would ask viewers to draw the fields again. All drawings are in the file, so it is
    // not needed.
    EXPECT_FALSE(saved_objects()["obj:1 0 R"]["value"]["/AcroForm"].contains("/NeedAppearances"));
}

TEST_F(FormCommands, FillingAFieldLeavesTheLooksOfOthersAlone) {
    // Viewers that were asked to draw the fields would lose the logo.
    open({widget("/FT/Tx/T(a)"), widget("/FT/Btn/Ff 65536/T(logo)/AP<</N 7 0 R>>", 1),
          stream_object("0 0 9 9 re f", "/Type/XObject/Subtype/Form/BBox[0 0 200 20]")});
    commit(0, text_patch("filled"));
    // The button keeps the very object it had. A new drawing would have another number.
    EXPECT_EQ(saved_widget(1)["/AP"]["/N"], "7 0 R");
    EXPECT_FALSE(saved_objects()["obj:1 0 R"]["value"]["/AcroForm"].contains("/NeedAppearances"));
    EXPECT_EQ(pages_of(out), "filled||");
}

TEST_F(FormCommands, LettersStandWhereTheFieldWantsThem) {
    // Field and ink as left, top, right and bottom of a page of 400 points. The letters need a font
    // of our own, or poppler would draw them itself.
    const struct {
        // Four letters at 10 points are 22 wide. To the left they start 2 points inside the field,
        // at 102; centred between 100 and 300 they reach from 189 to 211; to the right they end at
        // 298. With /MaxLen 4 the cells are 50 wide with centres at 125, 175, 225 and 275, so the
        // ink runs from 122 to 278.
        const char* entries;
        const char* text;
        Box ink;
    } cases[] = {
        {"/Rect[100 100 300 120]/DA(/Helv 10 Tf 0 g)", "čččč", {102, 286, 124, 294}},
        {"/Rect[100 100 300 120]/DA(/Helv 10 Tf 0 g)/Q 1", "čččč", {189, 286, 211, 294}},
        {"/Rect[100 100 300 120]/DA(/Helv 10 Tf 0 g)/Q 2", "čččč", {276, 286, 298, 294}},
        {"/Rect[100 100 120 300]/DA(/Helv 10 Tf 0 g)/MK<</R 90>>", "čččč", {106, 276, 114, 298}},
        {"/Rect[100 100 300 150]/DA(/Helv 10 Tf 0 g)/Ff 4096", "č\nč", {102, 252, 107, 272}},
        {"/Rect[100 100 300 150]/DA(/Helv 10 Tf 0 g)/Ff 4096/AP<</N 6 0 R>>",
         "č\nč",
         {293, 252, 298, 272}},
        {"/Rect[100 100 300 120]/DA(/Helv 10 Tf 0 g)/Ff 16777216/MaxLen 4",
         "čččč",
         {122, 286, 278, 294}},
        {"/Rect[100 100 300 120]/DA(/Helv 20 Tf 0 g)/AP<</N 7 0 R>>", "čččč", {102, 286, 124, 294}},
        {"/Rect[100 100 300 140]/DA(/Helv 0 Tf 0 g)", "č", {103, 270, 114, 288}},
        {"/Rect[100 100 140 120]/DA(/Helv 0 Tf 0 g)", "čččččččččč", {101, 287, 139, 293}},
    };
    // A drawing that is already there brings its own box and matrix, and new text has to respect
    // them. Mirrored at 200, the ink from 102 to 107 moves to 293 to 298.
    const std::string mirrored =
        stream_object("", "/Type/XObject/Subtype/Form/BBox[0 0 200 50]/Matrix[-1 0 0 1 200 0]");
    // Halves a box of 400 by 40, so that 20 points in the drawing are 10 on the page and the ink
    // equals that of the first case.
    const std::string shrunk =
        stream_object("", "/Type/XObject/Subtype/Form/BBox[0 0 400 40]/Matrix[.5 0 0 .5 0 0]");
    for (const auto& [entries, value, expected] : cases) {
        open({std::string("<</Subtype/Widget/FT/Tx/T(a)") + entries + ">>", mirrored, shrunk});
        // Filling once before makes the second commit start from a drawing of the program itself,
        // so an offset that adds up would show.
        commit(0, text_patch("first"));
        commit(0, text_patch(value));
        save();
        const Box ink = drawn_box(out);
        // Allows 2 points on each side, as the ink depends on the font that was found and on the
        // resolution.
        for (const auto side : {&Box::left, &Box::top, &Box::right, &Box::bottom})
            EXPECT_NEAR(ink.*side, expected.*side, 2) << entries;
    }
}

// Measures the ink of the same word in a field with plenty of room and in lower ones. An accent or
// descender cut off at the edge would make it less high.
TEST_F(FormCommands, AccentsOfCapitalsAreSeen) {
    const auto height = [&](const std::string& rect, const std::string& entries,
                            const std::string& value) {
        open({"<</Subtype/Widget/FT/Tx/T(a)/DA(/Helv 24 Tf 0 g)/Rect" + rect + entries + ">>"});
        EXPECT_EQ(commit(0, text_patch(value))["shortcomings"], json::array()) << value;
        save();
        const Box ink = drawn_box(out);
        return ink.bottom - ink.top;
    };
    for (const char* name : {"\u017Darko", "\u00C4nderung", "\u0106iri\u0107"}) {
        const int whole = height("[100 100 300 180]", "", name);
        EXPECT_NEAR(height("[100 100 300 128]", "", name), whole, 1) << name;
        EXPECT_NEAR(height("[100 100 300 134]", "", name), whole, 1) << name;
        EXPECT_NEAR(height("[100 100 300 160]", "/Ff 4096", name), whole, 1) << name;
        EXPECT_NEAR(height("[100 100 380 128]", "/Ff 16777216/MaxLen 9", name), whole, 1) << name;
    }
    // All of the "g" is seen, though the field is lower than letters that can be read.
    open({"<</Subtype/Widget/FT/Tx/T(a)/DA(/Helv 11 Tf 0 g)/Rect[100 100 300 103.8]>>"});
    // The field is only 3.8 points high, so the 11 points asked for can't be used.
    commit(0, text_patch("Žig"));
    save();
    const std::string look = output_of("qpdf", {"--qdf", out, "-"});
    double size = 0;
    // "/Helv" also stands in the resources and in the field itself, so the search starts at the
    // marked text of the drawing.
    const std::size_t font = look.find("/Helv ", look.find("/Tx BMC"));
    ASSERT_EQ(std::sscanf(look.c_str() + font, "/Helv %lf Tf", &size), 1);
    EXPECT_NEAR(size, 3.3, 0.3);
}

// The form's font claims that 0x8A, which is Š in WinAnsi, is 100 wide, against 667 for the
// others. Three of them at 20 points would take 3 * 0.1 * 20 = 6 points, while letters of a normal
// width take about 40.
TEST_F(FormCommands, NoLetterIsSqueezedIntoAWrongWidth) {
    std::string widths;
    for (int code = 0; code < 256; ++code)
        widths += code == 0x8A ? "100 " : "667 ";
    open_objects(
        "<</Fields[5 0 R]/DA(/F 20 Tf 0 g)/DR<</Font<</F<</Type/Font/Subtype/TrueType/BaseFont"
        "/SomeSans/Encoding/WinAnsiEncoding/FirstChar 0/LastChar 255/Widths[" +
            widths + "]>>>>>>>>",
        "5 0 R ", "", {widget("/FT/Tx/T(a)")});
    commit(0, text_patch("ŠŠŠ"));
    save();
    const Box ink = drawn_box(out);
    EXPECT_GT(ink.right - ink.left, 30);
}

TEST_F(FormCommands, CellsShowEveryDigit) {
    // Poppler sets a blank between letters that stand apart.
    const auto shown = [&] {
        std::string text = pages_of(out);
        std::erase(text, ' ');
        return text;
    };
    // Social security numbers: 123456789 becomes 123-45-6789, which has 11 characters.
    const std::string insurance = "/AA<<" + action("F", "AFSpecial_Format\\(3\\)") + ">>";
    const std::string dollars =
        "/AA<<" + action("F", "AFNumber_Format\\(0, 0, 0, 0, '', true\\)") + ">>";
    const std::string day = "/AA<<" + action("F", "AFDate_FormatEx\\('mm/dd'\\)") + ">>";
    // One cell takes one character, so a formatted text is shown only if there are cells for it.
    // With 9 cells the hyphens go, with 11 they stay. 1,234,567 needs 9 cells where 7 are given
    // and is shown without commas, while 123,456 fits exactly. For the date even the typed text is
    // longer than the 2 cells, and the formatted one is shown without complaint.
    const struct {
        std::string entries;
        const char* value;
        const char* stored;
        const char* shown;
        const char* shortcoming;
    } cases[] = {
        {insurance + "/MaxLen 9", "123456789", "123456789", "123456789||", ""},
        {insurance + "/MaxLen 9", "123-45-6789", "123456789", "123456789||", ""},
        {insurance + "/MaxLen 11", "123456789", "123456789", "123-45-6789||", ""},
        {dollars + "/MaxLen 7", "1234567", "1234567", "1234567||", ""},
        {dollars + "/MaxLen 7", "123456", "123456", "123,456||", ""},
        {day + "/MaxLen 2", "7/4", "7/4", "07/04||", ""},
        {"/MaxLen 4", "123456789", "123456789", "123456789||",
         "This is longer than the form allows here: 9 characters instead of 4."},
        {insurance + "/MaxLen 9", "1234567890", "1234567890", "1234567890||",
         "This is longer than the form allows here: 10 characters instead of 9."},
    };
    for (const auto& [entries, value, stored, expected, shortcoming] : cases) {
        open({widget("/FT/Tx/T(a)/Ff 16777216" + entries)});
        const json answer = json::parse(text("commit_and_recompute", {{"page", 0},
                                                                      {"annotIndex", 0},
                                                                      {"patch", text_patch(value)},
                                                                      {"mustSuitFormat", true}}));
        // Too long a text is still stored and drawn in full; it is only reported.
        const json& told = answer["shortcomings"];
        EXPECT_EQ(told.empty() ? "" : told[0]["message"], shortcoming) << entries << value;
        save();
        EXPECT_EQ(column("value"), json(stored).dump());
        EXPECT_EQ(shown(), expected) << entries << value;
    }
}

// Checks what is reported although the value is stored. Text that is too wide for its size is
// first made smaller: 30 letters at 18 points pass, 200 do not. In a field of several lines the
// height counts, and eight lines don't fit into 20 points.
TEST_F(FormCommands, WhatAFieldCannotShowIsTold) {
    const std::string no_room = "The field has no room for all of this text.";
    const std::string long_text(200, 'w');
    const struct {
        const char* entries;
        std::string value;
        std::string shortcoming;
    } cases[] = {
        {"", "short", ""},
        {"/DA(/Helv 18 Tf 0 g)", std::string(30, 'w'), ""},  // smaller, rather than cut off
        {"/Rect[0 0 200 3]", "Ana", "The field is too small for letters that can be read."},
        {"", long_text, no_room},
        {"/Ff 4096", "one", ""},
        {"/Ff 4096", "1\n2\n3\n4\n5\n6\n7\n8", no_room},
        {"", "a\U000F0000b",
         "No font on this computer has these characters, so boxes show in their place: "
         "\U000F0000"},
    };
    for (const auto& [entries, value, shortcoming] : cases) {
        // The case with a /Rect of its own counts on the later of two equal keys, which makes the
        // field 3 points high.
        open({widget(std::string("/FT/Tx/T(a)") + entries)});
        const json told = commit(0, text_patch(value))["shortcomings"];
        EXPECT_EQ(told.empty() ? "" : told[0]["message"], shortcoming) << entries << value;
    }
}

TEST_F(FormCommands, UsageRightsEndWithTheFileThatTheyWereGivenTo) {
    // Built by hand because the catalog needs an entry that open() has no parameter for.
    write_file(pdf, build_pdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]>>"
                               "/Perms<</UR3 5 0 R>>>>",
                               "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 400 400]>>",
                               "<</Type/Page/Parent 2 0 R/Annots[4 0 R]>>", widget("/FT/Tx/T(a)"),
                               "<</Type/Sig/Contents<00>/ByteRange[0 1 2 3]>>"}));
    id = program.open(pdf);
    commit(0, text_patch("x"));
    // The rights are tied to a signature over the bytes of the former file, which a changed one no
    // longer matches.
    EXPECT_FALSE(saved_objects()["obj:1 0 R"]["value"].contains("/Perms"));
}

// The third argument, 1, stands for red in place of a minus sign. Both values therefore read
// "12.50", and the colour in the drawing is the only thing that tells them apart.
TEST_F(FormCommands, ALossWithoutASignIsRed) {
    open({widget("/FT/Tx/T(a)/AA<<" + action("F", "AFNumber_Format\\(2, 0, 1, 0, '', true\\)") +
                 ">>")});
    for (const auto& [value, is_red] : {std::pair("-12.5", true), std::pair("12.5", false)}) {
        commit(0, text_patch(value));
        save();
        EXPECT_EQ(pages_of(out), "12.50||");
        const std::string plain = output_of("qpdf", {"--qdf", out, "-"});
        EXPECT_EQ(plain.find("BT 1 0 0 rg") != std::string::npos, is_red) << value;
    }
}

// The value is kept by the parent, object 7, and the state by each button, so a commit has to
// touch widgets other than the one that was clicked.
TEST_F(FormCommands, AButtonOfAGroupTakesTheOthersOut) {
    const auto button = [](const std::string& state, int line) {
        return widget("/Parent 7 0 R/AS/Off/AP<</N<</" + state + " 3 0 R/Off 3 0 R>>>>", line);
    };
    open({button("one", 0), button("two", 1), "<</T(r)/FT/Btn/Ff 32768/Kids[5 0 R 6 0 R]>>"});
    commit(1, checked_patch(true));
    EXPECT_EQ(column("checked"), "false true");
    EXPECT_EQ(saved_widget(1)["/AS"], "/two");
    commit(0, checked_patch(true));
    EXPECT_EQ(saved_widget(1)["/AS"], "/Off");
    // With the last tick taken away the group has the value "Off", which both buttons report.
    commit(0, checked_patch(false));
    EXPECT_EQ(column("value"), R"("Off" "Off")");
}

// /CO gives the order of calculation, and it names the sum, object 7, twice. "12,50" is read with
// a comma, as the format of the field says, so the sum is 12.5 + 3 = 15.5. The name "none" adds
// nothing, and the mean leaves out the missing "x" instead of counting it as 0.
TEST_F(FormCommands, TotalsFollowInTheFormsOwnOrder) {
    const std::string comma = action("F", "AFNumber_Format\\(2, 3, 0, 0, '', true\\)");
    open({widget("/FT/Tx/T(a)/AA<<" + comma + ">>"), widget("/FT/Tx/T(b)/V(3)", 1),
          widget("/FT/Tx/T(sum)/AA<<" + comma +
                     action("C", "AFSimple_Calculate\\('SUM', 'a,b,none'\\)") + ">>",
                 2),
          widget("/FT/Tx/T(twice)/AA<<" +
                     action("C", "event.value = getField\\('sum'\\).value + 1") + ">>",
                 3),
          widget("/FT/Tx/T(mean)/AA<<" + action("C", "AFSimple_Calculate\\('AVG', 'a,x'\\)") + ">>",
                 4)},
         "/CO[7 0 R 8 0 R 9 0 R 7 0 R]");
    EXPECT_EQ(commit(0, text_patch("12,50"))["affectedPages"], json({0}));
    // "twice" has a script of its own rather than one of the common calls, so it stays empty as
    // long as scripts are disabled.
    EXPECT_EQ(column("value"), R"("12,50" "3" "15.5" null "12.5")");
    EXPECT_EQ(column("displayValue"), R"("12,50" null "15,50" null null)");
    EXPECT_TRUE(listing()["hasScripts"]);
    save();
    EXPECT_EQ(pages_of(out), "12,50315,5012.5||");  // the sum as it is formatted

    // Enabling scripts calculates at once, without waiting for a commit: 15.5 + 1 = 16.5.
    const json enabled = answer("set_form_scripts_enabled", {{"enabled", true}});
    EXPECT_EQ(enabled["summary"]["fields"][3]["value"], "16.5");
    EXPECT_EQ(enabled["affectedPages"], json({0}));
    EXPECT_EQ(commit(1, text_patch("4"))["summary"]["fields"][3]["value"], "17.5");
    text("set_form_scripts_enabled", {{"enabled", false}});
    // The sum is now 17.5 as well, but this value is left from the commit before: with scripts,
    // 18.5 would stand here.
    EXPECT_EQ(commit(1, text_patch("5"))["summary"]["fields"][3]["value"], "17.5");
}

// "a" is the name of a group and no field itself, so the sum takes what lies below it, a.1 and
// a.2: 4 + 3 = 7.
TEST_F(FormCommands, TotalsThatCannotBeCalculatedAreNamed) {
    open(
        {widget("/FT/Tx/T(a.1)/V(2)"), widget("/FT/Tx/T(a.2)/V(3)", 1),
         widget("/FT/Tx/T(sum)/AA<<" + action("C", "AFSimple_Calculate\\('SUM', 'a'\\)") + ">>", 2),
         widget("/FT/Tx/T(broken)/V(1)/AA<<" + action("C", "event.value = missing\\(\\)") + ">>",
                3)},
        "/CO[7 0 R 8 0 R]");
    EXPECT_EQ(commit(0, text_patch("4"))["notCalculated"], json::array()) << "never asked for";
    const json enabled = answer("set_form_scripts_enabled", {{"enabled", true}});
    // The broken field keeps its old value "1" and is named, while the sum before it is calculated
    // all the same.
    EXPECT_EQ(enabled["notCalculated"], json({"broken"}));
    EXPECT_EQ(column("value"), R"("4" "3" "7" "1")");
}

// Copied fields get new names, so the script of a copied total has to find the fields of its own
// page. The ways to name a field differ on purpose: lists with both kinds of quotes, a comment
// with an apostrophe, a name put together at run time and one passed to a function. In the third,
// a changed "a1".length would spoil the factor, which is 2 / 2 = 1.
TEST_F(FormCommands, TheTotalsOfACopyAddUpItsOwnFields) {
    const char* const scripts[] = {
        R"(AFSimple_Calculate("SUM", new Array("a1", 'a2'));)",
        R"(AFSimple_Calculate("SUM", "a1, a2");)",
        R"(AFSimple_Calculate("SUM", ["a1", "a2"]); event.value *= "a1".length / 2;)",
        "// Don't count getField(a3).\n"
        R"(event.value = this.getField( "a1" ).value + getField('a2').value;)",
        R"(event.value = 0; for (var i = 1; i < 3; i++) event.value += getField("a" + (i)).value;)",
        R"(function add(a, b) { return getField(a).value + getField(b).value; }
           event.value = add("a1", 'a2');)",
    };
    // Both ways of copying are tried, one of them inserting the document's own file into it.
    const std::pair<const char*, json> copyings[] = {
        {"insert_pages_from_file", {{"atIndex", 1}, {"path", pdf}}},
        {"duplicate_pages", {{"indices", {0}}}},
    };
    for (const char* script : scripts) {
        for (const auto& [command, arguments] : copyings) {
            SCOPED_TRACE(std::string(command) + ": " + script);
            open({widget("/FT/Tx/T(a1)/V(1)"), widget("/FT/Tx/T(a2)/V(2)", 1),
                  widget("/FT/Tx/T(total)/V(3)/AA<<" + action("C", script) + ">>", 2)},
                 "/CO[7 0 R]");
            text(command, arguments);
            text(command, arguments);
            text("set_form_scripts_enabled", {{"enabled", true}});
            // Changes one field on the first copy and one on the original. The copy has 10 + 2 =
            // 12, the original 1 + 200 = 201, and the second copy stays at 1 + 2 = 3. A script
            // that looked at a foreign page would mix these numbers.
            fill("commit_and_recompute", 0, text_patch("10"), 1);
            fill("commit_and_recompute", 1, text_patch("200"), 0);
            std::vector<std::string> totals;
            const json form = listing();
            for (const json& row : form["fields"]) {
                if (row["annotIndex"] == 2) totals.push_back(row["value"]);
            }
            EXPECT_EQ(totals, (std::vector<std::string>{"201", "12", "3"}));
        }
    }
}

// The copy of "a" is called "a_2", and the actions of the copied buttons must say so too. "other"
// is no field of the page and keeps its name.
TEST_F(FormCommands, TheButtonsOfACopyNameItsOwnFields) {
    open({widget("/FT/Tx/T(a)/V(1)"),
          widget("/FT/Btn/Ff 65536/T(clear)/A<</S/ResetForm/Fields[(a)(other)]>>", 1),
          widget("/FT/Btn/Ff 65536/T(hide)/A<</S/Hide/T(a)/H true>>", 2)});
    text("duplicate_pages", {{"indices", {0}}});
    save();
    const std::string objects = saved_objects().dump();
    // Both versions must be there, as the original buttons still mean "a". Keys are sorted in the
    // dump, so /T follows /S directly.
    for (const char* names : {R"(["u:a","u:other"])", R"(["u:a_2","u:other"])",
                              R"("/S":"/Hide","/T":"u:a")", R"("/S":"/Hide","/T":"u:a_2")"})
        EXPECT_NE(objects.find(names), std::string::npos) << names;
}

// #E4 is one byte, an ä in Latin-1, and no valid UTF-8. Taken for text, the name would no longer
// match the key of the drawing.
TEST_F(FormCommands, ATickMayHaveANameInAnyEncoding) {
    open({widget("/FT/Btn/T(m)/AS/Off/AP<</N<</M#E4nnlich 3 0 R/Off 3 0 R>>>>")});
    commit(0, checked_patch(true));
    EXPECT_EQ(column("checked"), "true");
    commit(0, checked_patch(false));
    EXPECT_EQ(column("checked"), "false");
}

// Both limits belong to the range, so 100 passes. A refused value changes nothing: no page is
// affected and the document does not count as changed.
TEST_F(FormCommands, WhatDoesNotFitIntoTheRangeIsNotStored) {
    open({widget("/FT/Tx/T(a)/AA<<" + action("V", "AFRange_Validate\\(true, 0, true, 100\\)") +
                 ">>")});
    const json refused = commit(0, text_patch("150"));
    EXPECT_EQ(refused["validationError"]["fieldName"], "a");
    EXPECT_EQ(refused["validationError"]["message"],
              "The value must be greater than or equal to 0 and less than or equal to 100.");
    EXPECT_EQ(refused["affectedPages"], json::array());
    EXPECT_EQ(text("is_document_dirty"), "false");
    EXPECT_EQ(commit(0, text_patch("100"))["validationError"], nullptr);
}

// The script sets a range only if b is "Yes", and otherwise refuses anything above 17. Picking the
// range call out of its text would give the wrong answer for half of the cases, so it is run or
// not judged at all.
TEST_F(FormCommands, ALongerValidationDecidesByItself) {
    const std::string adults_only =
        "var least = 18; if \\(getField\\('b'\\).value == 'Yes'\\) "
        "AFRange_Validate\\(true, least, false, 0\\); else if \\(event.value > 17\\) "
        "event.rc = false";
    open({widget("/FT/Tx/T(a)/AA<<" + action("V", adults_only) + ">>"),
          widget("/FT/Tx/T(b)/V(Yes)", 1)});
    const auto refusal = [&](const char* age) -> json {
        const json error = commit(0, text_patch(age))["validationError"];
        return error.is_null() ? error : error["message"];
    };
    EXPECT_EQ(refusal("7"), nullptr) << "nobody knows without the script";
    text("set_form_scripts_enabled", {{"enabled", true}});
    EXPECT_EQ(refusal("7"), "The value must be greater than or equal to 18.");
    // An empty value is accepted, or nobody could clear the field again.
    EXPECT_EQ(refusal(""), nullptr);
    commit(1, text_patch("No"));
    EXPECT_EQ(refusal("7"), nullptr);
    // event.rc = false gives no reason, so the message is a general one.
    EXPECT_EQ(refusal("30"), "The form does not take this value here.");
}

// The second argument, 2, makes the point a thousands separator. "25.000" is thus 25000 and above
// the limit of 20000, and "12.000" is stored as "12000" and shown with its point again.
TEST_F(FormCommands, TheFormatIsCheckedForThoseWhoAsk) {
    open(
        {widget("/FT/Tx/T(a)/V(7)/AA<<" + action("F", "AFNumber_Format\\(0, 2, 0, 0, '', true\\)") +
                action("V", "AFRange_Validate\\(true, 0, true, 20000\\)") + ">>")});
    const auto refusal = [&](const char* typed) {
        const json answer = json::parse(text("commit_and_recompute", {{"page", 0},
                                                                      {"annotIndex", 0},
                                                                      {"patch", text_patch(typed)},
                                                                      {"mustSuitFormat", true}}));
        return answer["validationError"].is_null() ? json() : answer["validationError"]["message"];
    };
    EXPECT_EQ(refusal("12abc"), "The value must be a number, such as 25.");
    EXPECT_EQ(refusal("25.000"),
              "The value must be greater than or equal to 0 and less than or equal to 20000.");
    EXPECT_EQ(column("value"), "\"7\"");
    EXPECT_EQ(refusal("12.000"), nullptr);
    EXPECT_EQ(column("value") + column("displayValue"), R"("12000""12.000")");
    // Without mustSuitFormat the same text is stored.
    EXPECT_EQ(commit(0, text_patch("12abc"))["validationError"], nullptr);

    open({widget("/FT/Tx/T(a)/Ff 8192")});
    // The lambda works on the document that is open now. A password is refused only on this
    // stricter way; without mustSuitFormat it is stored.
    EXPECT_EQ(refusal("secret"),
              "Anybody could read this password in the file. Leave the field empty.");
    EXPECT_EQ(refusal(""), nullptr);
}

// "b" covers b.c, which lies below it, but not bc, which merely starts alike. /Flags 1 turns the
// list round: the fields named are the ones that stay.
TEST_F(FormCommands, AButtonResetsTheFieldsThatItIsFor) {
    for (const auto& [flags, values] :
         {std::pair{"", R"(null null "3" null)"}, {"/Flags 1", R"("1" "2" null null)"}}) {
        open({widget("/FT/Tx/T(a)/V(1)"), widget("/FT/Tx/T(b.c)/V(2)", 1),
              widget("/FT/Tx/T(bc)/V(3)", 2),
              widget("/FT/Btn/Ff 65536/T(e)/A<</S/ResetForm/Fields[(a)(b)]" + std::string(flags) +
                         ">>",
                     3)});
        text("reset_form_fields", {{"page", 0}, {"annotIndex", 3}});
        EXPECT_EQ(column("value"), values);
    }
}

// Fields without a default value end up empty. The push button keeps its /V, since it holds no
// value that a reset could bring back. The check box must change its /AS along with its value, or
// the tick would not be seen.
TEST_F(FormCommands, AResetBringsDefaultValuesBack) {
    open({widget("/FT/Tx/T(a)/V(World)/DV(Hello)"), widget("/FT/Tx/T(b)/V(World)", 1),
          widget("/FT/Btn/T(c)/V/Off/DV/On/AS/Off/AP<</N<</On 3 0 R>>>>", 2),
          widget("/FT/Ch/T(d)/V(x)/I[0]/Opt[(x)]", 3), widget("/FT/Btn/Ff 65536/T(e)/V(k)", 4)},
         "/XFA[]");
    EXPECT_EQ(answer("reset_form_fields")["affectedPages"], json({0}));
    EXPECT_EQ(column("value"), R"("Hello" null "On" null "k")");
    EXPECT_EQ(saved_widget(2)["/AS"], "/On");
    // Once the fields have changed, XFA data would no longer agree with them.
    EXPECT_FALSE(saved_objects()["obj:1 0 R"]["value"]["/AcroForm"].contains("/XFA"));
}

// The second widget has no name, and the third annotation is a note whose /T is its title and not
// the name of a field.
TEST_F(FormCommands, RefusalsLeaveTheDocumentAsItWas) {
    open({widget("/FT/Tx/T(a)"), widget("/FT/Tx", 1), "<</Subtype/Text/T(Ana)/Rect[0 0 9 9]>>"});
    const struct {
        int widget;
        json patch;
        int page;
        const char* refusal;
    } cases[] = {
        {3, text_patch("x"), 0, "Form field not found on the page."},
        {0, text_patch("x"), 5, "Page index 5 is out of range."},
        {1, text_patch("x"), 0, "The widget is not part of a form field."},
        {2, text_patch("x"), 0, "The widget is not part of a form field."},
        {0, selection_patch({0}), 0, "The field has no options."},
    };
    for (const auto& [index, patch, page, refusal] : cases) {
        // Both commands that store a value have to refuse alike.
        for (const char* command : {"set_form_field_value", "commit_and_recompute"})
            EXPECT_EQ(fill(command, index, patch, page), std::string("error: ") + refusal);
    }
    EXPECT_EQ(text("is_document_dirty"), "false");
    // Now without a form: the listing is simply empty, but a reset is an error.
    open_objects("", "5 0 R", "", {widget("/FT/Tx/T(a)")});
    EXPECT_EQ(column("value"), "");
    EXPECT_EQ(text("reset_form_fields"), "error: The document has no interactive form.");
}

// The form is described by XFA, and the catalog asks for it to be rendered from there. It can
// still be listed, so that the reader is told what it is.
TEST_F(FormCommands, AFormInALanguageOfItsOwnIsNotFilled) {
    write_file(pdf, build_pdf({"<</Type/Catalog/Pages 2 0 R/NeedsRendering true/AcroForm<<"
                               "/Fields[4 0 R]/XFA[(a) 5 0 R]>>>>",
                               "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 400 400]>>",
                               "<</Type/Page/Parent 2 0 R/Annots[4 0 R]>>", widget("/FT/Tx/T(a)"),
                               stream_object("<a/>")}));
    id = program.open(pdf);
    EXPECT_TRUE(listing()["isXfa"]);
    const std::string refusal = "error: XFA forms can't be filled.";
    EXPECT_EQ(fill("set_form_field_value", 0, text_patch("x")), refusal);
    EXPECT_EQ(fill("commit_and_recompute", 0, text_patch("x")), refusal);
    EXPECT_EQ(text("reset_form_fields"), refusal);
}

// Objects 5 and 6 are each other's parents, and 8 is its own kid, so following them without a
// limit would never end. 7 has an incomplete rectangle, 10 is null, and the sound field itself has
// unusable colours, font and rotation.
TEST_F(FormCommands, BrokenFieldsDoNotHideSoundOnes) {
    open({widget("/FT/Tx/Parent 6 0 R"), widget("/FT/Tx/Parent 5 0 R", 1),
          "<</Subtype/Widget/FT/Tx/T(b)/Rect[0 0 9]>>", "<</Kids[8 0 R 9 0 R]/T(k)>>",
          widget("/FT/Tx/T(sound)/DA(Tf Tf)/MK<</R(x)/BC[1 2]>>", 2), "null"});
    // The widget has no /Parent, so the "k" of its name can only come from the /Kids that list it.
    EXPECT_EQ(column("fieldName"), R"("k.sound")");
    // Index 4 is object 9, as broken annotations count too. The parentheses must be escaped in the
    // drawing, or they would not be read back.
    commit(4, text_patch("(here)"));
    save();
    EXPECT_EQ(pages_of(out), "(here)||");
}

}  // namespace
}  // namespace orvan::commands
