/*
 * Connects the desktop's single-instance service with an ApplicationListener. The constructor
 * registers the identifier, after which runs_already tells whether another copy holds it. The
 * caller then either passes its arguments on with hand_over or stays in run, where GLib's signals
 * reach the listener through the handlers below.
 */
#include "application.h"

#include <gtk/gtk.h>

#include "graphics.h"
#include "language.h"
#include "object.h"

namespace orvan::desktop {

namespace {

int on_command_line(GApplication*, GApplicationCommandLine* command_line,
                    ApplicationListener* listener) {
    int count = 0;
    char** texts = g_application_command_line_get_arguments(command_line, &count);
    // Copied, because the array is freed on the next line.
    const std::vector<std::string> arguments(texts, texts + count);
    g_strfreev(texts);
    const char* folder = g_application_command_line_get_cwd(command_line);
    listener->launched(arguments, folder != nullptr ? folder : "");
    return 0;
}

void on_open(GApplication*, GFile** files, int count, const char*, ApplicationListener* listener) {
    std::vector<std::string> paths;
    for (int i = 0; i < count; ++i) {
        const std::string path = take_text(g_file_get_path(files[i]));
        // A file with no local path is left out, and when none remains the listener hears nothing.
        if (!path.empty()) paths.push_back(path);
    }
    if (!paths.empty()) listener->documents_opened(paths);
}

void on_activate(GApplication*, ApplicationListener* listener) {
    // No arguments come with this signal; the empty text keeps the program's place at the front of
    // the list.
    listener->launched({""}, "");
}

}  // namespace

bool open_display(const std::string& program_name) {
    prepare_languages();
    skip_imitated_graphics();
    g_set_application_name(program_name.c_str());
    // The settings below exist only once there is a display, so the check comes before them.
    if (!gtk_init_check(nullptr, nullptr)) return false;
    // Long documents want a scroll bar that stays. The toolkit's own, which fades in and out over
    // the page, also has the view drawn anew for seconds after every move.
    g_object_set(gtk_settings_get_default(), "gtk-overlay-scrolling", FALSE, nullptr);
    return true;
}

Application::Application(const std::string& identifier) {
    g_set_prgname(identifier.c_str());
    const auto flags = static_cast<GApplicationFlags>(G_APPLICATION_HANDLES_COMMAND_LINE |
                                                      G_APPLICATION_HANDLES_OPEN);
    application_.reset(g_application_new(identifier.c_str(), flags), ObjectRelease{});
    g_application_set_default(application_.get());
    // Without a message bus there is nobody to ask: every start runs for itself.
    g_application_register(application_.get(), nullptr, nullptr);
}

bool Application::runs_already() const {
    // Has an answer only after registration, which the constructor has done.
    return g_application_get_is_remote(application_.get());
}

int Application::hand_over(int argument_count, char** arguments) {
    // Needs no handlers here: in a further start GLib sends the arguments to the running copy and
    // answers what on_command_line returned there.
    return g_application_run(application_.get(), argument_count, arguments);
}

int Application::run(int argument_count, char** arguments, ApplicationListener& listener) {
    GApplication* application = application_.get();
    // The handlers keep the listener's address, so it must live until run returns.
    g_signal_connect(application, "command-line", G_CALLBACK(on_command_line), &listener);
    g_signal_connect(application, "open", G_CALLBACK(on_open), &listener);
    g_signal_connect(application, "activate", G_CALLBACK(on_activate), &listener);
    // GLib ends the loop when nobody holds the application, which would be right after the first
    // command line. This hold is not released, so it takes quit to end it.
    g_application_hold(application);
    return g_application_run(application, argument_count, arguments);
}

void Application::quit() {
    // Finds the application as the default one that the constructor has set, so callers need no
    // object.
    g_application_quit(g_application_get_default());
}

}  // namespace orvan::desktop
