/*
 * Keeps GTK's dark and contrast settings in step with what the desktop portal reports. Answers and
 * change signals are both fed through wish into one Appearance, and apply then works out the
 * settings anew from all that is known. At the start the portal is asked once with a short wait,
 * then again through a proxy that goes on listening. A change of theme also leads to apply.
 */
#include "colour_scheme.h"

#include <gtk/gtk.h>

#include <cstdint>
#include <cstring>
#include <utility>

namespace orvan::desktop {

namespace {

constexpr const char* portal = "org.freedesktop.portal.Desktop";
constexpr const char* portal_path = "/org/freedesktop/portal/desktop";
constexpr const char* portal_settings = "org.freedesktop.portal.Settings";
constexpr const char* area = "org.freedesktop.appearance";
constexpr const char* theme_setting = "gtk-theme-name";
constexpr const char* dark_setting = "gtk-application-prefer-dark-theme";

// What the desktop asks of programs, whatever its theme; 0 leaves it to that.
struct Wishes {
    std::uint32_t colour_scheme = 0;  // 1 is dark, 2 is light
    std::uint32_t contrast = 0;       // 1 is high
};

class Appearance {
  public:
    Appearance() {
        // Read before apply first writes the same setting; later it would give back the program's
        // own choice.
        g_object_get(settings_, dark_setting, &prefers_dark_, nullptr);
        g_signal_connect_swapped(settings_, "notify::gtk-theme-name", G_CALLBACK(on_theme), this);
    }

    void wish(const char* setting, GVariant* value) {
        // Settings of other types are passed over, and so are names other than the two below.
        if (!g_variant_is_of_type(value, G_VARIANT_TYPE_UINT32)) return;
        const std::uint32_t wished = g_variant_get_uint32(value);
        if (std::strcmp(setting, "color-scheme") == 0) wishes_.colour_scheme = wished;
        if (std::strcmp(setting, "contrast") == 0) wishes_.contrast = wished;
    }

    void apply() {
        // Setting properties raises the theme's notify signal at once, and on_theme would call
        // apply again from within itself.
        is_applying_ = true;
        // The desktop's theme has to be back before is_theme_dark looks, or it would judge the
        // high contrast theme of the last round.
        if (std::exchange(has_own_theme_, false)) {
            gtk_settings_reset_property(settings_, theme_setting);
        }
        // With a wish of 0 the toolkit's setting decides. 1 gives dark, and 2 gives light even if
        // the toolkit's setting prefers dark.
        const bool wants_dark =
            wishes_.colour_scheme == 0 ? prefers_dark_ != FALSE : wishes_.colour_scheme == 1;
        // Set before the theme is looked at, because a theme may have a dark variant with another
        // background. A theme that is dark all the same makes is_dark true even when the wish was
        // light.
        g_object_set(settings_, dark_setting, wants_dark, nullptr);
        // The web view does not see it by the theme.
        const bool is_dark = wants_dark || is_theme_dark();
        if (is_dark) g_object_set(settings_, dark_setting, TRUE, nullptr);
        if (wishes_.contrast == 1) {
            has_own_theme_ = true;
            g_object_set(settings_, theme_setting, is_dark ? "HighContrastInverse" : "HighContrast",
                         nullptr);
        }
        is_applying_ = false;
    }

  private:
    static void on_theme(Appearance* appearance) {
        if (!appearance->is_applying_) appearance->apply();
    }

