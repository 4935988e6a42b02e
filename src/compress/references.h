#pragma once

#include <functional>
#include <vector>

#include "pdfobj/document.h"

namespace orvan::compress {

// Makes equal streams one: each reference to a copy leads to the first of them from then on.
// Appearances of annotations stay apart, since programs rewrite them in place.
void merge_equal_streams(const std::vector<QPDFObjectHandle>& objects);

}  // namespace orvan::compress
