#pragma once

#include <functional>
#include <optional>
#include <string>

#include "pdfobj/document.h"

namespace orvan::redact {

// Where a document holds text besides the contents of its pages.
enum class TextPlace : std::uint8_t {
    Shown,  // typed on pages and in form fields, where people see them
    Said,  // comments, titles, bookmarks, descriptions, names, addresses of links, texts in scripts
};

// Calls `visit` for every such text, in UTF-8, and puts in its place what it answers, if anything.
// Attached files are left out (attached_words.h).
void visit_texts(
    const pdfobj::Document& document,
    const std::function<std::optional<std::string>(TextPlace, const std::string&)>& visit);

}  // namespace orvan::redact
