/*
 * Builds small PDF files from object texts and checks which signature fields
 * extract_signature_fields_strict finds, what it says about each, and when it refuses the form as
 * a whole. A doubtful signature becomes a record with a reason, whereas a contradictory field tree
 * throws a VerifyError. describe() turns the records into one line of text, so that a table of
 * cases can state its results briefly. The last test passes the records on to signatures_in_order.
 */
#include "morvel/verify/signature_fields.h"

#include <gtest/gtest.h>

#include "morvel/core/errors.h"
#include "support/pdf_builder.h"

namespace morvel {
namespace {

// The contents are a DER value of five bytes, 30 03 02 01 01, followed by three zero bytes of
// padding. The range is made up and does not fit the files built here.
const std::string value =
    "<</ByteRange[0 10 20 30]/Contents<3003020101000000>/SubFilter/ETSI.CAdES.detached>>";

// Objects from 4 on; 1 is the catalog with these form fields, 3 the only page.
std::vector<SignatureFieldRecord> extract(const std::string& fields, const std::string& annotations,
                                          std::vector<std::string> objects) {
    // Puts the three fixed objects in front, which makes the first object of a test number 4, the
    // second 5, and so on. References inside the test data rely on this.
    objects.insert(objects.begin(),
                   {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[" + fields + "]>>>>",
                    "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                    "<</Type/Page/Parent 2 0 R/Annots[" + annotations + "]>>"});
    return extract_signature_fields_strict(
        orvan::pdfobj::Document::open(orvan::share(orvan::build_pdf(objects))));
}

// "name: signed", "name: unsigned" or "name: 7", the number of the reason.
std::string describe(const std::vector<SignatureFieldRecord>& records) {
    std::string text;
    for (const SignatureFieldRecord& record : records) {
        if (!text.empty()) text += ", ";
        text += record.name + ": ";
        // The numbers expected below are the values of InvalidSignatureReason, so reordering that
        // enumeration changes the results of these tests.
        if (const auto* reason = std::get_if<InvalidSignatureReason>(&record.value)) {
            text += std::to_string(static_cast<int>(*reason));
        } else {
            text += std::holds_alternative<Unsigned>(record.value) ? "unsigned" : "signed";
        }
    }
    return text;
}

TEST(SignatureFields, FindsAndJudgesEveryField) {
    // Ends with an open /V, so each use has to add a value and the closing brackets.
    const std::string widget = "<</Subtype/Widget/FT/Sig/T(a)/V ";
    struct Case {
        const char* name;
        std::string fields, annotations;
        std::vector<std::string> objects;
        std::string expected;
    };
    // A field counts once however often it is listed, and also if neither form nor page lists it.
    // Names are joined from the parent down, such as "a.b", and type and value may come from the
    // parent. A signature that no field refers to is reported as "(removed)", except one that
    // grants usage rights. A reference to a missing object is ignored among the annotations, but
    // as a field's value it gives reason 1.
    const std::vector<Case> cases = {
        {"in the form and on the page", "4 0 R", "4 0 R", {widget + value + ">>"}, "a: signed"},
        {"only on the page", "", "4 0 R", {widget + value + ">>"}, "a: signed"},
        {"nowhere", "", "", {widget + value + ">>"}, "a: signed"},
        {"listed twice", "4 0 R 4 0 R", "", {widget + value + ">>"}, "a: signed"},
        {"value and type from the parent",
         "4 0 R",
         "5 0 R",
         {"<</FT/Sig/T(a)/V 6 0 R/Kids[5 0 R]>>", "<</T(b)/Parent 4 0 R/Subtype/Widget>>", value},
         "a.b: signed"},
        {"a tree that nothing lists, kid first",
         "",
         "",
         {"<</FT/Sig/T(b)/Parent 5 0 R/V 6 0 R>>", "<</FT/Sig/T(a)/Kids[4 0 R]>>", value},
         "a.b: signed"},
        {"not signed yet", "4 0 R", "", {"<</FT/Sig/T(a)/V null>>"}, "a: unsigned"},
        {"a signature that its field has lost",
         "4 0 R",
         "",
         {"<</FT/Sig/T(a)/V null>>", value},
         "a: unsigned, (removed): 10"},
        {"rights to use a form in some viewers",
         "4 0 R",
         "",
         {"<</FT/Sig/T(a)/V null>>", "<</Reference[<</TransformMethod/UR3>>]" + value.substr(2)},
         "a: unsigned"},
        {"no signature field", "4 0 R", "", {"<</FT/Tx/T(a)/V " + value + ">>"}, ""},
        {"a deleted annotation", "4 0 R", "9 0 R", {widget + value + ">>"}, "a: signed"},
        {"text field below", "4 0 R", "", {"<</FT/Sig/T(a)/Kids[5 0 R]>>", "<</FT/Tx>>"}, "a: 0"},
        {"no dictionary", "4 0 R", "", {widget + "9 0 R>>"}, "a: 1"},
        {"no range", "4 0 R", "", {widget + "<</Contents<30>>>>>"}, "a: 2"},
        {"a real", "4 0 R", "", {widget + "<</ByteRange[0 1.0 2 3]/Contents<30>>>>>"}, "a: 3"},
        {"negative", "4 0 R", "", {widget + "<</ByteRange[0 -1 2 3]/Contents<30>>>>>"}, "a: 3"},
        {"no contents", "4 0 R", "", {widget + "<</ByteRange[0 1 2 3]>>>>"}, "a: 4"},
        {"a name", "4 0 R", "", {widget + "<</ByteRange[0 1 2 3]/Contents/x>>>>"}, "a: 5"},
        {"padding", "4 0 R", "", {widget + "<</ByteRange[0 1 2 3]/Contents<00>>>>>"}, "a: 6"},
        {"one signature for two fields",
         "4 0 R 5 0 R",
         "",
         {widget + "6 0 R>>", "<</FT/Sig/T(b)/V 6 0 R>>", value},
         "a: 7, b: 7"},
        {"a widget with another value",
         "4 0 R",
         "",
         {"<</FT/Sig/T(a)/V 6 0 R/Kids[5 0 R]>>",
          "<</Parent 4 0 R/Subtype/Widget/V " + value + ">>", value},
         "a: 8"},
        {"two parents",
         "4 0 R 5 0 R",
         "",
         {"<</FT/Sig/T(a)/Kids[6 0 R]>>", "<</FT/Sig/T(b)/Kids[6 0 R]>>",
          "<</T(c)/V " + value + ">>"},
         "a.c: 9"},
    };
    for (const Case& test : cases) {
        EXPECT_EQ(describe(extract(test.fields, test.annotations, test.objects)), test.expected)
            << test.name;
    }
}

TEST(SignatureFields, ReadsTheDictionary) {
    // FEFF marks UTF-16 text: 0160 is "Š", and 0420 0430 are two Cyrillic letters.
    const auto records = extract("4 0 R", "",
                                 {"<</FT/Sig/T<FEFF0160>/V 5 0 R>>",
                                  "<</ByteRange[0 10 20 30]/Contents<30030201000000>"
                                  "/SubFilter/x/M(D:2026)/Reason<FEFF04200430>>>"});
    const auto& signature = std::get<ExtractedSignature>(records.at(0).value);
    EXPECT_EQ(signature.field_name, "Š");
    // The header 30 03 announces three more bytes, so the value ends after five, and only the two
    // zeros after that are padding. Stripping zeros from the end would cut one too many.
    EXPECT_EQ(orvan::hex_lower(signature.contents), "3003020100");  // its own last zero stays
    EXPECT_EQ(signature.byte_range, (ByteRange{0, 10, 20, 30}));
    // An unknown subfilter is no error: the kind becomes Other and the name is kept as written.
    EXPECT_EQ(signature.subfilter_kind, SubFilterKind::Other);
    EXPECT_EQ(signature.subfilter, "x");
    EXPECT_EQ(signature.signing_time, "D:2026");
    EXPECT_EQ(signature.reason, "Ра");
}

TEST(SignatureFields, RefusesContradictoryForms) {
    struct Case {
        std::string fields;
        std::vector<std::string> objects;
        const char* problem;
    };
    std::vector<std::string> deep;
    // Object 4 points to 5, 5 to 6, and so on up to 49,998: a chain without a cycle that has to be
    // refused for its depth.
    for (int next = 5; next < 50'000; ++next) {
        deep.push_back("<</FT/Sig/Kids[" + std::to_string(next) + " 0 R]>>");
    }
    // The shared kid here is a text field and makes the extraction throw, whereas the shared kid
    // with a signature in the table above gave a record with reason 9. Likewise, a missing object
    // is an error in the list of fields but not among the annotations.
    for (const Case& test : {
             Case{"4 0 R", {"<</Kids[5 0 R]>>", "<</Kids[4 0 R]>>"}, "cyclic"},
             Case{"4 0 R 5 0 R",
                  {"<</Kids[6 0 R]>>", "<</Kids[6 0 R]>>", "<</FT/Tx>>"},
                  "claimed by multiple parents"},
             Case{"4 0 R",
                  {"<</Kids[5 0 R 6 0 R]>>", "<</Subtype/Widget/Parent 4 0 R>>", "<</T(a)>>"},
                  "mixes widget appearances and child fields"},
             Case{"4 0 R", deep, "too deep"},
             Case{"9 0 R", {}, "9 0 R is not a dictionary"},
         }) {
        try {
            extract(test.fields, "", test.objects);
            // Does not end the test, so the remaining cases still run.
            ADD_FAILURE() << test.problem;
        } catch (const VerifyError& error) {
            EXPECT_NE(std::string(error.what()).find(test.problem), std::string::npos)
                << error.what();
        }
    }
}

TEST(SignatureFields, OrdersSignaturesByTheirPlaceInTheFile) {
    const auto field = [](const std::string& name, const std::string& range) {
        // The contents 30 00 are a complete, empty sequence, enough for the field to count as
        // signed.
        return "<</FT/Sig/T(" + name + ")/V<</ByteRange[" + range + "]/Contents<3000>>>>>";
    };
    // The first range of "a" ends at 99, those of the others at 1000, so "a" comes first. "b" and
    // "c" have the same gap, and "b" precedes "c" although the form lists "c" first and "c" ends
    // earlier, at 2005 against 2009.
    const auto signatures = signatures_in_order(extract(
        "4 0 R 5 0 R 6 0 R", "",
        {field("c", "0 1000 2000 5"), field("b", "0 1000 2000 9"), field("a", "0 99 9 9")}));
    ASSERT_EQ(signatures.size(), 3u);
    EXPECT_EQ(signatures[0].field_name, "a");
    EXPECT_EQ(signatures[1].field_name, "b");
}

}  // namespace
}  // namespace morvel
