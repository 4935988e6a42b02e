/*
 * Checks what becomes of things that belong to a document rather than to a page, such as its
 * title, attachments, bookmarks and totals, when pages are replaced, extracted, deleted or moved.
 * SetUp opens one client's paper and lays another's beside it; the tests change the open document
 * through answer and text, and look at the result through the list commands or through told. As
 * told reads the file at out, a save or an extraction has to write it first.
 */
#include "support/open_file.h"
#include "support/pdf_builder.h"

namespace orvan::commands {
namespace {

using nlohmann::json;

// Two pages of a client's paper, whose name stands everywhere else as well.
Bytes paper_of(const std::string& client) {
    // Objects are numbered by their order here: 5 is the attachment, 6 its data, 7 the metadata, 8
    // and 9 the bookmarks and 10 the title. The bookmark leads to object 4, the second page. The
    // PDF/A claim is written in two ways, its part as an element and its conformance as an
    // attribute, and both have to be recognised.
    return build_pdf(
        {"<</Type/Catalog/Pages 2 0 R/Metadata 7 0 R/AF[5 0 R]/Outlines 8 0 R"
         "/Names<</EmbeddedFiles<</Names[(data)5 0 R]>>>>>>",
         "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2/MediaBox[0 0 99 99]>>",
         "<</Type/Page/Parent 2 0 R>>", "<</Type/Page/Parent 2 0 R>>",
         "<</Type/Filespec/F(" + client + ".xml)/UF(" + client + ".xml)/EF<</F 6 0 R>>>>",
         stream_object("owed by " + client),
         stream_object("<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF "
                       "xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'><rdf:Description "
                       "rdf:about='' xmlns:a='http://www.aiim.org/pdfa/ns/id/' a:conformance='B' "
                       "xmlns:note='urn:note' note:text='about " +
                       client + "'><a:part>3</a:part></rdf:Description></rdf:RDF></x:xmpmeta>"),
         "<</Type/Outlines/First 9 0 R/Last 9 0 R/Count 1>>",
         "<</Title(To " + client + ")/Parent 8 0 R/Dest[4 0 R/Fit]>>",
         "<</Title(" + client + ")>>"},
        "/Info 10 0 R");
}

class WholePapers : public OpenFile {
  protected:
    void SetUp() override {
        write_file(other, paper_of("Jana"));
        open(paper_of("Milan"));
    }

    // Everything that `out` says of either.
    std::string told() {
        // The --qdf form has its streams uncompressed, so that a plain search finds the names
        // inside them.
        const std::string file = output_of("qpdf", {"--qdf", "--no-original-object-ids", out, "-"});
        std::string found;
        // The order of these words is the order of the parts in all_of_milan and all_of_jana,
        // which are compared as whole strings. "Title (" finds just the document's own title,
        // since the bookmark's has "To " before the name.
        for (const char* of_paper : {"owed by ", "about ", "To ", "Title (", ".xml"}) {
            for (const char* client : {"Milan", "Jana"}) {
                const std::string text = of_paper[0] == '.' ? client + std::string(of_paper)
                                                            : of_paper + std::string(client);
                if (file.find(text) != std::string::npos) found += text + "|";
            }
        }
        return found;
    }

