#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "text_cut.h"

namespace orvan::redact {

// A part of a path, from where it is moved to until the next one begins.
struct Subpath {
    std::vector<Point> points;  // on the page; those that steer curves as well
    bool is_closed = false;
    bool has_curves = false;
    std::string_view text;  // as written
};
using Path = std::vector<Subpath>;

Rect bounds_of(const Subpath& subpath);
bool overlaps(const Path& path, const Boxes& marks);

// What remains of a path that consists of upright rectangles and lines, without a coordinate under
// a mark: the operations that paint it, as `painting` ("f", "B*") did. `to_user` leads back from
// the page. None for every other path, of which nothing may remain.
std::optional<std::string> cut_path(const Path& path, std::string_view painting,
                                    const Matrix& to_user, const Boxes& marks);

}  // namespace orvan::redact
