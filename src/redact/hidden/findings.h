#pragma once

#include <optional>
#include <string>
#include <vector>

#include "annotation_census.h"
#include "finding.h"
#include "page_survey.h"

namespace orvan::redact {

// The rows of the report, each by what it is about. `surveys` are those of all pages.

// Entries that tell of the document, or a part of it, in the way of its own /Info: the tags can
// have them, the articles, and the pages of other documents that were placed on a page.
std::vector<std::string> information_entries(QPDFObjectHandle dictionary);
HiddenDataFinding find_metadata(const pdfobj::Document& document);

HiddenDataFinding find_attachments(const pdfobj::Document& document);
HiddenDataFinding find_bookmarks(const pdfobj::Document& document);
// Where one would be: nobody can tell what private data is.
HiddenDataFinding find_search_index(const pdfobj::Document& document);

HiddenDataFinding find_comments(const std::vector<ListedAnnotation>& annotations);
HiddenDataFinding find_form_fields(const pdfobj::Document& document,
                                   const std::vector<ListedAnnotation>& annotations);

// Between one and four findings: not all of it can be removed.
std::vector<HiddenDataFinding> find_hidden_text(const std::vector<PageSurvey>& surveys);
HiddenDataFinding find_hidden_layers(const pdfobj::Document& document);
HiddenDataFinding find_cropped_content(const pdfobj::Document& document,
                                       const std::vector<PageSurvey>& surveys);

// What documents do when they are touched.
HiddenDataFinding find_links_and_actions(const pdfobj::Document& document,
                                         const std::vector<ListedAnnotation>& annotations);

// Never looked for; the finding says why.
HiddenDataFinding overlapping_objects();

// What the document says of its pictures, abbreviations and the like to those who have it read out.
std::optional<HiddenDataFinding> find_descriptions(const pdfobj::Document& document);
void remove_descriptions(const pdfobj::Document& document);

}  // namespace orvan::redact
