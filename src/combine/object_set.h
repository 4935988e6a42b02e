#pragma once

#include <set>

#include "pdfobj/document.h"

namespace orvan::combine {

using ObjectSet = std::set<pdfobj::ObjectId>;

}  // namespace orvan::combine
