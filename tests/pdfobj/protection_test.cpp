/*
 * Takes documents through encryption and back: opened with a password, written in the clear,
 * changed, and written again under the protection they had. Passwords, permissions and the choice
 * of what stays readable have to survive that. A protection is taken from an opened document or
 * created anew, and then handed to write_document. has_text looks for readable text in the raw
 * bytes, while reopening shows that a password still leads to the content.
 */
#include "pdfobj/protection.h"

#include <gtest/gtest.h>

#include <qpdf/QPDFWriter.hh>

#include "pdfobj/full_writer.h"
#include "pdfobj/number_room.h"
#include "pdfobj/stream_data.h"
#include "support/locked_attachment.h"

namespace orvan::pdfobj {
namespace {

// Brackets and a byte beyond ASCII, so that a slip in escaping or encrypting shows in the title.
constexpr const char* title = "A (title) \x8E";
constexpr const char* metadata = "<x:xmpmeta>readable</x:xmpmeta>";

Document plain_document() {
    // The /ID matters here, since the older revisions derive their key from its first string,
    // among other things.
    return Document::open(share(build_pdf(
        {
            "<</Type/Catalog/Pages 2 0 R/Metadata 4 0 R/Text 5 0 R>>",
            "<</Type/Pages/Kids[]/Count 0>>",
            "<</Title(A \\(title\\) \x8E)>>",
            stream_object(metadata, "/Type/Metadata/Subtype/XML"),
            stream_object("confidential"),
            "null",
        },
        "/Info 3 0 R/ID[(first id)(second id)]")));
}

// The same document as QPDF's own writer encrypts it, with "user" and "owner" as passwords.
struct Encryption {
    const char* name;
    void (*set)(QPDFWriter& writer);
    // False where the metadata must be readable in the file without a password; it has to agree
    // with what set asks of the writer.
    bool encrypts_metadata = true;
};

Bytes encrypted_by_qpdf(const Encryption& encryption) {
    const Document document = plain_document();
    // The writer works on the QPDF object of document, which therefore has to outlive it.
    QPDFWriter writer(document.qpdf());
    writer.setOutputMemory();
    encryption.set(writer);
    writer.write();
    const std::shared_ptr<Buffer> buffer = writer.getBufferSharedPointer();
    return Bytes(buffer->getBuffer(), buffer->getBuffer() + buffer->getSize());
}

bool has_text(const Bytes& file, std::string_view text) {
    // Finds text that is neither encrypted nor compressed, so a miss alone does not prove
    // encryption.
    return as_text(file).find(text) != std::string_view::npos;
}

void expect_content(const Document& document) {
    EXPECT_EQ(document.trailer().getKey("/Info").getKey("/Title").getStringValue(), title);
    const auto text = document.catalog().getKey("/Text").getStreamData();
    EXPECT_EQ(std::string(reinterpret_cast<const char*>(text->getBuffer()), text->getSize()),
              "confidential");
}

void expect_password_needed(const Bytes& file, std::optional<std::string> password) {
    // That opening fails is not enough: the kind of the error must say that a password is needed.
    // No password and an empty one are different inputs.
    try {
        Document::open(share(file), {.password = password});
        ADD_FAILURE() << "opened";
    } catch (const PdfError& error) {
        EXPECT_EQ(error.kind(), PdfError::Kind::PasswordNeeded);
    }
}

class Encryptions : public testing::TestWithParam<Encryption> {};

INSTANTIATE_TEST_SUITE_P(
    Revisions, Encryptions,
    testing::Values(
        Encryption{"Rc4With40Bits",
                   [](QPDFWriter& w) {
                       // Some rights are granted and others withheld, so that a loss or mix-up
                       // shows when the permissions are compared.
                       w.setR2EncryptionParametersInsecure("user", "owner", true, false, true,
                                                           false);
                   }},
        Encryption{"Rc4With128Bits",
                   [](QPDFWriter& w) {
                       w.setR3EncryptionParametersInsecure("user", "owner", true, false, true, true,
                                                           false, true, qpdf_r3p_low);
                   }},
        Encryption{"Rc4WithClearMetadata",
                   [](QPDFWriter& w) {
                       // The last two arguments leave the metadata unencrypted and choose RC4 over
                       // AES.
                       w.setR4EncryptionParametersInsecure("user", "owner", true, false, true, true,
                                                           false, true, qpdf_r3p_low, false, false);
                   },
                   false},
        Encryption{"Aes128",
                   [](QPDFWriter& w) {
                       w.setR4EncryptionParametersInsecure("user", "owner", true, false, true, true,
                                                           false, true, qpdf_r3p_low, true, true);
                   }},
        Encryption{"Aes256Revision5",
                   [](QPDFWriter& w) {
                       w.setR5EncryptionParameters("user", "owner", true, false, true, true, false,
                                                   true, qpdf_r3p_low, true);
                   }},
        Encryption{"Aes256WithClearMetadata",
                   [](QPDFWriter& w) {
                       w.setR6EncryptionParameters("user", "owner", true, false, true, true, false,
                                                   true, qpdf_r3p_low, false);
                   },
                   false}),
    [](const auto& encryption) { return encryption.param.name; });

TEST_P(Encryptions, ComeBackAfterWorkInTheClear) {
    const Bytes original = encrypted_by_qpdf(GetParam());
    expect_password_needed(original, std::nullopt);
    const Document opened = Document::open(share(original), {.password = "user"});
    // Taken from the encrypted document, because the clear copy is no longer encrypted and has
    // none to give.
    const std::optional<Protection> protection = Protection::of(opened);
    ASSERT_TRUE(protection);

    const Bytes clear = write_document(opened);
    // The keys of what is encrypted are made of the objects' numbers. This one is too high to stay.
    const Document worked_on =
        Document::open(share(clear), {.recover = false, .highest_old_number = 5000});
    worked_on.catalog().replaceKey("/Far", new_stream(worked_on, to_bytes("far")));
    EXPECT_FALSE(worked_on.encrypted());
    // Metadata left readable in an encrypted file can carry a /Crypt filter, which has no place in
    // a file without encryption. The search does not hit /Encrypt.
    EXPECT_FALSE(has_text(clear, "/Crypt"));
    expect_content(worked_on);

    // Strings inside an object stream are encrypted with that stream and not one by one, so both
    // ways of writing are tried.
    for (const bool object_streams : {false, true}) {
        const Bytes saved = write_document(
            worked_on, {.protection = &*protection, .object_streams = object_streams});
        EXPECT_FALSE(has_text(saved, "confidential"));
        EXPECT_EQ(has_text(saved, metadata), !GetParam().encrypts_metadata);
        expect_password_needed(saved, std::nullopt);
        expect_password_needed(saved, "wrong");
        for (const char* password : {"user", "owner"}) {
            const Document document =
                Document::open(share(saved), {.password = password, .recover = false});
            expect_content(document);
            // The stream must get its low number before it is encrypted, or a key made from the
            // number would not match the one it is read under.
            EXPECT_LT(id_of(document.catalog().getKey("/Far")).number, 20U);
            Bytes far;
            EXPECT_TRUE(append_decoded_data(far, document.catalog().getKey("/Far")));
            int permissions_before = 0;
            int permissions_after = 0;
            int revision = 0;
            // The call fills in both values, but the permissions alone are compared, not the
            // revision.
            opened.qpdf().isEncrypted(revision, permissions_before);
            document.qpdf().isEncrypted(revision, permissions_after);
            EXPECT_EQ(permissions_after, permissions_before);
        }
    }
}

TEST(Protection, IsCreatedWithPasswordsAndPermissions) {
    const Protection protection = Protection::create("šifra", "", {.print = false});
    const Bytes saved = write_document(plain_document(), {.protection = &protection});
    // An empty owner password must not become a way to open the file with an empty password.
    expect_password_needed(saved, "");
    const Document document = Document::open(share(saved), {.password = "šifra"});
    expect_content(document);
    EXPECT_FALSE(document.qpdf().allowPrintLowRes());
    EXPECT_FALSE(document.qpdf().allowPrintHighRes());
    EXPECT_TRUE(document.qpdf().allowModifyAll());
    EXPECT_TRUE(document.qpdf().allowExtractAll());
    // A document that is not encrypted has no protection to give.
    EXPECT_FALSE(Protection::of(plain_document()));
}

TEST(Protection, LeavesSignatureValuesReadable) {
    const Protection protection = Protection::create("user", "owner", {});
    const Document document = Document::open(share(build_pdf({
        "<</Type/Catalog/Pages 2 0 R/Sig 3 0 R>>",
        "<</Type/Pages/Kids[]/Count 0>>",
        "<</Type/Sig/ByteRange[0 1 2 3]/Contents<3082ABCD>/Reason(hidden)>>",
    })));
    // A compressed object stream would hide the signature dictionary, yet /Contents has to be
    // found as plain hex with object streams on. The /Reason beside it must not be readable.
    const Bytes saved =
        write_document(document, {.protection = &protection, .object_streams = true});
    EXPECT_TRUE(has_text(saved, "/Contents <3082ABCD>"));
    EXPECT_FALSE(has_text(saved, "hidden"));
}

// Some documents are readable by everybody while their attachments are not.
TEST(Protection, CoversAttachmentsAlone) {
    const Document opened =
        Document::open(share(pdf_with_locked_attachment()), {.password = "user"});
    const Bytes clear = write_document(opened);
    // Shows that the writer leaves this text uncompressed, which gives the search for it in saved
    // its meaning.
    EXPECT_TRUE(has_text(clear, "attached"));
    const std::optional<Protection> protection = Protection::of(opened);
    const Bytes saved = write_document(Document::open(share(clear)), {.protection = &*protection});
    EXPECT_FALSE(has_text(saved, "attached"));
    EXPECT_TRUE(has_text(saved, "readable"));
    // Lifting the protection again gives the very same bytes, so nothing was lost and the output
    // is repeatable.
    EXPECT_EQ(write_document(Document::open(share(saved), {.password = "user"})), clear);
}

TEST(Protection, OfAttachmentsStaysWithoutTheirPassword) {
    const Bytes original = pdf_with_locked_attachment();
    expect_password_needed(original, std::nullopt);
    // No password is given, so the attachment, object 5, stays encrypted while the rest of the
    // document can be read and changed.
    const Document document = Document::open(
        share(original), {.leave_attachments_locked = true, .highest_old_number = 5000});
    EXPECT_TRUE(document.is_locked(document.object({5, 0})));
    EXPECT_FALSE(document.is_locked(document.object({6, 0})));
    document.catalog().replaceKey("/Lang", QPDFObjectHandle::newString("sr"));
    document.catalog().replaceKey("/Far", new_stream(document, to_bytes("far")));
    // Written without naming a protection, yet the attachment must stay locked and still open with
    // the old owner password, beside the changes made meanwhile.
    const Bytes saved = write_document(document);
    EXPECT_FALSE(lacks_room(saved));
    EXPECT_FALSE(has_text(saved, "attached"));
    EXPECT_TRUE(has_text(saved, "readable"));
    const Bytes clear = write_document(Document::open(share(saved), {.password = "owner"}));
    EXPECT_TRUE(has_text(clear, "attached"));
    EXPECT_EQ(Document::open(share(clear)).catalog().getKey("/Lang").getStringValue(), "sr");

    const Protection protection = Protection::create("another", "", {});
    // The attachment is still locked under its old password, so the document cannot be put under
    // another protection.
    EXPECT_THROW(write_document(document, {.protection = &protection}), PdfError);
    const Bytes whole = write_document(plain_document(), {.protection = &protection});
    // Here the whole document is encrypted, so leaving the attachments locked does not replace the
    // password.
    EXPECT_THROW(Document::open(share(whole), {.leave_attachments_locked = true}), PdfError);
}

}  // namespace
}  // namespace orvan::pdfobj
