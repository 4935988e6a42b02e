/*
 * Builds small PDF files whose form fields hold a value and, apart from it, a drawing of that
 * value, and checks which of the two reaches people. A test makes a file, often with open_form,
 * calls commands through text or answer, and compares what is exported, found, printed or saved. A
 * drawing that shows the value whole is kept, another is replaced, while in a signed file the
 * drawing wins where there is one. Object numbers follow from the order in which objects are
 * handed to build_pdf, so inserting one shifts those behind it. The opened file stands at pdf and
 * the saved one at out.
 */
#include <gtest/gtest.h>

#include "base/image.h"
#include "pdfobj/text_string.h"
#include "support/drawn_box.h"
#include "support/open_file.h"
#include "support/pdf_builder.h"
#include "support/pdf_reading.h"

namespace orvan::commands {
namespace {

using nlohmann::json;

// In points. The first field also begins this far below the top of the page, 400 - 380 = 20, and
// found relies on both.
constexpr int field_height = 20;
// Goes into the form's list of fields as a direct object, without a number of its own. A signature
// field with a value is enough to have the file treated as signed.
const std::string as_signed =
    "<</FT/Sig/T(signature)/V<</Type/Sig/ByteRange[0 1 2 3]/Contents<00>>>>>";

// A text field with this value, and the object that draws it: 0 where nobody has drawn it.
struct Answer {
    const char* value;
    std::string look;
    // LOOK stands for the reference to the drawing, whose number is worked out in open_form.
    // Whoever sets other entries has to repeat /AP, as they replace this default.
    std::string entries = "/AP<</N LOOK>>";
};

// What people have filled in and typed is part of what they read: seen, printed, found, exported.
class Answers : public OpenFile {
  protected:
    // One below the other, each behind its question.
    void open_form(const std::vector<Answer>& answers, const std::string& form_entries = "",
                   const std::string& field = "") {
        // Objects 1 to 4 are the catalogue, the page tree, the page and its content. Fields follow
        // from 5 on, and their drawings after the last field.
        const std::string fonts =
            "<</Font<</Helv<</Type/Font/Subtype/Type1/BaseFont/Helvetica"
            "/Encoding/WinAnsiEncoding>>>>>>";
        std::vector<std::string> widgets, looks;
        std::string list, questions = "BT /Helv 10 Tf 20 385 Td ";
        for (const Answer& answer : answers) {
            const std::size_t number = widgets.size();
            const std::string look = std::to_string(5 + answers.size() + number) + " 0 R";
            // Without a look the field gets no /AP, nor its other entries. Its empty stream is
            // still added below, or the numbers of the later drawings would no longer fit.
            std::string entries = answer.look.empty() ? "" : answer.entries;
            if (const auto at = entries.find("LOOK"); at != entries.npos)
                entries.replace(at, 4, look);
            // Field 0 covers 360 to 380, field 1 covers 320 to 340. Number 9 ends at 0, and number
            // is unsigned, so ten answers are the most that a page can take.
            const std::size_t top = 380 - 40 * number;
            // Encoding and unparsing let a value hold letters such as č, brackets or line ends
            // without breaking the dictionary around it.
            const std::string value =
                QPDFObjectHandle::newString(pdfobj::encode_text(answer.value)).unparse();
            widgets.push_back("<</Subtype/Widget/F 4/FT/Tx/T(f" + std::to_string(number) +
                              ")/Rect[100 " + std::to_string(top - field_height) + " 300 " +
                              std::to_string(top) + "]/V" + value + entries + ">>");
            looks.push_back(
                stream_object(answer.look, "/Subtype/Form/BBox[0 0 200 20]/Resources" + fonts));
            list += std::to_string(5 + number) + " 0 R ";
            // Td counts from the start of the former line: 385 - 20 puts the first question at
            // 365, and each further one lies 40 lower, level with its field.
            questions += "0 -" + std::to_string(number == 0 ? 20 : 40) + " Td (Question" +
                         std::to_string(number) + ") Tj ";
        }
        // The extra field stands in /Fields but not in /Annots, so it has no place on the page and
        // does not shift the positions of the others.
        std::vector<std::string> objects = {
            "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[" + list + field +
                "]/DA(/Helv 10 Tf 0 g)/DR" + fonts + form_entries + ">>>>",
            "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 400 400]>>",
            "<</Type/Page/Parent 2 0 R/Annots[" + list + "]/Contents 4 0 R/Resources" + fonts +
                ">>",
            stream_object(questions + "ET")};
        objects.insert(objects.end(), widgets.begin(), widgets.end());
        objects.insert(objects.end(), looks.begin(), looks.end());
        OpenFile::open(build_pdf(objects));
    }

