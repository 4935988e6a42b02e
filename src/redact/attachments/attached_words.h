#pragma once

#include <string>
#include <vector>

#include "pdfobj/document.h"
#include "redact/words/compared_words.h"

namespace orvan::redact {

// What the files say that are attached to the document: texts, e-mails, office files, PDFs, and
// archives of such.
struct AttachedWords {
    Words found;  // of those that were looked for
    // By name: files that are locked, damaged or too large to be read.
    std::vector<std::string> closed;
    // Files in which words may stand that nobody can search for: pictures, recordings, and what
    // only its own program knows.
    std::vector<std::string> unsearched;
};

AttachedWords read_attachments(const pdfobj::Document& document, const Words& wanted);

}  // namespace orvan::redact
