#pragma once

#include <map>
#include <string>
#include <vector>

#include "header_footer_manifest.h"

namespace orvan::stamp_content {

// Pages come, go and move after they were stamped, so that what the manifest says of them gets old.

// By the id of its entry: the pages on which marked texts stand now, in order.
std::map<std::string, std::vector<std::uint16_t>> pages_with_marked_texts(
    const pdfobj::Document& document, const std::vector<HeaderFooterEntry>& entries);

// For a document that has got pages of another: the manifest of what stands on them, so that it can
// be changed and removed there. Of other pages' texts nothing comes along.
void take_header_footers_along(const pdfobj::Document& source, const pdfobj::Document& target);

}  // namespace orvan::stamp_content
