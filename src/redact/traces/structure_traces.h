#pragma once

#include <map>
#include <set>

#include "pdfobj/structure/object_set.h"

namespace orvan::redact {

// Sequences of content, by the pages or forms that they stand on, as the document's structure
// numbers them.
using StructureNumbers = std::map<pdfobj::ObjectId, std::set<long long>>;

// The structure says in words of its own what content is, for screen readers. Takes out what it
// says of these sequences and annotations, and of whatever holds them.
void silence_structure(const pdfobj::Document& document, const StructureNumbers& numbers,
                       const pdfobj::ObjectSet& annotations = {});

}  // namespace orvan::redact
