#pragma once

#include <optional>

#include "finding.h"
#include "pdfobj/document.h"

namespace orvan::redact {

// What the document says of its pictures, abbreviations and the like to those who have it read out.
std::optional<HiddenDataFinding> find_descriptions(const pdfobj::Document& document);

void remove_descriptions(const pdfobj::Document& document);

}  // namespace orvan::redact
