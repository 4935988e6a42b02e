#pragma once

#include <vector>

#include "pdfobj/structure/object_set.h"

namespace orvan::redact {

// Programs keep copies of what they drew besides the pages: pictures of these in the metadata, and
// data in a form of their own that nobody else can search. Takes them away.
void remove_private_copies(const pdfobj::Document& document);

// Office programs keep the whole document in the trailer, in the form in which they edit it.
void remove_unknown_entries(QPDFObjectHandle trailer);

// The streams of private data: below names that no viewer knows.
pdfobj::ObjectSet private_streams(const std::vector<QPDFObjectHandle>& objects);

// By all pages of the document; those that a page writes into its list itself have no number.
pdfobj::ObjectSet listed_annotations(const pdfobj::Document& document);

// Some programs take pages and comments off their lists, but leave them in the file, where a
// bookmark or the structure still leads to them; others keep hidden pages to copy, and drawings
// that show while somebody points at a comment or presses a button. What these draw could be what
// was blacked out, and no mark can be put there.
void remove_unshown_drawings(const pdfobj::Document& document);

}  // namespace orvan::redact
