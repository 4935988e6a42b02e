/*
 * Lists and replaces a document's bookmarks by passing its PDF objects to pdfobj, which reads or
 * writes the outline; the texts given along are for failures.
 */
#include "bookmarks.h"

#include "pdf/object_edit.h"

namespace orvan::bookmarks {

std::vector<pdfobj::BookmarkNode> list_bookmarks(pdf::EngineDocument& document) {
    return pdfobj::read_outline(pdf::read_objects(document, "Could not read the document."));
}

void set_bookmarks(pdf::EngineDocument& document, const std::vector<pdfobj::BookmarkNode>& nodes) {
    pdf::amend_objects(
        document, "Could not serialize the document.",
        [&](const pdfobj::Document& objects) { pdfobj::write_outline(objects, nodes); });
}

}  // namespace orvan::bookmarks
