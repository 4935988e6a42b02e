#pragma once

#include <vector>

#include "edited_page.h"

namespace orvan::edit {

// Where people fill the page in.
std::vector<Rect> fields_on(const EditedPage& page);

// Whether the page is a printed form: then its lines stay where they are, as what people fill in
// stands beside them, or below. It has more fields than paragraphs.
bool is_form(const EditedPage& page);

}  // namespace orvan::edit
