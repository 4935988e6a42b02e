/*
 * Checks the commands that create, change, move, copy, delete and order form fields, mostly by
 * what they leave in the saved PDF. A test writes a small document by hand, sends a command as
 * JSON through the fixture and compares the affected pages or the error text. Then it looks at the
 * program's own listing or at the objects of the saved file, in the form of qpdf's JSON. Object
 * numbers are fixed by position, so adding an annotation to a test shifts the references that come
 * after it. Saved objects are a copy, to be read again after a change.
 */
#include <gtest/gtest.h>

#include "support/open_file.h"
#include "support/pdf_builder.h"
#include "support/pdf_reading.h"

namespace orvan::commands {
namespace {

using nlohmann::json;

// Fractions of the page as it is shown, measured from its top left corner. On a page of 400 by 200
// points `somewhere` reaches from 100 to 300 across and from 50 to 75 below the top, which is the
// /Rect [100 125 300 150] once heights are counted from the bottom.
json place_at(double x, double y, double width, double height) {
    return {{"x", x}, {"y", y}, {"width", width}, {"height", height}};
}
const json somewhere = place_at(0.25, 0.25, 0.5, 0.125);

// The box has the size of the default rectangle of authored_widget(), 200 by 20, so that such a
// drawing fits its widget without being stretched.
constexpr const char* drawn =
    "/Subtype/Form/BBox[0 0 200 20]/Resources<</Font<</F<</Type/Font/Subtype/Type1"
    "/BaseFont/Helvetica>>>>>>";

// Two members carry state between calls: `undo_snapshot` comes from the last change that
// succeeded, and `objects` from the last read_saved().
class FormAuthoring : public OpenFile {
  protected:
    // Two pages of 400 by 200 points. The first has these annotations, the objects from 5 on;
    // `more` follow them.
    void open(const std::vector<std::string>& annotations, const std::string& form = "",
              const std::string& page_entries = "", const std::vector<std::string>& more = {}) {
        std::string list;
        // Catalog, page tree and two pages take the numbers 1 to 4. So annotation i is object i +
        // 5, and `more` starts right after them: with two annotations its first object is 7 0 R.
        for (std::size_t i = 0; i < annotations.size(); ++i)
            list += std::to_string(i + 5) + " 0 R ";
        // `form` is put directly behind the key, so a reference needs a leading blank, as in " 11
        // 0 R". If it is empty, the catalog has no /AcroForm at all, which is not the same as a
        // form without fields.
        std::vector<std::string> objects = {
            "<</Type/Catalog/Pages 2 0 R" + (form.empty() ? "" : "/AcroForm" + form) + ">>",
            "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2/MediaBox[0 0 400 200]>>",
            "<</Type/Page/Parent 2 0 R/Annots[" + list + "]" + page_entries + ">>",
            "<</Type/Page/Parent 2 0 R>>"};
        objects.insert(objects.end(), annotations.begin(), annotations.end());
        objects.insert(objects.end(), more.begin(), more.end());
        OpenFile::open(build_pdf(objects));
    }

    // Answers the affected pages or the error; on the first page unless told otherwise.
    std::string change(const std::string& command, json arguments) {
        // Fills in the page only where it is missing, so that a test can aim at a page that does
        // not exist.
        if (!arguments.contains("page")) arguments["page"] = 0;
        const std::string answer = text(command, arguments);
        // Errors are plain text and would not parse as JSON. The snapshot of the change before
        // stays in place then.
        if (answer.starts_with("error")) return answer;
        const json result = json::parse(answer);
        undo_snapshot = result["undoSnapshot"];
        return result["affectedPages"].dump();
    }
    std::string create(const std::string& kind, const json& opts = json::object(),
                       const json& rect = somewhere) {
        return change("create_form_field", {{"kind", kind}, {"opts", opts}, {"rect", rect}});
    }
    std::string update(int widget, const json& props) {
        return change("update_form_field", {{"annotIndex", widget}, {"props", props}});
    }
    std::string move(int widget, const json& rect) {
        return change("move_form_field", {{"annotIndex", widget}, {"rect", rect}});
    }

