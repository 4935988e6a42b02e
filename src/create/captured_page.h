#pragma once

#include <filesystem>
#include <functional>
#include <optional>

#include "pdf/engine.h"

namespace orvan::create {

// A new document out of what `print` writes to the given file: with the letters that it shows in
// place of whole fonts. None when `print` answers false. Throws AppError.
std::optional<std::filesystem::path> make_page_document(
    pdf::Engine& engine, const std::function<bool(const std::filesystem::path& output)>& print);

}  // namespace orvan::create