    std::string exported() {
        const std::string path = folder / "text.txt";
        EXPECT_EQ(text("export_document_text", {{"outputPath", path}}), "null");
        std::string words(as_text(read_file(path)));
        // Without carriage returns one expected text serves for both kinds of line ends.
        std::erase(words, '\r');
        return words;
    }

    // The fields, counted from the top, in which the words are found.
    std::string found(const std::string& words, json more = json::object()) {
        std::string fields;
        // Merged last, so these three win over what the caller put into more.
        more.update({{"query", words}, {"matchCase", true}, {"wholeWord", false}});
        for (const json& match : answer("find_text", more)) {
            // The rectangle is given in parts of the page, from its top. Times 400 makes points of
            // them, and half the height is times 200. A hit whose middle lies 70 points down is in
            // field 1: (70 - 20) / 40 = 1.25, cut to 1. Two hits in one field give its number
            // twice.
            const double middle = match["rect"]["y"].get<double>() * 400 +
                                  match["rect"]["height"].get<double>() * 200;
            fields += std::to_string(static_cast<int>((middle - field_height) / 40)) + " ";
        }
        return fields;
    }
};

TEST_F(Answers, OfAllProgramsAreSeenPrintedAndFound) {
    // Apart from "kept", each drawing falls short: letters are left out, or replaced by a middle
    // dot (\267) or by code 1, there are no words, the font is not in the resources, or the place
    // is no number. "chosen" has its drawing one level deeper, as the look of a state, with no /AS
    // to pick it. \\001 reaches the PDF as an escape, whereas \267 is already one byte.
    const std::vector<Answer> answers = {
        {"nobody\u010D", ""},
        {"saved\u0111", "/Tx BMC BT /Helv 10 Tf 2 6 Td (sa) Tj q /Helv 10 Tf (ved) Tj Q ET EMC"},
        {"dotted\u0107", "/Tx BMC BT /Helv 10 Tf 2 6 Td (dotted\267) Tj ET EMC"},
        {"blank", "/Tx BMC EMC"},
        {"chosen", "/Tx BMC BT /Helv 10 Tf 2 6 Td (chosen) Tj ET EMC", "/AP<</N<</N LOOK>>>>"},
        {"kept", "/Tx BMC BT /Helv 10 Tf 2 6 Td (k) Tj (ept) Tj ET EMC"},
        {"nameless\u0111", "/Tx BMC BT /Helv 10 Tf 2 6 Td q (\\001) Tj Q (nameless) Tj ET EMC"},
        {"puzzle\u0111\u0107", "/Tx BMC BT /Helv 10 Tf 2 6 Td (puzzle\267\\001) Tj ET EMC"},
        {"fontless", "/Tx BMC BT /None 10 Tf 2 6 Td (fontless) Tj ET EMC"},
        {"placeless", "/Tx BMC BT /Helv 10 Tf 2 Infinity Td (placeless) Tj ET EMC"},
    };
    // The flag asks readers to draw all fields anew. The same results are expected with and
    // without it, so it must not cost the good drawing its place.
    for (const std::string entries : {"", "/NeedAppearances true"}) {
        SCOPED_TRACE(entries);
        open_form(answers, entries);
        std::string shown, said;
        for (std::size_t i = 0; i < answers.size(); ++i) {
            // shown is how pages_of gives the words, without spaces and with a bar after the page.
            // said is the export, where a question and its answer share a line.
            shown += "Question" + std::to_string(i) + answers[i].value;
            said += "Question" + std::to_string(i) + " " + answers[i].value + "\n";
            // A second hit anywhere would add another number, so this also checks that the answer
            // is not found twice.
            EXPECT_EQ(found(answers[i].value), std::to_string(i) + " ");
        }
        EXPECT_EQ(exported(), said);
        const json print = answer("prepare_print_document");
        EXPECT_EQ(pages_of(print["path"].get<std::string>()), shown + "|");

        // Nobody has changed anything.
        EXPECT_EQ(text("is_document_dirty"), "false");
        // Had one of the calls above left a new drawing in the document, the bytes would differ
        // here.
        save();
        EXPECT_EQ(read_file(out), read_file(pdf));

        // A new title is a real change, so this save writes the document anew, and with it
        // drawings for the answers that had none or a bad one.
        EXPECT_EQ(text("save_document", {{"outputPath", out}, {"meta", {{"title", "Form"}}}}),
                  "null");
        EXPECT_EQ(pages_of(out), shown + "|");
        // In this form of qpdf's output the second element of the list holds the objects by
        // number.
        const json objects = json::parse(output_of("qpdf", {"--json=2", "--json-key=qpdf", out}));
        const json& saved = objects["qpdf"][1];
        // Object 10 is the field "kept", 5 + 5, and 20 is its drawing, 5 + 10 + 5.
        EXPECT_EQ(saved["obj:10 0 R"]["value"]["/AP"]["/N"], "20 0 R") << "it was good";
        // The drawings now fit the values, so the request to make new ones has to be gone from the
        // file.
        EXPECT_FALSE(saved["obj:1 0 R"]["value"]["/AcroForm"].contains("/NeedAppearances"));
    }
}

// Some programs begin in the middle of a narrow field, below a low one, or far outside of one that
// is turned.
TEST_F(Answers, AreSeenWhole) {
    // place is the matrix set by Tm, and the box is 200 by 20. At size 10 the word is about 32
    // wide: from 190 it ends near 222, outside, but turned half round it ends near 158, inside.
    // The last case begins at a good place, but its clip leaves the upper half of the box, from 10
    // to 20, and cuts the feet off letters that stand at 6.
    const struct {
        std::string place;
        bool is_good;
        std::string clip = "";
    } cases[] = {{"1 0 0 1 2 6", true},        {"1 0 0 1 -5 6", false},
                 {"1 0 0 1 190 6", false},     {"1 0 0 1 2 -3", false},
                 {"-1 0 0 -1 190 14", true},   {"-1 0 0 -1 400 14", false},
                 {"0 1 -1 0 100 -300", false}, {"1 0 0 1 2 6", false, "0 10 200 10 re W n "}};
    for (const auto& [place, is_good, clip] : cases) {
        open_form({{"answer", clip + "BT /Helv 10 Tf " + place + " Tm (answer) Tj ET"}});
        text("save_document", {{"outputPath", out}, {"meta", {{"title", "Form"}}}});
        // With one answer the field is object 5 and its drawing 6. A field that still points there
        // has kept its drawing.
        EXPECT_EQ(saved_objects()["obj:5 0 R"]["value"]["/AP"]["/N"] == "6 0 R", is_good)
            << clip << place;
    }
}

TEST_F(Answers, OfASignedPaperAreReadAsTheyLookWhereverTheyDo) {
    // Where nobody has drawn the field its value is told. Where there is a drawing it counts, even
    // if it says 100 and the value 900, and the request for new drawings does not change that.
    const std::pair<Answer, std::string> cases[] = {
        {{"nobody\u010D", ""}, "nobody\u010D"},
        {{"900", "BT /Helv 10 Tf 2 6 Td (100) Tj ET"}, "100"}};
    for (const auto& [answer, shown] : cases) {
        open_form({answer}, "/NeedAppearances true", as_signed);
        EXPECT_EQ(found(shown), "0 ");
        EXPECT_EQ(exported(), "Question0 " + shown + "\n");
        // Inside the loop answer names the first part of the pair, so the method has to be reached
        // through this.
        const json print = this->answer("prepare_print_document");
        EXPECT_EQ(pages_of(print["path"].get<std::string>()), "Question0" + shown + "|");
        EXPECT_EQ(text("is_document_dirty"), "false");
        save();
        // A signature covers bytes, so reading the file may not change one of them.
        EXPECT_EQ(read_file(out), read_file(pdf));
    }
}

TEST_F(Answers, FollowASignatureThatLeavesTheFormOpen) {
    // The signature carries two rules. DocMDP speaks of the whole document: 1 allows no change, 2
    // allows forms to be filled in. FieldMDP locks the fields it lists, here f2, the third that
    // open_form makes.
    const auto certified = [](const std::string& permission) {
        return "<</FT/Sig/T(signature)/V<</Type/Sig/SubFilter/ETSI.CAdES.detached/ByteRange[0 1 2 "
               "3]"
               "/Contents<3000>/Reference[<</TransformMethod/DocMDP/TransformParams<</P " +
               permission +
               ">>>><</TransformMethod/FieldMDP/TransformParams<</Action/Include/Fields[(f2)]>>>>]"
               ">>>>";
    };
    // Fills in a field by its position among the page's annotations, which is also the number in
    // its name. The answer comes back as text, so a refusal can be looked for in it.
    const auto fill = [&](int field, const std::string& value) {
        return text(
            "commit_and_recompute",
            {{"page", 0}, {"annotIndex", field}, {"patch", {{"kind", "text"}, {"value", value}}}});
    };
    // Field 0 is empty and free. Field 1 had its answer when the file was signed, and field 2 is
    // empty but locked by name, so both are refused at the end.
    const std::vector<Answer> answers = {
        {"", "/Tx BMC EMC"}, {"signed", "BT /Helv 10 Tf 2 6 Td (signed) Tj ET"}, {"", ""}};
    open_form(answers, "", certified("1"));
    // Under permission 1 even the free field may not be filled in.
    EXPECT_NE(fill(0, "new").find("digitally signed"), std::string::npos);
    open_form(answers, "", certified("2"));
    // The window draws what was signed, and what people fill in.
    text("show_as_signed", {{"signedLength", read_file(pdf).size() - 1}, {"later", json::array()}});
    // At 72 dpi a pixel is a point. Row 30 runs through the middle of field 0, which lies 20 to 40
    // below the top, and columns 100 to 300 are its width. The question stands further left and is
    // not looked at. One dark sample is enough.
    const auto is_seen = [&] {
        text("export_pages_to_image", {{"indices", {0}},
                                       {"format", "png"},
                                       {"dpi", 72},
                                       {"outputDir", folder / ""},
                                       {"baseName", "seen"}});
        const Image page = decode_image(read_file(folder / "seen-1.png"));
        const std::uint8_t* const line = &page.pixels.at(30 * page.width * page.channels);
        return std::any_of(line + 100 * page.channels, line + 300 * page.channels,
                           [](std::uint8_t pixel) { return pixel < 128; });
    };
    EXPECT_FALSE(is_seen());
    // The second round replaces an answer that has been saved already, which is where a further
    // addition could pile up on the first.
    for (const std::string value : {"wrong", "right"}) {
        EXPECT_EQ(fill(0, value).find("error"), std::string::npos);
        EXPECT_TRUE(is_seen());
        save();
        const Bytes file = read_file(out), original = read_file(pdf);
        // What was saved before is no part of it: a later answer may not look like a forgery.
        const std::string addition(as_text(file).substr(original.size()));
        EXPECT_TRUE(as_text(file).starts_with(as_text(original)));
        // find and rfind agree when the marker does not occur twice, so a single addition follows
        // the signed bytes, after the second save too.
        EXPECT_EQ(addition.find("%%EOF"), addition.rfind("%%EOF"));
        EXPECT_EQ(pages_of(out), "Question0" + value + "Question1signedQuestion2|");
    }
    // Somebody has signed what stands there, or does not want it to be filled in.
    for (const int field : {1, 2})
        EXPECT_NE(fill(field, "new").find("digitally signed"), std::string::npos);
}

TEST_F(Answers, AreThoseThatTheFileGives) {
    // seen is what the export has to tell. A value wins over a drawing that says something else,
    // and an empty value does so too. The drawing wins in a signed file and where the field has a
    // format script.
    const struct {
        const char* value;
        const char* drawn;
        std::string entries;
        const char* seen;
        std::string signature = "";
    } cases[] = {
        {"new", "old", "", "new"},
        {"new", "an\told", "", "new"},
        {"", "old", "", ""},
        {"one\u2028two", "one\ttwo", "/Ff 4096", "one two"},
        {"new", "old", "", "old", as_signed},
        // What scripts make of a value nobody can tell.
        {"7", "seven", "/AA<</F<</S/JavaScript/JS(event.value = names[event.value])>>>>", "seven"},
        {"", "0%", "/AA<</F<</S/JavaScript/JS(AFPercent_Format\\(0, 0\\))>>>>", "0%"},
    };
    for (const auto& [value, drawn, entries, seen, signature] : cases) {
        // These entries replace the default, so /AP stands in front of them once more.
        open_form({{value, "BT /Helv 10 Tf 2 6 Td (" + std::string(drawn) + ") Tj ET",
                    "/AP<</N LOOK>>" + entries}},
                  "", signature);
        // An empty answer leaves no space behind the question.
        EXPECT_EQ(exported(), *seen ? std::string("Question0 ") + seen + "\n" : "Question0\n");
    }
}

// Scripts often choose a button by its value alone.
TEST_F(Answers, AreTickedWhereTheValueSaysSo) {
    // /AS is Off in all three cases, so a tick can come from /V alone, be it a name or a string.
    for (const auto& [value, is_ticked] :
         {std::pair{"/Yes", true}, {"(Yes)", true}, {"/Off", false}}) {
        // Poppler finds no signs where Latin letters are stated for them.
        const std::string fonts =
            "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>/ZaDb<</Type/Font"
            "/Subtype/Type1/BaseFont/ZapfDingbats/Encoding/WinAnsiEncoding>>>>>>";
        // Objects 5 and 6 are the looks for Off and Yes, and 7 is the table that /N refers to. The
        // Yes look has a tiny X, size 1, beside the sign, and the export must still give one tick
        // and no letter.
        open(build_pdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]>>>>",
                        "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 400 400]>>",
                        "<</Type/Page/Parent 2 0 R/Annots[4 0 R]>>",
                        "<</Subtype/Widget/F 4/FT/Btn/T(tick)/Rect[100 300 110 310]/AS/Off/V" +
                            std::string(value) + "/AP<</N 7 0 R>>>>",
                        stream_object("", "/Subtype/Form/BBox[0 0 10 10]"),
                        stream_object("BT /F 1 Tf 1 1 Td (X) Tj /ZaDb 9 Tf 1 0 Td (3) Tj ET",
                                      "/Subtype/Form/BBox[0 0 10 10]" + fonts),
                        "<</Off 5 0 R/Yes 6 0 R>>"}));
        EXPECT_EQ(exported(), is_ticked ? "✔\n" : "☐\n") << value;
        text("save_document", {{"outputPath", out}, {"meta", {{"title", "Form"}}}});
        // The field reaches from 100 to 110, and the sign begins at 102 with size 9. Ink beyond
        // 105 shows that the saved file displays the look the value asks for, although /AS said
        // Off.
        EXPECT_EQ(drawn_box(out).right > 105, is_ticked) << value;
    }
}

