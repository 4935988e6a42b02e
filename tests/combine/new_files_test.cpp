/*
 * Checks the PDFs that extract_pages and combine_pages write from sources built in memory. The
 * tests open the result again or search its bytes, so they judge the finished file and not the
 * steps that led to it. Small helpers turn links, form fields and page labels into short strings
 * that one comparison can cover. The later tests write their sources object by object, to control
 * which fonts, layers and pictures the pages share and which belong to pages that are left out.
 */
#include "combine/new_files.h"

#include <gtest/gtest.h>

#include "base/deflate.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/page_extract.h"
#include "support/pdf_reading.h"
#include "support/sample_book.h"

namespace orvan::combine {
namespace {

std::vector<QPDFObjectHandle> annotations_of(const pdfobj::Document& document, std::size_t page) {
    // Pages count from 0 here, and at() throws for one that the file lacks. A page without /Annots
    // gives an empty list.
    QPDFObjectHandle list = pdfobj::read_pages(document).at(page).getKey("/Annots");
    return list.isArray() ? list.getArrayAsVector() : std::vector<QPDFObjectHandle>();
}

// Where the links of a page lead, as page numbers from 1.
std::string links_of(const pdfobj::Document& document, std::size_t page) {
    const auto pages = pdfobj::read_pages(document);
    // The numbers stand side by side without a separator, so "533" is one link to page 5 and two
    // to page 3. That is clear as long as the file has fewer than ten pages.
    std::string targets;
    for (QPDFObjectHandle link : annotations_of(document, page)) {
        if (!link.getKey("/Subtype").isNameAndEquals("/Link")) continue;
        QPDFObjectHandle place = link.getKey("/Dest");
        // A link names its target either itself, in /Dest, or through an action that has it in /D.
        if (place.isNull()) place = link.getKey("/A").getKey("/D");
        for (std::size_t i = 0; i < pages.size(); ++i) {
            // The first item of a destination is its page. A target that is not among the pages of
            // the file adds no number.
            if (pdfobj::id_of(pages[i]) == pdfobj::id_of(place.getArrayItem(0))) {
                targets += std::to_string(i + 1);
            }
        }
    }
    return targets;
}

std::string field_names_of(const pdfobj::Document& document) {
    std::string names;
    for (QPDFObjectHandle field : document.catalog().getKey("/AcroForm").getKey("/Fields").aitems())
        names += field.getKey("/T").getStringValue() + " ";
    return names;
}

// Below the thumbnails.
std::string labels_of(const pdfobj::Document& document) {
    std::string labels;
    for (const pdfobj::PageLabel& label :
         pdfobj::read_page_labels(document, pdfobj::read_pages(document).size()))
        labels += label.style + std::to_string(label.number);
    return labels;
}

TEST(NewFiles, ExtractedPagesKeepTheirLinksAndNothingOfOthers) {
    const Bytes file = pdfobj::extract_pages(share(sample_book()), {2, 0, 2});
    EXPECT_EQ(pages_of(file), "three|one|three|");
    EXPECT_EQ(as_text(file).find("secret"), std::string_view::npos);
    const auto document = pdfobj::Document::open(share(file));
    // Page "one" of the sample links to "secret" and twice to "three", as the next test shows. The
    // first link has gone with its target, and the other two lead to the first copy of "three",
    // not to the second.
    EXPECT_EQ(links_of(document, 1), "11");
    EXPECT_EQ(field_names_of(document), "choice ");
    EXPECT_EQ(labels_of(document), "/D1/r1/D1");

    const auto empty =
        pdfobj::Document::open(share(pdfobj::extract_pages(share(sample_book()), {})));
    EXPECT_TRUE(pdfobj::read_pages(empty).empty());
}

TEST(NewFiles, CombinedPagesFindTheirOwnTargets) {
    const SharedBytes book = share(sample_book());
    // Each triple is a file, a page in it counted from 0, and quarter turns, where 0 leaves the
    // page turned as it was.
    const Bytes file =
        combine_pages({book, book}, {{0, 0, 0}, {1, 0, 1}, {1, 2, 0}, {0, 2, 2}, {1, 1, 0}},
                      {{"Second", 1, {{"Third", 2, {}}}}});
    EXPECT_EQ(pages_of(file), "one|one|three|three|secret|");
    const auto document = pdfobj::Document::open(share(file));
    // The secret page of file 0 was not taken, so its link is gone and the other two lead to page
    // 4, the "three" of file 0. File 1 brought both targets, as pages 5 and 3, so all three links
    // remain.
    EXPECT_EQ(links_of(document, 0), "44");
    EXPECT_EQ(links_of(document, 1), "533");
    const auto pages = pdfobj::read_pages(document);
    EXPECT_EQ(pdfobj::quarter_turns(pages[1]), 1);
    EXPECT_EQ(pdfobj::quarter_turns(pages[2]), 1);  // as it was
    EXPECT_EQ(pdfobj::quarter_turns(pages[3]), 2);  // replaced, not added
    // Fields of the same name count as one field with one value in a PDF form, so the "choice" of
    // the other file needs a name of its own.
    EXPECT_EQ(field_names_of(document), "choice secret choice_2 ");
    EXPECT_EQ(labels_of(document), "/r1/r1/D1/D1/r2");
    QPDFObjectHandle outline = document.catalog().getKey("/Outlines");
    EXPECT_EQ(outline.getKey("/First").getKey("/First").getKey("/Title").getStringValue(), "Third");
}

// One page with a text field that is written in the font `font` under the name "/F".
SharedBytes form_with_font(const std::string& font, const std::string& more = "") {
    // References go by place in this list, counted from 1: 3 is the page, 4 the field, 5 the font,
    // 6 the layer and 7 the content. What is passed as `more` ends up in the catalog.
    return share(
        build_pdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]/DA(/F 9 Tf)"
                   "/DR<</Font<</F 5 0 R>>>>>>" +
                       more + ">>",
                   "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 99 99]>>",
                   "<</Type/Page/Parent 2 0 R/Annots[4 0 R]/Contents 7 0 R"
                   "/Resources<</Properties<</L 6 0 R>>>>>>",
                   "<</Subtype/Widget/FT/Tx/T(name)/V(x)/Rect[0 0 9 9]>>",
                   "<</Type/Font/Subtype/Type1/BaseFont/" + font + ">>",
                   "<</Type/OCG/Name(Layer)>>", stream_object("/OC /L BDC 0 0 9 9 re f EMC")}));
}

