// Lets the user pick a part of the screen, and writes it as a PNG:
//
//   screencapture -i [-W] FILE
//
// With -W he picks a window. If he gives up, there is no file and that is no failure.

#include <gtk/gtk.h>
#include <sys/stat.h>

#include <cstdio>
#include <cstdlib>
#include <string_view>

#include "frozen_screen.h"
#include "portal.h"

int main(int argument_count, char** arguments) {
    bool picks_window = false;
    const char* output = nullptr;
    for (int i = 1; i < argument_count; ++i) {
        const std::string_view argument = arguments[i];
        if (argument == "-W") {
            picks_window = true;
        } else if (argument != "-i") {
            output = arguments[i];
        }
    }
    if (output == nullptr) {
        std::fputs("usage: screencapture -i [-W] FILE\n", stderr);
        return 2;
    }
    ::umask(077);  // nobody else need see it
    // There, no program may look at the screen itself.
    if (std::getenv("WAYLAND_DISPLAY") != nullptr) return screencapture::ask_desktop(output) ? 0 : 1;
    if (!gtk_init_check(nullptr, nullptr)) {
        std::fputs("There is no screen.\n", stderr);
        return 1;
    }
    return screencapture::capture(picks_window, output) ? 0 : 1;
}
