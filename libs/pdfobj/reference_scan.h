#pragma once

#include <functional>
#include <set>

#include "document.h"

namespace orvan::pdfobj {

// "12 0 R" as it stands in a text, maybe with comments between its parts.
struct WrittenReference {
    std::uint64_t number = 0;
    std::uint16_t generation = 0;
    std::size_t begin = 0, end = 0;  // of the number's digits
    std::size_t last = 0;            // the R
};

// Calls `visit` with all whose R stands between the two places. Chance finds in strings and binary
// data are among them.
void find_references(std::string_view text, std::size_t begin, std::size_t end,
                     const std::function<void(const WrittenReference&)>& visit);

// The numbers of objects that something refers to and the document has not. Chance finds are among
// them.
std::set<std::uint64_t> find_dead_references(const Document& document);

// `highest` is the highest number in use.
FreeNumbers find_free_numbers(const Document& document, std::uint32_t highest);

}  // namespace orvan::pdfobj
