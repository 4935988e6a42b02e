#pragma once

#include <stdexcept>
#include <string>
#include <string_view>

namespace orvan {

// The one error that crosses the borders of the program's parts. what() is exactly the text that
// the user sees; the page recognises particular failures by their code.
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
        ForbiddenByOwner,
        ChangedOnDisk,
        // From here on each failure brings its own text.
        FileProblem,
        AttachmentNotSearched,
        LayersNotRemoved,
        PageNotRead,
        NoSignatures,
        NoPrintService,
        NoServer,
        WrongPin,
        LastPinTry,
        PinLocked,
        PinDoesNotFit,
        PinNotSet,
        CardGone,
        TimestampFailed,
        TimestampWorthless,
        Msg,
    };

    explicit AppError(Kind kind);
    explicit AppError(const std::string& message, Kind kind = Msg)
        : std::runtime_error(message), kind_(kind) {}

    Kind kind() const { return kind_; }
    std::string_view code() const;  // the kind's name; empty for Msg

    // For diagnostics: the kind's name, with the quoted text for Msg.
    std::string debug_text() const;

  private:
    Kind kind_;
};

}  // namespace orvan
