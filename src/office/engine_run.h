#pragma once

#include <atomic>
#include <chrono>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "base/process.h"

namespace orvan::office {

// The address of a folder as the engine takes it, "file:///tmp/a%20b/"; none when the path is not
// absolute.
std::optional<std::string> engine_profile_url(const std::filesystem::path& folder);

// Runs the engine with a user profile of its own, made for this one run, in a folder whose name
// begins with `profile_name`. In it documents fetch nothing: neither from the network, which would
// tell their sender who reads them, nor from the user's disk. Nothing of the run remains, however
// it ends. Throws ProcessError; AppError when there can be no profile.
ProcessOutput run_engine(const std::filesystem::path& program,
                         const std::vector<std::string>& arguments, const std::string& profile_name,
                         std::chrono::seconds limit, const std::atomic<bool>* cancelled = nullptr);

// What the engine has last complained of; none when it said nothing.
std::optional<std::string> last_complaint(const std::string& stderr_text);

}  // namespace orvan::office
