#pragma once

#include <optional>
#include <string>

#include "base/bytes.h"
#include "pdfobj/document.h"

namespace orvan::pdf {

struct DocumentInfo {
    std::optional<std::string> title;
    std::optional<std::string> author;
    bool encrypted = false;
};

// A change of the Info dictionary. An absent field leaves its entry alone, an empty one removes it.
struct PdfInfoUpdate {
    std::optional<std::string> title = {};
    std::optional<std::string> author = {};
    std::optional<std::string> subject = {};
    std::optional<std::string> keywords = {};

    bool empty() const { return !title && !author && !subject && !keywords; }
    // This update with the fields that `later` has put over its own.
    PdfInfoUpdate merged_with(const PdfInfoUpdate& later) const;
};

struct DocumentProperties {
    std::optional<std::string> title, author, subject, keywords, creator, producer;
    std::optional<std::string> creation_date, modification_date;  // as the file writes them
    std::string version;                                          // of the file's header: "1.7"
};

DocumentInfo read_document_info(const pdfobj::Document& document);

// Throws AppError when the file cannot be parsed. A file that needs a password tells its version
// only.
DocumentProperties read_document_properties(const SharedBytes& file);

// Changes the Info dictionary of a document that is being edited, and what its XMP packet repeats.
// Throws AppError.
void set_info(const pdfobj::Document& document, const PdfInfoUpdate& update);

// For a document that pages of another have come into: nobody has examined whether both together
// keep to the standards for archives (PDF/A) and for accessibility (PDF/UA), so it no longer says
// so. Answers whether it did.
bool withdraw_standards_claim(const pdfobj::Document& document);

// The file anew with the changed Info dictionary. Throws AppError with the text for the user; a
// signed file is refused unless it carries all these values already, and then comes back as it is.
SharedBytes apply_info_update(const SharedBytes& file, const PdfInfoUpdate& update);

}  // namespace orvan::pdf
