#pragma once

#include <string>

namespace orvan::pdf {

class EngineDocument;

// Areas that the user has marked for redaction, before they are applied. No request makes marks
// yet, so no document holds any.

// Writes marks that are only in memory into the document as annotations. Throws AppError.
void save_redaction_marks(EngineDocument& document);

// Throws UnappliedRedactionMarks when the document holds marks made by this program, or when its
// marks cannot be read.
void ensure_no_unapplied_redaction_marks(EngineDocument& document);

// For what may be written all the same ("save", "combine"): a line on standard error says so.
void warn_unapplied_redaction_marks(EngineDocument& document, const std::string& document_id,
                                    const std::string& operation);

}  // namespace orvan::pdf
