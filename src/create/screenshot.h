#pragma once

#include <filesystem>
#include <optional>
#include <string>

namespace orvan::create {

// Lets the user pick a part of the screen ("selection") or a window ("window"), however long that
// takes. A temporary PNG file; none when he gave up. Throws AppError.
std::optional<std::filesystem::path> take_screenshot(const std::string& mode);

}  // namespace orvan::create
