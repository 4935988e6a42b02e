#pragma once

#include <string>
#include <vector>

namespace orvan::platform {

// What reaches the program from the desktop, on the main thread.
class ApplicationListener {
  public:
    virtual ~ApplicationListener() = default;
    // The program's own arguments, and later those of every further start of it, each with the
    // folder that it was started in. The program's name comes first.
    virtual void launched(const std::vector<std::string>& arguments, const std::string& folder) = 0;
    // Files that the desktop hands to the program without starting it again.
    virtual void documents_opened(const std::vector<std::string>& paths) = 0;
};

// False when there is no display. Must come before everything that shows something.
bool open_display(const std::string& program_name);

// Runs the event loop until quit_application(). When the program runs already, passes the
// arguments on to it and returns at once. Answers the exit status.
int run_application(const std::string& identifier, int argument_count, char** arguments,
                    ApplicationListener& listener);

void quit_application();

}  // namespace orvan::platform
