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
Answer redact_word_at(AppState&, const Arguments&);
Answer redact_search(AppState&, const Arguments&);
Answer find_hidden_data(AppState&, const Arguments&);
Answer remove_hidden(AppState&, const Arguments&);
Answer sanitize_document(AppState&, const Arguments&);

// For the window alone: what stands in the way of applying the marks, and deleting it.
Answer redaction_obstacles(AppState&, const std::string& document_id);
Answer delete_redaction_obstacles(AppState&, const std::string& document_id);
Answer refusing_pages(AppState&, const std::string& document_id);
// The names of attached files that may hold words that nobody can search for.
Answer unsearched_attachments(AppState&, const std::string& document_id);

}  // namespace orvan::commands
