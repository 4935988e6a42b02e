/*
 * Writes protected and unlocked copies of PDFs and reports what an open document permits.
 * protect_document starts from a document in the engine, takes a snapshot of it and writes that
 * out encrypted. unlock_document and check_unlocking start from a file on disk and share
 * open_to_unlock, so they refuse the same files. Failures of the object model are turned into an
 * AppError on the way, both when opening and when writing.
 */
#include <nlohmann/json.hpp>

#include "base/file.h"
#include "base/uuid.h"
#include "command.h"
#include "morvel/inspect/signature_inventory.h"
#include "pdf/handlers/saving.h"
#include "pdfobj/full_writer.h"

namespace orvan::commands {

namespace {

pdfobj::Permissions read_permissions(const nlohmann::json& value) {
    return read_record(value, "struct Permissions",
                       {"print", "copy", "modify", "annotate", "fillForms", "assemble"},
                       [](const Record& record) -> pdfobj::Permissions {
                           // A flag that is null counts as allowed: {"print": false, "copy": null}
                           // forbids printing and permits copying.
                           const auto allowed = [&](std::string_view member) {
                               const nlohmann::json& flag = record.with_default(member);
                               return flag.is_null() || read_flag(flag);
                           };
                           return {.print = allowed("print"),
                                   .copy = allowed("copy"),
                                   .modify = allowed("modify"),
                                   .annotate = allowed("annotate"),
                                   .fill_forms = allowed("fillForms"),
                                   .assemble = allowed("assemble")};
                       });
}

// Tells protect_document whether there is any restriction to guard. A permission added to the
// struct has to be added here too, or forbidding that one alone would go unnoticed.
bool allow_all(const pdfobj::Permissions& p) {
    return p.print && p.copy && p.modify && p.annotate && p.fill_forms && p.assemble;
}

const char* const owner_needed = "The owner password is needed to unlock this PDF.";

pdfobj::Document open_protected(const SharedBytes& file, const std::string& password) {
    try {
        return pdfobj::Document::open(file, {.password = password});
    } catch (const pdfobj::PdfError& error) {
        // Only a password problem is worth telling apart; any other trouble with opening means
        // that the file is no usable PDF.
        if (error.kind() != pdfobj::PdfError::Kind::PasswordNeeded) {
            throw AppError(AppError::InvalidPdf);
        }
        // An empty password means that none has been given yet, so the caller learns that one is
        // required and not that it was wrong.
        throw AppError(password.empty() ? AppError::PasswordRequired : AppError::InvalidPassword);
    }
}

// One without protection has nothing that could stand in the way.
pdfobj::Document open_to_unlock(const SharedBytes& file, const std::string& password) {
    pdfobj::Document document = open_protected(file, password);
    // Must come before the two checks below: an unprotected file is not written anew by
    // unlock_document, so its signatures are no obstacle.
    if (!document.encrypted()) return document;
    // Reached with a password that opens the file but does not lift its restrictions.
    if (document.is_restricted()) throw AppError(owner_needed);
    if (morvel::has_signatures(document)) throw AppError(AppError::SignedDocumentReadOnly);
    return document;
}

// A file has one key. Where the attachments have a password that the document was opened without,
// they can only be taken along if it is among the new ones.
pdfobj::Document open_with_attachments(const SharedBytes& file,
                                       std::initializer_list<std::string> passwords) {
    // Tries the passwords in the given order and returns the first document that opens. Only a
    // missing password leads to the next try; any other error ends the search at once.
    for (const std::string& password : passwords) {
        try {
            return pdfobj::Document::open(file, {.password = password});
        } catch (const pdfobj::PdfError& error) {
            if (error.kind() != pdfobj::PdfError::Kind::PasswordNeeded) {
                throw AppError(AppError::InvalidPdf);
            }
        }
    }
    throw AppError(
        "The attachments of this PDF have a password of their own. Unlock the PDF with it first.");
}

Bytes write_or_fail(const pdfobj::Document& document, const pdfobj::WriteOptions& options) {
    try {
        return pdfobj::write_document(document, options);
    } catch (const std::exception&) {  // the object model's words are not for the user
        throw AppError("Could not save the document.");
    }
}

}  // namespace

Answer protect_document(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    // A password left out and an empty one are treated alike from here on.
    const std::string user_password = arguments.optional_text("userPassword").value_or("");
    std::string owner_password = arguments.optional_text("ownerPassword").value_or("");
    const pdfobj::Permissions permissions =
        arguments.read_optional("permissions", read_permissions).value_or(pdfobj::Permissions{});
    const std::string path = arguments.path("outputPath");
    pdf::engine_check_redaction_marks(state.engine, document_id);
    if (user_password.empty() && owner_password.empty()) {
        throw AppError("Enter a password to protect this document.");
    }
    pdf::PdfInfoUpdate info;
    SharedBytes contents = state.engine.request(
        pdf::RequestKind::ReadDocument, document_id, [&](pdf::EngineDocument& document) {
            // Encrypting a signed file would break its signatures.
            if (document.has_signatures()) throw AppError(AppError::SignedDocumentReadOnly);
            if (document.is_restricted()) throw AppError(owner_needed);
            // Taken in the same request as the snapshot, so the title data and the bytes belong to
            // the same state of the document.
            info = document.pending_info();
            return document.snapshot();
        });
    // The pending data is not in the snapshot yet and has to be put in before the document is
    // opened for writing, or the protected file would lack it.
    if (!info.empty()) contents = pdf::apply_info_update(contents, info);
    // Nobody may lift restrictions with the password that only opens the file.
    if (owner_password.empty() && !allow_all(permissions)) owner_password = random_uuid();
    // With the user password "a", no owner password and printing forbidden, the owner password is
    // by now a random one that the answer does not mention. With everything allowed it is still
    // empty.
    const auto protection = pdfobj::Protection::create(user_password, owner_password, permissions);
    const pdfobj::Document document =
        open_with_attachments(contents, {"", user_password, owner_password});
    // The bytes are complete before write_file is called, so a failure to produce them leaves the
    // output path alone.
    write_file(path, write_or_fail(document, {.protection = &protection}));
    return null_answer();
}

Answer unlock_document(AppState&, const Arguments& arguments) {
    const SharedBytes file = share(read_file(arguments.path("inputPath")));
    const std::string password = arguments.text("password");
    const std::string path = arguments.path("outputPath");

    const pdfobj::Document document = open_to_unlock(file, password);
    if (document.encrypted()) {
        // The empty options name no protection, which is what makes the written copy an unlocked
        // one.
        write_file(path, write_or_fail(document, {}));
    } else {
        // Nothing to unlock: the bytes are copied unchanged, which keeps signatures intact.
        write_file(path, *file);
    }
    return null_answer();
}

// Fails as `unlock_document` would, before anybody has to choose a name for the copy.
Answer check_unlocking(AppState&, const Arguments& arguments) {
    // The opened document is dropped; only whether opening throws matters.
    open_to_unlock(share(read_file(arguments.path("path"))), arguments.text("password"));
    return null_answer();
}

// What the owner of the document allows here.
Answer document_permissions(AppState& state, const Arguments& arguments) {
    const auto [allowed, is_restricted] =
        state.engine.request(pdf::RequestKind::ReadDocument, arguments.text("documentId"),
                             [](pdf::EngineDocument& document) {
                                 // Both are read in one request, so they describe the same state.
                                 return std::pair(document.permissions(), document.is_restricted());
                             });
    // "all" follows from the restriction flag and is not worked out from the six permissions below
    // it.
    return object_answer({{"all", !is_restricted},
                          {"print", allowed.print},
                          {"copy", allowed.copy},
                          {"modify", allowed.modify},
                          {"annotate", allowed.annotate},
                          {"fillForms", allowed.fill_forms},
                          {"assemble", allowed.assemble}});
}

}  // namespace orvan::commands
