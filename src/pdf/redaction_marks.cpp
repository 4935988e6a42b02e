#include "redaction_marks.h"

namespace orvan::pdf {

void save_redaction_marks(EngineDocument&) {}

void ensure_no_unapplied_redaction_marks(EngineDocument&) {}

}  // namespace orvan::pdf
