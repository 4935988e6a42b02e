#pragma once

#include <set>

#include "document.h"

namespace orvan::pdfobj {

// The numbers of the streams that objects are packed in.
std::set<int> object_streams(const Document& document);

// How much a file of this size may pack into them, with its cross-references. Sound ones hold up to
// four times their own size. What is made of it takes a hundred times as much.
constexpr std::size_t most_unpacked_objects(std::size_t file_size) {
    return (std::size_t{2} << 20) + 5 * file_size;
}

// Whether they are made to unfold to more than objects ever take. Whoever writes the document
// anew reads them all, and PDFium keeps what it has read.
bool is_packed_without_end(const Document& document);

}  // namespace orvan::pdfobj
