#pragma once

#include <atomic>
#include <filesystem>
#include <string>

namespace orvan::desktop {

// Loads a web page where nobody sees it and prints it into the file, as a PDF; an address that
// leads to a PDF gives that one. The page gets nothing of this program and nothing of the machine.
// False when the flag was set before the end: then there is no file. Not on the window's thread.
// Throws AppError.
bool capture_page(const std::string& address, const std::filesystem::path& output,
                  const std::atomic<bool>& cancelled);

}  // namespace orvan::desktop
