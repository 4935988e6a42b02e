/*
 * Checks that the structure tags of pages survive when pages are combined, inserted, replaced,
 * moved, duplicated or deleted. tagged_paper builds documents with one tagged word on each page,
 * and a command then makes a new file out of them. read_out turns that file into a short string,
 * the words in reading order and a note on how much of the document is tagged, so that most checks
 * compare two strings. The last test looks into the saved objects instead, because the names of
 * table headings cannot be heard in the text.
 */
#include <regex>

#include "support/open_file.h"
#include "support/pdf_builder.h"

namespace orvan::commands {
namespace {

using nlohmann::json;

// One paragraph on each page, below one element for the whole and another for a chapter. The first
// paragraph has a name, and all others tell it as the heading that they belong to.
Bytes tagged_paper(const std::vector<std::string>& words, const std::string& language = "en") {
    // An object's number is its index here plus 1. Six places are kept first: 1 catalog, 2 page
    // tree, 3 font, 4 structure root, 5 the whole and 6 the chapter. Three of them stay empty
    // until the loop has collected the pages and elements they list.
    std::vector<std::string> objects{"",
                                     "",
                                     "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>",
                                     "",
                                     "<</Type/StructElem/S/Document/P 4 0 R/K 6 0 R>>",
                                     ""};
    std::string kids;
    std::string parts;
    std::string places;
    for (std::size_t i = 0; i < words.size(); ++i) {
        const std::string number = std::to_string(i);
        // A word adds three objects: its page, its content and its element. With six objects
        // before them the first word gets 7, 8 and 9, which is why the name in the IDTree below
        // leads to 9 0 R.
        const std::string page = std::to_string(objects.size() + 1) + " 0 R ";
        const std::string content = std::to_string(objects.size() + 2) + " 0 R";
        const std::string part = std::to_string(objects.size() + 3) + " 0 R ";
        objects.push_back(
            "<</Type/Page/Parent 2 0 R/Resources<</Font<</F 3 0 R>>>>/StructParents " + number +
            "/Contents " + content + ">>");
        objects.push_back(
            stream_object("/P <</MCID 0>> BDC BT /F 12 Tf 9 9 Td (" + words[i] + ") Tj ET EMC"));
        objects.push_back("<</Type/StructElem/S/P/P 6 0 R/K 0/Pg " + page +
                          (i == 0 ? "/ID(name)>>" : "/A<</O/Table/Headers[(name)]>>>>"));
        kids += page;
        parts += part;
        places += number + "[" + part + "]";
    }
    objects[0] = "<</Type/Catalog/Pages 2 0 R/MarkInfo<</Marked true>>/StructTreeRoot 4 0 R/Lang(" +
                 language + ")>>";
    objects[1] = "<</Type/Pages/MediaBox[0 0 99 99]/Kids[" + kids + "]/Count " +
                 std::to_string(words.size()) + ">>";
    objects[3] = "<</Type/StructTreeRoot/K 5 0 R/ParentTree<</Nums[" + places +
                 "]>>/IDTree<</Names[(name)9 0 R]>>>>";
    objects[5] = "<</Type/StructElem/S/Sect/P 5 0 R/K[" + parts + "]>>";
    return build_pdf(objects);
}

class TaggedPages : public OpenFile {
  protected:
    void SetUp() override {
        write_file(tagged, tagged_paper({"a", "b", "c"}));
        write_file(plain, text_pdf({"1", "2"}));
    }

    // What is read out, in this order, and how much of the document that is.
    std::string read_out() {
        output_of("qpdf", {"--check", out});
        const std::string tags = output_of("pdfinfo", {"-struct-text", out});
        std::string words;
        const std::regex quoted("\"([^\"]*)\"");
        for (std::sregex_iterator word(tags.begin(), tags.end(), quoted), end; word != end; ++word)
            words += (*word)[1];
        // Suspects is asked before Tagged, since a document that is tagged in part says yes to
        // both. A fully tagged one adds nothing to the words.
        const std::string state = output_of("pdfinfo", {out});
        const auto says = [&](const std::string& line) {
            return std::regex_search(state, std::regex(line + ": *yes"));
        };
        return words + (says("Suspects") ? " in part" : says("Tagged") ? "" : " untagged");
    }

    std::string combined(const std::vector<std::pair<std::string, int>>& chosen) {
        json pages = json::array();
        std::map<std::string, json> sources;
        for (const auto& [path, page] : chosen) {
            // Looking up a new path makes a null entry, which tells that the file has not been
            // added yet. Later pages of the same file reuse its sourceId.
            json& source = sources[path];
            if (source.is_null()) {
                source = json::parse(program.text("combine_add_source", {{"path", path}}));
            }
            pages.push_back(
                {{"sourceId", source["sourceId"]}, {"pageIndex", page}, {"rotation", 0}});
        }
        program.text(
            "combine_documents",
            {{"request", {{"pages", pages}, {"bookmarks", json::array()}, {"outputPath", out}}}});
        return read_out();
    }

