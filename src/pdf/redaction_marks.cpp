#include "redaction_marks.h"

#include <iostream>

#include "base/app_error.h"

namespace orvan::pdf {

void save_redaction_marks(EngineDocument&) {}

void ensure_no_unapplied_redaction_marks(EngineDocument&) {}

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

}  // namespace orvan::pdf
