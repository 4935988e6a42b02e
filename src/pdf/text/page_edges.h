#pragma once

#include <vector>

#include "page_model.h"
#include "paragraphs.h"
#include "surroundings.h"

namespace orvan::pdf {

// Tells header and footer from the text of the page, and how far down the text may come.
void mark_page_edges(const std::vector<Paragraph>& paragraphs, const Surroundings& around,
                     std::vector<TextPlace>& places);

}  // namespace orvan::pdf
