#pragma once

#include <functional>
#include <optional>
#include <string>

#include "pdfobj/document.h"

namespace orvan::redact {

// Where a document holds text besides the contents of its pages.
enum class TextPlace : std::uint8_t {
    Shown,       // comments and form fields, which people see
    Said,        // titles, bookmarks, descriptions, names of layers, texts in scripts
    Attachment,  // a file within the file
};

// Calls `visit` for every such text, in UTF-8, and puts in its place what it answers, if anything.
// Names that hold the document together are left out, and so are those of the programs that made
// it.
void visit_texts(
    const pdfobj::Document& document,
    const std::function<std::optional<std::string>(TextPlace, const std::string&)>& visit);

}  // namespace orvan::redact
