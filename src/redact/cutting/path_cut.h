#pragma once

#include <string>

#include "path_ink.h"

namespace orvan::redact {

// Whether marks cover something of a path that could tell what it shows.
bool is_cut(const Path& path, const Ink& ink, const Boxes& marks);

// What remains of it then: the operations that paint it, without a coordinate under a mark. Parts
// that no mark meets stay as they are written. `to_user` leads back from the page.
std::string cut_path(const Path& path, const Ink& ink, const Matrix& to_user, const Boxes& marks);

// The path without the parts that lie outside of a box as a whole; none when it has no such part.
// `painting` is the operation that paints it.
std::optional<std::string> parts_within(const Path& path, const Ink& ink, const Matrix& to_user,
                                        const Rect& box, std::string_view painting);

}  // namespace orvan::redact