    // One member of every field.
    std::string column(const char* key) {
        std::string all;
        // The parsed form needs a name of its own: before C++23, a loop over a member of a
        // temporary would read memory that is already freed.
        const json form = json::parse(text("list_form_fields", json::object()));
        for (const json& row : form["fields"])
            all += (all.empty() ? "" : " ") +
                   (row[key].is_string() ? row[key].get<std::string>() : row[key].dump());
        return all;
    }

    void read_saved() { objects = saved_objects(); }
    json object(const json& reference) {
        // Streams keep their dictionary one level deeper than other objects; both kinds are
        // answered alike. A reference without an object behind it ends in an exception, because a
        // constant null can't be indexed.
        const json& entry = objects["obj:" + reference.get<std::string>()];
        return entry.contains("stream") ? entry["stream"]["dict"] : entry["value"];
    }
    json annotation(std::size_t index) { return object(object("3 0 R")["/Annots"][index]); }
    json form() {
        // A string here is a reference such as "11 0 R", which has to be followed; otherwise the
        // dictionary stands in the catalog itself. The list of fields below may come in both ways
        // too.
        const json value = object("1 0 R")["/AcroForm"];
        return value.is_string() ? object(value) : value;
    }
    json fields() {
        const json list = form()["/Fields"];
        return list.is_string() ? object(list) : list;
    }

