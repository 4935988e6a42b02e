#pragma once

#include <functional>
#include <string>
#include <vector>

#include "pdfobj/document.h"

namespace orvan::redact {

// Every dictionary of the document, but not those in which keys are names that somebody has chosen:
// a font may be called /AF.
void for_each_dictionary(const pdfobj::Document& document,
                         const std::function<void(QPDFObjectHandle)>& visit);

// Takes these entries out of all of them.
void remove_entries_everywhere(const pdfobj::Document& document,
                               const std::vector<std::string>& keys);

}  // namespace orvan::redact
