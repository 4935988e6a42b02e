#pragma once

#include <optional>
#include <string>
#include <vector>

#include "annotation_census.h"
#include "finding.h"

namespace orvan::redact {

// What hangs from the document as a whole.

HiddenDataFinding find_metadata(const pdfobj::Document& document);

struct Attachment {
    std::string name;
    std::optional<std::uint64_t> size;  // in bytes
};
std::vector<Attachment> list_attachments(const pdfobj::Document& document,
                                         const std::vector<ListedAnnotation>& annotations);
HiddenDataFinding find_attachments(const std::vector<Attachment>& attachments);

HiddenDataFinding find_bookmarks(const pdfobj::Document& document);

// Where one would be: nobody can tell what private data is.
HiddenDataFinding find_search_index(const pdfobj::Document& document,
                                    const std::vector<Attachment>& attachments);

}  // namespace orvan::redact
