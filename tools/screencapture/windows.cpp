/*
 * Asks the X server for the direct children of the root window and turns those that can be seen
 * into rectangles in GDK units.
 */
#include "windows.h"

#include <X11/Xlib.h>
#include <gdk/gdkx.h>

namespace screencapture {

std::vector<GdkRectangle> visible_windows() {
    GdkDisplay* const display = gdk_display_get_default();
    Display* const server = GDK_DISPLAY_XDISPLAY(display);
    const int scale = gdk_window_get_scale_factor(gdk_get_default_root_window());
    Window root = 0;
    Window parent = 0;
    Window* children = nullptr;
    unsigned int count = 0;
    std::vector<GdkRectangle> found;
    gdk_x11_display_error_trap_push(display);  // a window may go while it is looked at
    XQueryTree(server, gdk_x11_get_default_root_xwindow(), &root, &parent, &children, &count);
    // The server lists the windows from the bottom up, so they are read backwards. The test comes
    // before the decrement, which keeps the unsigned index from wrapping, also for a count of 0.
    for (unsigned int i = count; i-- > 0;) {
        XWindowAttributes window{};
        if (!XGetWindowAttributes(server, children[i], &window)) continue;
        // Leaves out windows that are not shown and those that only take input and have no
        // picture.
        if (window.map_state != IsViewable || window.c_class != InputOutput) continue;
        // X gives the size without the border, which lies on both sides: 100 wide with a border of
        // 1 at scale 2 makes 51.
        const int border = 2 * window.border_width;
        found.push_back({window.x / scale, window.y / scale, (window.width + border) / scale,
                         (window.height + border) / scale});
    }
    if (children != nullptr) XFree(children);
    gdk_x11_display_error_trap_pop_ignored(display);
    return found;
}

}  // namespace screencapture
