#include "run_app.h"

#include <cstdlib>
#include <iostream>

#include "identity.h"
#include "open_program.h"
#include "platform/application.h"

namespace orvan::app {

int run_app(int argument_count, char** arguments, const RunOptions& options) {
    if (!platform::open_display(std::string(program_name))) {
        std::cerr << "OrvanPDF is a program with a window, and there is no display to show it on.\n"
                     "Start it from a desktop session, or set DISPLAY.\n";
        return 1;
    }
    platform::Application application{std::string(program_identifier)};
    if (application.runs_already()) return application.hand_over(argument_count, arguments);

    OpenProgram program(options.automation);
    const int status = application.run(argument_count, arguments, program);
    program.close_window();
    // Commands may still be at work, for minutes even. Nobody waits for them any more.
    std::_Exit(status);
}

}  // namespace orvan::app
