/*
 * Looks up what belongs to an error kind: its code name and, for the earlier kinds, a fixed
 * message. One table, indexed by the kind's number, serves both the constructor that takes only a
 * kind and code(), so a change to the enum needs the same change at the same place here. Errors
 * made with a message of their own use the table only for their name.
 */
#include "app_error.h"

#include <array>
#include <string_view>

namespace orvan {

namespace {

// `text` is a C string because std::runtime_error takes one; `name` is a view into a literal, so
// code() can hand it out without a copy.
struct Entry {
    std::string_view name;
    const char* text;
};

// In the order of AppError::Kind.
constexpr std::array<Entry, 28> entries{{
    {"DocumentNotFound", "That document is no longer open. Please open the PDF again."},
    {"CertificateNotFound",
     "No certificate is loaded. Load a PKCS#12 (.p12/.pfx) certificate first."},
    {"BadCertificate",
     "Could not open the certificate. The password may be incorrect, or the file is not a valid "
     "PKCS#12 (.p12/.pfx) certificate."},
    {"InvalidPdf", "This file appears to be damaged or is not a valid PDF."},
    {"SignedDocumentReadOnly",
     "This document is digitally signed. Editing it would invalidate the existing signature, so "
     "changes are blocked. Save an unsigned copy first to edit it."},
    {"UnappliedRedactionMarks",
     "This document still has redaction marks that have not been applied. The content under them "
     "is still in the file, so it cannot be signed, printed or exported yet. Apply the marks, or "
     "clear them, first."},
    {"PasswordRequired", "This PDF is password-protected. Provide the password to compress it."},
    {"InvalidPassword", "The password is incorrect for this PDF."},
    {"PdfiumUnavailable",
     "The PDF engine (PDFium) could not be loaded. Place the PDFium library in build/binaries or "
     "set ORVANPDF_PDFIUM_LIB."},
    {"Cancelled", "The document open was canceled."},
    {"ForbiddenByOwner",
     "The owner of this PDF does not allow this. Unlock it with the owner password first."},
    {"ChangedOnDisk", "The file has changed on disk since it was opened."},
    {"FileProblem", ""},
    {"AttachmentNotSearched", ""},
    {"LayersNotRemoved", ""},
    {"PageNotRead", ""},
    {"NoSignatures", ""},
    {"NoPrintService", ""},
    {"NoServer", ""},
    {"WrongPin", ""},
    {"LastPinTry", ""},
    {"PinLocked", ""},
    {"PinDoesNotFit", ""},
    {"PinNotSet", ""},
    {"CardGone", ""},
    {"TimestampFailed", ""},
    {"TimestampWorthless", ""},
    {"", ""},
}};

}  // namespace

// With a kind whose text is empty, such as FileProblem, what() would be empty too: those belong
// with the constructor that takes a message.
AppError::AppError(Kind kind)
    : std::runtime_error(entries.at(static_cast<std::size_t>(kind)).text), kind_(kind) {}

std::string_view AppError::code() const {
    return entries.at(static_cast<std::size_t>(kind_)).name;
}

// Quotes and backslashes in a message get a backslash before them, so a"b becomes Msg("a\"b").
// Other kinds give their name alone, without the message.
std::string AppError::debug_text() const {
    if (kind_ != Msg) return std::string(code());
    std::string text = "Msg(\"";
    for (const char* c = what(); *c != '\0'; ++c) {
        if (*c == '"' || *c == '\\') text += '\\';
        text += *c;
    }
    return text + "\")";
}

}  // namespace orvan
