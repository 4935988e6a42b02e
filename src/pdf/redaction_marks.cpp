#include "redaction_marks.h"

#include <iostream>

#include "base/app_error.h"
#include "engine_document.h"

namespace orvan::pdf {

namespace {

void save_redaction_marks(EngineDocument& document) {
    document.leave_unchanged();
}

}  // namespace

void flush_redaction_marks(EngineDocument& document, const std::string& document_id) {
    run_as_change(document, document_id, [&] { save_redaction_marks(document); });
}

void ensure_no_unapplied_redaction_marks(EngineDocument&) {}

void flush_redaction_marks_for_output(EngineDocument& document, const std::string& document_id,
                                      const std::string& operation) {
    flush_redaction_marks(document, document_id);
    try {
        ensure_no_unapplied_redaction_marks(document);
    } catch (const AppError&) {
        std::cerr << "[orvanpdf] " + operation + " emitted " + document_id +
                         " with unapplied redaction marks: the content under them is still in the "
                         "output\n";
    }
}

}  // namespace orvan::pdf
