#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/json_writer.h"
#include "pdf/pdfium_document.h"
#include "sign/signature_summaries.h"

namespace orvan::commands {

// How answers describe a document. Keys stand in a fixed order and are always there.

struct OpenedDocument {
    std::string id;
    std::string path;
    std::vector<pdf::PageSize> page_sizes;
    std::optional<std::string> title;
    std::optional<std::string> author;
    bool encrypted = false;
    std::vector<sign::SignatureSummary> signatures;
    bool signature_inspection_complete = false;
};

void write_opened_document(JsonWriter& json, const OpenedDocument& document);

// {"pageSizes":[...]}, the "meta" of every command that changes a document.
void write_document_meta(JsonWriter& json, const std::vector<pdf::PageSize>& pages);

// Only the member, into an object that the caller has begun.
void write_page_sizes_field(JsonWriter& json, const std::vector<pdf::PageSize>& pages);

}  // namespace orvan::commands
