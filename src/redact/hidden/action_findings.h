#pragma once

#include <vector>

#include "annotation_census.h"
#include "finding.h"

namespace orvan::redact {

// What documents do when they are touched.
HiddenDataFinding find_links_and_actions(const pdfobj::Document& document,
                                         const std::vector<ListedAnnotation>& annotations);

}  // namespace orvan::redact