// Forms show it by letters, drawings and colours.
TEST_F(Answers, TellWhatIsChosen) {
    const std::string fonts =
        "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>";
    // Each button stands to the left of the word at its height. Value and state agree here, and
    // the look for On is what differs: 10 is a letter, 11 a filled square, 12 the word Yes.
    const auto button = [](int y, const std::string& state, const std::string& look) {
        return "<</Subtype/Widget/F 4/FT/Btn/T(b" + std::to_string(y) + ")/Rect[10 " +
               std::to_string(y) + " 20 " + std::to_string(y + 10) + "]/V/" + state + "/AS/" +
               state + "/AP<</N<</Off 4 0 R/On " + look + ">>>>>>";
    };
    const std::string words =
        "BT /F 9 Tf 20 370 Td (letter) Tj 0 -20 Td (drawing) Tj 0 -20 Td (none) Tj 0 -20 Td "
        "(words) Tj ET";
    // Ff 2097152 lets the list have several values. Its first choice, a space, is not drawn and
    // has no line in the export.
    open(build_pdf(
        {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[5 0 R 6 0 R 7 0 R 8 0 R 9 0 R]>>>>",
         "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 400 400]>>",
         "<</Type/Page/Parent 2 0 R/Contents 14 0 R/Annots[5 0 R 6 0 R 7 0 R 8 0 R 9 0 R]" + fonts +
             ">>",
         stream_object("", "/Subtype/Form/BBox[0 0 10 10]"), button(370, "On", "10 0 R"),
         button(350, "On", "11 0 R"), button(330, "Off", "11 0 R"), button(310, "On", "12 0 R"),
         "<</Subtype/Widget/F 4/FT/Ch/Ff 2097152/T(list)/Rect[10 200 50 260]/Opt[( )(Soup)(Salad "
         "of peas)(Pea)]"
         "/V[(Salad of peas)(Pea)]/AP<</N 13 0 R>>>>",
         stream_object("BT /F 9 Tf 1 1 Td (X) Tj ET", "/Subtype/Form/BBox[0 0 10 10]" + fonts),
         stream_object("1 1 8 8 re f", "/Subtype/Form/BBox[0 0 10 10]"),
         stream_object("BT /F 4 Tf 1 1 Td (Yes) Tj ET", "/Subtype/Form/BBox[0 0 10 10]" + fonts),
         stream_object(
             "BT /F 12 Tf 2 32 Td (Soup) Tj 0 -14 Td (Salad of peas) Tj 0 -14 Td (Pea) Tj ET",
             "/Subtype/Form/BBox[0 0 40 60]" + fonts),
         stream_object(words)}));
    // A letter or a square as the look becomes the sign alone, but a word such as Yes is kept
    // behind it. In the list a tick marks the values, and Soup goes without a sign.
    EXPECT_EQ(exported(),
              "✔ letter\n✔ drawing\n☐ none\n✔ Yes words\nSoup\n✔ Salad of peas\n✔ Pea\n");
    // Pea is drawn at 204, which is 196 from the top: (196 - 20) / 40 = 4.4, so 4. The peas of the
    // salad do not count, since case matters.
    EXPECT_EQ(found("Pea"), "4 ");
}

