#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace orvan::redact {

// What the content of a page or form says besides its letters: comments, and descriptions of
// pictures and the like for screen readers. Calls `visit` for each in UTF-8, and leaves those out
// for which it answers anything. None when all of them stay.
std::optional<std::string> changed_notes(
    std::string_view content,
    const std::function<std::optional<std::string>(const std::string&)>& visit);

}  // namespace orvan::redact
