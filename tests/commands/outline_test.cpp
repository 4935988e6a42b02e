/*
 * Checks the commands for bookmarks and links on a small handwritten PDF, three_pages, which each
 * test opens anew. Commands are run by name through text() and answer(), and their JSON or "error:
 * " text is compared. What the listing commands do not tell, such as colours, exact targets or
 * leftovers of deleted links, is looked up in the saved file, through saved_objects() and places()
 * or through qpdf. Edits answer with an "undoSnapshot", the document as it was before, which
 * restore_document_from_bytes puts back.
 */
#include <gtest/gtest.h>

#include "support/open_file.h"
#include "support/pdf_builder.h"
#include "support/pdf_reading.h"

namespace orvan::commands {
namespace {

using nlohmann::json;

class OutlineCommands : public OpenFile {
  protected:
    // Takes the texts of the objects instead of a finished file. It hides the inherited open(),
    // which is why that one is called by its full name.
    void open(const std::vector<std::string>& objects) { OpenFile::open(build_pdf(objects)); }
};

// The objects are numbered by their place here, from 1: the pages are 3 to 5, the outline is 6 and
// its entries are 7 to 10. Page 0 has a link to a page, which list_links leaves out, one whose
// corners are given in reverse, and one with neither a rectangle nor an address. The annotations
// of page 1 lead to a page object instead of a list.
const std::vector<std::string> three_pages = {
    "<</Type/Catalog/Pages 2 0 R/Outlines 6 0 R>>",
    "<</Type/Pages/Kids[3 0 R 4 0 R 5 0 R]/Count 3/MediaBox[0 0 600 800]>>",
    "<</Type/Page/Parent 2 0 R/Rotate 90/Annots[<</Subtype/Link/Rect[0 0 9 9]/Dest[4 0 R/Fit]>>"
    "<</Subtype/Link/Rect[180 720 60 680]/A<</S/URI/URI(http://a)>>>>"
    "<</Subtype/Link/A<</S/URI/URI()>>>>]>>",
    "<</Type/Page/Parent 2 0 R/Annots 3 0 R>>",
    "<</Type/Page/Parent 2 0 R>>",
    "<</First 7 0 R/Last 9 0 R/Count 3>>",
    "<</Title(Web)/Parent 6 0 R/Next 8 0 R/A<</S/URI/URI(http://b)>>/C[1 0 0]/F 2>>",
    "<</Title(Closed)/Parent 6 0 R/Prev 7 0 R/Next 9 0 R/Dest[4 0 R/XYZ 0 500 2]/First 10 0 R"
    "/Last 10 0 R/Count -1>>",
    "<</Title(Last)/Parent 6 0 R/Prev 8 0 R/Dest[5 0 R/Fit]>>",
    "<</Title(Child)/Parent 8 0 R/Dest[4 0 R/FitH 400]>>"};

// Each entry of the outline by its title: what a list of titles and pages does not tell.
std::map<std::string, std::string> places(const json& objects) {
    std::map<std::string, std::string> places;
    for (const auto& [name, object] : objects.items()) {
        if (!object.contains("value") || !object["value"].is_object()) continue;
        json entry = object["value"];
        if (!entry.contains("/Title")) continue;
        // qpdf's JSON puts "u:" before a text, and substr(2) takes it off.
        std::string& text = places[entry["/Title"].get<std::string>().substr(2)];
        // The values are joined in this fixed order. "Closed" has a target and a count, which
        // gives ["4 0 R","/XYZ",0,500,2] followed by -1.
        for (const char* key : {"/A", "/Dest", "/C", "/Count"}) {
            if (entry.contains(key)) text += entry[key].dump();
        }
    }
    return places;
}

TEST_F(OutlineCommands, EditedBookmarksKeepTheirPlacesAndLooks) {
    open(three_pages);
    json list = answer("list_bookmarks");
    EXPECT_EQ(
        list.dump(),
        R"([{"children":[],"page":0,"title":"Web"},)"
        R"({"children":[{"children":[],"page":1,"title":"Child"}],"page":1,"title":"Closed"},)"
        R"({"children":[],"page":2,"title":"Last"}])");
    // An entry of the list holds a title, a page and children, but no colour or exact target.
    // Setting the list must find those in the old outline, even for a renamed entry.
    list[0]["title"] = "Веб";
    const json renamed = answer("set_bookmarks", {{"bookmarks", list}});
    // One moves out of its parent, one is new.
    list.insert(list.begin(), list[1]["children"][0]);
    // With "Child" now in front, index 2 is "Closed". The new entry leaves out "children", which
    // is allowed; line by line comparison with the listing needs the empty list added below.
    list[2]["children"] = json::array({{{"title", "New"}, {"page", 2}}});
    const json changed = answer("set_bookmarks", {{"bookmarks", list}});
    EXPECT_EQ(changed["meta"]["pageSizes"].size(), 3u);
    list[2]["children"][0]["children"] = json::array();
    EXPECT_EQ(answer("list_bookmarks"), list);

    auto found = places(saved_objects());
    EXPECT_EQ(found.size(), 5u);
    EXPECT_EQ(found["Веб"], R"({"/S":"/URI","/URI":"u:http://b"}[1,0,0])");
    // The count stays negative, so the entry is still shown closed, now with "New" as its one
    // child.
    EXPECT_EQ(found["Closed"], R"(["4 0 R","/XYZ",0,500,2]-1)");
    EXPECT_EQ(found["Child"], R"(["4 0 R","/FitH",400])");

    EXPECT_EQ(text("set_bookmarks", {{"bookmarks", json::array()}}).substr(0, 7), "{\"meta\"");
    EXPECT_EQ(text("list_bookmarks"), "[]");
    // This snapshot was taken before the first edit, so the old title is back.
    answer("restore_document_from_bytes", {{"bytes", renamed["undoSnapshot"]}});
    EXPECT_EQ(answer("list_bookmarks")[0]["title"], "Web");
}

TEST_F(OutlineCommands, LinksAreListedAddedAndRemoved) {
    open(three_pages);
    // Places are fractions of the unturned page, 600 by 800, measured from its top left corner,
    // whatever its rotation. The corners 180 720 and 60 680 give x = 60/600 = 0.1, y = (800 -
    // 720)/800 = 0.1, width 120/600 = 0.2 and height 40/800 = 0.05.
    EXPECT_EQ(text("list_links", {{"page", 0}}),
              R"([{"index":0,"rect":{"x":0.1,"y":0.1,"width":0.2,"height":0.05},"url":"http://a"},)"
              R"({"index":1,"rect":{"x":0.0,"y":0.0,"width":0.0,"height":0.0},"url":""}])");
    // On a page whose list of annotations is none.
    const json rect = {0.1, 0.1, 0.2, 0.05};
    // The no-break space and the space around the address are trimmed, and a scheme in capitals is
    // accepted and kept so.
    const json link = {{"page", 1}, {"rect", rect}, {"url", "\u00a0HTTPS://B/\u0107 "}};
    EXPECT_EQ(answer("add_link", link)["meta"]["pageSizes"].size(), 3u);
    // Pages are answered in the order asked for, repeated ones again, and page 7, which does not
    // exist, is left out.
    EXPECT_EQ(text("list_links_pages", {{"pages", {2, 1, 7, 2}}}),
              R"([[2,[]],[1,[{"index":0,"rect":{"x":0.1,"y":0.1,"width":0.2,"height":0.05},)"
              R"("url":"HTTPS://B/ć"}]],[2,[]]])");
    const std::string added = saved_objects().dump();
    // The way back from fractions: left 0.1 * 600 = 60, top 800 - 0.1 * 800 = 720, and from there
    // 120 to the right and 40 down.
    EXPECT_NE(added.find(R"("/Rect":[60,680,180,720])"), std::string::npos);

    answer("remove_link", {{"page", 0}, {"index", 0}});
    EXPECT_EQ(answer("list_links", {{"page", 0}})[0]["url"], "");
    answer("remove_link", {{"page", 1}, {"index", 0}});
    EXPECT_EQ(saved_objects().dump().find("HTTPS"), std::string::npos);
}

TEST_F(OutlineCommands, RefusalsLeaveTheDocumentAsItWas) {
    open(three_pages);
    json deep = json::array();
    for (int level = 0; level < 1000; ++level)
        deep = json::array({{{"title", ""}, {"page", 0}, {"children", deep}}});
    const json area = {0, 0, 1, 1};
    // Some cases have two faults or a fault deep down, and so fix the order of the checks: an
    // empty address is reported before page 9, and page 3 of a child is found below a good parent.
    // "mailto:" alone passes as an address, so its page is what is refused.
    const struct {
        const char* command;
        json arguments;
        std::string message;
    } cases[] = {
        {"set_bookmarks",
         {{"bookmarks",
           {{{"title", "a"}, {"page", 0}, {"children", {{{"title", "b"}, {"page", 3}}}}}}}},
         "Bookmark page index 3 is out of range (document has 3 pages)."},
        {"set_bookmarks",
         {{"bookmarks", deep}},
         "invalid args `bookmarks` for command `set_bookmarks`: recursion limit exceeded"},
        {"add_link", {{"page", 9}, {"rect", area}, {"url", " "}}, "The link URL is empty."},
        {"add_link",
         {{"page", 0}, {"rect", area}, {"url", "javascript:alert(1)"}},
         "Only http://, https:// and mailto: links are allowed."},
        {"add_link",
         {{"page", 3}, {"rect", area}, {"url", "mailto:"}},
         "Page index 3 is out of range."},
        {"list_links", {{"page", 3}}, "Page index 3 is out of range."},
        {"remove_link", {{"page", 0}, {"index", 2}}, "Link index 2 is out of range."},
    };
    for (const auto& [command, arguments, message] : cases)
        EXPECT_EQ(text(command, arguments), "error: " + message);
    EXPECT_EQ(text("is_document_dirty"), "false");
}

TEST_F(OutlineCommands, WhatWasDeletedIsNowhereInTheSavedFile) {
    const json place = {{"x", 0.1}, {"y", 0.1}, {"width", 0.1}, {"height", 0.1}};
    for (const bool is_protected : {false, true}) {
        SCOPED_TRACE(is_protected);
        open(three_pages);
        if (is_protected) {
            // The user password is empty, so the copy opens without one although its contents are
            // encrypted.
            const std::string copy = folder / "protected.pdf";
            output_of("qpdf", {"--encrypt", "", "owner", "256", "--", pdf, copy});
            id = program.open(copy);
        }
        json before;
        for (const char* url : {"http://first.example", "http://second.example"}) {
            const json arguments = {{"page", 2}, {"rect", place}, {"url", url}};
            // Overwritten in each round, so it ends as the snapshot taken before the second link
            // was added, with the first link in it.
            before = answer("add_link", arguments)["undoSnapshot"];
        }
        EXPECT_EQ(answer("list_links", {{"page", 2}}).size(), 2u);
        answer("remove_link", {{"page", 2}, {"index", 0}});
        save();
        // Decrypted and with its streams unpacked, the file can be searched as text.
        const std::string saved = output_of("qpdf", {"--qdf", "--decrypt", out, "-"});
        EXPECT_EQ(saved.find("first.example"), std::string::npos);
        EXPECT_NE(saved.find("second.example"), std::string::npos);
        if (!is_protected) {
            const Bytes file = read_file(out);
            // qpdf writes just the objects that are still referred to, so a leftover would not
            // show in its output. The file's own bytes are searched as well; in the protected one
            // the addresses are encrypted and a search would prove nothing.
            EXPECT_EQ(as_text(file).find("first.example"), std::string::npos);
        }
        // Undone, the first link is there alone, and so it is saved.
        answer("restore_document_from_bytes", {{"bytes", before}});
        EXPECT_EQ(answer("list_links", {{"page", 2}})[0]["url"], "http://first.example");
        save();
        const std::string undone = output_of("qpdf", {"--qdf", "--decrypt", out, "-"});
        EXPECT_NE(undone.find("first.example"), std::string::npos);
        EXPECT_EQ(undone.find("second.example"), std::string::npos);
    }
}

}  // namespace
}  // namespace orvan::commands