    json undo_snapshot;
    json objects;
};

std::string authored_widget(const std::string& entries,
                            const std::string& rect = "20 100 220 120") {
    return "<</Subtype/Widget/Rect[" + rect + "]" + entries + ">>";
}

// The document starts without a form, so the first field has to bring one along. Names are counted
// for each kind apart, which is why the second check box is "Check Box2" although it is the eighth
// field.
TEST_F(FormAuthoring, NewFieldsAreWhatOtherProgramsTakeThemFor) {
    open({});
    for (const char* kind :
         {"text", "text", "checkbox", "comboBox", "listBox", "pushButton", "signature"})
        EXPECT_EQ(create(kind), "[0]") << kind;
    EXPECT_EQ(create("checkbox", {{"export", "Agree"}}), "[0]");
    EXPECT_EQ(column("kind"), "text text checkbox comboBox listBox pushButton signature checkbox");
    std::string listed;
    // This is how qpdf itself understands the form, independent of the listing of the program.
    const json acroform = saved("acroform");
    for (const json& field : acroform["fields"])
        listed +=
            field["fullname"].get<std::string>() + field["fieldtype"].get<std::string>() + " ";
    EXPECT_EQ(listed,
              "Text1/Tx Text2/Tx Check Box1/Btn Combo Box1/Ch List Box1/Ch Button1/Btn "
              "Signature1/Sig Check Box2/Btn ");
    read_saved();
    EXPECT_EQ(annotation(0)["/Rect"], json({100, 125, 300, 150}));
    // 131072 is 1 << 17, the flag that makes a choice field a combo box rather than a list.
    EXPECT_EQ(annotation(3)["/Ff"], 131072);
    const json states = annotation(7)["/AP"]["/N"];
    EXPECT_TRUE(states.contains("/Agree") && states.contains("/Off") && states.size() == 2);
    EXPECT_FALSE(form().contains("/NeedAppearances"));
    // Cuts "12 0 R" down to "12", as --show-object takes the bare number.
    const std::string drawing = states["/Agree"].get<std::string>();
    // The field is 200 by 25 points. A border of 1 point is stroked along its middle line, so the
    // rectangle starts at 0.5 and measures 199 by 24. In ZapfDingbats the character 4 is a check
    // mark.
    EXPECT_EQ(output_of("qpdf", {"--show-object=" + drawing.substr(0, drawing.find(' ')),
                                 "--filtered-stream-data", out}),
              "q 0 G 1 w 0.5 0.5 199.00 24.00 re s Q q BT /ZaDb 18.00 Tf 0 g 36.00 5.00 Td (4) Tj "
              "ET Q");

    // The snapshot holds the document from before the last change, so only the check box with the
    // export value "Agree" is gone.
    text("restore_document_from_bytes", {{"bytes", undo_snapshot}});
    EXPECT_EQ(column("fieldName"),
              "Text1 Text2 Check Box1 Combo Box1 List Box1 Button1 Signature1");
}

// A button without an export value gets the first free "Choice" name of its group. Two buttons
// that share a name would be ticked together.
TEST_F(FormAuthoring, RadioButtonsJoinTheirGroup) {
    open({});
    for (int i = 0; i < 3; ++i)
        create("radioButton", {{"radioGroup", "G"}});
    EXPECT_EQ(column("onState"), "Choice1 Choice2 Choice3");
    // Leaves Choice2 and Choice3. Counting the buttons would give Choice3 once more, so the next
    // one has to become Choice4.
    change("delete_form_field", {{"annotIndex", 0}});
    create("radioButton", {{"radioGroup", "G"}});  // the third again, but not in name
    create("radioButton");
    create("checkbox");
    // The group named here is a check box, which a radio button can't join. It becomes a field of
    // its own with the same name.
    create("radioButton", {{"radioGroup", "Check Box1"}, {"export", "x"}});
    EXPECT_EQ(column("onState"), "Choice2 Choice3 Choice4 Choice1 Yes x");
    EXPECT_EQ(column("fieldName"), "G G G Radio Button1 Check Box1 Check Box1");
    EXPECT_EQ(column("kind"),
              "radioButton radioButton radioButton radioButton checkbox radioButton");
    read_saved();
    // These are G, Radio Button1, the check box and the radio button of the same name. The three
    // buttons of G hang below one entry.
    EXPECT_EQ(fields().size(), 4);
}

// The rectangle is given for the page as the reader sees it. Turned by 90, the page is shown 200
// wide and 400 high, so `somewhere` covers 50 to 150 across and 100 to 150 down. Across is then
// the height of the unturned page and down its width, hence [100 50 150 150].
TEST_F(FormAuthoring, FieldsLieAsThePageIsShown) {
    const struct {
        const char* rotation;
        json rect;
        json turned;  // the field itself, so that its text is upright
    } cases[] = {{"0", {100, 125, 300, 150}, nullptr},
                 {"90", {100, 50, 150, 150}, 90},
                 {"180", {100, 50, 300, 75}, 180},
                 {"-90", {250, 50, 300, 150}, 270},
                 {"45", {100, 125, 300, 150}, nullptr}};
    // -90 counts as 270, and 45, which is no multiple of 90, as not turned.
    for (const auto& [rotation, rect, turned] : cases) {
        open({}, "", std::string("/Rotate ") + rotation);
        create("text");
        create("text", json::object(), place_at(0, 0, 0.1, 0.1));
        // Negative sizes describe the same rectangle from its opposite corner: 0.75 - 0.5 is 0.25
        // and 0.375 - 0.125 is 0.25. The second field must land exactly on the first.
        EXPECT_EQ(move(1, place_at(0.75, 0.375, -0.5, -0.125)), "[0]");
        read_saved();
        for (int i = 0; i < 2; ++i)
            EXPECT_EQ(annotation(i)["/Rect"], rect) << rotation;
        // An upright field has no /R, which reads as null here. The /MK itself has to be there, as
        // value() throws on anything but an object.
        EXPECT_EQ(annotation(0)["/MK"].value("/R", json()), turned) << rotation;
    }
}

// Objects 5 to 7 are the annotations, 8 is the strange drawing of the button and 9 the one of the
// text field. The two fields created next get the indices 3 and 4.
TEST_F(FormAuthoring, OnlyANewSizeAsksForANewDrawing) {
    const std::string drawing = "/AP<</N 8 0 R>>";
    open({authored_widget("/FT/Tx/T(a)/V(Hello)/AP<</N 9 0 R>>"),
          authored_widget("/FT/Btn/Ff 65536/T(b)" + drawing), "<</Subtype/Link/Rect[0 0 9 9]>>"},
         "<</Fields[5 0 R 6 0 R]>>", "",
         {stream_object("", "/Type/XObject/Subtype/Form/BBox[0 0 200 20]"),
          stream_object("BT /F 9 Tf (Hello) Tj ET", drawn)});
    create("checkbox", json::object(), place_at(0, 0, 0.05, 0.1));
    create("pushButton", json::object(), place_at(0, 0, 0.25, 0.1));
    // The drawing is either one stream or, for the check box, a dictionary with one stream for
    // each state.
    const auto box_of = [&](int index) {
        const json normal = annotation(index)["/AP"]["/N"];
        return object(normal.is_string() ? normal : normal["/Yes"])["/BBox"];
    };
    const auto move_all = [&](double width, double height) {
        json moves = json::array();
        for (int i = 0; i < 5; ++i) {
            moves.push_back({{"page", 0},
                             {"annotIndex", i},
                             {"rect", place_at(0.25, 0.125 * i, width, height)}});
        }
        EXPECT_EQ(change("batch_move_form_fields", {{"moves", moves}}), "[0]");
        read_saved();
    };
    // 0.5 of 400 and 0.1 of 200 are 200 by 20 points, the size that the field had before. Only its
    // place changes, so the drawing stays.
    move(0, place_at(0.1, 0.1, 0.5, 0.1));
    read_saved();
    EXPECT_EQ(annotation(0)["/AP"]["/N"], "9 0 R");
    // Now 100 by 25 points, so the drawings that the program can make itself get a new box.
    move_all(0.25, 0.125);
    EXPECT_EQ(annotation(2)["/Rect"], json({100, 125, 200, 150}));  // no field, but moved too
    EXPECT_EQ(box_of(0), json({0, 0, 100, 25}));
    EXPECT_EQ(annotation(1)["/AP"]["/N"], "8 0 R");  // may be anything: it is stretched
    EXPECT_EQ(box_of(3), json({0, 0, 100, 25}));
    EXPECT_EQ(box_of(4), json({0, 0, 100, 25}));
    // After another colour and caption the two must still be recognised as drawings of the program
    // and follow the next size, 50 by 12.5, instead of being stretched.
    update(3, {{"fillColor", {1, 1, 0}}});
    update(4, {{"caption", "Напред"}});
    move_all(0.125, 0.0625);
    EXPECT_EQ(box_of(3), json({0, 0, 50, 12.5}));
    EXPECT_EQ(box_of(4), json({0, 0, 50, 12.5}));
    EXPECT_EQ(pages_of(out), "HelloНапред||");
}

// In each batch with two entries the first is sound and the second is not. A command that wrote
// while it checked would leave the first field moved.
TEST_F(FormAuthoring, ABatchOfMovesLandsWholeOrNotAtAll) {
    open({authored_widget("/FT/Tx/T(a)")}, "<</Fields[5 0 R]>>");
    const auto entry = [](int page, int index) {
        return json{{"page", page}, {"annotIndex", index}, {"rect", {0, 0, 1, 1}}};
    };
    const auto batch = [&](const json& moves) {
        return change("batch_move_form_fields", {{"moves", moves}});
    };
    EXPECT_EQ(batch(json::array()), "error: Nothing to move.");
    EXPECT_EQ(batch({entry(0, 0), entry(9, 0)}), "error: Page index 9 is out of range.");
    // The second page exists but has no annotations, so this gets past the check of the page and
    // fails at the index.
    EXPECT_EQ(batch({entry(0, 0), entry(1, 0)}), "error: Form field not found on the page.");
    EXPECT_EQ(batch({entry(0, 0), json::object()}),
              "error: invalid args `moves` for command `batch_move_form_fields`: missing field "
              "`page`");
    // Looks at both the flag and the file: neither may show a trace of the first entries.
    EXPECT_EQ(text("is_document_dirty", json::object()), "false");
    read_saved();
    EXPECT_EQ(annotation(0)["/Rect"], json({20, 100, 220, 120}));
}

// A name may be given in full. " group.sum " is trimmed and loses the name of the parent, leaving
// "sum", while "a.b" does not start with "group." and is kept whole. An empty text or a maxLen of
// 0 removes the entry, null leaves a property as it is, and an alignment of 7 is brought down to
// 2.
TEST_F(FormAuthoring, PropertiesAreStoredWhereReadersLookForThem) {
    const json yes_no = {{{"label", "Yes"}, {"export", "Y"}}, {{"label", "No"}, {"export", "No"}}};
    // Flags start from the inherited 3, which is read-only (1) and required (2). Taking required
    // away leaves 1 on the widget itself; adding comb gives 16777216 + 3 = 16777219. Writing only
    // the new flag would lose what the parent says.
    const struct {
        const char* entries;  // of the widget, in a field "group" with /Ff 3
        json props;
        json expected;  // null: no such entry
    } cases[] = {
        {"/FT/Tx/T(a)", {{"name", " group.sum "}}, {{"/T", "u:sum"}}},
        {"/FT/Tx/T(a)", {{"name", "a.b"}}, {{"/T", "u:a.b"}}},
        {"/FT/Tx/T(a)/TU(x)/DV(x)/MaxLen 3",
         {{"tooltip", ""}, {"defaultValue", ""}, {"maxLen", 0}},
         {{"/TU", nullptr}, {"/DV", nullptr}, {"/MaxLen", nullptr}}},
        {"/FT/Tx/T(a)",
         {{"tooltip", "Šta"}, {"defaultValue", "x"}, {"maxLen", 9}, {"alignment", 7}},
         {{"/TU", "u:Šta"}, {"/DV", "u:x"}, {"/MaxLen", 9}, {"/Q", 2}}},
        {"/FT/Tx/T(a)", {{"readOnly", true}, {"required", false}}, {{"/Ff", 1}}},
        {"/FT/Tx/T(a)", {{"comb", true}, {"multiline", nullptr}}, {{"/Ff", 16777219}}},
        {"/FT/Tx/T(a)", {{"fontSizePt", 12}}, {{"/DA", "u:/Helv 12 Tf 0 g"}}},
        {"/FT/Tx/T(a)/DA(/Cour 9 Tf 0.5 g)",
         {{"fontSizePt", 10.5}},
         {{"/DA", "u:/Cour 10.5 Tf 0.5 0.5 0.5 rg"}}},
        {"/FT/Tx/T(a)/DA(/Helv 10 Tf 0 0 1 rg)",
         {{"textColor", {0.2}}},
         {{"/DA", "u:/Helv 10 Tf 0 g"}}},
        {"/FT/Tx/T(a)/MK<</BG[1]/BC[0]>>",
         {{"borderColor", {1, 0, 0}}, {"fillColor", json::array()}},
         {{"/MK", {{"/BC", {1, 0, 0}}}}}},
        {"/FT/Ch/T(a)/V(No)",
         {{"options", yes_no}},
         {{"/Opt", {{"u:Y", "u:Yes"}, "u:No"}}, {"/V", "u:No"}, {"/I", {1}}}},
        {"/FT/Ch/T(a)/V(Maybe)", {{"options", yes_no}}, {{"/V", nullptr}, {"/I", json::array()}}},
        {"/FT/Ch/T(a)/I[0]", {{"options", yes_no}}, {{"/V", nullptr}, {"/I", nullptr}}},
        {"/FT/Btn/T(a)/V/Yes/AS/Yes/AP<</D<<>>/N<</Yes 7 0 R/Off 7 0 R>>>>",
         {{"export", "Da"}},
         {{"/AP", {{"/N", {{"/Da", "7 0 R"}, {"/Off", "7 0 R"}}}}}, {"/AS", "/Da"}, {"/V", "/Da"}}},
        {"/FT/Btn/T(a)/Ff 65536/MK<</CA(x)>>", {{"caption", ""}}, {{"/MK", {{"/CA", "u:Button"}}}}},
    };
    // New options bring the chosen value along: "No" is now the second, so /I is [1]. A value that
    // is no longer offered goes, and /I becomes an empty list; without a value /I is removed too.
    // An option whose label equals its export value is stored as a single string.
    for (const auto& [entries, props, expected] : cases) {
        open({authored_widget(std::string("/Parent 6 0 R") + entries)}, "<</Fields[6 0 R]>>", "",
             {"<</T(group)/Ff 3/Kids[5 0 R]>>", stream_object("", drawn)});
        // The page lists one annotation only, so that 6 is the parent.
        EXPECT_EQ(update(0, props), "[0]") << props;
        read_saved();
        const json found = annotation(0);
        // In qpdf's JSON, texts start with "u:" and names with a slash. An entry that is not there
        // reads as null, which is what null in the table stands for.
        for (const auto& [key, value] : expected.items())
            EXPECT_EQ(found.value(key, json()), value) << props << key;
    }
}

// Both widgets share the drawing 7 0 R. A tooltip or the required flag can't be seen, so they keep
// it; hiding the text or giving the value another label can.
TEST_F(FormAuthoring, AChangedLookIsSeenEverywhere) {
    open({authored_widget("/FT/Tx/T(a)/V(12345)/AP<</N 7 0 R>>"),
          authored_widget("/FT/Ch/Ff 131072/T(b)/V(1)/Opt[(1)]/AP<</N 7 0 R>>", "20 20 220 40")},
         "<</Fields[5 0 R 6 0 R]/DA(/Helv 10 Tf 0 g)>>", "",
         {stream_object("BT /F 9 Tf (12345) Tj ET", drawn)});
    update(0, {{"tooltip", "x"}, {"required", true}});
    read_saved();
    EXPECT_EQ(annotation(0)["/AP"]["/N"], "7 0 R");
    update(0, {{"password", true}});
    // With a single option, json::array makes sure that a list is sent and not the option itself.
    update(1, {{"options", json::array({{{"label", "One"}, {"export", "1"}}})}});
    read_saved();
    EXPECT_EQ(pages_of(out), "•••••One||");
}

// The default value belongs to the group, so both buttons report "B" although only the second has
// that state.
TEST_F(FormAuthoring, TheDefaultStateTicksOneButtonOfAGroup) {
    open({});
    for (int i = 0; i < 2; ++i)
        create("radioButton", {{"radioGroup", "G"}});
    update(1, {{"export", "B"}, {"checkedByDefault", true}});
    EXPECT_EQ(column("checked"), "false true");
    EXPECT_EQ(column("defaultValue"), "B B");
    // Sent to the button that is not ticked, and still the other one goes out, since the default
    // of the whole group is cleared.
    update(0, {{"checkedByDefault", false}});
    EXPECT_EQ(column("checked"), "false false");
}

// The widgets with the indices 1 and 3 can be ordered. The link at 0 is no widget, and /F 2 hides
// the one at 2.
TEST_F(FormAuthoring, TabOrderMovesWidgetsOnly) {
    const std::vector<std::string> annotations = {
        "<</Subtype/Link/Rect[0 0 9 9]>>", authored_widget("/FT/Tx/T(a)"),
        authored_widget("/FT/Tx/T(h)/F 2"), authored_widget("/FT/Tx/T(b)")};
    const auto order = [&](const json& mode) {
        return change("set_form_tab_order", {{"mode", mode}});
    };
    const auto by_hand = [&](const json& widgets) {
        return order({{"mode", "manual"}, {"widgetOrder", widgets}});
    };
    open(annotations, "<</Fields[6 0 R 7 0 R 8 0 R]>>");
    // In turn: one twice, a link, one left out, a hidden one, and an index that does not exist.
    for (const json& wrong : {json{1, 1}, json{0, 3}, json{1}, json{1, 2, 3}, json{1, 9}})
        EXPECT_EQ(by_hand(wrong), "error: Invalid tab order.") << wrong;
    EXPECT_EQ(order({{"mode", "columns"}}), "[0]");
    read_saved();
    EXPECT_EQ(object("3 0 R")["/Tabs"], "/C");
    EXPECT_EQ(by_hand({3, 1}), "[0]");
    read_saved();
    // The two widgets swap the places that they had, 1 and 3, while the link and the hidden widget
    // stay put. /Tabs has to go, or viewers would follow the columns instead of the list.
    EXPECT_EQ(object("3 0 R")["/Annots"], json({"5 0 R", "8 0 R", "7 0 R", "6 0 R"}));
    EXPECT_FALSE(object("3 0 R").contains("/Tabs"));
    EXPECT_EQ(column("fieldName"), "b a");
}

// Object 9 is the field b with two widgets, below the group 10. The form is tried both as an
// object of its own, 11, and inside the catalog.
TEST_F(FormAuthoring, DeletedFieldsLeaveTheForm) {
    const std::vector<std::string> annotations = {
        authored_widget("/FT/Tx/T(a)"), authored_widget("/Parent 9 0 R"),
        authored_widget("/Parent 9 0 R"), "<</Subtype/Link/Rect[0 0 9 9]>>"};
    const std::vector<std::string> groups = {"<</FT/Tx/T(b)/Parent 10 0 R/Kids[6 0 R 7 0 R]>>",
                                             "<</T(g)/Kids[9 0 R]>>", "<</Fields[5 0 R 10 0 R]>>"};
    for (const char* form_entry : {" 11 0 R", "<</Fields[5 0 R 10 0 R]>>"}) {
        open(annotations, form_entry, "", groups);
        const auto remove = [&](int index) {
            EXPECT_EQ(change("delete_form_field", {{"annotIndex", index}}), "[0]");
            read_saved();
        };
        // Removes the link first, as the command takes other annotations too. From then on index 0
        // is the next one each time, because the list moves up.
        remove(3);
        remove(0);
        EXPECT_EQ(fields(), json({"10 0 R"}));
        remove(0);
        EXPECT_EQ(object("9 0 R")["/Kids"], json({"7 0 R"}));
        remove(0);
        EXPECT_EQ(object("3 0 R")["/Annots"], json::array());
        // With its last widget the field b leaves its group, but the empty group stays in the
        // form.
        EXPECT_EQ(object("10 0 R")["/Kids"], json::array());
        EXPECT_EQ(fields(), json({"10 0 R"}));
    }
}

// A copy lies 12 points to the right and below, as far as the page allows. From [300 2 398 20]
// only 2 points are left in each direction, so its corner is at 302 and 0.
TEST_F(FormAuthoring, ACopyLiesBesideItsField) {
    const auto duplicate = [&](int index) {
        return change("duplicate_form_field", {{"annotIndex", index}});
    };
    open({authored_widget("/FT/Tx/T(a)/V(x)"), authored_widget("/FT/Tx/T(b)", "300 2 398 20"),
          authored_widget("/Parent 9 0 R/AS/Yes/AP<</N<</Yes 3 0 R>>>>"),
          authored_widget("/FT/Btn/T(c)/V/Yes/AS/Yes/AP<</N<</Yes 3 0 R>>>>")},
         "<</Fields[5 0 R 6 0 R 8 0 R 9 0 R]>>", "", {"<</FT/Btn/Ff 32768/T(r)/Kids[7 0 R]>>"});
    for (int i = 0; i < 4; ++i)
        EXPECT_EQ(duplicate(i), "[0]");
    EXPECT_EQ(column("fieldName"), "a b r c a b r c");
    read_saved();
    // The copied radio button joins the group as a second kid and must not be ticked along with
    // the first. The check box becomes a field of its own and keeps its value, so four fields and
    // three copies make seven.
    EXPECT_EQ(annotation(6)["/AS"], "/Off");
    EXPECT_EQ(annotation(7)["/AS"], "/Yes");  // as its value says
    EXPECT_EQ(fields().size(), 7);
    EXPECT_EQ(object("9 0 R")["/Kids"].size(), 2);
    const auto corner_of = [&](int index) {
        const json rect = annotation(index)["/Rect"];
        return std::pair(std::lround(rect[0].get<double>()), std::lround(rect[1].get<double>()));
    };
    EXPECT_EQ(corner_of(4), std::pair(32L, 88L));
    EXPECT_EQ(corner_of(5), std::pair(302L, 0L));  // kept on the page
}

// No object has the number 90 or 91, and such a reference counts as null. The new field starts a
// fresh list with itself as the only entry; fields that were there before are not collected into
// it.
TEST_F(FormAuthoring, ListsThatReferToNothingAreMadeAnew) {
    for (const char* kind : {"text", "radioButton"}) {
        open({authored_widget("/FT/Tx/T(a)"), authored_widget("/Parent 7 0 R")},
             "<</Fields 90 0 R>>", "", {"<</FT/Btn/Ff 32768/T(r)/Kids 91 0 R>>"});
        EXPECT_EQ(create(kind, {{"radioGroup", "r"}}), "[0]");
        read_saved();
        const bool is_button = std::string(kind) == "radioButton";
        EXPECT_EQ(is_button ? object("7 0 R")["/Kids"] : fields(),
                  json::array({object("3 0 R")["/Annots"][2]}));
    }
}

// /Fields is a number here, which is damage and not a missing list, so nothing can be added to it.
TEST_F(FormAuthoring, RefusalsLeaveTheDocumentAsItWas) {
    open({authored_widget("/FT/Tx/T(a)"), "<</Subtype/Text/T(Ana)/Rect[0 0 9 9]>>",
          "<</Subtype/Widget/FT/Btn/Ff 65536/T(b)/Rect[0 0 9]>>"},
         "<</Fields 7>>");
    const auto field = [](int index) { return json{{"annotIndex", index}}; };
    const auto props = [&](int index, const json& wanted) {
        json arguments = field(index);
        arguments["props"] = wanted;
        return arguments;
    };
    const auto new_field = [](const char* kind, const json& opts) {
        return json{{"kind", kind}, {"opts", opts}, {"rect", somewhere}};
    };
    json beyond = field(0);
    beyond["page"] = 2;
    const char* damaged = "This file appears to be damaged or is not a valid PDF.";
    const struct {
        const char* command;
        json arguments;
        const char* refusal;
    } cases[] = {
        {"delete_form_field", field(3), "Form field not found on the page."},
        {"delete_form_field", beyond, "Page index 2 is out of range."},
        {"duplicate_form_field", field(1), "The widget is not part of a form field."},
        {"duplicate_form_field", field(2), damaged},
        {"update_form_field", props(1, json::object()), "The widget is not part of a form field."},
        {"update_form_field", props(0, {{"name", " "}}), "The field name can't be empty."},
        {"update_form_field", props(0, {{"maxLen", 2}, {"caption", "x"}}),
         "Only buttons have captions."},
        {"update_form_field", props(2, {{"caption", "x"}}), "The button has no valid rectangle."},
        {"update_form_field", props(0, {{"export", "Off"}}),
         "\"Off\" can't be used as an export value."},
        {"create_form_field", new_field("unknown", json::object()),
         "This field type can't be created."},
        {"create_form_field", new_field("radioButton", {{"export", "Off"}}),
         "\"Off\" can't be used as an export value."},
        {"create_form_field", new_field("text", json::object()), damaged},
    };
    // One case asks for a valid maxLen along with a caption that is refused. The document must not
    // count as changed afterwards, so all properties are checked before one is stored.
    for (const auto& [command, arguments, refusal] : cases) {
        EXPECT_EQ(change(command, arguments), std::string("error: ") + refusal) << arguments;
    }
    EXPECT_EQ(text("is_document_dirty", json::object()), "false");

    // Widgets without a form in the catalog: they can be found on the page, but there is nothing
    // that they belong to.
    open({authored_widget("/FT/Tx/T(a)"), authored_widget("/FT/Btn/T(b)")});
    const char* formless = "error: The document has no interactive form.";
    EXPECT_EQ(move(1, somewhere), formless);
    EXPECT_EQ(update(0, {{"required", true}}), formless);
    EXPECT_EQ(change("delete_form_field", field(0)), formless);
    EXPECT_EQ(change("set_form_tab_order", {{"mode", {{"mode", "rows"}}}}), formless);
}

}  // namespace
}  // namespace orvan::commands
