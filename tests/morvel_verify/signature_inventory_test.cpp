/*
 * Checks what inspect_signatures reports about a signed PDF, and the helpers around it:
 * read_signature_contents, find_vri and has_signatures. Most tests start from locked_document(),
 * whose objects are numbered from 1 in the order of the list. One test reads it unchanged, one
 * looks up its entry in a store of validation data, and one spoils a single detail at a time to
 * see the lock disappear. The last also uses tiny documents of its own to tell signed from
 * unsigned.
 */
#include "morvel/inspect/signature_inventory.h"

#include <gtest/gtest.h>

#include "morvel/core/errors.h"
#include "support/hex.h"
#include "support/pdf_builder.h"

namespace morvel {
namespace {

using orvan::build_pdf;
using orvan::share;

// A certified document whose signature locks every field. Object 4 is the field, 5 the signature.
std::vector<std::string> locked_document() {
    // Some details are there for the tests: the store lists a certificate 9 that does not exist,
    // the page with the field is the second of two, and the lock stands both in the field and in
    // the signature's reference. Other tests search these texts for exact pieces, so a change of
    // wording has to be made there as well.
    return {
        "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]>>/DSS<</Certs[6 0 R 9 0 R]"
        "/VRI<</AB<</OCSP[6 0 R]>>>>>>>>",
        "<</Type/Pages/Kids[7 0 R 3 0 R]/Count 2>>",
        "<</Type/Page/Parent 2 0 R/Annots[4 0 R]>>",
        "<</Subtype/Widget/FT/Sig/T(a)/Rect[1 2 3 4.5]/V 5 0 R/Lock<</Type/SigFieldLock"
        "/Action/All>>>>",
        "<</Type/Sig/Filter/F/SubFilter/S/Name(N)/Reason(R)/Location(L)/ContactInfo(C)/M(D:1)"
        "/ByteRange[0 300 400 15]/Contents<3003020101000000>/Prop_Build<</App<</Name/Word>>>>"
        "/Reference[<</Type/SigRef/TransformMethod/FieldMDP/TransformParams"
        "<</Type/TransformParams/Action/All/V/1.2>>>>]>>",
        orvan::stream_object("cert"),
        "<</Type/Page/Parent 2 0 R>>"};
}

TEST(SignatureInventory, DescribesASignature) {
    const auto file = share(build_pdf(locked_document()));
    const SignatureInventory inventory = inspect_signatures(file);
    ASSERT_EQ(inventory.signatures.size(), 1u);
    const InspectedSignature& signature = inventory.signatures[0];
    EXPECT_EQ(signature.field_name, "a");
    EXPECT_EQ(signature.filter, "F");
    EXPECT_EQ(signature.subfilter, "S");
    EXPECT_EQ(signature.signer_name, "N");
    EXPECT_EQ(signature.reason, "R");
    EXPECT_EQ(signature.location, "L");
    EXPECT_EQ(signature.contact_info, "C");
    EXPECT_EQ(signature.signing_time, "D:1");
    EXPECT_EQ(signature.build_app_name, "Word");
    EXPECT_EQ(signature.object_number, 5u);
    // Counted from 0 in the order of /Kids, where object 7 comes before object 3.
    EXPECT_EQ(signature.page_index, 1u);
    EXPECT_EQ(signature.rect, (std::array<float, 4>{1, 2, 3, 4.5}));
    EXPECT_EQ(signature.field_lock, "all");
    // The lengths of both ranges, 300 + 15, without the gap.
    EXPECT_EQ(signature.byte_range->signed_length, 315);
    // The tolerance leaves room for a percentage rounded to one decimal.
    EXPECT_NEAR(signature.byte_range->coverage_percent, 31500.0 / double(file->size()), 0.051);
    // The inventory counts the padding, 8 bytes in all, whereas read_signature_contents further
    // down returns only the 5 bytes of the DER value.
    EXPECT_EQ(signature.contents->length, 8u);
    EXPECT_EQ(signature.contents->prefix_hex, "3003020101000000");
    EXPECT_FALSE(signature.docmdp_permissions);

    ASSERT_EQ(inventory.revisions.size(), 1u);
    EXPECT_EQ(inventory.revisions[0].end, file->size());
    // The reference to the missing object 9 is skipped and does not spoil the rest.
    EXPECT_EQ(inventory.dss->certs, std::vector<Bytes>{orvan::to_bytes("cert")});
    EXPECT_EQ(inventory.dss->vri.at(0).key, "AB");
    EXPECT_EQ(inventory.dss->vri.at(0).ocsps.size(), 1u);

    const auto document = orvan::pdfobj::Document::open(file);
    EXPECT_EQ(orvan::hex_lower(read_signature_contents(document, 5)), "3003020101");
    // The field itself, a stream and a missing object: none is a signature dictionary, and each
    // has to give an InspectError.
    for (const std::uint32_t other : {4, 6, 99})
        EXPECT_THROW(read_signature_contents(document, other), InspectError);
}

// Files that earlier versions have made name signatures by their value without its padding.
TEST(SignatureInventory, FindsWhatTheStoreKeepsForASignature) {
    const auto file = share(build_pdf(locked_document()));
    const InspectedSignature signature = inspect_signatures(file).signatures.at(0);
    const std::string padded = compute_vri_key(orvan::test::from_hex("3003020101000000"));
    const std::string bare = compute_vri_key(orvan::test::from_hex("3003020101"));
    // The order matters, because find_vri tries the key of the padded value first.
    EXPECT_EQ(signature.vri_keys, (std::vector{padded, bare}));

    DssSnapshot store;
    store.vri = {{"AB", {}, {}, {}}};
    EXPECT_EQ(find_vri(store, signature), nullptr);
    store.vri.push_back({bare, {}, {}, {}});
    EXPECT_EQ(find_vri(store, signature), &store.vri[1]);
    // Added after the other entry and still preferred, so the order of the keys decides and not
    // that of the store. The result points into store.vri, which push_back may move, hence a new
    // lookup after each addition.
    store.vri.push_back({padded, {}, {}, {}});
    EXPECT_EQ(find_vri(store, signature), &store.vri[2]);
}

// A lock that is only nearly right would hide what can still be changed.
TEST(SignatureInventory, RecognisesALockOnlyBeyondDoubt) {
    struct Change {
        std::size_t object;
        std::string from, to;
    };
    // Each row breaks one condition: field and signature name the same action, the version is 1.2,
    // the method is FieldMDP, the references are free of null, the parent is a real field, the
    // form lists the field once, and the catalog has no odd /Version. The signature must still be
    // found; only its lock is withheld.
    for (const Change& change : {
             Change{4, "/Action/All", "/Action/Include"},
             Change{5, "/V/1.2", "/V/1.3"},
             Change{5, "/TransformMethod/FieldMDP", "/TransformMethod/DocMDP"},
             Change{5, "/Reference[", "/Reference[null "},
             Change{4, "/T(a)", "/T(a)/Parent 7 0 R"},
             Change{1, "/Fields[4 0 R]", "/Fields[4 0 R 4 0 R]"},
             Change{1, "/AcroForm", "/Version/1/AcroForm"},
         }) {
        std::vector<std::string> objects = locked_document();
        std::string& object = objects[change.object - 1];
        // If the text to be replaced is missing, find() gives npos and replace() throws, so a row
        // that no longer fits the document cannot pass unnoticed.
        object.replace(object.find(change.from), change.from.size(), change.to);
        const SignatureInventory inventory = inspect_signatures(share(build_pdf(objects)));
        ASSERT_EQ(inventory.signatures.size(), 1u) << change.to;
        EXPECT_FALSE(inventory.signatures[0].field_lock) << change.to;
    }
}

TEST(SignatureInventory, TellsWhetherADocumentIsSigned) {
    const std::string field = "<</FT/Sig/T(a)/V<</ByteRange[0 1 2 3]/Contents<30>>>>>";
    const auto is_signed = [](const std::vector<std::string>& objects) {
        return has_signatures(orvan::pdfobj::Document::open(share(build_pdf(objects))));
    };
    const std::string catalog = "<</Type/Catalog/Pages 2 0 R>>";
    const std::string pages = "<</Type/Pages/Kids[]/Count 0>>";
    EXPECT_TRUE(is_signed(locked_document()));
    EXPECT_TRUE(is_signed({catalog, pages, field}));  // the form does not list it
    const std::string lost = "<</ByteRange[0 1 2 3]>>";
    // The field's value points to the missing object 9, while a dictionary with a ByteRange lies
    // unreferenced in the file. This counts as signed; with the same dictionary but a field
    // without a value, as in the next line, it does not.
    EXPECT_TRUE(is_signed({catalog, pages, "<</FT/Sig/T(a)/V 9 0 R>>", lost}));  // made unreadable
    EXPECT_FALSE(is_signed({catalog, pages, "<</FT/Sig/T(a)>>", lost}));
    EXPECT_FALSE(is_signed({catalog, pages}));
}

}  // namespace
}  // namespace morvel
