#pragma once

#include <set>

#include "../document.h"

namespace orvan::pdfobj {

using ObjectSet = std::set<ObjectId>;

}  // namespace orvan::pdfobj
