#include "graphics.h"

#include <cstdlib>
#include <filesystem>

namespace orvan::desktop {

bool has_graphics_hardware() {
    std::error_code error;
    for (const auto& device : std::filesystem::directory_iterator("/dev/dri", error)) {
        if (device.path().filename().string().starts_with("render")) return true;
    }
    return false;
}

void skip_imitated_graphics() {
    if (has_graphics_hardware()) return;
    constexpr int keep_what_is_set = 0;
    ::setenv("GDK_GL", "disable", keep_what_is_set);
    ::setenv("WEBKIT_DISABLE_DMABUF_RENDERER", "1", keep_what_is_set);
    // Not WEBKIT_WEB_RENDER_DEVICE_FILE as well: with a device named, the page never learns that
    // the desktop is dark.
}

}  // namespace orvan::desktop
