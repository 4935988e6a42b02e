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

}  // namespace orvan::redact
