/*
 * Compares two ways to look into a dictionary: Glance, which can use the stored bytes of a
 * document that is only read, and the object model of QPDF. Both must give the same entries for
 * plain and for packed files. Where the bytes could be understood in more than one way, stored()
 * has to offer no dictionary, and Glance must still agree with QPDF. In a document that may
 * change, Glance has to follow the changed object.
 */
#include "pdfobj/glance.h"

#include <gtest/gtest.h>

#include "pdfobj/full_writer.h"
#include "support/pdf_builder.h"

namespace orvan::pdfobj {
namespace {

// Object 4 has a comment between its entries, /Wid#67et for /Widget, (a\(b\)\101) for "a(b)A" and
// <48 69> for "Hi". In object 5 the brackets inside the string (>>) must not end the dictionary.
const std::vector<std::string> usual = {
    "<</Type/Catalog/Pages 2 0 R>>",
    "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 -0.5 +600 800.]>>",
    "<</Type/Page/Parent 2 0 R/Annots[4 0 R 5 0 R]/Empty[]/Mixed[4 0 R 7]>>",
    "<< /Subtype % a comment >>\n /Wid#67et /T (a\\(b\\)\\101) /V <48 69> /Parent null >>",
    "<</A<</B[<</C(>>)>>]>>/Gone 9 0 R/None 99 0 R/Huge 99999999999 0 R/On true/N 7/P 0 0 R>>"};

void expect_same(const Document& document, std::uint32_t number) {
    const QPDFObjectHandle object = document.object({number, 0});
    const Glance glance(object, document.stored());
    EXPECT_EQ(glance.is_dictionary(), QPDFObjectHandle(object).isDictionary()) << number;
    if (!glance.is_dictionary()) return;
    std::set<std::string> keys = QPDFObjectHandle(object).getKeys();
    // getKeys leaves out entries that are null, so these are added by hand: both sides have to
    // call them null too.
    keys.insert({"/Missing", "/Gone", "/None", "/Huge", "/Parent", "/P"});
    for (const std::string& key : keys) {
        QPDFObjectHandle seen = glance.entry(key);
        QPDFObjectHandle read = QPDFObjectHandle(object).getKey(key);
        EXPECT_EQ(seen.isNull(), read.isNull()) << number << key;
        if (read.isNull()) continue;
        EXPECT_EQ(seen.unparse(), read.unparse()) << number << key;
    }
}

TEST(Glance, SeesWhatTheObjectModelReadsWithoutParsingTheObject) {
    const Bytes plain = build_pdf(usual);
    const Bytes packed = write_document(Document::open(share(plain)), {.object_streams = true});
    for (const Bytes& file : {plain, packed}) {
        const Document document = Document::open(share(file), {.is_only_read = true});
        for (std::uint32_t number = 1; number <= usual.size(); ++number) {
            // Makes sure that the stored bytes are really used; otherwise the comparison would
            // only set QPDF against itself.
            EXPECT_NE(document.stored()->dictionary({number, 0}), nullptr) << number;
            expect_same(document, number);
        }
    }
}

TEST(Glance, LeavesWhatReadersCouldTakeDifferentlyToTheObjectModel) {
    const std::vector<std::string> odd = {"<</Type/Catalog/Pages 2 0 R>>",
                                          "<</Type/Pages/Kids[]/Count 0>>",
                                          "<</A 1/B 2/#41 3>>",                   // one name twice
                                          "<</Length 3>>stream\nq Q\nendstream",  // no dictionary
                                          "[1 2]",
                                          "<</A 1/B>>",  // lacks a value
                                          "<</A " + std::string(9000, ' ') + "1>>"};
    const Document document = Document::open(share(build_pdf(odd)), {.is_only_read = true});
    // One number more than there are objects, so that a missing object is tried as well.
    for (std::uint32_t number = 3; number <= odd.size() + 1; ++number) {
        EXPECT_EQ(document.stored()->dictionary({number, 0}), nullptr) << number;
        expect_same(document, number);
    }
}

TEST(Glance, FollowsTheChangesToADocumentThatIsNotOnlyRead) {
    const Document document = Document::open(share(build_pdf(usual)));
    QPDFObjectHandle page = document.object({3, 0});
    page.removeKey("/Annots");
    // The stored bytes still have /Annots, so an answer taken from them would be out of date.
    EXPECT_FALSE(Glance(page, document.stored()).has("/Annots"));
}

}  // namespace
}  // namespace orvan::pdfobj
