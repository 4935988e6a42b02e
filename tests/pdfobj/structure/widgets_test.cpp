/*
 * Checks how form widgets are found, tied to their fields, summarised and removed, and how the
 * annotation list of a page is changed. The link between widget and field runs both ways, /Parent
 * upwards and /Kids downwards, and the test files break it on either side. Names and types are
 * gathered by climbing the parents; removal works down from the fields and takes emptied ones
 * along.
 */
#include "pdfobj/structure/widgets.h"

#include <gtest/gtest.h>

#include "base/app_error.h"
#include "pdfobj/structure/field_tree.h"
#include "pdfobj/structure/form_fields.h"
#include "pdfobj/structure/page_annotations.h"
#include "support/pdf_builder.h"

namespace orvan::pdfobj {
namespace {

// Object 1 is the catalog, 2 the page tree, 3 a page with these annotations; the tests add 4 and
// on.
Document form(const std::string& annotations, const std::string& form_entries,
              const std::vector<std::string>& more) {
    std::vector<std::string> objects{
        "<</Type/Catalog/Pages 2 0 R/AcroForm<<" + form_entries + ">>>>",
        "<</Type/Pages/Kids[3 0 R]/Count 1>>",
        "<</Type/Page/Parent 2 0 R/Annots[" + annotations + "]>>"};
    objects.insert(objects.end(), more.begin(), more.end());
    return Document::open(share(build_pdf(objects)));
}

TEST(Widgets, BelongToTheNearestNamedField) {
    // Widget 4 has no name, so its field is 5, which also inherits /Btn from 6. Object 7 is a
    // field of its own, but its /T is a number and adds nothing to the name. The inline widget,
    // the missing 99, the text note 8 and the nameless 9 are left out.
    const Document document =
        form("4 0 R<</Subtype/Widget/T(inline)>>7 0 R 99 0 R 8 0 R 9 0 R", "/Fields[6 0 R 7 0 R]",
             {"<</Subtype/Widget/Parent 5 0 R/Rect[200 100 100 300]/F 4>>",
              "<</T(gender)/Parent 6 0 R/Kids[4 0 R]>>", "<</T/person/FT/Btn/Kids[5 0 R]>>",
              "<</Subtype/Widget/T 7/FT/Tx/Rect[1 1 9 9]/Parent 6 0 R>>",
              "<</Subtype/Text/T(author)>>", "<</Subtype/Widget/Parent 9 0 R>>"});
    std::string found;
    for (const auto& [field, widget, page] : collect_widgets(document)) {
        found += std::to_string(id_of(widget).number) + ":" + std::to_string(id_of(field).number) +
                 " " + qualified_field_name(field).value_or("-") + "; ";
    }
    EXPECT_EQ(found, "4:5 person.gender; 7:7 person; ");
    const auto summary = read_widget_summary(document.object({4}));
    ASSERT_TRUE(summary);
    EXPECT_EQ(summary->field_name, "person.gender");
    EXPECT_EQ(summary->field_type, "Btn");
    EXPECT_EQ(summary->rect, (Rect{200, 100, 100, 300}));

    std::vector<std::size_t> positions;
    for (const PageAnnotation& annotation : page_annot_refs(document.object({3})))
        positions.push_back(annotation.position);
    // Positions count in the whole /Annots array, so the inline widget at 1 leaves a gap, and 99
    // keeps its place although the object is missing.
    EXPECT_EQ(positions, (std::vector<std::size_t>{0, 2, 3, 4, 5}));
}

TEST(Widgets, AreFoundWhereOnlyTheirFieldKnowsOfThem) {
    const Document document = form("4 0 R", "/Fields[5 0 R]",
                                   {"<</Subtype/Widget/Rect[0 0 9 9]>>", "<</T(a)/Kids[4 0 R]>>"});
    EXPECT_TRUE(collect_widgets(document).empty());
    // Writes the missing /Parent into the widget from the /Kids of its field; before that, the
    // climb from the widget finds no name.
    state_parents(document);
    EXPECT_EQ(collect_widgets(document).size(), 1U);
}

TEST(Widgets, ThatNobodySeesHaveNoSummary) {
    // Flag 2 is hidden and 32 is not to be viewed. The rest have a rectangle that is incomplete,
    // half a unit wide, not made of numbers, or absent.
    for (const char* entries : {"/F 2/Rect[0 0 9 9]", "/F 32/Rect[0 0 9 9]", "/Rect[0 0 9]",
                                "/Rect[0 0 0.5 9]", "/Rect[0 0 9/A]", ""}) {
        const std::string widget = std::string("<</Subtype/Widget/T(a)/FT/Tx") + entries + ">>";
        EXPECT_FALSE(read_widget_summary(QPDFObjectHandle::parse(widget))) << entries;
    }
}

TEST(Widgets, HaveAnOnStateOfTheirOwn) {
    // The first state in /AP/N other than Off wins over /AS. Without one, /AS is taken unless it
    // is Off, and "Yes" is the last resort.
    const std::pair<std::string, std::string> cases[] = {
        {"<</AP<</N<</Off 1/Checked 2>>>>/AS/Other>>", "Checked"},
        {"<</AP<</N<</Off 1>>>>/AS/Other>>", "Other"},
        {"<</AP<</N 7>>/AS/Off>>", "Yes"},
        {"<</AP 7>>", "Yes"},
    };
    for (const auto& [widget, state] : cases)
        EXPECT_EQ(widget_on_state(QPDFObjectHandle::parse(widget)), state) << widget;
    EXPECT_EQ(widget_on_state(QPDFObjectHandle::newNull()), std::nullopt);
}

TEST(Widgets, OptionsAreReadWholeOrNotAtAll) {
    const auto options = [](const std::string& list) {
        return read_field_options(QPDFObjectHandle::parse("<</Opt " + list + ">>"));
    };
    // In a pair the exported value comes first and the shown text second, the reverse of
    // FormFieldOption. A lone string serves as both.
    EXPECT_EQ(options("[[(a)(Apple)](b)]"),
              (std::vector<FormFieldOption>{{"Apple", "a"}, {"b", "b"}}));
    EXPECT_EQ(options("[]"), std::vector<FormFieldOption>());
    // One entry of the wrong type voids the list, and that differs from a list that is empty.
    EXPECT_EQ(options("[(x) 5]"), std::nullopt);
    EXPECT_EQ(options("(x)"), std::nullopt);
}

TEST(FieldTree, EndsInRings) {
    // 4 and 5 are each other's parent and child. Repeated entries are dropped, which leaves 4, 5
    // and the direct field, whose parent is given as an index into the result.
    const Document document = form("4 0 R", "/Fields[4 0 R 4 0 R 5 0 R]",
                                   {"<</Subtype/Widget/Parent 5 0 R/Kids[5 0 R 4 0 R]>>",
                                    "<</Parent 4 0 R/Kids[4 0 R<</T(direct)>>]>>"});
    const auto nodes = read_field_tree(document.catalog().getKey("/AcroForm").getKey("/Fields"));
    ASSERT_EQ(nodes.size(), 3U);
    EXPECT_EQ(nodes[2].parent, 1U);
    EXPECT_TRUE(field_of_widget(document.object({4})).isNull());
    EXPECT_EQ(qualified_field_name(document.object({4})), std::nullopt);
    EXPECT_TRUE(inherited_field_attribute(document.object({4}), "/FT").isNull());
}

TEST(RemoveWidgets, TakesEmptiedFieldsAlongFromWhereverTheyHang) {
    // 6 holds 5, which holds the widget 4; 7 also holds 5, before it is known to be empty.
    const Document document =
        form("4 0 R 8 0 R", "/Fields[7 0 R 6 0 R 8 0 R 9 0 R]/CO[5 0 R 8 0 R]/XFA(x)",
             {"<</Subtype/Widget/Parent 5 0 R>>", "<</T(a)/Kids[4 0 R]>>", "<</T(b)/Kids[5 0 R]>>",
              "<</T(c)/Kids[5 0 R 8 0 R]>>", "<</Subtype/Widget/T(d)>>", "<</T(e)/Kids[]>>"});
    // Without 4, field 5 is empty, and then 6 as well. 7 still has 8, so it just loses its mention
    // of 5. 9 had no children from the start and stays. /XFA goes, and /CO forgets 5.
    const ObjectSet removed = remove_widgets(document, {{4}});
    EXPECT_EQ(removed, (ObjectSet{{4}, {5}, {6}}));
    QPDFObjectHandle entries = document.catalog().getKey("/AcroForm");
    EXPECT_EQ(entries.unparse(), "<< /CO [ 8 0 R ] /Fields [ 7 0 R 8 0 R 9 0 R ] >>");
    EXPECT_EQ(document.object({7}).getKey("/Kids").unparse(), "[ 8 0 R ]");
}

TEST(PageAnnotations, AreAddedToOnePageOfThoseThatShareAList) {
    const Document document = Document::open(share(build_pdf(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2>>",
         "<</Type/Page/Parent 2 0 R/Annots 5 0 R>>", "<</Type/Page/Parent 2 0 R/Annots 5 0 R>>",
         "[6 0 R 6 0 R<</A 1>>]", "<</Subtype/Text>>"})));
    QPDFObjectHandle note =
        document.qpdf().makeIndirectObject(new_markup_annotation_dict("Š", "Ana"));
    // Both pages refer to the array 5, so page 3 must get a list of its own first, or the note
    // would show up on page 4 too.
    append_page_annots(document.object({3}), note);
    EXPECT_EQ(page_annot_refs(document.object({3})).size(), 3U);
    EXPECT_EQ(page_annot_refs(document.object({4})).size(), 2U);
    // Both mentions of 6 go, while the direct dictionary, which has no number to be named by,
    // stays.
    remove_annots_from_page(document.object({4}), {{6}});
    EXPECT_EQ(document.object({4}).getKey("/Annots").unparseResolved(), "[ << /A 1 >> ]");
}

}  // namespace
}  // namespace orvan::pdfobj
