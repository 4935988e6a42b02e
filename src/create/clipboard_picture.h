#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "base/bytes.h"

namespace orvan::create {

// Both take the file of the copied picture, or none when something else was copied. Throw AppError.

// A small PNG as a data address, which is how the page shows it.
std::optional<std::string> clipboard_image_preview(const std::optional<Bytes>& picture);

std::filesystem::path clipboard_image_to_pdf(const std::optional<Bytes>& picture);

}  // namespace orvan::create