    const std::string other = folder / "b.pdf";
    const std::string all_of_milan = "owed by Milan|about Milan|To Milan|Title (Milan|Milan.xml|";
    const std::string all_of_jana = "owed by Jana|about Jana|To Jana|Title (Jana|Jana.xml|";
};

TEST_F(WholePapers, LeaveNothingWhenOthersTakeTheirPlace) {
    answer("replace_pages", {{"start", 0}, {"count", 2}, {"path", other}});
    save();
    // Equality also proves that no trace of the first client is left, as told looks for both
    // names.
    EXPECT_EQ(told(), all_of_jana);
}

TEST_F(WholePapers, AreTakenWithAllThatBelongsToThem) {
    // With both pages taken the copy is the whole paper, so everything goes along. With the second
    // page alone, just the bookmark that leads to it does.
    text("extract_pages", {{"indices", {0, 1}}, {"outputPath", out}});
    EXPECT_EQ(told(), all_of_milan);
    EXPECT_EQ(answer("attachments_left_behind", {{"indices", {0, 1}}}), json::array());

    text("extract_pages", {{"indices", {1}}, {"outputPath", out}});
    EXPECT_EQ(told(), "To Milan|");
    // The braces make this a list with one name, not a string.
    const json left{"Milan.xml"};
    EXPECT_EQ(answer("attachments_left_behind", {{"indices", {1}}}), left);
    // Parts of one page each never hold the whole paper, so here too the attachment stays behind.
    EXPECT_EQ(answer("attachments_left_behind", {{"mode", {{"kind", "everyN"}, {"value", 1}}}}),
              left);
}

TEST_F(WholePapers, NoLongerClaimWhatOthersMayBreak) {
    // Saves anew on each call, so it tells about the document as it is then. The note must survive
    // in any case: just the claim may go, not the metadata around it.
    const auto claims = [&] {
        save();
        const std::string file = output_of("qpdf", {"--qdf", out, "-"});
        EXPECT_NE(file.find("note:text='about Milan'"), std::string::npos);
        return file.find("a:part>") != std::string::npos ||
               file.find("a:conformance") != std::string::npos;
    };
    // Taking a page away leaves the claim standing, while pages from another file end it. The
    // second insertion answers false because no claim is left to end.
    answer("delete_pages", {{"indices", {0}}});
    EXPECT_TRUE(claims());
    const json insertion = {{"atIndex", 1}, {"path", other}};
    EXPECT_EQ(answer("insert_pages_from_file", insertion)["endsStandardsClaim"], true);
    EXPECT_FALSE(claims());
    EXPECT_EQ(answer("insert_pages_from_file", insertion)["endsStandardsClaim"], false);
}

TEST_F(WholePapers, BookmarksFollowTheirPages) {
    const std::string plain = folder / "plain.pdf";
    write_file(plain, text_pdf({"new"}));
    // The bookmark led to the page that is replaced. As the new file brings no bookmarks, it stays
    // and leads to the page now in that place.
    answer("replace_pages", {{"start", 1}, {"count", 1}, {"path", plain}});
    const auto titles = [&] {
        std::string all;
        for (const json& bookmark : answer("list_bookmarks"))
            all += bookmark["title"].get<std::string>() + " " + bookmark["page"].dump() + "|";
        return all;
    };
    EXPECT_EQ(titles(), "To Milan 1|") << "the new page has none of its own";
    answer("replace_pages", {{"start", 1}, {"count", 1}, {"path", other}});
    // Both of Jana's pages come in at 1 and 2, and her bookmark leads to the second of them. This
    // time it takes the place of the old one.
    EXPECT_EQ(titles(), "To Jana 2|");
}

TEST_F(WholePapers, TotalsStayWhenTheirItemsGo) {
    const auto field = [](const std::string& entries) {
        return "<</Subtype/Widget/FT/Tx/Rect[0 0 50 20]/DA(/Helv 9 Tf)" + entries + ">>";
    };
    // The script lies in a PDF string, so its parentheses are escaped. The names come once as an
    // array and once as a plain string, two ways to call the same function.
    const auto sum = [](const std::string& names) {
        return "/AA<</C<</S/JavaScript/JS(AFSimple_Calculate\\(\"SUM\", " + names + "\\);)>>>>";
    };
    // The price is on the first page and its total on the second, while "piece" and "pieces" are
    // both on the second. Once the first page is gone, "total" has nothing left to add up and must
    // keep its 120 instead of falling to 0, but "pieces" still has to follow "piece" from 3 to 5.
    const Bytes form = build_pdf(
        {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[5 0 R 6 0 R 7 0 R 8 0 R]/CO[6 0 R 8 0 R]"
         "/DR<</Font<</Helv 9 0 R>>>>>>>>",
         "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2/MediaBox[0 0 99 99]>>",
         "<</Type/Page/Parent 2 0 R/Annots[5 0 R]>>",
         "<</Type/Page/Parent 2 0 R/Annots[6 0 R 7 0 R 8 0 R]>>", field("/T(price)/V(120)"),
         field("/T(total)/V(120)" + sum("new Array\\(\"price\"\\)")), field("/T(piece)/V(3)"),
         field("/T(pieces)/V(3)" + sum("\"piece\"")),
         "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>"});
    const auto totals_after_a_change = [&] {
        const json fields = answer("list_form_fields")["fields"];
        for (const json& one : fields) {
            if (one["fieldName"] != "piece") continue;
            answer("commit_and_recompute", {{"page", one["page"]},
                                            {"annotIndex", one["annotIndex"]},
                                            {"patch", {{"kind", "text"}, {"value", "5"}}}});
        }
        std::string values;
        const json form_now = answer("list_form_fields");
        for (const json& one : form_now["fields"])
            values +=
                one["fieldName"].get<std::string>() + " " + one["value"].get<std::string>() + "|";
        return values;
    };
    open(form);
    // The extraction comes first, since index 1 no longer exists after the deletion.
    text("extract_pages", {{"indices", {1}}, {"outputPath", out}});
    answer("delete_pages", {{"indices", {0}}});
    EXPECT_EQ(totals_after_a_change(), "total 120|piece 5|pieces 5|");
    // From here on the same check runs on the extracted file.
    id = program.open(out);
    EXPECT_EQ(totals_after_a_change(), "total 120|piece 5|pieces 5|");
}

// Some makers name their pages like this.
TEST_F(WholePapers, BookmarksByNumberFollowTheirPages) {
    open(build_pdf({"<</Type/Catalog/Pages 2 0 R/Outlines 5 0 R>>",
                    "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2/MediaBox[0 0 99 99]>>",
                    "<</Type/Page/Parent 2 0 R>>", "<</Type/Page/Parent 2 0 R>>",
                    "<</Type/Outlines/First 6 0 R/Last 7 0 R/Count 2>>",
                    "<</Title(a)/Parent 5 0 R/Next 7 0 R/Dest[0/Fit]>>",
                    "<</Title(b)/Parent 5 0 R/Prev 6 0 R/A<</S/GoTo/D[1/Fit]>>>>"}));
    // The bookmarks name their pages by number, so these must be rewritten: the page of "a" goes
    // from 0 to 1 and that of "b" from 1 to 0. Deleting index 0 then takes "b" along and brings
    // "a" back to 0.
    answer("move_pages", {{"newOrder", {1, 0}}});
    EXPECT_EQ(answer("list_bookmarks")[0]["page"], 1);
    EXPECT_EQ(answer("list_bookmarks")[1]["page"], 0);
    answer("delete_pages", {{"indices", {0}}});
    const json left = answer("list_bookmarks");
    ASSERT_EQ(left.size(), 1u);
    EXPECT_EQ(left[0]["title"], "a");
    EXPECT_EQ(left[0]["page"], 0);
}

TEST_F(WholePapers, HeadingsGoWithTheLastOfTheirPages) {
    answer("set_bookmarks",
           {{"bookmarks",
             {{{"title", "Chapter"},
               {"page", 0},
               {"children", {{{"title", "Part"}, {"page", 1}, {"children", json::array()}}}}}}}});
    // Keeps a page in the document once both pages with bookmarks are deleted.
    answer("insert_blank_page", {{"atIndex", 2}, {"widthPts", 99}, {"heightPts", 99}});
    answer("delete_pages", {{"indices", {0}}});
    // The heading's own page is gone, but the one below it still has its page, so both stay until
    // that is deleted too.
    EXPECT_EQ(answer("list_bookmarks")[0]["title"], "Chapter");
    answer("delete_pages", {{"indices", {0}}});
    EXPECT_EQ(answer("list_bookmarks"), json::array());
}

}  // namespace
}  // namespace orvan::commands
