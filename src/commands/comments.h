#pragma once

#include "command.h"

namespace orvan::commands {

Answer list_comments(AppState&, const Arguments&);
Answer mutate_comments(AppState&, const Arguments&);

// The window's own question: what of the comments and drawings in a document can be selected. Answers
// as list_comments does.
Answer list_markup(AppState&, const std::string& document_id);

}  // namespace orvan::commands