// Programs that choose another button by the value leave the former one as it looked, and others
// change nothing but the look.
TEST_F(Answers, ShowOneButtonAndCountIt) {
    // Each button has a look for its own state alone, so there is nothing to draw for Off.
    const auto button = [](const std::string& state, const std::string& shown, int left) {
        return "<</Subtype/Widget/F 4/Parent 6 0 R/Rect[" + std::to_string(left) + " 300 " +
               std::to_string(left + 10) + " 310]/AS/" + shown + "/AP<</N<</" + state +
               " 7 0 R>>>>>>";
    };
    // In each file button one is shown and two is Off. /V/two has to move the mark, /V/Off has to
    // take it away, and without /V what is shown decides.
    for (const auto& [value, checked] :
         {std::pair{"/V/two", "[false,true]"}, {"/V/Off", "[false,false]"}, {"", "[true,false]"}}) {
        // The field is object 6, with the buttons 4 and 5 as its kids, and Ff 32768 makes them
        // radio buttons. The value stands in the field, not in the buttons.
        open(build_pdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[6 0 R]>>>>",
                        "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 400 400]>>",
                        "<</Type/Page/Parent 2 0 R/Annots[4 0 R 5 0 R]>>", button("one", "one", 20),
                        button("two", "Off", 60),
                        std::string("<</FT/Btn/Ff 32768/T(r)/Kids[4 0 R 5 0 R]") + value + ">>",
                        stream_object("0 0 10 10 re f", "/Subtype/Form/BBox[0 0 10 10]")}));
        const json form = answer("list_form_fields");
        json listed = json::array();
        for (const json& row : form["fields"])
            listed.push_back(row["checked"]);
        EXPECT_EQ(listed.dump(), checked) << value;
        text("save_document", {{"outputPath", out}, {"meta", {{"title", "Form"}}}});
        const Box box = drawn_box(out);
        // The first button ends at 30 and the second begins at 60, so 50 parts them. A mark on the
        // wrong button or a second mark breaks one of the two checks.
        EXPECT_EQ(box.left < 50 && box.right > 0, listed[0] == true) << value;
        EXPECT_EQ(box.right > 50, listed[1] == true) << value;
    }
}

