#pragma once

#include <vector>

#include "../usage.h"
#include "object_set.h"

namespace orvan::pdfobj {

// Office programs give all pages one list of fonts and pictures. These leave in such lists only
// what is drawn, so that pages that part tell nothing of each other.

// For pages that go elsewhere together: they get lists of their own, and so do the forms and
// patterns that they draw. Answers what they draw with.
Usage keep_only_drawn(const Document& document, const std::vector<QPDFObjectHandle>& pages);

// For pages that stay when others go: takes out of their lists what only the others drew.
void drop_resources_of(const std::vector<QPDFObjectHandle>& removed,
                       const std::vector<QPDFObjectHandle>& kept);

// Viewers show text in Helvetica where the font is gone, or leave it out. From now on the resources
// of such pages and forms say Helvetica.
void replace_lost_fonts(const Document& document, const std::vector<QPDFObjectHandle>& pages);

}  // namespace orvan::pdfobj
