/*
 * Runs an outside capture program that writes into a fresh temporary PNG path, and answers that
 * path. An unsuccessful run or a missing file counts as no picture, while a ProcessError becomes
 * an AppError.
 */
#include "screenshot.h"

#include "base/app_error.h"
#include "base/process.h"
#include "base/program_location.h"
#include "temp_files.h"

namespace orvan::create {

namespace fs = std::filesystem;

namespace {

// One that the system brings, else our own beside this program.
std::string capture_program() {
    constexpr const char* name = "screencapture";
    if (find_on_search_path(name)) return name;
    std::error_code error;
    const fs::path own = fs::read_symlink("/proc/self/exe", error).parent_path() / name;
    return is_file(own) ? own.string() : name;
}

}  // namespace

std::optional<fs::path> take_screenshot(const std::string& mode) {
    if (mode != "selection" && mode != "window") throw AppError("Unknown capture mode.");
    const fs::path output = temp_create_path("png");
    std::vector<std::string> arguments{"-i", output.string()};
    // Goes between the two others, giving "-i", "-W" and then the output path, which has to stay
    // last.
    if (mode == "window") arguments.insert(arguments.begin() + 1, "-W");
    try {
        const bool is_done = run_process(capture_program(), arguments, no_time_limit).success;
        // Success alone is not enough: the file must be there as well.
        if (is_done && fs::exists(output)) return output;
    } catch (const ProcessError& error) {
        throw AppError(std::string("File error: ") + error.what());
    }
    std::error_code error;
    // With an error code given, remove does not throw, and a file that was never written is no
    // error.
    fs::remove(output, error);  // what a program may have left that failed
    return std::nullopt;
}

}  // namespace orvan::create
