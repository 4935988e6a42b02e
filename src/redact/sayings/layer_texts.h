#pragma once

#include <functional>
#include <optional>
#include <string>

#include "pdfobj/document.h"

namespace orvan::redact {

// Nobody sees what stands in a layer that is off, until somebody switches it on. Calls `visit` for
// every word there, in UTF-8, and takes out those for which it answers anything.
void visit_hidden_layers(
    const pdfobj::Document& document,
    const std::function<std::optional<std::string>(const std::string&)>& visit);

}  // namespace orvan::redact
