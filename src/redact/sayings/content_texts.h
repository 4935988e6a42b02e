#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "pdfobj/document.h"

namespace orvan::redact {

// What the content of a page or form says besides its letters: comments, and descriptions of
// pictures and the like for screen readers. Calls `visit` for each in UTF-8, and leaves those out
// for which it answers anything. None when all of them stay.
std::optional<std::string> changed_notes(
    std::string_view content,
    const std::function<std::optional<std::string>(const std::string&)>& visit);

// Nobody sees what stands in a layer that is off, until somebody switches it on. Calls `visit` for
// every word there, in UTF-8, and takes out those for which it answers anything.
void visit_hidden_layers(
    const pdfobj::Document& document,
    const std::function<std::optional<std::string>(const std::string&)>& visit);

}  // namespace orvan::redact
