#pragma once

#include <optional>
#include <string>
#include <vector>

#include "finding.h"
#include "pdfobj/document.h"

namespace orvan::redact {

// What hangs from the document as a whole.

// Entries that tell of the document, or a part of it, in the way of its own /Info: the tags can
// have them, the articles, and the pages of other documents that were placed on a page.
std::vector<std::string> information_entries(QPDFObjectHandle dictionary);

HiddenDataFinding find_metadata(const pdfobj::Document& document);

struct Attachment {
    std::string name;
    std::optional<std::uint64_t> size;  // in bytes
};
std::vector<Attachment> list_attachments(const pdfobj::Document& document);
HiddenDataFinding find_attachments(const std::vector<Attachment>& attachments);

HiddenDataFinding find_bookmarks(const pdfobj::Document& document);

// Where one would be: nobody can tell what private data is.
HiddenDataFinding find_search_index(const pdfobj::Document& document,
                                    const std::vector<Attachment>& attachments);

}  // namespace orvan::redact
