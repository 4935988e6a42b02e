#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/json_writer.h"
#include "pdf/handlers/opening.h"

namespace orvan::commands {

// How answers describe a document. Keys stand in a fixed order and are always there.

struct OpenedDocument {
    std::string id;
    std::string path;
    std::vector<pdf::PageSize> page_sizes;
    std::optional<std::string> title;
    std::optional<std::string> author;
    bool encrypted = false;
};

void write_opened_document(JsonWriter& json, const OpenedDocument& document);

// {"pageSizes":[...]}, the "meta" of every command that changes a document.
void write_document_meta(JsonWriter& json, const std::vector<pdf::PageSize>& pages);

void write_page_size(JsonWriter& json, const pdf::PageSize& page);

// Of "end", "pages" and "parts" at most one, and "signatures".
std::vector<std::string_view> texts_of(const pdf::TakenLosses& losses);

std::optional<std::string_view> text_of(pdf::FileLoss loss);

}  // namespace orvan::commands