    std::string changed(const std::string& path, const std::string& command, json arguments) {
        id = program.open(path);
        answer(command, std::move(arguments));
        save();
        return read_out();
    }

    const std::string tagged = folder / "tagged.pdf";
    const std::string plain = folder / "plain.pdf";
};

TEST_F(TaggedPages, AreReadOutWhereTheyStand) {
    const std::string other = folder / "other.pdf";
    write_file(other, tagged_paper({"x", "y"}));
    const std::string foreign = folder / "foreign.pdf";
    write_file(foreign, tagged_paper({"v", "w"}, "sr"));

    EXPECT_EQ(combined({{tagged, 0}, {other, 0}, {other, 1}, {tagged, 2}}), "axyc");
    EXPECT_EQ(combined({{foreign, 0}, {tagged, 0}, {tagged, 1}}), "vab");
    EXPECT_EQ(combined({{tagged, 0}, {other, 0}, {foreign, 0}, {other, 1}}), "axvy");
    // Two pages go in before index 1, so a comes first, then x and y, and b and c follow.
    for (const auto& [path, words] : {std::pair{other, "axybc"}, {foreign, "avwbc"}}) {
        EXPECT_EQ(changed(tagged, "insert_pages_from_file", {{"atIndex", 1}, {"path", path}}),
                  words);
    }
    EXPECT_EQ(changed(tagged, "insert_pages_from_file", {{"atIndex", 0}, {"path", other}}),
              "xyabc");
    EXPECT_EQ(changed(tagged, "replace_pages", {{"start", 2}, {"count", 1}, {"path", other}}),
              "abxy");
    // newOrder lists old indexes in their new order: 2, 0, 1 puts c before a and b.
    EXPECT_EQ(changed(tagged, "move_pages", {{"newOrder", {2, 0, 1}}}), "cab");
    EXPECT_EQ(changed(tagged, "move_pages", {{"newOrder", {2, 1, 0}}}), "cba");
    EXPECT_EQ(changed(tagged, "duplicate_pages", {{"indices", {0, 1}}}), "aabbc");
}

TEST_F(TaggedPages, KeepTheirTagsAmongOthers) {
    EXPECT_EQ(combined({{tagged, 1}, {plain, 0}, {tagged, 2}}), "bc in part");
    EXPECT_EQ(combined({{plain, 0}, {tagged, 0}}), "a in part");
    EXPECT_EQ(combined({{plain, 0}, {plain, 1}}), " untagged");
    EXPECT_EQ(changed(plain, "insert_pages_from_file", {{"atIndex", 1}, {"path", tagged}}),
              "abc in part");
    EXPECT_EQ(changed(tagged, "insert_pages_from_file", {{"atIndex", 1}, {"path", plain}}),
              "abc in part");
    // Both plain pages are gone afterwards, so nothing untagged is left and the note disappears.
    EXPECT_EQ(changed(plain, "replace_pages", {{"start", 0}, {"count", 2}, {"path", tagged}}),
              "abc");
    EXPECT_EQ(changed(tagged, "replace_pages", {{"start", 0}, {"count", 3}, {"path", plain}}),
              " untagged");
}

// Cells of tables find their headings by names, which programs count from 1 in each document.
TEST_F(TaggedPages, FindTheirOwnHeadings) {
    const std::string other = folder / "other.pdf";
    write_file(other, tagged_paper({"x", "y"}));
    changed(tagged, "insert_pages_from_file", {{"atIndex", 1}, {"path", other}});
    // By the names: whether the element has it, and another one tells it.
    const auto headings = [&] {
        const json objects = saved_objects();
        std::map<std::string, bool> found;
        for (const auto& [id, object] : objects.items()) {
            const json value = object.value("value", json());
            if (!value.is_object() || !value.contains("/IDTree")) continue;
            const json names = value["/IDTree"]["/Names"];
            // Names and references alternate in this array, so the step is 2 and a last entry
            // without a partner is passed over.
            for (std::size_t i = 0; i + 1 < names.size(); i += 2) {
                const json element = objects["obj:" + names[i + 1].get<std::string>()]["value"];
                const std::string told = "\"/Headers\":[" + names[i].dump() + "]";
                found[names[i]] =
                    element["/ID"] == names[i] && objects.dump().find(told) != std::string::npos;
            }
        }
        return found;
    };
    using Headings = std::map<std::string, bool>;
    // Both papers bring the same name. The inserted one has to be renamed, together with the cell
    // that refers to it, or its cells would find the heading of the other paper.
    EXPECT_EQ(headings(), (Headings{{"u:name", true}, {"u:name 2", true}}));
    // Page 0 carries the first heading. Its name has to leave the tree with it, while the renamed
    // one stays as it is.
    text("delete_pages", {{"indices", {0}}});
    EXPECT_EQ(headings(), (Headings{{"u:name 2", true}}));
}

}  // namespace
}  // namespace orvan::commands
