// Stands for a desktop that tells programs how people want to see them: with the colour scheme and
// the contrast given as arguments. Writes a line when it is ready.

#include <gio/gio.h>

#include <cstdio>
#include <cstdlib>

namespace {

constexpr const char* interface =
    "<node><interface name='org.freedesktop.portal.Settings'><method name='ReadAll'>"
    "<arg type='as' direction='in'/><arg type='a{sa{sv}}' direction='out'/></method>"
    "</interface></node>";

// Every call gets the same reply, so neither the method's name nor its arguments are looked at:
// GDBus lets only the declared ReadAll through.
void on_call(GDBusConnection*, const char*, const char*, const char*, const char*, GVariant*,
             GDBusMethodInvocation* call, gpointer settings) {
    // main holds its own reference to the settings, so they outlive this reply and can answer
    // further calls.
    g_dbus_method_invocation_return_value(call, static_cast<GVariant*>(settings));
}

void on_bus(GDBusConnection* bus, const char*, gpointer settings) {
    static const GDBusInterfaceVTable methods{on_call, nullptr, nullptr, {}};
    GDBusNodeInfo* node = g_dbus_node_info_new_for_xml(interface, nullptr);
    g_dbus_connection_register_object(bus, "/org/freedesktop/portal/desktop", node->interfaces[0],
                                      &methods, settings, nullptr, nullptr);
}

// GIO runs on_bus before it asks for the name, so the object can already be called when this line
// is written.
void on_name(GDBusConnection*, const char*, gpointer) {
    std::puts("ready");
    // Output to a pipe is buffered, and without the flush a waiting program would not see the line
    // while the loop runs.
    std::fflush(stdout);
}

}  // namespace

int main(int, char** arguments) {
    // The comma before the last bracket makes this a tuple of one value, as a D-Bus reply must be
    // a tuple.
    GVariant* settings = g_variant_ref_sink(g_variant_new_parsed(
        "({'org.freedesktop.appearance': {'color-scheme': <%u>, 'contrast': <%u>}},)",
        static_cast<guint32>(std::atoi(arguments[1])),
        static_cast<guint32>(std::atoi(arguments[2]))));
    g_bus_own_name(G_BUS_TYPE_SESSION, "org.freedesktop.portal.Desktop",
                   G_BUS_NAME_OWNER_FLAGS_NONE, on_bus, on_name, nullptr, settings, nullptr);
    g_main_loop_run(g_main_loop_new(nullptr, FALSE));
}
