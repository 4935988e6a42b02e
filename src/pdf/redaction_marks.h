#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/bytes.h"
#include "pdfobj/structure/redaction_marks.h"

namespace orvan::pdf {

class EngineDocument;

// Areas that the user has marked for redaction, before they are applied. New and deleted ones are
// kept beside the document and written into it only when something is made of it, since that takes
// as long as any change of the file.
struct RedactionMarks {
    std::vector<pdfobj::RedactionMark> marks;
    std::weak_ptr<const Bytes> read_from;  // the document as it was then
    bool is_dirty = false;                 // changed, and not written into the document yet

    bool are_of(const SharedBytes& present) const {
        return is_dirty || read_from.lock() == present;
    }
};

// All marks of the document as it is now. Throws AppError when they can't be read.
const std::vector<pdfobj::RedactionMark>& redaction_marks(EngineDocument& document);

// For whoever has the document's present objects at hand: the marks are not looked for again.
void note_redaction_marks(EngineDocument& document, const pdfobj::Document& objects);

// The document counts as changed from then on. Call redaction_marks() first.
void set_redaction_marks(EngineDocument& document, std::vector<pdfobj::RedactionMark> marks);

// The document has been replaced by another state: its own marks count.
void forget_redaction_marks(EngineDocument& document);

// Writes marks that are only in memory into the document as annotations, as a change of its own, so
// that whatever is made of the document has them. Every request that changes the document or hands
// it out begins with that. Throws AppError.
void flush_redaction_marks(EngineDocument& document);

// Throws UnappliedRedactionMarks when the document holds marks made by this program, or when its
// marks cannot be read.
void ensure_no_unapplied_redaction_marks(EngineDocument& document);

// For what may go out with marks all the same ("save", "combine"): a line on standard error says
// that their content is still there.
void warn_unapplied_redaction_marks(EngineDocument& document, const std::string& document_id,
                                    const std::string& operation);

// Both: what is made of the document has the marks, and the line is written.
void flush_redaction_marks_for_output(EngineDocument& document, const std::string& document_id,
                                      const std::string& operation);

}  // namespace orvan::pdf
