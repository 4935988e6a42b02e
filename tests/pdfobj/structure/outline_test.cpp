/*
 * Builds small documents of three pages and checks how outlines and name trees are read from them
 * and written back. Results are flattened into short strings, so that one comparison covers
 * titles, pages, order and nesting. Damaged trees, with rings, extreme depth or entries of the
 * wrong type, must still give a finite result.
 */
#include "pdfobj/structure/outline.h"

#include <gtest/gtest.h>

#include "pdfobj/full_writer.h"
#include "pdfobj/structure/name_tree.h"
#include "support/pdf_builder.h"

namespace orvan::pdfobj {
namespace {

// "a1(b2 c3)": titles with their pages, and what is below them.
std::string text_of(const std::vector<BookmarkNode>& nodes) {
    std::string text;
    for (const BookmarkNode& node : nodes) {
        if (!text.empty()) text += ' ';
        text += node.title + std::to_string(node.page);
        if (!node.children.empty()) text += "(" + text_of(node.children) + ")";
    }
    return text;
}

// The catalog and the pages take numbers 1 to 5, so the first string of more is object 6. Page
// indexes 0, 1 and 2 are objects 3, 4 and 5.
Document three_pages(const std::string& catalog_entries, const std::vector<std::string>& more) {
    std::vector<std::string> objects{"<</Type/Catalog/Pages 2 0 R" + catalog_entries + ">>",
                                     "<</Type/Pages/Kids[3 0 R 4 0 R 5 0 R]/Count 3>>",
                                     "<</Type/Page/Parent 2 0 R>>", "<</Type/Page/Parent 2 0 R>>",
                                     "<</Type/Page/Parent 2 0 R>>"};
    objects.insert(objects.end(), more.begin(), more.end());
    return Document::open(share(build_pdf(objects)));
}

TEST(Outline, ComesBackAsItWasWritten) {
    const std::vector<BookmarkNode> nodes{
        {"Š", 2, {{"b", 1, {{"c", 0, {}}, {"", 2, {}}}}, {"d", 0, {}}}}, {"e", 1, {}}};
    const Document document = three_pages("", {});
    write_outline(document, nodes);
    const Document written = Document::open(share(write_document(document)));
    EXPECT_EQ(text_of(read_outline(written)), text_of(nodes));
    write_outline(written, {});
    EXPECT_TRUE(read_outline(written).empty());
}

TEST(Outline, FindsPagesHoweverTheyAreNamed) {
    // In turn: a name in /Dests, a string in the name tree, a page number inside an action, an
    // action that leads to no page, and a page number out of range. The last two fall back to page
    // 0.
    const Document document = three_pages(
        "/Outlines<</First 6 0 R>>/Dests<</old[4 0 R/Fit]>>/Names<</Dests 7 0 R>>",
        {"<</Title(a)/Dest/old/Next 8 0 R>>", "<</Kids[<</Names[(new)<</D[5 0 R/Fit]>>]>>]>>",
         "<</Title(b)/Dest(new)/Next 9 0 R>>", "<</Title(c)/A<</S/GoTo/D[2/Fit]>>/Next 10 0 R>>",
         "<</Title(d)/A<</S/URI/URI(x)>>/Next 11 0 R>>", "<</Title(e)/Dest[99/Fit]>>"});
    EXPECT_EQ(text_of(read_outline(document)), "a1 b2 c2 d0 e0");
}

TEST(Outline, EndsInRingsAndAtAnyDepth) {
    // An entry met before ends its list: 7 names 6 below it and itself as next, and 8 leads back
    // to 6.
    const Document ring =
        three_pages("/Outlines<</First 6 0 R>>",
                    {"<</Title(a)/First 7 0 R/Next 8 0 R>>", "<</Title(b)/First 6 0 R/Next 7 0 R>>",
                     "<</Title(c)/Next 6 0 R>>"});
    EXPECT_EQ(text_of(read_outline(ring)), "a0(b0) c0");

    std::vector<std::string> objects;
    for (int number = 6; number < 20'000; ++number)
        objects.push_back("<</Title(x)/First " + std::to_string(number + 1) + " 0 R>>");
    const Document deep = three_pages("/Outlines<</First 6 0 R>>", objects);
    const std::vector<BookmarkNode> nodes = read_outline(deep);
    std::size_t count = 0, depth = 0;
    // Goes down through the first child of each level and adds up the siblings. The 19,994 nested
    // entries must all be found on just 100 levels, so the depth is cut without losing an entry.
    for (const auto* level = &nodes; !level->empty(); level = &level->front().children, ++depth)
        count += level->size();
    EXPECT_EQ(count, objects.size());
    EXPECT_EQ(depth, 100U);
}

TEST(NameTree, IsReadInOrderAndWrittenSorted) {
    // Object 6 lists itself and lists 7 twice, yet 7 counts once. The key 5 is no string and (odd)
    // has no value, so both are passed over.
    const Document document =
        three_pages("/Names<</JavaScript 6 0 R>>",
                    {"<</Kids[7 0 R 6 0 R 8 0 R 7 0 R]>>", "<</Names[(a) 1 5 2(b) 3(odd)]>>",
                     "<</Names[(c) 4]/Kids 7>>"});
    const auto names = [&] {
        std::string text;
        for (const auto& [name, object] : read_names(document, "/JavaScript"))
            text += name + QPDFObjectHandle(object).unparse();
        return text;
    };
    EXPECT_EQ(names(), "a1b3c4");
    const auto number = [](int value) { return QPDFObjectHandle::newInteger(value); };
    // Of two equal names the first stays, so z keeps 1 and not 3.
    write_names(document, "/JavaScript", {{"z", number(1)}, {"d", number(2)}, {"z", number(3)}});
    EXPECT_EQ(names(), "d2z1");
    write_names(document, "/JavaScript", {});
    EXPECT_EQ(document.catalog().getKey("/Names").unparse(), "<< >>");
}

}  // namespace
}  // namespace orvan::pdfobj
