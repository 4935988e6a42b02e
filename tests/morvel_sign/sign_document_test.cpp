/*
 * Signs small PDF files and lets independent tools judge the outcome, then reopens some results to
 * look at single entries. The fixture gives a test its own folder, where the key files, the signed
 * file and the parts cut from it lie under fixed names that the shell commands refer to. A test
 * makes a signer first, because that also leaves the authority.pem that the chain check needs.
 * Refused input skips the tools and is compared by message.
 */
#include "morvel/signer/sign_document.h"

#include <gtest/gtest.h>

#include "morvel/core/errors.h"
#include "morvel/signer/software_signer.h"
#include "morvel/tsp/tsa_client.h"
#include "pdfobj/document.h"
#include "support/hex.h"
#include "support/pdf_builder.h"
#include "support/temp_folder.h"
#include "support/timestamp_authority.h"

namespace morvel {

namespace {

using orvan::build_pdf;
using orvan::SharedBytes;
using orvan::text_pdf;
using orvan::pdfobj::Document;
using orvan::test::make_key_file;
using orvan::test::run_in;

// GoogleTest builds a new fixture for each test, so the fixed file names cannot clash between
// tests. Within one test a later call overwrites the files of an earlier one.
class SignDocument : public testing::Test {
  protected:
    // Key, certificate and authority.pem land in folder_, and a second call replaces them. A
    // signer made earlier should therefore not be passed to sign after a new one has been made.
    SoftwareSigner make_signer(const std::string& key = "EC -pkeyopt ec_paramgen_curve:P-256") {
        make_key_file(folder_.path(), "signer", key);
        return load_pkcs12_signer(orvan::read_file(folder_ / "signer.p12"), SecretText("secret"));
    }

    // Signs, has qpdf, pdfsig and openssl judge the result, and answers it.
    SharedBytes sign(const SharedBytes& file, const Signer& signer, const SignerConfig& config = {},
                     int signatures = 1) {
        const SharedBytes result = orvan::share(sign_document(file, signer, config));
        // Signing must append: the input has to remain an unchanged prefix, or signatures already
        // in it would no longer match the octets they cover.
        EXPECT_TRUE(std::equal(file->begin(), file->end(), result->begin()));
        orvan::write_file(folder_ / "signed.pdf", *result);
        // Must come before the commands, since openssl reads the data and cms files written here.
        cut_out(*result);
        const std::string count = std::to_string(signatures);
        // pdfsig counts the valid signatures, so older ones are checked too, and one of them must
        // cover the whole file. With -nocert it leaves certificates aside; openssl checks the
        // chain against authority.pem instead. -binary stops openssl from translating line ends,
        // and -purpose any accepts a certificate that is not meant for mail.
        run_in(folder_.path(),
               "qpdf --check signed.pdf && "
               "test $(pdfsig -nocert signed.pdf | grep -c 'Signature is Valid') = " +
                   count +
                   " && pdfsig -nocert signed.pdf | grep -q 'Total document signed' && "
                   "openssl cms -verify -binary -inform DER -in cms -content data -purpose any "
                   "-CAfile authority.pem -out /dev/null");
        return result;
    }

    // The parts of the last signature by its /ByteRange, as a validator finds them.
    void cut_out(const Bytes& file) {
        const std::string text(orvan::as_text(file));
        unsigned long gap = 0, rest = 0;
        // A later signature is appended behind earlier ones, so the last /ByteRange belongs to the
        // newest.
        const std::size_t at = text.rfind("/ByteRange [");
        ASSERT_NE(at, std::string::npos);
        // The pattern insists that the range starts at 0. A failed ASSERT leaves only this method,
        // so sign still goes on to run its commands.
        ASSERT_EQ(std::sscanf(text.c_str() + at, "/ByteRange [0 %lu %lu", &gap, &rest), 2);
        // The signed data is what lies on both sides of the gap. The second part is taken up to
        // the end of the file, which agrees with the range when the signature covers the whole
        // document.
        orvan::write_file(folder_ / "data",
                          orvan::as_bytes(text.substr(0, gap) + text.substr(rest)));
        // The gap includes the angle brackets around the hex digits. With gap 100 and rest 110 the
        // digits start at 101 and there are 8 of them. Padding zeros remain in the file behind the
        // CMS structure.
        orvan::write_file(folder_ / "cms",
                          orvan::test::from_hex(text.substr(gap + 1, rest - gap - 2)));
    }

