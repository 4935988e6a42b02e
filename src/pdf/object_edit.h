#pragma once

#include <functional>

#include "engine_document.h"
#include "pdfobj/document.h"

namespace orvan::pdf {

// The document's objects, to be read: the pages are those of PDFium under the same indexes. Throws
// AppError with the text `failure`.
pdfobj::Document read_objects(EngineDocument& document, const char* failure);

// Changes the document's objects outside of PDFium, which then loads the result. `edit` finds the
// same pages under the same indexes. Everything that goes wrong and has no words for the user yet
// ends as an AppError with the text `failure`, with the document as it was. Engine thread only,
// inside a changing request.
void edit_objects(EngineDocument& document, const char* failure,
                  const std::function<void(const pdfobj::Document&)>& edit);

// The same in steps, for changes that take long: the objects can be edited on any thread while the
// engine serves others. Hand the result to replace() if the document still has the same version().
pdfobj::Document objects_to_edit(EngineDocument& document, const char* failure);
SharedBytes edited_bytes(const pdfobj::Document& objects, const char* failure,
                         const std::function<void(const pdfobj::Document&)>& edit);

}  // namespace orvan::pdf
