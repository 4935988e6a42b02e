#pragma once

#include <stdexcept>
#include <string>

namespace orvan {

// The one error that crosses the borders of the program's parts. what() is exactly the text that
// the user sees, and the page recognises particular failures by it.
class AppError : public std::runtime_error {
  public:
    enum Kind {
        DocumentNotFound,
        CertificateNotFound,
        BadCertificate,
        InvalidPdf,
        SignedDocumentReadOnly,
        UnappliedRedactionMarks,
        PasswordRequired,
        InvalidPassword,
        PdfiumUnavailable,
        Cancelled,
        Msg,
    };

    explicit AppError(Kind kind);
    explicit AppError(const std::string& message) : std::runtime_error(message), kind_(Msg) {}

    Kind kind() const { return kind_; }

    // For diagnostics: the kind's name, with the quoted text for Msg.
    std::string debug_text() const;

  private:
    Kind kind_;
};

}  // namespace orvan
