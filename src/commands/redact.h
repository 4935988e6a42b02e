#pragma once

#include "command.h"

namespace orvan::commands {

Answer add_redact_mark(AppState&, const Arguments&);
Answer add_redact_page_marks(AppState&, const Arguments&);
Answer add_redact_marks(AppState&, const Arguments&);
Answer list_redact_marks(AppState&, const Arguments&);
Answer delete_redact_mark(AppState&, const Arguments&);
Answer clear_redact_marks(AppState&, const Arguments&);
Answer apply_redactions(AppState&, const Arguments&);
Answer list_redact_patterns(AppState&, const Arguments&);
Answer redact_search(AppState&, const Arguments&);

// For the window alone: what stands in the way of applying the marks, and deleting one of these.
Answer redaction_obstacles(AppState&, const std::string& document_id);
Answer delete_redaction_obstacle(AppState&, const std::string& document_id,
                                 std::uint32_t annotation);

}  // namespace orvan::commands
