/*
 * Sorts command-line arguments into documents and a print capture, and passes them on in one of
 * two ways: into the pending lists of the state, or as events with a JSON payload. resolved_in()
 * gives a copy with full paths, so the files as they were read stay unchanged.
 */
#include "launch.h"

#include "base/json_writer.h"
#include "base/path_text.h"

namespace orvan::app {

namespace fs = std::filesystem;

namespace {

constexpr std::string_view print_capture_marker = "--from-print";

// One file, one path: the page tells by it whether the file is open already.
std::string full_path(const fs::path& folder, const std::string& path) {
    // An absolute path replaces the folder here; a relative one is appended to it.
    const fs::path full = folder / path;
    // This works on the text alone: "/home/x/../a.pdf" becomes "/home/a.pdf" without a look at the
    // disk.
    const fs::path shorter = full.lexically_normal();
    std::error_code error;  // ".." behind a link leads elsewhere
    // If the file cannot be found, the comparison gives false and the longer path stays.
    return fs::equivalent(full, shorter, error) ? shorter : full;
}

}  // namespace

LaunchFiles read_launch_files(const std::vector<std::string>& arguments) {
    LaunchFiles files;
    bool capture_found = false;
    for (std::size_t i = 1; i < arguments.size(); ++i) {
        const std::string& argument = arguments[i];
        if (argument == print_capture_marker) {
            // The marker uses up the next argument even when that is not taken, so the path after
            // a second marker does not end up among the documents.
            ++i;
            // Only the first marker counts, even if no path follows it.
            if (!capture_found && i < arguments.size() && !arguments[i].empty()) {
                files.print_capture = arguments[i];
            }
            capture_found = true;
        } else if (!argument.empty() && !argument.starts_with('-')) {
            // Other arguments with a leading dash are skipped, so a file named "-a.pdf" has to be
            // given as "./-a.pdf".
            files.documents.push_back(argument);
        }
    }
    return files;
}

void queue_launch_files(commands::AppState& state, const LaunchFiles& files) {
    state.pending_open.with([&](std::vector<std::string>& pending) {
        pending.insert(pending.end(), files.documents.begin(), files.documents.end());
    });
    if (!files.print_capture) return;
    state.pending_print_capture.with(
        [&](std::vector<std::string>& pending) { pending.push_back(*files.print_capture); });
}

LaunchFiles LaunchFiles::resolved_in(const fs::path& folder) const {
    LaunchFiles resolved = *this;
    for (std::string& path : resolved.documents)
        path = full_path(folder, path);
    if (print_capture) resolved.print_capture = full_path(folder, *print_capture);
    return resolved;
}

void emit_launch_files(const EmitEvent& emit, const LaunchFiles& files) {
    if (!files.documents.empty()) emit("open-file", path_list(files.documents));
    if (!files.print_capture) return;
    JsonWriter path;
    // The capture travels as a single JSON string, while documents travel as an array.
    emit("print-capture", path.value(text_of_path(*files.print_capture)).text());
}

std::string path_list(const std::vector<std::string>& paths) {
    JsonWriter list;
    list.begin_array();
    for (const std::string& path : paths)
        list.value(text_of_path(path));
    return list.end_array().text();
}

}  // namespace orvan::app
