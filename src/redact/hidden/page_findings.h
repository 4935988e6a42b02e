#pragma once

#include <vector>

#include "finding.h"
#include "page_survey.h"

namespace orvan::redact {

// What the contents of pages hold back. The surveys are those of all pages.

// Between one and four findings: not all of it can be removed.
std::vector<HiddenDataFinding> find_hidden_text(const std::vector<PageSurvey>& surveys);

HiddenDataFinding find_hidden_layers(const pdfobj::Document& document);

HiddenDataFinding find_cropped_content(const pdfobj::Document& document,
                                       const std::vector<PageSurvey>& surveys);

// Never looked for; the finding says why.
HiddenDataFinding overlapping_objects();

}  // namespace orvan::redact
