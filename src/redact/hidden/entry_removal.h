#pragma once

#include <string>
#include <vector>

#include "pdfobj/document.h"

namespace orvan::redact {

// Takes these entries out of every dictionary of the document, but not out of those in which keys
// are names that somebody has chosen: a font may be called /AF.
void remove_entries_everywhere(const pdfobj::Document& document,
                               const std::vector<std::string>& keys);

}  // namespace orvan::redact
