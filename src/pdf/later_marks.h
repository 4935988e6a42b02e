#pragma once

#include "morvel/changes/page_pictures.h"

namespace orvan::pdf {

// Leaves nothing on the page but what the later annotations mark, and the boxes that morvel's
// MarkColour tells.
void show_only_marks(const pdfobj::Document& document, QPDFObjectHandle page,
                     std::span<const morvel::LaterLook> later);

}  // namespace orvan::pdf
