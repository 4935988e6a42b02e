/*
 * Keeps a document's redaction marks in memory beside its bytes, and reads, replaces, drops or
 * writes them. What was read stays good while the document still has the very bytes it was read
 * from; newly set marks are dirty, and then memory wins over the file until a flush writes them as
 * a change. For output the flush comes first and the warning second, so that the warning speaks of
 * the bytes that go out.
 */
#include "redaction_marks.h"

#include <algorithm>
#include <iostream>

#include "base/app_error.h"
#include "engine_document.h"
#include "object_edit.h"

namespace orvan::pdf {

const std::vector<pdfobj::RedactionMark>& redaction_marks(EngineDocument& document) {
    static constexpr const char* failure = "Could not read the redaction marks.";
    RedactionMarks& state = document.redaction_marks();
    if (!state.are_of(document.present_bytes(failure))) {
        // The bytes are noted only after the marks have been read: when reading throws, read_from
        // still names the old bytes and the next call tries again.
        state.marks = pdfobj::read_redaction_marks(read_objects(document, failure, true));
        state.read_from = document.present_bytes(failure);
    }
    return state.marks;
}

void note_redaction_marks(EngineDocument& document, const pdfobj::Document& objects) {
    RedactionMarks& state = document.redaction_marks();
    // Marks that are not written yet are newer than those in the objects and must not be replaced
    // by them.
    if (state.is_dirty) return;
    try {
        state.marks = pdfobj::read_redaction_marks(objects);
        state.read_from = document.present_bytes();
    } catch (const std::exception&) {
        // An empty read_from does not match the present bytes, so the next redaction_marks() reads
        // for itself and throws there if that fails again.
        state.read_from.reset();  // whoever needs them is told
    }
}

void set_redaction_marks(EngineDocument& document, std::vector<pdfobj::RedactionMark> marks) {
    document.redaction_marks().marks = std::move(marks);
    document.redaction_marks().is_dirty = true;
}

void forget_redaction_marks(EngineDocument& document) {
    document.redaction_marks().read_from.reset();
    document.redaction_marks().is_dirty = false;
}

void flush_redaction_marks(EngineDocument& document) {
    RedactionMarks& state = document.redaction_marks();
    if (!state.is_dirty) return;
    run_as_change(document, [&] {
        amend_objects(document, "Could not save the redaction marks.",
                      [&](const pdfobj::Document& objects) {
                          pdfobj::write_redaction_marks(objects, state.marks);
                      });
    });
    // Cleared only once the change has gone through: if it throws, the marks stay dirty and the
    // next flush writes them.
    state.is_dirty = false;
    state.read_from = document.present_bytes();
}

void ensure_no_unapplied_redaction_marks(EngineDocument& document) {
    bool has_own = true;
    try {
        const auto& marks = redaction_marks(document);
        has_own = std::any_of(marks.begin(), marks.end(),
                              [](const pdfobj::RedactionMark& mark) { return mark.is_own(); });
    } catch (const AppError&) {
        // What can't be read may be there.
    }
    if (has_own) throw AppError(AppError::UnappliedRedactionMarks);
}

void warn_unapplied_redaction_marks(EngineDocument& document, const std::string& document_id,
                                    const std::string& operation) {
    try {
        ensure_no_unapplied_redaction_marks(document);
    } catch (const AppError&) {
        std::cerr << "[orvanpdf] " + operation + " emitted " + document_id +
                         " with unapplied redaction marks: the content under them is still in the "
                         "output\n";
    }
}

void flush_redaction_marks_for_output(EngineDocument& document, const std::string& document_id,
                                      const std::string& operation) {
    flush_redaction_marks(document);
    warn_unapplied_redaction_marks(document, document_id, operation);
}

}  // namespace orvan::pdf