TEST(NewFiles, FieldsKeepTheirFont) {
    const Bytes file = combine_pages(
        {form_with_font("Helvetica"), form_with_font("Courier"), form_with_font("Helvetica")},
        {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}}, {});
    const auto document = pdfobj::Document::open(share(file));
    QPDFObjectHandle form = document.catalog().getKey("/AcroForm");
    // Follows the name as a viewer does: of "/F 9 Tf" it takes "/F" and looks that up in the fonts
    // of the form. So the test does not depend on how a font is renamed where two files use "/F"
    // for different ones.
    const auto font_of = [&](int field) {
        const std::string look =
            form.getKey("/Fields").getArrayItem(field).getKey("/DA").getStringValue();
        return form.getKey("/DR")
            .getKey("/Font")
            .getKey(look.substr(0, look.find(' ')))
            .getKey("/BaseFont")
            .getName();
    };
    EXPECT_EQ(field_names_of(document), "name name_2 name_3 ");
    EXPECT_EQ(font_of(0), "/Helvetica");
    EXPECT_EQ(font_of(1), "/Courier");
    EXPECT_EQ(font_of(2), "/Helvetica");
}

TEST(NewFiles, LayersStaySwitchedAsTheyWere) {
    // The settings go into /D, the default configuration. The four files say it in different ways:
    // switched off by name, on by default, off through the base state, and on by name against that
    // base state.
    const auto with_layers = [](const std::string& settings) {
        return form_with_font("Helvetica", "/OCProperties<</OCGs[6 0 R]/D<<" + settings + ">>>>");
    };
    const Bytes file =
        combine_pages({with_layers("/OFF[6 0 R]"), with_layers(""), with_layers("/BaseState/OFF"),
                       with_layers("/BaseState/OFF/ON[6 0 R]")},
                      {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}}, {});
    const auto document = pdfobj::Document::open(share(file));
    QPDFObjectHandle layers = document.catalog().getKey("/OCProperties");
    ASSERT_EQ(layers.getKey("/OCGs").getArrayNItems(), 4);
    QPDFObjectHandle off = layers.getKey("/D").getKey("/OFF");
    ASSERT_EQ(off.getArrayNItems(), 2);
    // Pairs of an entry in /OFF and the layer it has to be: the first and third files had theirs
    // off. The merged file has one base state for all, so the third layer must now be listed by
    // name.
    for (const auto& [entry, layer] : {std::pair{0, 0}, {1, 2}}) {
        EXPECT_EQ(pdfobj::id_of(off.getArrayItem(entry)),
                  pdfobj::id_of(layers.getKey("/OCGs").getArrayItem(layer)));
    }
}