    // Has qpdf rewrite the file, which yields structures that the builder does not produce itself.
    // The options go in front of the file names, so an --encrypt group must bring its own closing
    // "--".
    SharedBytes converted(const Bytes& file, const std::string& qpdf_options) {
        orvan::write_file(folder_ / "in.pdf", file);
        run_in(folder_.path(), "qpdf " + qpdf_options + " in.pdf out.pdf");
        return orvan::share(orvan::read_file(folder_ / "out.pdf"));
    }

    // Uses display(), so the expected texts include the layer's prefix. The tools are not run
    // here, as there should be no signed file to judge.
    static std::string error_of(const SharedBytes& file, const Signer& signer,
                                const SignerConfig& config = {}) {
        try {
            sign_document(file, signer, config);
        } catch (const MorvelError& error) {
            return error.display();
        }
        return "no error";
    }

    orvan::TempFolder folder_;
};

TEST_F(SignDocument, EveryKeySigns) {
    for (const char* key :
         {"RSA -pkeyopt rsa_keygen_bits:2048", "RSA -pkeyopt rsa_keygen_bits:4096",
          "EC -pkeyopt ec_paramgen_curve:P-256", "EC -pkeyopt ec_paramgen_curve:P-384"}) {
        sign(orvan::share(text_pdf({"page"})), make_signer(key));
    }
}

TEST_F(SignDocument, EveryFileStructureIsExtended) {
    const SoftwareSigner signer = make_signer();
    const Bytes file = text_pdf({"one", "two"});
    // Object streams bring a cross-reference stream in place of the table, and linearizing splits
    // the cross-reference into two sections. The appended part has to link to whichever form it
    // finds.
    for (const char* options : {"--object-streams=disable", "--object-streams=generate",
                                "--linearize", "--linearize --object-streams=generate"}) {
        SignerConfig config;
        config.page_index = 1;
        // page_index counts from zero, so both signatures go on the page "two".
        const SharedBytes once = sign(converted(file, options), signer, config);
        // The first signature took the default name Signature1, so the second needs another.
        // Passing 2 to sign demands that the first one is still valid after the file has grown.
        config.field_name = "Signature2";
        config.pkcs7_detached = true;
        sign(once, signer, config, 2);
    }
}

// The names of the form's fields in their order.
std::string field_names(const SharedBytes& file) {
    const Document document = Document::open(file);
    std::string names;
    for (QPDFObjectHandle field :
         document.catalog().getKey("/AcroForm").getKey("/Fields").getArrayAsVector()) {
        names += field.getKey("/T").getUTF8Value() + " ";
    }
    return names;
}

TEST_F(SignDocument, KeepsTheFormAndFindsForgottenSignatures) {
    const SoftwareSigner signer = make_signer();
    // The strings become objects 1, 2, 3 and so on in their order, and the references rely on
    // that: inserting one shifts the numbers behind it. Field 6 is among the page's annotations,
    // but no /Fields array names it.
    const auto with_form = [](const std::string& form) {
        return orvan::share(build_pdf({
            "<</Type/Catalog/Pages 2 0 R/AcroForm " + form + ">>",
            "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 300 300]>>",
            "<</Type/Page/Parent 2 0 R/Annots 4 0 R>>",
            "[5 0 R 6 0 R]",
            "<</Type/Annot/Subtype/Widget/FT/Tx/T(text)/V(kept)/Rect[0 0 9 9]>>",
            "<</Type/Annot/Subtype/Widget/FT/Sig/T(forgotten)/Rect[0 0 0 0]>>",
            "[5 0 R]",
            "<</Fields 7 0 R/DA(/Helv 0 Tf)/SigFlags 1>>",
        }));
    };
    // The form is once an object of its own with an indirect /Fields array, and once a dictionary
    // inside the catalog without /SigFlags. Both have to give the same result.
    for (const char* form : {"8 0 R", "<</Fields[5 0 R]/DA(/Helv 0 Tf)>>"}) {
        const SharedBytes result = sign(with_form(form), signer);
        // Existing fields keep their place, the found one is appended, and the new signature comes
        // last.
        EXPECT_EQ(field_names(result), "text forgotten Signature1 ");
        const Document document = Document::open(result);
        QPDFObjectHandle acro_form = document.catalog().getKey("/AcroForm");
        // 3 is bit 1, signatures exist, plus bit 2, append only. It has to come out of 1 as well
        // as out of a missing entry.
        EXPECT_EQ(acro_form.getKey("/SigFlags").getIntValue(), 3);
        EXPECT_EQ(acro_form.getKey("/DA").getStringValue(), "/Helv 0 Tf");
        QPDFObjectHandle annotations = document.object({3, 0}).getKey("/Annots");
        // The page's two widgets stay and the new one follows, pointing back to page object 3.
        // ASSERT guards the index 2 below.
        ASSERT_EQ(annotations.getArrayNItems(), 3);
        EXPECT_EQ(annotations.getArrayItem(2).getKey("/P").getObjectID(), 3);
    }
    EXPECT_EQ(error_of(with_form("/Name"), signer),
              "PDF core error: AcroForm dictionary error: AcroForm entry is neither a reference "
              "nor a dictionary");
}

// Who signed it saw that form.
TEST_F(SignDocument, ASignedFormTakesNoForgottenSignature) {
    // Field 5 has a /V, so the form was signed before and the unlisted field must stay out of
    // /Fields. This calls sign_document directly, because object 6 is a signature dictionary
    // without contents, which pdfsig could not find valid.
    const SharedBytes file = orvan::share(build_pdf({
        "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]>>>>",
        "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 300 300]>>",
        "<</Type/Page/Parent 2 0 R/Annots[4 0 R 5 0 R]>>",
        "<</Type/Annot/Subtype/Widget/FT/Tx/T(text)/Rect[0 0 9 9]>>",
        "<</Type/Annot/Subtype/Widget/FT/Sig/T(forgotten)/V 6 0 R/Rect[0 0 0 0]>>",
        "<</Type/Sig>>",
    }));
    EXPECT_EQ(field_names(orvan::share(sign_document(file, make_signer(), {}))),
              "text Signature1 ");
}

// Poppler gives the first free number to a font that it brings.
TEST_F(SignDocument, NobodyTakesTheNumbersOfMissingObjects) {
    // Object 4 is referred to but does not exist, which PDF reads as null. Were a new object to
    // get that number, the catalog's /Outlines would suddenly point to it.
    const SharedBytes file =
        orvan::share(build_pdf({"<</Type/Catalog/Pages 2 0 R/Outlines 4 0 R>>",
                                "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 300 300]>>",
                                "<</Type/Page/Parent 2 0 R>>"}));
    const Document document = Document::open(sign(file, make_signer()));
    // After signing, number 4 is listed and still null, so a later program that looks for a free
    // number passes it by.
    EXPECT_TRUE(document.lists({4, 0}));
    EXPECT_TRUE(document.object({4, 0}).isNull());
}

TEST_F(SignDocument, TextsAreReadableAnywhere) {
    SignerConfig config;
    config.reason = "Сагласан";
    config.location = "Novi Sad (RS)";
    const Document document =
        Document::open(sign(orvan::share(text_pdf({"page"})), make_signer(), config));
    QPDFObjectHandle signature =
        document.catalog().getKey("/AcroForm").getKey("/Fields").getArrayItem(0).getKey("/V");
    // Cyrillic does not fit PDF's one-octet encoding, so the text is stored as UTF-16 behind the
    // mark FE FF. The plain Latin location stays as it is, and its parentheses must survive the
    // escaping in a PDF string.
    EXPECT_EQ(signature.getKey("/Reason").getUTF8Value(), "Сагласан");
    EXPECT_TRUE(signature.getKey("/Reason").getStringValue().starts_with("\xFE\xFF"));
    EXPECT_EQ(signature.getKey("/Location").getStringValue(), "Novi Sad (RS)");
    // Nothing in this config sets a time, so the signature must not claim one.
    EXPECT_FALSE(signature.hasKey("/M"));
}

TEST_F(SignDocument, LockingAFieldNeedsVersion15) {
    const SoftwareSigner signer = make_signer();
    SignerConfig config;
    config.lock_field = true;
    const std::string pages = "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 9 9]>>";
    // Answers the catalog's /Version after signing, "none" if there is no such entry, or the
    // error's text. That way one comparison serves both accepted and refused files.
    const auto version_after = [&](const char* header, const std::string& entry) -> std::string {
        Bytes file = build_pdf(
            {"<</Type/Catalog/Pages 2 0 R" + entry + ">>", pages, "<</Type/Page/Parent 2 0 R>>"});
        // Overwrites the three characters behind "%PDF-". The replacement must have the same
        // length, or the offsets in the cross-reference table would be wrong.
        std::copy_n(header, 3, file.begin() + 5);
        try {
            const Document document = Document::open(sign(orvan::share(file), signer, config));
            QPDFObjectHandle version = document.catalog().getKey("/Version");
            return version.isNull() ? "none" : version.getName();
        } catch (const CoreError& error) {
            return error.what();
        }
    };
    // The later of header and catalog version counts. 1.4 alone is too low and is raised to 1.5 in
    // the catalog, since an appended update cannot touch the header; 1.7 in the header is enough
    // even beside /1.3.
    EXPECT_EQ(version_after("1.4", ""), "/1.5");
    EXPECT_EQ(version_after("1.7", ""), "none");
    EXPECT_EQ(version_after("1.4", "/Version/1.6"), "/1.6");
    EXPECT_EQ(version_after("1.7", "/Version/1.3"), "/1.3");
    EXPECT_EQ(version_after("1.4", "/Version(1.7)"),
              "invalid PDF structure: catalog /Version must be a name for FieldMDP");
}

TEST_F(SignDocument, RefusesWhatCannotBeSigned) {
    const SoftwareSigner signer = make_signer();
    const Bytes file = text_pdf({"page"});
    // With an empty user password a reader opens the file without asking, yet it is still
    // encrypted and must be refused like the other. The quotes keep the empty argument alive in
    // the shell.
    for (const char* user_password : {"''", "open"}) {
        EXPECT_EQ(
            error_of(converted(file, "--encrypt " + std::string(user_password) + " owner 256 --"),
                     signer),
            "PDF core error: invalid PDF structure: encrypted documents cannot be signed");
    }
    EXPECT_NE(error_of(orvan::share(orvan::to_bytes("no PDF")), signer).find("PDF core error: "),
              std::string::npos);
    // The end of the file is gone: a reader can repair it, but nothing can be appended to it. So it
    // is where an earlier state has left an end that points nowhere.
    for (const std::ptrdiff_t missing : {20, 150}) {
        Bytes cut(file.begin(), file.end() - missing);
        for (const char* end : {"", "\nstartxref\n9\n%%EOF\n"}) {
            // Appends to the same buffer in both rounds; the first adds nothing, so the second
            // still starts from the plain cut file. Offset 9 lies near the header, where no
            // cross-reference begins.
            orvan::append(cut, std::string_view(end));
            EXPECT_EQ(error_of(orvan::share(cut), signer),
                      "PDF core error: PDF does not contain a valid cross-reference table");
        }
    }

    SignerConfig config;
    config.page_index = 4;
    // The file has one page. Without an appearance the failure is found while the form is handled,
    // with a visible one already while the page is looked up, hence the two messages.
    EXPECT_EQ(error_of(orvan::share(file), signer, config),
              "PDF core error: AcroForm dictionary error: page 4 (1-indexed: 5) not found");
    config.appearance.emplace().placement = RectPlacement{0, 0, 9, 9};
    EXPECT_EQ(error_of(orvan::share(file), signer, config),
              "PDF core error: invalid PDF structure: Page 5 not found");

    // Starts afresh, as the missing page would otherwise be reported before the size.
    config = {};
    // 100 octets cannot hold a CMS structure with its certificates. The size actually needed
    // varies with the key and signature, so the comparison stops before the numbers.
    config.content_size = 100;
    EXPECT_NE(error_of(orvan::share(file), signer, config)
                  .find("Signature exceeds allocated /Contents placeholder size ("),
              std::string::npos);
    config = {};
    // The P-256 signature is allowed, but this signer hashes with SHA-256 and the registry lists
    // only SHA-384, so the digest is what gets refused.
    config.algorithm_registry = {{DigestAlgorithm::Sha384}, {SignatureAlgorithm::EcdsaP256}, true};
    EXPECT_EQ(error_of(orvan::share(file), signer, config),
              "Algorithm not allowed: digest algorithm SHA-256 is not allowed by the algorithm "
              "registry");
}

TEST_F(SignDocument, CarriesATimestamp) {
    const SoftwareSigner signer = make_signer();
    const orvan::test::TimestampAuthority authority(folder_.path());
    SignatureTimestamp timestamp({.url = authority.url()});
    SignerConfig config;
    config.timestamp_provider = timestamp.provider();
    sign(orvan::share(text_pdf({"page"})), signer, config);
    // The signature is made even when the timestamp fails, so success of sign proves nothing about
    // the token. The recorded outcome has to be asked for separately.
    timestamp.require_success();
    // Reads the cms file left by the last cut_out. grep ends the pipe, so a missing token makes
    // the command fail.
    run_in(folder_.path(),
           "openssl cms -cmsout -print -noout -inform DER -in cms | grep timeStampToken");
}

}  // namespace

}  // namespace morvel
