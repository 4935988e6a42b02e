/*
 * Checks the PDF syntax written for each kind of value, and the way from QPDF objects to values
 * and back. The tests turn values into text with one helper and compare that text, so order,
 * spacing and digits count as well as meaning. Objects that are read, added to a document and read
 * again must be written the same.
 */
#include "pdfobj/value.h"

#include <gtest/gtest.h>

#include <limits>

#include "pdfobj/full_writer.h"
#include "pdfobj/stream_data.h"
#include "support/pdf_builder.h"
#include "support/pdf_reading.h"

namespace orvan::pdfobj {
namespace {

using namespace std::string_literals;

std::string written(const Value& value) {
    Bytes out;
    write_pdf_object(out, value);
    return std::string(as_text(out));
}

TEST(WritePdfObject, HasOneFormForEachKind) {
    // Reals have no exponent, as PDF knows none, and RealText keeps its digits, trailing zeros
    // included. Parentheses that pair up stay bare while one without a partner is escaped: in ((x)
    // that is the first. In names, the space, #, ( and bytes beyond ASCII become # and two hex
    // digits.
    const std::pair<Value, std::string> cases[] = {
        {nullptr, "null"},
        {true, "true"},
        {-7, "-7"},
        {612.0f, "612"},
        {0.1f, "0.1"},
        {0.00001f, "0.00001"},
        {-0.0f, "-0"},
        {RealText{"595.2800"}, "595.2800"},
        {Name{"A B"}, "/A#20B"},
        {Name{"a#b(\xC5\xA0"}, "/a#23b#28#C5#A0"},
        {String{"a(b)c"}, "(a(b)c)"},
        {String{"a)b("}, "(a\\)b\\()"},
        {String{"((x)"}, "(\\((x))"},
        {String{"\\\r\n\xE9"}, "(\\\\\\r\\n\xE9)"},
        {String{"\x01\xAB", true}, "<01AB>"},
        {Array{}, "[]"},
        {Array{1, Name{"X"}, ObjectId{12, 3}}, "[1 /X 12 3 R]"},
        {Dictionary{{"Size", 12}, {"Root", ObjectId{1, 0}}}, "<</Size 12/Root 1 0 R>>"},
        {Stream{{{"Length", 3}}, to_bytes("abc")}, "<</Length 3>>\nstream\nabc\nendstream"},
    };
    for (const auto& [value, text] : cases)
        EXPECT_EQ(written(value), text);
    // PDF has no notation for infinity, so it is refused rather than written as something
    // unreadable.
    EXPECT_THROW(written(std::numeric_limits<float>::infinity()), std::invalid_argument);
}

TEST(WritePdfObject, WritesStringsThatReadBackTheSame) {
    // A bare carriage return in a PDF string is read as a line feed, so these texts survive only
    // if it is escaped.
    for (const std::string& text :
         {"\\)(\\"s, "(()"s, ")))((("s, "\r\n\r"s, "\0\xFF("s, "\\(a)"s}) {
        EXPECT_EQ(QPDFObjectHandle::parse(written(String{text})).getStringValue(), text);
    }
}

TEST(Dictionary, KeepsTheOrderOfItsEntries) {
    Dictionary dictionary{{"Type", Name{"Sig"}}, {"M", 1}};
    // Setting a key that exists replaces its value in place, so M stays ahead of Z, which is new
    // and goes last.
    dictionary.set("M", 3);
    dictionary.set("Z", 4);
    EXPECT_EQ(written(dictionary), "<</Type /Sig/M 3/Z 4>>");
}

TEST(FromQpdf, KeepsReferencesAndDigits) {
    const Document document = Document::open(share(build_pdf({
        "<</Type/Catalog/Pages 2 0 R/A[595.2800 2 0 R null true(x)]>>",
        "<</Kids[]/Count 0>>",
        stream_object("data", "/N#20ame 1"),
    })));
    // The keys come in QPDF's sorted order, not in that of the file. The reference 2 0 R is not
    // followed, and 595.2800 keeps its zeros.
    EXPECT_EQ(written(from_qpdf(document.catalog())),
              "<</A [595.2800 2 0 R null true (x)]/Pages 2 0 R/Type /Catalog>>");
    EXPECT_EQ(written(from_qpdf(document.object({3, 0}))),
              "<</Length 4/N#20ame 1>>\nstream\ndata\nendstream");
}

TEST(ToQpdf, GivesBackWhatCameFromThere) {
    const Document document = Document::open(share(build_pdf({
        "<</Type/Catalog/Pages 2 0 R/A[595.2800 2 0 R null true(x)(\\))/a#23b#20c]>>",
        "<</Kids[]/Count 0>>",
        stream_object("data", "/N#20ame 1"),
    })));
    for (const ObjectId id : {ObjectId{1}, ObjectId{3}}) {
        const std::string original = written(from_qpdf(document.object(id)));
        // The object is added as a new one, so the comparison covers a full trip through both
        // conversions, for a dictionary and for a stream.
        EXPECT_EQ(written(from_qpdf(add_object(document, from_qpdf(document.object(id))))),
                  original);
    }
}

}  // namespace
}  // namespace orvan::pdfobj