TEST(NewFiles, LayersOfOtherPagesStayBehind) {
    const auto page = [](const std::string& layer) {
        return "<</Type/Page/Parent 2 0 R/Contents 7 0 R/Resources<</Properties<</L " + layer +
               " 0 R>>>>>>";
    };
    // Page index 1 is object 4, which draws in layer 6. Layer 5 is mentioned in /OCGs, in /OFF and
    // twice in /Order, once under a heading of its own, and has to vanish from all of them.
    const SharedBytes file = share(build_pdf(
        {"<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[5 0 R 6 0 R]/D<</OFF[5 0 R 6 0 R]"
         "/Order[5 0 R[(Own plans)6 0 R][(Other plans)5 0 R]]>>>>>>",
         "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2/MediaBox[0 0 99 99]>>", page("5"), page("6"),
         "<</Type/OCG/Name(Other layer)>>", "<</Type/OCG/Name(Own layer)>>",
         stream_object("/OC /L BDC 0 0 9 9 re f EMC")}));
    const Bytes extracted = pdfobj::extract_pages(file, {1});
    EXPECT_EQ(as_text(extracted).find("Other"), std::string_view::npos);
    const auto document = pdfobj::Document::open(share(extracted));
    QPDFObjectHandle layers = document.catalog().getKey("/OCProperties");
    EXPECT_EQ(layers.getKey("/OCGs").getArrayNItems(), 1);
    EXPECT_EQ(layers.getKey("/D").getKey("/OFF").getArrayNItems(), 1);
    // The bare layer 5 in front is gone, so the first entry is now the group of the heading "Own
    // plans" and its layer.
    EXPECT_EQ(layers.getKey("/D").getKey("/Order").getArrayItem(0).getArrayNItems(), 2);
}

TEST(NewFiles, WhatPagesShareIsStoredOnce) {
    const std::string picture = stream_object(std::string(100'000, 'x'));
    std::vector<std::string> objects{"<</Type/Catalog/Pages 2 0 R>>", "", picture};
    std::string kids;
    for (int page = 4; page < 24; ++page) {
        kids += std::to_string(page) + " 0 R ";
        objects.push_back(
            "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Contents 24 0 R"
            "/Resources<</XObject<</I 3 0 R>>>>>>");
    }
    objects.push_back(stream_object("/I Do"));
    // Filled in last, because the kids are known only after the loop, but it has to stay the
    // second object, to which the pages refer as their parent.
    objects[1] = "<</Type/Pages/Kids[" + kids + "]/Count 20>>";
    const SharedBytes file = share(build_pdf(objects));
    // The limit has room for the 100,000 bytes of the picture once, not twice. Page 5 is asked for
    // two times, so repeated pages must share it as well.
    EXPECT_LT(pdfobj::extract_pages(file, {1, 5, 5, 9, 19}).size(), 110'000u);
    EXPECT_LT(combine_pages({file}, {{0, 1, 0}, {0, 9, 0}, {0, 9, 0}}, {}).size(), 110'000u);
}

// So many are read side by side.
TEST(NewFiles, ManyPagesBringWhatEachDraws) {
    constexpr int count = 40;
    std::string kids;
    std::string pictures;
    std::vector<std::string> objects{"<</Type/Catalog/Pages 2 0 R>>", ""};
    for (int page = 0; page < count; ++page) {
        // Each round adds three objects: page 0 gets 3, 4 and 5 for itself, its content and its
        // picture, page 1 gets 6, 7 and 8.
        const std::string first = std::to_string(objects.size() + 1);
        const std::string content = std::to_string(objects.size() + 2);
        const std::string picture = std::to_string(objects.size() + 3);
        kids += first + " 0 R ";
        pictures += "/I" + std::to_string(page) + " " + picture + " 0 R";
        objects.push_back("<</Type/Page/Parent 2 0 R/Contents " + content + " 0 R>>");
        objects.push_back(stream_object("/I" + std::to_string(page) + " Do"));
        objects.push_back(stream_object("picture " + std::to_string(page) + ".", "/Subtype/Image"));
    }
    // All pages inherit one list with the 40 pictures, so what a page needs can be told only from
    // its content.
    objects[1] = "<</Type/Pages/Kids[" + kids + "]/Count " + std::to_string(count) +
                 "/MediaBox[0 0 9 9]/Resources<</XObject<<" + pictures + ">>>>>>";
    std::vector<std::uint16_t> even;
    for (std::uint16_t page = 0; page < count; page += 2)
        even.push_back(page);
    const Bytes file = pdfobj::extract_pages(share(build_pdf(objects)), even);
    for (int page = 0; page < count; ++page) {
        // The full stop keeps "picture 1." from being found in "picture 10.".
        const std::string picture = "picture " + std::to_string(page) + ".";
        EXPECT_EQ(as_text(file).find(picture) != std::string_view::npos, page % 2 == 0) << page;
    }
}

// They are not read to their end, and what they draw there has to come along all the same.
TEST(NewFiles, PagesWithoutAnEndTakeAllAlong) {
    // The spaces push the drawing just past the limit. Only the unpacked content is that long, as
    // it is stored deflated.
    const std::string content = std::string(pdfobj::most_looked_through + 1, ' ') + "/I Do";
    const SharedBytes file = share(build_pdf(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Contents 4 0 R"
         "/Resources<</XObject<</I 5 0 R>>>>>>",
         stream_object(std::string(as_text(deflate(as_bytes(content)))), "/Filter/FlateDecode"),
         stream_object("picture")}));
    EXPECT_NE(as_text(pdfobj::extract_pages(file, {0})).find("picture"), std::string_view::npos);
}

}  // namespace
}  // namespace orvan::combine
