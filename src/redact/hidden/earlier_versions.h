#pragma once

#include <optional>

#include "finding.h"
#include "pdfobj/structure/object_set.h"

namespace orvan::redact {

// Many programs save changes by adding them to the end of the file: what stood there before can be
// read by whoever cuts the end off. Finds the versions that say something that the document no
// longer says; none when there are none.
std::optional<HiddenDataFinding> find_earlier_versions(
    const SharedBytes& file, const std::optional<pdfobj::Password>& password);

// Pages that the document no longer has, though a bookmark or the like still leads there.
pdfobj::ObjectSet deleted_pages(const pdfobj::Document& document);

}  // namespace orvan::redact
