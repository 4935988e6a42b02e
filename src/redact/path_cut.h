#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "path_ink.h"

namespace orvan::redact {

// What remains of a path: the operations that paint it, as `painting` ("f", "B*") did, without a
// coordinate under a mark. `to_user` leads back from the page. None for a filled area that is not
// made of upright rectangles, of which nothing may remain.
std::optional<std::string> cut_path(const Path& path, std::string_view painting,
                                    const Matrix& to_user, const Boxes& marks);

}  // namespace orvan::redact