// Programs draw the boxes of a form behind its words.
TEST_F(Answers, AreReadFromLeftToRight) {
    struct Case {
        int left;
        const char* said;
    };
    // The words begin at 20, 80 and 130, the boxes at 70 and 120. A field at 71 lies on the first
    // box and is told between it and "yes"; one at 5 comes before all, one at 160 after all.
    for (const auto& [left, said] :
         {Case{71, "Car: ❏ X yes ❏ no\n"}, Case{121, "Car: ❏ yes ❏ X no\n"},
          Case{5, "X Car: ❏ yes ❏ no\n"}, Case{160, "Car: ❏ yes ❏ no X\n"}}) {
        const std::string fonts =
            "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>"
            "/D<</Type/Font/Subtype/Type1/BaseFont/ZapfDingbats>>>>>>";
        // The content writes the three words first and then goes back by 60 for the boxes, so
        // telling things in the order of drawing would put the boxes last. In this font the letter
        // o is the box ❏.
        open(build_pdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[5 0 R]>>>>",
                        "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 400 400]>>",
                        "<</Type/Page/Parent 2 0 R/Annots[5 0 R]/Contents 4 0 R" + fonts + ">>",
                        stream_object("BT /F 10 Tf 20 300 Td (Car:) Tj 60 0 Td (yes) Tj "
                                      "50 0 Td (no) Tj /D 10 Tf -60 0 Td (o) Tj "
                                      "50 0 Td (o) Tj ET"),
                        "<</Subtype/Widget/F 4/FT/Tx/T(tick)/V(X)/AP<</N 6 0 R>>/Rect[" +
                            std::to_string(left) + " 299 " + std::to_string(left + 8) + " 307]>>",
                        stream_object("/Tx BMC BT /F 6 Tf 0 2 Td (X) Tj ET EMC",
                                      "/Subtype/Form/BBox[0 0 8 8]" + fonts)}));
        EXPECT_EQ(exported(), said);
    }
}

