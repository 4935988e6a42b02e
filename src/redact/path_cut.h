#pragma once

#include <string>

#include "path_ink.h"

namespace orvan::redact {

// Whether marks cover something of a path that could tell what it shows.
bool is_cut(const Path& path, const Ink& ink, const Boxes& marks);

// What remains of it then: the operations that paint it, without a coordinate under a mark. Parts
// that no mark meets stay as they are written. `to_user` leads back from the page.
std::string cut_path(const Path& path, const Ink& ink, const Matrix& to_user, const Boxes& marks);

}  // namespace orvan::redact
