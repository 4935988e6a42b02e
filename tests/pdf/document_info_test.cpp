#include "pdf/document_info.h"

#include <gtest/gtest.h>

#include "base/app_error.h"
#include "samples.h"

namespace orvan::pdf {
namespace {

const std::vector<std::string> empty_document = {"<</Type/Catalog/Pages 2 0 R>>",
                                                 "<</Type/Pages/Kids[]/Count 0>>"};

SharedBytes with_info(const std::string& entries) {
    std::vector<std::string> objects = empty_document;
    objects.push_back("<<" + entries + ">>");
    return share(build_pdf(objects, "/Info 3 0 R"));
}

TEST(DocumentInfo, ReadsTheUsualEntries) {
    const DocumentProperties info = read_document_properties(
        with_info("/Title(Report \xE9)/Author<FEFF00480069>/Subject(   )/Keywords/name"
                  "/ModDate(D:20260102)"));
    EXPECT_EQ(info.title, "Report é");
    EXPECT_EQ(info.author, "Hi");
    EXPECT_EQ(info.subject, std::nullopt);
    EXPECT_EQ(info.keywords, std::nullopt);
    EXPECT_EQ(info.modification_date, "D:20260102");
    EXPECT_EQ(info.version, "1.7");
    EXPECT_THROW(read_document_properties(share(to_bytes("no PDF"))), AppError);
}

TEST(DocumentInfo, AProtectedFileTellsItsVersion) {
    const DocumentProperties info = read_document_properties(protected_pdf());
    EXPECT_EQ(info.version, "1.7");
    EXPECT_EQ(info.title, std::nullopt);
}

TEST(DocumentInfo, UpdatesSetRemoveAndLeaveAlone) {
    const SharedBytes file = with_info("/Title(Old)/Author(Old)/Creator(Scanner)");
    const SharedBytes changed = apply_info_update(file, {.title = "Q3", .author = ""});
    const auto document = pdfobj::Document::open(changed);
    QPDFObjectHandle info = document.trailer().getKey("/Info");
    EXPECT_EQ(info.getKey("/Title").getStringValue(), std::string("\xFE\xFF\0Q\0003", 6));
    EXPECT_FALSE(info.hasKey("/Author"));
    EXPECT_EQ(info.getKey("/Creator").getStringValue(), "Scanner");
}

// The panel shows all entries and sends them all back when one was changed.
TEST(DocumentInfo, ChangingOneEntryLeavesTheOthersAsTheyWere) {
    const SharedBytes file =
        with_info("/Title<976B6F6C6120852099616261632E>/Subject<EFBBBFC5A0>/Keywords(  )");
    const DocumentProperties before = read_document_properties(file);
    EXPECT_EQ(before.title, "Škola – Žabac.");
    EXPECT_EQ(before.subject, "Š");
    const SharedBytes changed = apply_info_update(
        file, {.title = before.title, .author = "Ana", .subject = before.subject, .keywords = ""});
    const auto document = pdfobj::Document::open(changed);
    QPDFObjectHandle info = document.trailer().getKey("/Info");
    EXPECT_EQ(info.getKey("/Title").getStringValue(),
              "\x97kola \x85 \x99"
              "abac.");
    EXPECT_EQ(info.getKey("/Subject").getStringValue(), "\xEF\xBB\xBF\xC5\xA0");
    EXPECT_EQ(info.getKey("/Keywords").getStringValue(), "  ");
    EXPECT_EQ(read_document_properties(changed).author, "Ana");
}

TEST(DocumentInfo, AnInfoDictionaryInTheTrailerMovesOut) {
    const SharedBytes file = share(build_pdf(empty_document, "/Info<</Author(A)>>"));
    EXPECT_EQ(read_document_properties(file).author, std::nullopt);
    const DocumentProperties info = read_document_properties(apply_info_update(file, {}));
    EXPECT_EQ(info.author, "A");
    EXPECT_EQ(read_document_properties(apply_info_update(file, {.author = ""})).author,
              std::nullopt);
}

}  // namespace
}  // namespace orvan::pdf