// Some forms have their boxes behind the words.
TEST_F(Answers, ATickIsToldWithTheWordBesideIt) {
    // "Da" reaches from 20 to about 33 and "Ne" from 100 to about 113. A tick at 8 therefore comes
    // before both, at 38 between them and at 118 after both.
    for (const auto& [left, said] :
         {std::pair{8, "✔ Da Ne\n"}, {38, "Da ✔ Ne\n"}, {118, "Da Ne ✔\n"}}) {
        open(build_pdf(
            {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[5 0 R]>>>>",
             "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 400 400]>>",
             "<</Type/Page/Parent 2 0 R/Annots[5 0 R]/Contents 4 0 "
             "R/Resources<</Font<</F<</Type/Font"
             "/Subtype/Type1/BaseFont/Helvetica>>>>>>>>",
             stream_object("BT /F 10 Tf 20 300 Td (Da) Tj 80 0 Td (Ne) Tj ET"),
             "<</Subtype/Widget/F 4/FT/Btn/T(tick)/V/On/AS/On/AP<</N<</On 6 0 R>>>>/Rect[" +
                 std::to_string(left) + " 299 " + std::to_string(left + 8) + " 307]>>",
             stream_object("0 0 8 8 re f", "/Subtype/Form/BBox[0 0 8 8]")}));
        EXPECT_EQ(exported(), said);
    }
}

