#pragma once

#include <vector>

#include "page_model.h"
#include "paragraphs.h"
#include "surroundings.h"

namespace orvan::pdf {

// What each of the paragraphs is, in their order. They are all that run one way.
std::vector<TextPlace> tell_places(const std::vector<Paragraph>& paragraphs,
                                   const Surroundings& around);

}  // namespace orvan::pdf
