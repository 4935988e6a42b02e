/*
 * Keeps GTK's dark theme setting in step with the colour scheme that the desktop portal reports
 * over D-Bus. One short blocking question sets it before windows appear; then a proxy is made in
 * the background, which listens for changes and asks once more. Answers and change signals both
 * end in apply(), which writes to the default GtkSettings, so a display has to be open first.
 */
#include "colour_scheme.h"

#include <gtk/gtk.h>

#include <cstdint>
#include <cstring>

namespace orvan::platform {

namespace {

constexpr const char* portal = "org.freedesktop.portal.Desktop";
constexpr const char* portal_path = "/org/freedesktop/portal/desktop";
constexpr const char* portal_settings = "org.freedesktop.portal.Settings";
constexpr const char* area = "org.freedesktop.appearance";
constexpr const char* setting = "color-scheme";
constexpr std::uint32_t prefers_dark = 1;

// The value arrives inside one or two layers of variants, as the desktop's age has it.
void apply(GVariant* value) {
    // The loop swaps its own reference for the next layer's, and the caller's stays untouched. A
    // uint32 1 inside two variants takes two rounds and turns the dark theme on; 0 or 2 turns it
    // off, and a value of another type changes nothing.
    GVariant* inner = g_variant_ref(value);
    while (g_variant_is_of_type(inner, G_VARIANT_TYPE_VARIANT)) {
        GVariant* next = g_variant_get_variant(inner);
        g_variant_unref(inner);
        inner = next;
    }
    if (g_variant_is_of_type(inner, G_VARIANT_TYPE_UINT32)) {
        g_object_set(gtk_settings_get_default(), "gtk-application-prefer-dark-theme",
                     g_variant_get_uint32(inner) == prefers_dark, nullptr);
    }
    g_variant_unref(inner);
}

void on_signal(GDBusProxy*, const char*, const char* signal, GVariant* parameters, gpointer) {
    if (std::strcmp(signal, "SettingChanged") != 0) return;
    const char* changed_area = nullptr;
    const char* changed_setting = nullptr;
    GVariant* value = nullptr;
    // "&s" lends texts that belong to the parameters, while "v" hands over a reference, so the
    // value alone is released below.
    g_variant_get(parameters, "(&s&sv)", &changed_area, &changed_setting, &value);
    if (std::strcmp(changed_area, area) == 0 && std::strcmp(changed_setting, setting) == 0) {
        apply(value);
    }
    g_variant_unref(value);
}

void take_answer(GVariant* answer) {
    // Takes over the answer's reference. A failed call gives null, which leaves the theme as it
    // is.
    if (answer == nullptr) return;
    GVariant* value = g_variant_get_child_value(answer, 0);
    apply(value);
    g_variant_unref(value);
    g_variant_unref(answer);
}

void on_read(GObject* source, GAsyncResult* result, gpointer) {
    take_answer(g_dbus_proxy_call_finish(G_DBUS_PROXY(source), result, nullptr));
}

void on_proxy(GObject*, GAsyncResult* result, gpointer) {
    // Lives as long as the program, like the choice that it watches.
    GDBusProxy* proxy = g_dbus_proxy_new_for_bus_finish(result, nullptr);
    if (proxy == nullptr) return;
    // Connected before the question goes out, so that a change in between is not lost. The second
    // reading also makes up for a first one that ran out of time.
    g_signal_connect(proxy, "g-signal", G_CALLBACK(on_signal), nullptr);
    g_dbus_proxy_call(proxy, "Read", g_variant_new("(ss)", area, setting), G_DBUS_CALL_FLAGS_NONE,
                      -1, nullptr, on_read, nullptr);
}

// A window that learns of it later has been white for a moment. A desktop that is slow to answer is
// not waited for.
void ask_at_once() {
    constexpr int patience_ms = 150;
    GDBusConnection* bus = g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr);
    if (bus == nullptr) return;
    // A portal that isn't running yet is not started for this call, as its start could use up the
    // whole wait.
    take_answer(g_dbus_connection_call_sync(
        bus, portal, portal_path, portal_settings, "Read", g_variant_new("(ss)", area, setting),
        nullptr, G_DBUS_CALL_FLAGS_NO_AUTO_START, patience_ms, nullptr, nullptr));
    g_object_unref(bus);
}

}  // namespace

void follow_desktop_colour_scheme() {
    ask_at_once();
    g_dbus_proxy_new_for_bus(G_BUS_TYPE_SESSION, G_DBUS_PROXY_FLAGS_DO_NOT_LOAD_PROPERTIES, nullptr,
                             portal, portal_path, portal_settings, nullptr, on_proxy, nullptr);
}

}  // namespace orvan::platform
