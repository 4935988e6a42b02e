#pragma once

#include <filesystem>
#include <string>

namespace orvan::office {

// Unpacks the archive of an engine (tar, gzip), whose digest has been checked, into the folder of
// its version, and has the marker name that one. A folder of the same version is replaced once the
// new one is complete. Throws AppError.
void unpack_component(const std::filesystem::path& engine_folder,
                      const std::filesystem::path& archive, const std::string& version);

}  // namespace orvan::office
