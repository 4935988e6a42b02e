#pragma once

#include <string>

namespace orvan::pdf {

class EngineDocument;

// Areas that the user has marked for redaction, before they are applied. No request makes marks
// yet, so no document holds any.

// Writes marks that are only in memory into the document as annotations, as a change of its own, so
// that whatever is made of the document has them. Every request that changes the document or hands
// it out begins with that. Throws AppError.
void flush_redaction_marks(EngineDocument& document, const std::string& document_id);

// Throws UnappliedRedactionMarks when the document holds marks made by this program, or when its
// marks cannot be read.
void ensure_no_unapplied_redaction_marks(EngineDocument& document);

// The same for what may go out with marks all the same ("save", "combine"): a line on standard
// error says that their content is still there.
void flush_redaction_marks_for_output(EngineDocument& document, const std::string& document_id,
                                      const std::string& operation);

}  // namespace orvan::pdf
