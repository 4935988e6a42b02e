#pragma once

#include <functional>

#include "engine_document.h"

namespace orvan::pdf {

// The document's objects, to be read: the pages are those of PDFium under the same indexes. Throws
// AppError with the text `failure`. With `is_only_read` nobody may change them, and a Glance at a
// few of their entries takes a fraction of the time.
pdfobj::Document read_objects(EngineDocument& document, const char* failure,
                              bool is_only_read = false);

// The same, in the clear, for whoever has nothing but what PDFium reads. Throws PdfError.
pdfobj::Document read_objects(const PdfiumDocument& document);

// Changes the document's objects outside of PDFium, which then loads the result. `edit` finds the
// same pages under the same indexes. Everything that goes wrong and has no words for the user yet
// ends as an AppError with the text `failure`, with the document as it was. Engine thread only,
// inside a changing request.
void edit_objects(EngineDocument& document, const char* failure,
                  const std::function<void(const pdfobj::Document&)>& edit);

// The same for changes to a few objects: it takes hardly longer in a large document. What they
// remove stays in the document's bytes until it is saved, so nothing that is to be gone for good is
// removed like this. `edit` may be called a second time, for the document as it was. Answers the
// changed objects, to be read.
pdfobj::Document amend_objects(EngineDocument& document, const char* failure,
                               const std::function<void(const pdfobj::Document&)>& edit);

// For an edit that has to look through much of the document: as its second argument it gets the
// objects as they were, or the same ones again. What it reads there is not searched for changes.
pdfobj::Document amend_objects(
    EngineDocument& document, const char* failure,
    const std::function<void(const pdfobj::Document&, const pdfobj::Document&)>& edit);

// What such a change makes of the document, which stays as it is: for whoever looks at the result
// before it counts. Hand the contents to replace() then.
struct AmendedDocument {
    NewContents contents;
    pdfobj::Document objects;  // to be read
};
AmendedDocument amended_document(
    EngineDocument& document, const char* failure,
    const std::function<void(const pdfobj::Document&, const pdfobj::Document&)>& edit);

// Thrown by the edits of an amendment where only reading all of the document anew can put damage
// right.
struct NeedsWholeDocument {};

// The document without what amendments have left in its bytes. Null where the object model would
// lose something on the way. On any thread.
SharedBytes written_anew(const SharedBytes& contents);

// For a file: the same bytes, or the document written anew where some readers would miss objects of
// it for their high numbers, which stay as long as somebody works on it. On any thread.
SharedBytes with_findable_objects(const SharedBytes& contents);

}  // namespace orvan::pdf