// Labels that stand closely below each other are one text, and fields may be higher than these.
TEST_F(Answers, StandBehindTheirQuestions) {
    const std::string fonts =
        "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>";
    const auto field = [](int bottom, int top, const std::string& entries) {
        return "<</Subtype/Widget/F 4/Rect[100 " + std::to_string(bottom) + " 200 " +
               std::to_string(top) + "]" + entries + ">>";
    };
    // Begins 32 above the lower edge of the field, and T* goes down by 8.
    const auto look = [&](const std::string& text) {
        return stream_object("BT /F 8 Tf 8 TL 2 32 Td " + text + " ET",
                             "/Subtype/Form/BBox[0 0 100 40]" + fonts);
    };
    // Name stands at 301 and Town 12 below it. Ana is drawn at 298 + 2 = 300, so it belongs to
    // Name and has to come between the two. Reasons at 259 and Papers at 219 lie half way down
    // their fields, whose first lines are drawn higher, at 272 and 231.
    open(build_pdf(
        {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[5 0 R 6 0 R 7 0 R]>>>>",
         "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 400 400]>>",
         "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Annots[5 0 R 6 0 R 7 0 R]" + fonts + ">>",
         stream_object("BT /F 10 Tf 12 TL 20 301 Td (Name) Tj T* (Town) Tj 0 -30 Td (Reasons) Tj "
                       "0 -40 Td (Papers) Tj 0 80 Td ET"),
         field(298, 338, "/FT/Tx/T(a)/V(Ana)/AP<</N 8 0 R>>"),
         field(240, 280, "/FT/Tx/Ff 4096/T(b)/V(one\ntwo)/AP<</N 9 0 R>>"),
         field(199, 239, "/FT/Ch/T(c)/Opt[(Card)(Bill)]/V(Bill)/AP<</N 10 0 R>>"),
         look("0 -30 Td (Ana) Tj"), look("(one) Tj T* (two) Tj"), look("(Card) Tj T* (Bill) Tj")}));
    // An answer of one line shares the line of its question. Several lines, and the choices of a
    // list, follow below it.
    EXPECT_EQ(exported(), "Name Ana\nTown\nReasons\none\ntwo\nPapers\nCard\n✔ Bill\n");
}

