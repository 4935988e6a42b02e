/*
 * Protects, opens and unlocks documents and compares the outcome with what qpdf and pdftotext make
 * of the same files. Each test starts from a fresh PDF with one word in it, written by SetUp;
 * results go to a second path, which the next step often opens again. Passwords are followed
 * through saving, extracting, splitting, combining and compressing, once as the user's and once as
 * the owner's. Refusals are compared by their full text.
 */
#include <gtest/gtest.h>

#include "pdfobj/permissions.h"
#include "support/locked_attachment.h"
#include "support/open_file.h"
#include "support/pdf_reading.h"

namespace orvan::commands {
namespace {

using nlohmann::json;

class ProtectCommands : public OpenFile {
  protected:
    void SetUp() override { write_file(pdf, text_pdf({"secret"})); }

    // Gives the id, which has 36 characters, or the text of the error. Tests compare the size with
    // 36 to see that a document opened.
    std::string open(const std::string& path, const std::string& password) {
        const std::string answer =
            program.text("open_pdf", {{"path", path}, {"password", password}, {"opId", "1"}});
        if (answer.starts_with("error")) return answer;
        return json::parse(answer)["id"];
    }
    std::string protect(const std::string& id, const std::string& user, const std::string& owner,
                        json permissions = nullptr) {
        return program.text("protect_document", {{"documentId", id},
                                                 {"userPassword", user},
                                                 {"ownerPassword", owner},
                                                 {"permissions", permissions},
                                                 {"outputPath", out}});
    }
    // By another program, which takes the password's bytes as they are.
    void encrypt_elsewhere(const std::string& password, const std::string& bits) {
        output_of("qpdf", {pdf, out, "--password-mode=bytes", "--allow-weak-crypto", "--encrypt",
                           password, "owner", bits, "--"});
    }
};

TEST_F(ProtectCommands, OpenWhatOtherProgramsMadeOfAPassword) {
    // Each pair holds what a person types and the bytes under which another program stored it: the
    // same Š as UTF-8, as one of three single bytes, or as a question mark.
    const struct {
        const char* typed;
        std::string stored;
    } cases[] = {
        {"Šifra", "Šifra"},
        {"Šifra", "\x97ifra"},
        {"Šifra", "\x8Aifra"},
        {"Šifra", "\xA9ifra"},
        {"Šifra", "?ifra"},
        {"ključ", "klju\xE8"},
        {"шифра", "\xF8\xE8\xF4\xF0\xE0"},
    };
    for (const auto& [typed, stored] : cases) {
        for (const char* bits : {"40", "128"}) {
            encrypt_elsewhere(stored, bits);
            const std::string id = open(out, typed);
            EXPECT_EQ(id.size(), 36u) << typed << " " << bits << ": " << id;
            // The file keeps its password when it is saved.
            program.text("rotate_pages", {{"documentId", id}, {"indices", {0}}, {"delta", 90}});
            program.text("save_document", {{"documentId", id}, {"outputPath", out}});
            // qpdf gets the stored bytes and not the typed letters: saving must not move the file
            // to another spelling of its password.
            output_of("qpdf", {"--check", "--password-mode=bytes", "--password=" + stored, out});
        }
    }
    // The last file has the small letter, and a different case is a different password.
    EXPECT_EQ(open(out, "Шифра"), "error: The password is incorrect for this PDF.");
}

TEST_F(ProtectCommands, OfLongPasswords127BytesCount) {
    std::string password;
    // Each letter takes two bytes, so 70 of them make 140. The cut after 127 leaves 63 whole
    // letters and the first byte of the next.
    for (int i = 0; i < 70; ++i)
        password += "ш";
    const std::string counted = password.substr(0, 127);
    EXPECT_EQ(protect(open(pdf, ""), password, password), "null");
    output_of("qpdf", {"--check", "--password-mode=bytes", "--password=" + counted, out});
    EXPECT_EQ(open(out, password).size(), 36u);
    // Now the other way round: a file made with the cut password opens with the whole one.
    encrypt_elsewhere(counted, "256");
    EXPECT_EQ(open(out, password).size(), 36u);
    EXPECT_EQ(program.text("unlock_document",
                           {{"inputPath", out}, {"password", password}, {"outputPath", out}}),
              "null");
    EXPECT_EQ(pages_of(out), "secret|");
}

TEST_F(ProtectCommands, OnlyTheOwnerReplacesRestrictions) {
    EXPECT_EQ(protect(open(pdf, ""), "user", "owner", {{"modify", false}}), "null");
    // The user password opens the file but does not give the right to replace its protection.
    EXPECT_EQ(protect(open(out, "user"), "mine", "mine"),
              "error: The owner password is needed to unlock this PDF.");
    EXPECT_EQ(protect(open(out, "owner"), "new", ""), "null");
    EXPECT_EQ(open(out, "new").size(), 36u);
}

TEST_F(ProtectCommands, PagesTakeTheirProtectionAlong) {
    // This is the name that splitting gives to the first part of copy, so one check serves for
    // both commands.
    const std::string copy = folder / "copy-1.pdf";
    for (const char* bits : {"40", "128", "256"}) {
        output_of("qpdf", {pdf, out, "--allow-weak-crypto", "--encrypt", "user", "owner", bits,
                           "--extract=n", "--"});
        const std::string id = open(out, "user");
        // The check removes the file at its end; otherwise the result of extracting could pass for
        // that of splitting.
        const auto expect_protected = [&] {
            EXPECT_EQ(open(copy, ""), "error: The password is incorrect for this PDF.");
            output_of("qpdf", {"--check", "--password=owner", copy});
            EXPECT_EQ(output_of("pdftotext", {"-upw", "user", copy, "-"}).substr(0, 6), "secret");
            const auto document =
                pdfobj::Document::open(share(read_file(copy)), {.password = "user"});
            EXPECT_FALSE(pdfobj::permissions_of(document).copy);
            std::filesystem::remove(copy);
        };
        EXPECT_EQ(program.text("extract_pages",
                               {{"documentId", id}, {"indices", {0}}, {"outputPath", copy}}),
                  "null");
        expect_protected();
        program.text("split_document", {{"documentId", id},
                                        {"mode", {{"kind", "everyN"}, {"value", 1}}},
                                        {"outputDir", folder.path()},
                                        {"baseName", "copy"}});
        expect_protected();
    }
}

TEST_F(ProtectCommands, RestrictedPagesStayOutOfOtherFiles) {
    EXPECT_EQ(protect(open(pdf, ""), "", "owner", {{"modify", false}}), "null");
    const std::string refusal =
        "error: The owner of this PDF does not allow this. Unlock it with the owner password "
        "first.";
    EXPECT_EQ(program.text("combine_add_source", {{"path", out}}), refusal);
    EXPECT_EQ(program.text("insert_pages_from_file",
                           {{"documentId", open(pdf, "")}, {"atIndex", 0}, {"path", out}}),
              refusal);
    const auto combine = [&](const char* password) {
        // An empty password opens the source with the rights of a user, which leaves the
        // restriction in force. With the owner password the same page may be taken.
        const json page{{"sourceId", open(out, password)}, {"pageIndex", 0}, {"rotation", 0}};
        return program.text("combine_documents", {{"request",
                                                   {{"pages", {page}},
                                                    {"bookmarks", json::array()},
                                                    {"outputPath", folder / "new.pdf"}}}});
    };
    EXPECT_EQ(combine(""), refusal);
    EXPECT_EQ(combine("owner"), "null");
    EXPECT_EQ(pages_of(folder / "new.pdf"), "secret|");
}

TEST_F(ProtectCommands, LockedAttachmentsStandInNobodysWay) {
    write_file(pdf, pdf_with_locked_attachment());
    // No password is given here: only the attachment is locked, not the document.
    const std::string id = program.open(pdf);
    const auto attachment = [&](const char* password) {
        const auto document = pdfobj::Document::open(share(read_file(out)), {.password = password});
        const auto data =
            document.catalog().getKey("/File").getKey("/EF").getKey("/F").getStreamData(
                qpdf_dl_generalized);
        return std::string(reinterpret_cast<const char*>(data->getBuffer()), data->getSize());
    };
    const auto compress = [&](json request) {
        request["outputPath"] = out;
        request["level"] = "medium";
        return program.text("compress_document", {{"request", request}});
    };
    // An open document, a path, and an open document with the password of its attachment are
    // compressed. In each result the attachment must still open with that password.
    for (const json& source : {json{{"documentId", id}}, json{{"inputPath", pdf}},
                               json{{"documentId", id}, {"password", "user"}}}) {
        EXPECT_TRUE(compress(source).starts_with("{")) << source;
        EXPECT_EQ(attachment("user"), "attached");
    }
    EXPECT_EQ(compress({{"documentId", id}, {"password", "wrong"}}),
              "error: The password is incorrect for this PDF.");

    // The attachment opens with user. Another user password is refused, while user itself is
    // taken; afterwards the owner password newer opens the attachment, too.
    EXPECT_EQ(
        protect(id, "new", "newer"),
        "error: The attachments of this PDF have a password of their own. Unlock the PDF with "
        "it first.");
    EXPECT_EQ(protect(id, "user", "newer"), "null");
    EXPECT_THROW(pdfobj::Document::open(share(read_file(out))), pdfobj::PdfError);
    EXPECT_EQ(attachment("newer"), "attached");
}

}  // namespace
}  // namespace orvan::commands
