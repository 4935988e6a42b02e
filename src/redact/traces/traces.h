#pragma once

#include <map>
#include <set>

#include "pdfobj/structure/object_set.h"

namespace orvan::redact {

// What still tells of removed content once it is off its pages:
//  - lists of what pages and fields can draw go on naming images, forms and patterns that nothing
//    draws any more, and these their masks and other versions; so does whatever names `taken` ones;
//  - `fonts` list the letters of the text, often in the order in which it first used them.
// Whatever the document shows elsewhere keeps working.
void remove_traces(const pdfobj::Document& document, pdfobj::ObjectSet taken,
                   const pdfobj::ObjectSet& fonts);

// Sequences of content, by the pages or forms that they stand on, as the document's structure
// numbers them.
using StructureNumbers = std::map<pdfobj::ObjectId, std::set<long long>>;

// The structure says in words of its own what content is, for screen readers. Takes out what it
// says of these sequences and annotations, and of whatever holds them.
void silence_structure(const pdfobj::Document& document, const StructureNumbers& numbers,
                       const pdfobj::ObjectSet& annotations = {});

}  // namespace orvan::redact