    GtkSettings* settings_ = gtk_settings_get_default();
    gboolean prefers_dark_ = FALSE;  // by the toolkit's own settings
    Wishes wishes_{};
    bool has_own_theme_ = false;
    bool is_applying_ = false;
};

void on_signal(GDBusProxy*, const char*, const char* signal, GVariant* parameters,
               Appearance* appearance) {
    if (std::strcmp(signal, "SettingChanged") != 0) return;
    const char* changed_area = nullptr;
    const char* setting = nullptr;
    GVariant* value = nullptr;
    // With "&" the two texts point into parameters and are not freed; "v" hands over a reference,
    // which is released at the end.
    g_variant_get(parameters, "(&s&sv)", &changed_area, &setting, &value);
    if (std::strcmp(changed_area, area) == 0) {
        appearance->wish(setting, value);
        appearance->apply();
    }
    g_variant_unref(value);
}

GVariant* question() {
    const char* const areas[] = {area, nullptr};
    // The result is floating: the D-Bus call that it is given to takes it over, so nobody here
    // releases it.
    return g_variant_new("(^as)", areas);
}

void take_answer(GVariant* answer, Appearance& appearance) {
    // A failed or late call gives null, and the wishes stay as they were.
    if (answer == nullptr) return;
    GVariant* areas = g_variant_get_child_value(answer, 0);
    // The answer maps each area to its own map of settings; null means that the portal has nothing
    // for this area.
    GVariant* settings = g_variant_lookup_value(areas, area, G_VARIANT_TYPE_VARDICT);
    if (settings != nullptr) {
        GVariantIter each;
        g_variant_iter_init(&each, settings);
        const char* setting = nullptr;
        GVariant* value = nullptr;
        // The loop releases each value before it fetches the next, so a release here would be one
        // too many.
        while (g_variant_iter_loop(&each, "{&sv}", &setting, &value))
            appearance.wish(setting, value);
        g_variant_unref(settings);
    }
    g_variant_unref(areas);
    g_variant_unref(answer);
    appearance.apply();
}

void on_read(GObject* source, GAsyncResult* result, gpointer appearance) {
    take_answer(g_dbus_proxy_call_finish(G_DBUS_PROXY(source), result, nullptr),
                *static_cast<Appearance*>(appearance));
}

void on_proxy(GObject*, GAsyncResult* result, gpointer appearance) {
    // Lives as long as the program, like the choice that it watches.
    GDBusProxy* proxy = g_dbus_proxy_new_for_bus_finish(result, nullptr);
    if (proxy == nullptr) return;
    // Connected before the second question, so that a change made while the answer is on its way
    // is heard.
    g_signal_connect(proxy, "g-signal", G_CALLBACK(on_signal), appearance);
    g_dbus_proxy_call(proxy, "ReadAll", question(), G_DBUS_CALL_FLAGS_NONE, -1, nullptr, on_read,
                      appearance);
}

// A window that learns of it later has been white for a moment. A desktop that is slow to answer is
// not waited for.
void ask_at_once(Appearance& appearance) {
    constexpr int patience_ms = 150;
    GDBusConnection* bus = g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr);
    if (bus == nullptr) return;
    // A portal that is not running is not started for this; the call then fails and the proxy's
    // question has to do.
    take_answer(g_dbus_connection_call_sync(bus, portal, portal_path, portal_settings, "ReadAll",
                                            question(), nullptr, G_DBUS_CALL_FLAGS_NO_AUTO_START,
                                            patience_ms, nullptr, nullptr),
                appearance);
    g_object_unref(bus);
}

}  // namespace

void follow_desktop_colour_scheme() {
    // Static, because the signal handlers and pending calls keep its address after this function
    // returns.
    static Appearance appearance;
    // Settles the look by theme and toolkit alone, in case no portal answers.
    appearance.apply();
    ask_at_once(appearance);
    g_dbus_proxy_new_for_bus(G_BUS_TYPE_SESSION, G_DBUS_PROXY_FLAGS_DO_NOT_LOAD_PROPERTIES, nullptr,
                             portal, portal_path, portal_settings, nullptr, on_proxy, &appearance);
}

bool is_theme_dark() {
    GdkRGBA ground{};
    GtkStyleContext* style = gtk_style_context_new();
    const gboolean is_known = gtk_style_context_lookup_color(style, "theme_bg_color", &ground);
    g_object_unref(style);
    // The three parts run from 0 to 1, so 1.5 is the middle of their sum: 0.2 each makes 0.6,
    // which is dark, and 0.9 each makes 2.7, which is not. A theme without this colour counts as
    // light.
    return is_known != FALSE && ground.red + ground.green + ground.blue < 1.5;
}

}  // namespace orvan::desktop
