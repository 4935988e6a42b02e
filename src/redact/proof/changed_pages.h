#pragma once

#include <cstddef>
#include <vector>

#include "pdfobj/document.h"

namespace orvan::redact {

// The pages whose letters may stand otherwise than before, as far as the files tell: something that
// they are drawn from, such as a font, is not the same any more. Both have the same pages.
std::vector<std::size_t> pages_with_changes(const pdfobj::Document& before,
                                            const pdfobj::Document& after);

}  // namespace orvan::redact
