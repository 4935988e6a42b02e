#pragma once

#include <functional>

#include "header_footer_manifest.h"
#include "pdf/engine_document.h"

namespace orvan::stamp_content {

// Engine thread only. All throw AppError.

std::vector<HeaderFooterEntry> list_header_footers(pdf::EngineDocument& document, bool as_on_pages);

void apply_header_footer(pdf::EngineDocument& document, const HeaderFooterSpec& spec);
// Whoever only has the pages counted anew keeps the date that stands on them.
void update_header_footer(pdf::EngineDocument& document, const std::string& entry_id,
                          const HeaderFooterSpec& spec, bool keeps_date);
void delete_header_footer(pdf::EngineDocument& document, const std::string& entry_id);
void remove_header_footer(pdf::EngineDocument& document);  // all of them

// Carries out a redaction. Words that it takes out of headers and footers go from their templates
// too, from where they would come back with the next change.
void forget_redacted_words(pdf::EngineDocument& document, const std::function<void()>& redact);

}  // namespace orvan::stamp_content
