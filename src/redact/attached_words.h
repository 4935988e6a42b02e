#pragma once

#include "compared_words.h"
#include "pdfobj/document.h"

namespace orvan::redact {

// Which of these words the files hold that are attached to the document: texts, office files, PDFs,
// and archives of such. Pictures are not read, as on pages. Throws AppError when one is locked,
// damaged or too large, so that nobody can tell.
Words words_in_attachments(const pdfobj::Document& document, const Words& wanted);

}  // namespace orvan::redact
