#include "run_app.h"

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
    OpenProgram program(options.automation);
    return platform::run_application(std::string(program_identifier), argument_count, arguments,
                                     program);
}

}  // namespace orvan::app
