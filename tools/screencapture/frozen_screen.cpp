/*
 * Takes a picture of the whole screen, shows it in a window that covers the screen, and lets the
 * user choose on that still picture. The event handlers share one Screen, which lives in capture:
 * mouse events set the start and the chosen rectangle, on_draw paints them, and end leaves the
 * main loop. Afterwards the chosen rectangle alone tells the result: empty means that the user
 * gave up, anything else is cut from the picture and saved. Positions are in GDK units until
 * write_chosen turns them into pixels of the picture.
 */
#include "frozen_screen.h"

#include <gtk/gtk.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <optional>
#include <vector>

#include "windows.h"

namespace screencapture {

namespace {

// A window that was just minimised takes a moment to leave the screen.
constexpr gulong fading_us = 400'000;
constexpr int smallest_area = 4;  // a click that slipped is none

// The handlers get a pointer to this, so it must outlive the view. The picture is a reference that
// capture releases at its end.
struct Screen {
    GdkPixbuf* picture = nullptr;
    GdkRectangle size{};
    std::vector<GdkRectangle> windows;  // empty: an area is dragged
    bool picks_window = false;
    std::optional<GdkPoint> start;  // of the area, while it is dragged
    // In GDK units. A width or height of 0 means that nothing is chosen.
    GdkRectangle chosen{};
    bool is_done = false;
};

// Pixels of the picture for one GDK unit: a picture 3840 wide of a screen 1920 wide gives 2.
double picture_scale(const Screen& screen) {
    return double(gdk_pixbuf_get_width(screen.picture)) / screen.size.width;
}

gboolean on_draw(GtkWidget*, cairo_t* canvas, gpointer data) {
    const Screen& screen = *static_cast<Screen*>(data);
    // The picture is drawn smaller by its own scale, so one of scale 2 is painted at 0.5 and
    // covers the view exactly. Save and restore keep this from the shade and the frame, which are
    // in GDK units.
    const double scale = 1 / picture_scale(screen);
    cairo_save(canvas);
    cairo_scale(canvas, scale, scale);
    gdk_cairo_set_source_pixbuf(canvas, screen.picture, 0, 0);
    cairo_paint(canvas);
    cairo_restore(canvas);

    // All but what was chosen lies in the shade.
    cairo_set_fill_rule(canvas, CAIRO_FILL_RULE_EVEN_ODD);
    // With the even-odd rule, what lies in both rectangles counts as outside and stays bright. The
    // default rule would darken the chosen area as well. While nothing is chosen, the whole screen
    // is shaded.
    gdk_cairo_rectangle(canvas, &screen.size);
    gdk_cairo_rectangle(canvas, &screen.chosen);
    cairo_set_source_rgba(canvas, 0, 0, 0, 0.35);
    cairo_fill(canvas);
    if (screen.chosen.width > 0 && screen.chosen.height > 0) {
        gdk_cairo_rectangle(canvas, &screen.chosen);
        cairo_set_source_rgb(canvas, 0.24, 0.38, 0.84);
        cairo_set_line_width(canvas, 2);
        cairo_stroke(canvas);
    }
    return TRUE;
}

// The windows are sorted with the topmost first, so the first hit is the one the user sees at that
// point. It is cut to the screen, because the picture has no pixels beyond it. Where there is no
// window, the whole screen is chosen.
GdkRectangle window_at(const Screen& screen, int x, int y) {
    for (const GdkRectangle& window : screen.windows) {
        const bool is_inside = x >= window.x && x < window.x + window.width && y >= window.y &&
                               y < window.y + window.height;
        GdkRectangle visible{};
        if (is_inside && gdk_rectangle_intersect(&window, &screen.size, &visible)) return visible;
    }
    return screen.size;
}

void choose(Screen& screen, double at_x, double at_y) {
    // The full width is allowed, not just the last pixel's position, so that a drag to the right
    // edge includes the last column.
    const int x = std::clamp(int(std::lround(at_x)), 0, screen.size.width);
    const int y = std::clamp(int(std::lround(at_y)), 0, screen.size.height);
    if (screen.picks_window) {
        screen.chosen = window_at(screen, x, y);
    } else if (screen.start) {
        // The drag may go in any direction: from 300, 200 to 100, 250 gives the corner 100, 200
        // and the size 200 by 50.
        screen.chosen = {std::min(x, screen.start->x), std::min(y, screen.start->y),
                         std::abs(x - screen.start->x), std::abs(y - screen.start->y)};
    }
}

gboolean on_motion(GtkWidget* view, GdkEventMotion* event, gpointer data) {
    // Root coordinates fit here because the view stands at 0, 0. Until a button is pressed, this
    // changes nothing when an area is to be dragged, but already marks the window under the
    // pointer.
    choose(*static_cast<Screen*>(data), event->x_root, event->y_root);
    gtk_widget_queue_draw(view);
    return TRUE;
}

void end(Screen& screen) {
    screen.is_done = true;
    gtk_main_quit();
}

gboolean on_press(GtkWidget*, GdkEventButton* event, gpointer data) {
    Screen& screen = *static_cast<Screen*>(data);
    if (event->button != GDK_BUTTON_PRIMARY) {
        // Any other button gives up, even during a drag, so what was marked so far must go or
        // capture would write it.
        screen.chosen = {};
        end(screen);
    } else {
        screen.start = {int(std::lround(event->x_root)), int(std::lround(event->y_root))};
    }
    return TRUE;
}

gboolean on_release(GtkWidget* view, GdkEventButton* event, gpointer data) {
    Screen& screen = *static_cast<Screen*>(data);
    // A release counts only after a press that the view has seen; the button may have been down
    // before it appeared. Once the choice has ended, a late release must not choose again.
    if (event->button != GDK_BUTTON_PRIMARY || !screen.start || screen.is_done) return TRUE;
    choose(screen, event->x_root, event->y_root);
    screen.start.reset();
    // The shorter side decides: 200 by 3 is dropped, and the user can try again.
    if (std::min(screen.chosen.width, screen.chosen.height) >= smallest_area) {
        end(screen);
    } else {
        screen.chosen = {};
        gtk_widget_queue_draw(view);
    }
    return TRUE;
}

gboolean on_key(GtkWidget*, GdkEventKey* event, gpointer data) {
    Screen& screen = *static_cast<Screen*>(data);
    if (event->keyval != GDK_KEY_Escape) return TRUE;
    // Moving the mouse may already have marked something, which capture would otherwise save.
    screen.chosen = {};
    end(screen);
    return TRUE;
}

// Mouse and keys all go to the view. Another program, such as a menu that is closing, may hold them.
bool seize_input(GtkWidget* view) {
    GdkSeat* const seat = gdk_display_get_default_seat(gdk_display_get_default());
    GdkCursor* const cross =
        gdk_cursor_new_from_name(gdk_display_get_default(), "crosshair");
    GdkGrabStatus status = GDK_GRAB_FAILED;
    // Waits only between attempts, so 20 of them take up to 19 times 50 ms, a little under a
    // second.
    for (int attempt = 0; attempt < 20 && status != GDK_GRAB_SUCCESS; ++attempt) {
        if (attempt > 0) g_usleep(50'000);
        // FALSE has all events reported to the view, even those over other windows of this
        // program.
        status = gdk_seat_grab(seat, gtk_widget_get_window(view), GDK_SEAT_CAPABILITY_ALL, FALSE,
                               cross, nullptr, nullptr, nullptr);
    }
    if (cross != nullptr) g_object_unref(cross);
    return status == GDK_GRAB_SUCCESS;
}

GtkWidget* make_view(Screen& screen) {
    // A popup is not handled by the window manager: it gets no frame and stays where it is put. It
    // does not get the keyboard by itself either, which is why seize_input is needed.
    GtkWidget* const view = gtk_window_new(GTK_WINDOW_POPUP);
    gtk_widget_set_app_paintable(view, TRUE);
    gtk_widget_add_events(view, GDK_BUTTON_PRESS_MASK | GDK_BUTTON_RELEASE_MASK |
                                    GDK_POINTER_MOTION_MASK | GDK_KEY_PRESS_MASK);
    gtk_window_resize(GTK_WINDOW(view), screen.size.width, screen.size.height);
    gtk_window_move(GTK_WINDOW(view), 0, 0);
    g_signal_connect(view, "draw", G_CALLBACK(on_draw), &screen);
    g_signal_connect(view, "motion-notify-event", G_CALLBACK(on_motion), &screen);
    g_signal_connect(view, "button-press-event", G_CALLBACK(on_press), &screen);
    g_signal_connect(view, "button-release-event", G_CALLBACK(on_release), &screen);
    g_signal_connect(view, "key-press-event", G_CALLBACK(on_key), &screen);
    return view;
}

bool write_chosen(const Screen& screen, const char* output) {
    const double scale = picture_scale(screen);
    const auto in_picture = [scale](int length) { return int(std::lround(length * scale)); };
    const GdkRectangle& area = screen.chosen;
    // This part shares its pixels with the picture instead of copying them. At scale 2, an area at
    // 100 with width 50 starts at pixel 200 and is 100 wide.
    GdkPixbuf* const part =
        gdk_pixbuf_new_subpixbuf(screen.picture, in_picture(area.x), in_picture(area.y),
                                 in_picture(area.width), in_picture(area.height));
    GError* error = nullptr;
    const bool is_written = gdk_pixbuf_save(part, output, "png", &error, nullptr);
    g_object_unref(part);
    if (is_written) return true;
    std::fprintf(stderr, "%s\n", error->message);
    g_error_free(error);
    // A failed save may leave half a picture behind.
    std::remove(output);
    return false;
}

}  // namespace

bool capture(bool picks_window, const char* output) {
    g_usleep(fading_us);
    GdkWindow* const root = gdk_get_default_root_window();
    Screen screen;
    screen.size = {0, 0, gdk_window_get_width(root), gdk_window_get_height(root)};
    // Taken before the view is shown, which would otherwise be in the picture itself.
    screen.picture = gdk_pixbuf_get_from_window(root, 0, 0, screen.size.width, screen.size.height);
    if (screen.picture == nullptr) return false;
    screen.picks_window = picks_window;
    // Also listed before the view is shown: being the topmost window, it would be found at every
    // point.
    if (picks_window) screen.windows = visible_windows();

    GtkWidget* const view = make_view(screen);
    gtk_widget_show(view);
    // Only a window that is shown can grab the input, so this has to follow gtk_widget_show.
    // Without the grab the loop is not entered, as Escape might never arrive to end it.
    const bool has_input = seize_input(view);
    if (has_input) gtk_main();
    gtk_widget_destroy(view);
    const bool is_chosen = screen.chosen.width > 0 && screen.chosen.height > 0;
    // Giving up is a success without a file. Only missing input or a failed write gives false.
    const bool is_fine = has_input && (!is_chosen || write_chosen(screen, output));
    g_object_unref(screen.picture);
    return is_fine;
}

}  // namespace screencapture
