/*
 * Runs the program as a GApplication and turns its signals into calls of an ApplicationListener. A
 * start comes in as "command-line", files from the desktop as "open", and "activate" counts as a
 * start without arguments. The signals carry a bare pointer to the listener, so it has to live
 * until run_application() returns. quit_application() reaches the running application through the
 * process default that run_application() sets.
 */
#include "application.h"

#include <gtk/gtk.h>

#include "object.h"

namespace orvan::platform {

namespace {

int on_command_line(GApplication*, GApplicationCommandLine* command_line,
                    ApplicationListener* listener) {
    int count = 0;
    char** texts = g_application_command_line_get_arguments(command_line, &count);
    const std::vector<std::string> arguments(texts, texts + count);
    g_strfreev(texts);
    const char* folder = g_application_command_line_get_cwd(command_line);
    listener->launched(arguments, folder != nullptr ? folder : "");
    return 0;
}

void on_open(GApplication*, GFile** files, int count, const char*, ApplicationListener* listener) {
    std::vector<std::string> paths;
    for (int i = 0; i < count; ++i) {
        // A file with an empty path is left out: two files of which one has none give a list of
        // one, and with none left the listener isn't called.
        const std::string path = take_text(g_file_get_path(files[i]));
        if (!path.empty()) paths.push_back(path);
    }
    if (!paths.empty()) listener->documents_opened(paths);
}

void on_activate(GApplication*, ApplicationListener* listener) {
    // The empty text stands where the program's name would be, as launched() has that first.
    listener->launched({""}, "");
}

}  // namespace

bool open_display(const std::string& program_name) {
    g_set_application_name(program_name.c_str());
    return gtk_init_check(nullptr, nullptr);
}

int run_application(const std::string& identifier, int argument_count, char** arguments,
                    ApplicationListener& listener) {
    g_set_prgname(identifier.c_str());
    const auto flags = static_cast<GApplicationFlags>(G_APPLICATION_HANDLES_COMMAND_LINE |
                                                      G_APPLICATION_HANDLES_OPEN);
    const Object<GApplication> application(g_application_new(identifier.c_str(), flags));
    g_application_set_default(application.get());
    g_signal_connect(application.get(), "command-line", G_CALLBACK(on_command_line), &listener);
    g_signal_connect(application.get(), "open", G_CALLBACK(on_open), &listener);
    g_signal_connect(application.get(), "activate", G_CALLBACK(on_activate), &listener);
    // Without this hold the loop would end once the first start is handled, as nothing here
    // registers a window with the application. It isn't released, so quit_application() is what
    // ends the loop.
    g_application_hold(application.get());
    return g_application_run(application.get(), argument_count, arguments);
}

void quit_application() {
    g_application_quit(g_application_get_default());
}

}  // namespace orvan::platform
