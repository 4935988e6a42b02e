#pragma once

#include "header_footer_manifest.h"
#include "pdf/engine_document.h"

namespace orvan::stamp_content {

// The handlers behind the requests of the same names. Engine thread only. They throw AppError.

std::vector<HeaderFooterEntry> list_header_footers(pdf::EngineDocument& document);

void apply_header_footer(pdf::EngineDocument& document, const HeaderFooterSpec& spec);
void update_header_footer(pdf::EngineDocument& document, const std::string& entry_id,
                          const HeaderFooterSpec& spec);
void delete_header_footer(pdf::EngineDocument& document, const std::string& entry_id);
void remove_header_footer(pdf::EngineDocument& document);  // all of them

}  // namespace orvan::stamp_content
