/*
 * Reorders, drops and repeats pages with set_page_order, then looks at the file that results.
 * Besides the pages themselves, the checks follow what points at them: bookmarks, links, form
 * fields, page labels and the opening action. A dropped page must leave no trace, a repeated one
 * must become a page of its own, and rings in the document's trees must not keep the work from
 * ending.
 */
#include "pdfobj/structure/page_order.h"

#include <gtest/gtest.h>

#include "pdfobj/full_writer.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/page_labels.h"
#include "support/pdf_reading.h"
#include "support/sample_book.h"

namespace orvan::pdfobj {
namespace {

// Writes the document and opens it again, so the tests see what reaches the file and not objects
// that are merely still in memory.
pdfobj::Document reordered(const Bytes& file, const std::vector<std::size_t>& order) {
    const auto document = pdfobj::Document::open(share(file));
    set_page_order(document, order);
    return pdfobj::Document::open(share(pdfobj::write_document(document)));
}

std::string text_of(const pdfobj::Document& document) {
    return std::string(as_text(document.bytes()));
}

// "Start Part(Third) End": children in brackets, "-" before those of a closed entry.
std::string outline_of(QPDFObjectHandle parent) {
    std::string text;
    // Nothing here stops a ring, so the siblings must come to an end.
    for (QPDFObjectHandle item = parent.getKey("/First"); item.isDictionary();
         item = item.getKey("/Next")) {
        if (!text.empty()) text += " ";
        text += item.getKey("/Title").getStringValue();
        if (!item.hasKey("/First")) continue;
        // In PDF a negative /Count marks a closed entry.
        text += item.getKey("/Count").getIntValue() < 0 ? "-(" : "(";
        text += outline_of(item) + ")";
    }
    return text;
}

std::vector<std::string> labels_of(const pdfobj::Document& document) {
    std::vector<std::string> labels;
    for (const PageLabel& label : read_page_labels(document, 4))
        labels.push_back(label.style + std::to_string(label.number));
    return labels;
}

TEST(PageOrder, NothingOfARemovedPageStays) {
    // Without this the search below could pass on a sample that never held the word.
    ASSERT_NE(as_text(sample_book()).find("secret"), std::string_view::npos);
    const pdfobj::Document document = reordered(sample_book(), {0, 2, 3});
    const std::string text = text_of(document);
    const std::size_t found = text.find("secret");
    // The message is built on failure alone; otherwise found is npos and substr would throw.
    EXPECT_EQ(found, std::string::npos) << text.substr(found, 200);

    EXPECT_EQ(pages_of(Bytes(document.bytes().begin(), document.bytes().end())), "one|three|four|");
    EXPECT_FALSE(document.catalog().hasKey("/OpenAction"));
    // The heading of a bookmark that stays does so too.
    EXPECT_EQ(outline_of(document.catalog().getKey("/Outlines")), "Start Part-(Third) End");
    // Start, Part and End. Part is closed, so Third below it is not counted.
    EXPECT_EQ(document.catalog().getKey("/Outlines").getKey("/Count").getIntValue(), 3);
    // Three of the four links, and the half of the choice.
    const auto pages = pdfobj::read_pages(document);
    EXPECT_EQ(QPDFObjectHandle(pages[0]).getKey("/Annots").getArrayNItems(), 4);
    QPDFObjectHandle form = document.catalog().getKey("/AcroForm");
    // The choice has a widget on the removed page too; the field stays with the one that is left.
    ASSERT_EQ(form.getKey("/Fields").getArrayNItems(), 2);
    EXPECT_EQ(form.getKey("/Fields").getArrayItem(1).getKey("/Kids").getArrayNItems(), 1);
    EXPECT_EQ(form.getKey("/CO").getArrayNItems(), 0);
}

TEST(PageOrder, MovedPagesKeepWhatTheyInheritedAndAreFound) {
    const pdfobj::Document document = reordered(sample_book(), {3, 2, 1, 0});
    EXPECT_EQ(pages_of(Bytes(document.bytes().begin(), document.bytes().end())),
              "four|three|secret|one|");
    // The order is reversed, so index 0 is the old fourth page and index 3 the old first. Box and
    // rotation must come along even where they stood on a parent node.
    const auto pages = pdfobj::read_pages(document);
    EXPECT_EQ(pdfobj::media_box(pages[0]), (Rect{0, 0, 400, 200}));
    EXPECT_EQ(pdfobj::quarter_turns(pages[1]), 1);
    EXPECT_EQ(pdfobj::quarter_turns(pages[2]), 0);
    EXPECT_EQ(outline_of(document.catalog().getKey("/Outlines")), "Start Part-(secret Third) End");
    QPDFObjectHandle start = document.catalog().getKey("/Outlines").getKey("/First");
    EXPECT_EQ(pdfobj::id_of(start.getKey("/Dest").getArrayItem(0)), pdfobj::id_of(pages[3]));
    // Labels go with their pages, so the numbers now run backwards.
    EXPECT_EQ(labels_of(document), (std::vector<std::string>{"/D2", "/D1", "/r2", "/r1"}));
}

TEST(PageOrder, ACopyIsEditedWithoutChangingItsOriginal) {
    const pdfobj::Document document = reordered(sample_book(), {0, 0, 1});
    const auto pages = pdfobj::read_pages(document);
    QPDFObjectHandle original = pages[0];
    QPDFObjectHandle copy = pages[1];
    // The contents are separate objects, so an edit of one page does not show on the other, while
    // the resources may stay shared.
    EXPECT_NE(pdfobj::id_of(original.getKey("/Contents")), pdfobj::id_of(copy.getKey("/Contents")));
    EXPECT_EQ(pdfobj::id_of(original.getKey("/Resources")),
              pdfobj::id_of(copy.getKey("/Resources")));

    QPDFObjectHandle fields = document.catalog().getKey("/AcroForm").getKey("/Fields");
    ASSERT_EQ(fields.getArrayNItems(), 4);
    QPDFObjectHandle choice = fields.getArrayItem(3);
    // Two fields of one name would share a value, so the copied field gets a new name. Its widget
    // must point to the new page and the new field, not back to the originals.
    EXPECT_EQ(choice.getKey("/T").getStringValue(), "choice_2");
    ASSERT_EQ(choice.getKey("/Kids").getArrayNItems(), 1);
    QPDFObjectHandle widget = choice.getKey("/Kids").getArrayItem(0);
    EXPECT_EQ(pdfobj::id_of(widget.getKey("/P")), pdfobj::id_of(copy));
    EXPECT_EQ(pdfobj::id_of(widget.getKey("/Parent")), pdfobj::id_of(choice));
}

TEST(PageOrder, APageThatIsListedTwiceBecomesTwo) {
    // Both entries of /Kids name object 3, so one page object has to be split in two.
    const Bytes file = build_pdf({"<</Type/Catalog/Pages 2 0 R>>",
                                  "<</Type/Pages/Kids[3 0 R 3 0 R]/Count 2/MediaBox[0 0 9 9]>>",
                                  "<</Type/Page/Parent 2 0 R>>"});
    const pdfobj::Document document = reordered(file, {1, 0});
    const auto pages = pdfobj::read_pages(document);
    ASSERT_EQ(pages.size(), 2u);
    EXPECT_NE(pdfobj::id_of(pages[0]), pdfobj::id_of(pages[1]));
}

// Entries that name each other would lead round for ever.
TEST(PageOrder, EndlessTreesAreCut) {
    // The outline entry 6 is its own sibling and child, and the structure root 7, the field 8 and
    // the name tree 9 each list themselves. Field 8 is its own parent too.
    const Bytes file = build_pdf({
        "<</Type/Catalog/Pages 2 0 R/Outlines 5 0 R/StructTreeRoot 7 0 R/AcroForm<</Fields[8 0 R]>>"
        "/Names<</Dests 9 0 R>>>>",
        "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2/MediaBox[0 0 9 9]>>",
        "<</Type/Page/Parent 2 0 R/Annots[10 0 R]>>",
        "<</Type/Page/Parent 2 0 R>>",
        "<</First 6 0 R/Last 6 0 R>>",
        "<</Title(a)/Next 6 0 R/First 6 0 R/Dest(name)>>",
        "<</K[7 0 R]>>",
        "<</T(a)/Kids[8 0 R 10 0 R]/Parent 8 0 R>>",
        "<</Kids[9 0 R]>>",
        "<</Subtype/Widget/Parent 8 0 R>>",
    });
    // The first order drops the page with the widget, the second repeats it, so removing and
    // copying both have to walk the rings.
    EXPECT_EQ(pdfobj::read_pages(reordered(file, {1})).size(), 1u);
    EXPECT_EQ(pdfobj::read_pages(reordered(file, {0, 0})).size(), 2u);
}

}  // namespace
}  // namespace orvan::pdfobj
