#include "run_app.h"

#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <filesystem>
#include <iostream>
#include <thread>

#include "base/system_text.h"
#include "base/work_folder.h"
#include "desktop/application.h"
#include "identity.h"
#include "open_program.h"

namespace orvan::app {

namespace {

// In this same process: its end has freed the place of the one running copy. Returns only on
// failure.
void start_anew(const std::string& program, const std::vector<std::string>& files) {
    std::vector<char*> arguments{const_cast<char*>(program.c_str())};
    for (const std::string& file : files)
        arguments.push_back(const_cast<char*>(file.c_str()));
    arguments.push_back(nullptr);
    ::execv(program.c_str(), arguments.data());
    std::cerr << "OrvanPDF cannot start anew: " << system_text(errno) << '\n';
}

}  // namespace

int run_app(int argument_count, char** arguments, const RunOptions& options) {
    if (!desktop::open_display(std::string(program_name))) {
        std::cerr << "OrvanPDF is a program with a window, and there is no display to show it on.\n"
                     "Start it from a desktop session, or set DISPLAY.\n";
        return 1;
    }
    desktop::Application application{std::string(program_identifier)};
    if (application.runs_already()) return application.hand_over(argument_count, arguments);

    // Read now: once an update has replaced the file, the system no longer knows its path.
    std::error_code unknown;
    const std::string executable = std::filesystem::read_symlink("/proc/self/exe", unknown);

    std::thread(clear_leftovers).detach();

    OpenProgram program(options.automation);
    const int status = application.run(argument_count, arguments, program);
    program.close_window();
    if (program.restart_files()) start_anew(executable, *program.restart_files());
    // Commands may still be at work, for minutes even. Nobody waits for them any more.
    std::_Exit(status);
}

}  // namespace orvan::app
