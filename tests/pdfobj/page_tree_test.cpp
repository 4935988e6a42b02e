/*
 * Writes page trees by hand, well formed and not, and checks which pages come out in which order,
 * and which boxes and rotation a page ends up with.
 */
#include "pdfobj/page_tree.h"

#include <gtest/gtest.h>

#include "support/pdf_builder.h"

namespace orvan::pdfobj {
namespace {

// The strings become objects 1, 2, 3 and so on, which the references inside them rely on.
Document open(const std::vector<std::string>& objects) {
    return Document::open(share(build_pdf(objects)));
}

TEST(ReadPages, WalksNestedNodesInOrderAndKeepsRepeatedPages) {
    const Document document = open({
        "<</Type/Catalog/Pages 2 0 R>>",
        "<</Type/Pages/Count 4/Kids[3 0 R 4 0 R 5 0 R null 3 0 R]>>",
        "<</Type/Page/Parent 2 0 R>>",
        "<</Type/Pages/Parent 2 0 R/Count 1/Kids[6 0 R]>>",
        "<</Parent 2 0 R>>",
        "<</Type/Page/Parent 4 0 R>>",
    });
    // Node 4 gives its kid 6, object 5 counts as a page though it has no /Type, null is passed
    // over, and 3 comes twice.
    std::vector<std::uint32_t> numbers;
    for (const QPDFObjectHandle& page : read_pages(document))
        numbers.push_back(id_of(page).number);
    EXPECT_EQ(numbers, (std::vector<std::uint32_t>{3, 6, 5, 3}));
}

TEST(ReadPages, CutsLoopsAndTreesThatMultiply) {
    std::vector<std::string> objects = {"<</Type/Catalog/Pages 2 0 R>>"};
    for (int node = 2; node < 60; ++node) {
        // Two references to the next node on 58 levels would give 2^58 pages. Entering a node once
        // leaves the two that the last node lists.
        const std::string next = std::to_string(node + 1) + " 0 R ";
        objects.push_back("<</Type/Pages/Kids[" + next + next + "2 0 R]>>");
    }
    objects.push_back("<</Type/Page>>");
    EXPECT_EQ(read_pages(open(objects)).size(), 2u);
}

TEST(ReadPages, GoesToAnyDepth) {
    // A walk that calls itself for each level could run out of stack here.
    constexpr int depth = 20'000;
    std::vector<std::string> objects = {"<</Type/Catalog/Pages 2 0 R>>"};
    for (int node = 2; node < depth; ++node)
        objects.push_back("<</Type/Pages/Kids[" + std::to_string(node + 1) + " 0 R]>>");
    objects.push_back("<</Type/Page>>");
    EXPECT_EQ(read_pages(open(objects)).size(), 1u);
}

TEST(Boxes, ComeFromTheNearestAncestor) {
    const Document document = open({
        "<</Type/Catalog/Pages 2 0 R>>",
        "<</Type/Pages/MediaBox[600 800 0 0]/Rotate -90/Kids[3 0 R 5 0 R 6 0 R 7 0 R]>>",
        "<</Type/Page/Parent 4 0 R/CropBox[10 10 900 400.5]>>",
        "<</Type/Pages/Parent 2 0 R>>",
        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 0 0]/Rotate 450/CropBox[700 0 800 9]>>",
        "<</Type/Page/Parent 6 0 R>>",
        "<</Type/Page/Parent 2 0 R/CropBox[700 900 800 999]>>",
    });
    const std::vector<QPDFObjectHandle> pages = read_pages(document);
    // Page 3 inherits through its /Parent, 4 and then 2, though 2 lists it directly. The corners
    // are put in order, the crop box is cut at 600, and -90 degrees are three quarter turns.
    EXPECT_EQ(media_box(pages[0]), (Rect{0, 0, 600, 800}));
    EXPECT_EQ(visible_box(pages[0]), (Rect{10, 10, 600, 400.5}));
    EXPECT_EQ(quarter_turns(pages[0]), 3);
    // Its own empty media box is not replaced by that of the parent.
    EXPECT_EQ(visible_box(pages[1]), (Rect{0, 0, 612, 792})) << "no usable box: Letter";
    EXPECT_EQ(quarter_turns(pages[1]), 1);
    EXPECT_EQ(media_box(pages[2]), (Rect{0, 0, 612, 792})) << "a page that is its own parent";
    EXPECT_EQ(visible_box(pages[3]), (Rect{0, 0, 600, 800})) << "a crop box beside the page";
}

}  // namespace
}  // namespace orvan::pdfobj
