#pragma once

#include <vector>

#include "annotation_census.h"
#include "finding.h"

namespace orvan::redact {

// What people write on pages and fill in.

HiddenDataFinding find_comments(const std::vector<ListedAnnotation>& annotations);

HiddenDataFinding find_form_fields(const pdfobj::Document& document,
                                   const std::vector<ListedAnnotation>& annotations);

}  // namespace orvan::redact
