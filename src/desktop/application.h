#pragma once

#include <memory>
#include <string>
#include <vector>

typedef struct _GApplication GApplication;

namespace orvan::desktop {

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

// The program's one running copy on this desktop, or a further start of it.
class Application {
  public:
    explicit Application(const std::string& identifier);

    bool runs_already() const;

    // Passes the arguments on to the running copy. Answers the exit status.
    int hand_over(int argument_count, char** arguments);

    // Runs the event loop until quit(). Answers the exit status.
    int run(int argument_count, char** arguments, ApplicationListener& listener);

    static void quit();

  private:
    std::shared_ptr<GApplication> application_;
};

}  // namespace orvan::desktop
