#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "commands/app_state.h"

namespace orvan::app {

// What a list of command-line arguments, the program first, asks for.
struct LaunchFiles {
    std::vector<std::string> documents;        // as they were given
    std::optional<std::string> print_capture;  // the PDF that the system print dialog made

    // With relative paths counted from the folder that the program was started in: the one that
    // runs already may have another.
    LaunchFiles resolved_in(const std::filesystem::path& folder) const;
};

LaunchFiles read_launch_files(const std::vector<std::string>& arguments);

// Keeps the files of the first launch until the page asks for them.
void queue_launch_files(commands::AppState& state, const LaunchFiles& files);

// Sends an event with its payload as JSON to the page.
using EmitEvent = std::function<void(std::string_view event, const std::string& payload)>;

// Tells the page of the files of a further launch.
void emit_launch_files(const EmitEvent& emit, const LaunchFiles& files);

// The payload of events that bring files.
std::string path_list(const std::vector<std::string>& paths);

}  // namespace orvan::app
