// Stands for a desktop that takes screenshots itself: answers each request for one with the picture
// named as argument. Writes a line when it is ready.

#include <gio/gio.h>

#include <cstdio>
#include <string>

namespace {

// Must agree with on_call, which takes the options from the second argument and returns an object
// path.
constexpr const char* interface =
    "<node><interface name='org.freedesktop.portal.Screenshot'><method name='Screenshot'>"
    "<arg type='s' direction='in'/><arg type='a{sv}' direction='in'/>"
    "<arg type='o' direction='out'/></method></interface></node>";

// Answers in two steps: the call returns the path of a request, and a signal from that path then
// brings the picture.
void on_call(GDBusConnection* bus, const char* sender, const char*, const char*, const char*,
             GVariant* arguments, GDBusMethodInvocation* call, gpointer picture) {
    GVariant* options = g_variant_get_child_value(arguments, 1);
    const char* token = "";
    // The token is borrowed from the options, so it is copied into the path before they are
    // released.
    g_variant_lookup(options, "handle_token", "&s", &token);
    std::string path = "/org/freedesktop/portal/desktop/request/";
    // A sender ":1.42" with the token "t" gives the path ending in "1_42/t"; the colon is skipped.
    for (const char* c = sender + 1; *c != '\0'; ++c)
        path += *c == '.' ? '_' : *c;
    path += std::string("/") + token;
    g_variant_unref(options);
    g_dbus_method_invocation_return_value(call, g_variant_new("(o)", path.c_str()));

    // Only an absolute path can become an address.
    char* address = g_filename_to_uri(static_cast<char*>(picture), nullptr, nullptr);
    GVariantBuilder results;
    g_variant_builder_init(&results, G_VARIANT_TYPE_VARDICT);
    g_variant_builder_add(&results, "{sv}", "uri", g_variant_new_string(address));
    // Goes to the caller alone; 0 means success.
    g_dbus_connection_emit_signal(bus, sender, path.c_str(), "org.freedesktop.portal.Request",
                                  "Response", g_variant_new("(ua{sv})", 0u, &results), nullptr);
    g_free(address);
}

// Runs before the name is requested, so the object is in place when "ready" is printed.
void on_bus(GDBusConnection* bus, const char*, gpointer picture) {
    static const GDBusInterfaceVTable methods{on_call, nullptr, nullptr, {}};
    GDBusNodeInfo* node = g_dbus_node_info_new_for_xml(interface, nullptr);
    g_dbus_connection_register_object(bus, "/org/freedesktop/portal/desktop", node->interfaces[0],
                                      &methods, picture, nullptr, nullptr);
}

void on_name(GDBusConnection*, const char*, gpointer) {
    std::puts("ready");
    std::fflush(stdout);
}

}  // namespace

// Runs until it is killed.
int main(int, char** arguments) {
    g_bus_own_name(G_BUS_TYPE_SESSION, "org.freedesktop.portal.Desktop", G_BUS_NAME_OWNER_FLAGS_NONE,
                   on_bus, on_name, nullptr, arguments[1], nullptr);
    g_main_loop_run(g_main_loop_new(nullptr, FALSE));
}
