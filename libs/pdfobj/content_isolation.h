#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace orvan::pdfobj {

// Cuts the content so that what is painted by the operations at the given positions
// (Operation::begin) stands in streams of its own: a path with its painting operator, a text
// object, an image, form or shading. The page looks the same. An isolated stream can be rewritten
// or dropped without a loss to the others: it keeps its graphics state to itself, and what it set
// for the rest of the page is set again behind it. Text that clips what follows stays where it is.
std::vector<std::string> isolate_operations(std::string_view content,
                                            const std::vector<std::size_t>& positions);

}  // namespace orvan::pdfobj
