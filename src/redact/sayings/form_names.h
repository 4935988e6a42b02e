#pragma once

#include "redact/traces/metadata_packet.h"

namespace orvan::redact {

// Calls `change` for the names that nobody sees of fields, and of the states of boxes to tick, and
// gives them the names that it answers. What belongs together stays together, and apart what is
// apart.
void change_form_names(const pdfobj::Document& document, const ChangeText& change);

// The same for the names that a document has for the styles of its texts, and for its inks.
void change_style_names(const pdfobj::Document& document, const ChangeText& change);

}  // namespace orvan::redact
