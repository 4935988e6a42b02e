#pragma once

#include <optional>

#include "finding.h"
#include "pdfobj/document.h"

namespace orvan::redact {

// Many programs save changes by adding them to the end of the file: what stood there before can be
// read by whoever cuts the end off. Finds the versions that say something that the document no
// longer says; none when there are none.
std::optional<HiddenDataFinding> find_earlier_versions(
    const SharedBytes& file, const std::optional<pdfobj::Password>& password);

}  // namespace orvan::redact