TEST_F(Answers, AreFoundBeforeTheyArePartOfTheDocument) {
    open_form({});
    // This text is handed over with the search and is not in the file. Its box reaches from 40 to
    // 60 below the top, so a hit in it counts as field 0: (40 - 20) / 40 = 0.5.
    const json typed = {
        {"kind", "text"},
        {"page", 0},
        {"rect", {{"x", .25}, {"y", .1}, {"width", .4}, {"height", .05}, {"page", 0}}},
        {"color", {{"r", 0}, {"g", 0}, {"b", 0}}},
        {"opacity", 1},
        {"strokeWidth", 1},
        {"fontSize", 12},
        {"text", "Đurđica"}};
    // The same search without drawings finds nothing, so the hits below come from the typed text.
    EXPECT_EQ(found("Đurđica"), "");
    EXPECT_EQ(found("Đurđica", {{"drawings", {typed}}}), "0 ");
    // Cyrillic letters, letters without their marks, and dj for đ are all held equal, although
    // matchCase is set.
    EXPECT_EQ(found("Ђурђица", {{"drawings", {typed}}}), "0 ");
    EXPECT_EQ(found("Durdica", {{"drawings", {typed}}}), "0 ");
    EXPECT_EQ(found("Djurdjica", {{"drawings", {typed}}}), "0 ");
}

}  // namespace
}  // namespace orvan::commands
