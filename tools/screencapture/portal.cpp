/*
 * Has the desktop take the picture, through its screenshot portal on the session bus. The call
 * itself only starts a request; the result comes later as a signal. So ask subscribes, sends the
 * request and runs a main loop until on_response has filled the Answer and stopped it. After that,
 * ask_desktop looks at the outcome: 0 has a picture to move, 1 means the user gave up and counts
 * as success, and any other is a failure.
 */
#include "portal.h"

#include <gio/gio.h>

#include <cstdint>
#include <cstdio>
#include <string>

namespace screencapture {

namespace {

constexpr const char* portal = "org.freedesktop.portal.Desktop";
// Used both in the request's options and in the path listened to. If the two differed, the signal
// would come to another object and the loop would not end.
constexpr const char* token = "orvanpdf";
constexpr std::uint32_t given_up = 1;

// Filled by on_response through a pointer, so it must live until ask has unsubscribed. The loop
// belongs to ask_desktop.
struct Answer {
    GMainLoop* loop = nullptr;
    std::uint32_t outcome = 2;  // it ended in some other way
    std::string address;        // of the picture's file
};

void on_response(GDBusConnection*, const char*, const char*, const char*, const char*,
                 GVariant* parameters, gpointer data) {
    Answer& answer = *static_cast<Answer*>(data);
    GVariant* results = nullptr;
    g_variant_get(parameters, "(u@a{sv})", &answer.outcome, &results);
    const char* address = nullptr;
    // The address points into the results, so it is copied before they are released. Without a
    // "uri" it stays empty.
    if (g_variant_lookup(results, "uri", "&s", &address)) answer.address = address;
    g_variant_unref(results);
    g_main_loop_quit(answer.loop);
}

// Takes over the error and frees it. It returns false so that a caller can fail and report in one
// expression.
bool report(GError* error) {
    std::fprintf(stderr, "%s\n", error->message);
    g_error_free(error);
    return false;
}

// The answer comes to an object that the caller's name on the bus decides.
std::string request_path(GDBusConnection* bus) {
    // Skips the colon at the front of the unique name. A name of ":1.42" becomes "1_42", as a dot
    // is not allowed in an object path.
    std::string sender = g_dbus_connection_get_unique_name(bus) + 1;
    for (char& c : sender)
        if (c == '.') c = '_';
    return "/org/freedesktop/portal/desktop/request/" + sender + "/" + token;
}

bool ask(GDBusConnection* bus, Answer& answer) {
    // Listens first: the answer may be quick.
    const guint listening = g_dbus_connection_signal_subscribe(
        bus, portal, "org.freedesktop.portal.Request", "Response", request_path(bus).c_str(),
        nullptr, G_DBUS_SIGNAL_FLAGS_NONE, on_response, &answer, nullptr);
    GVariantBuilder options;
    g_variant_builder_init(&options, G_VARIANT_TYPE_VARDICT);
    g_variant_builder_add(&options, "{sv}", "handle_token", g_variant_new_string(token));
    g_variant_builder_add(&options, "{sv}", "interactive", g_variant_new_boolean(TRUE));
    GError* error = nullptr;
    GVariant* request = g_dbus_connection_call_sync(
        bus, portal, "/org/freedesktop/portal/desktop", "org.freedesktop.portal.Screenshot",
        "Screenshot", g_variant_new("(sa{sv})", "", &options), G_VARIANT_TYPE("(o)"),
        G_DBUS_CALL_FLAGS_NONE, -1, nullptr, &error);
    if (request != nullptr) {
        g_variant_unref(request);
        // An answer that came during the call above is not lost: its handler runs only from the
        // main context, which this loop drives.
        g_main_loop_run(answer.loop);
    }
    g_dbus_connection_signal_unsubscribe(bus, listening);
    // The error is set only when there is no reply, and only then is report reached.
    return request != nullptr || report(error);
}

// Copies, then deletes the source. An output that already exists makes the copy fail, as
// overwriting is not asked for.
bool move(const std::string& address, const char* output) {
    GFile* const from = g_file_new_for_uri(address.c_str());
    GFile* const to = g_file_new_for_path(output);
    GError* error = nullptr;
    // Moved in one step, it would stay as readable as the desktop has made it.
    const bool is_copied = g_file_copy(from, to, G_FILE_COPY_TARGET_DEFAULT_PERMS, nullptr, nullptr,
                                       nullptr, &error);
    // Only after a good copy, or the picture would be lost. If deleting fails, that is ignored,
    // since the output is complete.
    if (is_copied) g_file_delete(from, nullptr, nullptr);
    g_object_unref(from);
    g_object_unref(to);
    return is_copied || report(error);
}

}  // namespace

bool ask_desktop(const char* output) {
    GError* error = nullptr;
    GDBusConnection* const bus = g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, &error);
    if (bus == nullptr) return report(error);
    Answer answer;
    answer.loop = g_main_loop_new(nullptr, FALSE);
    const bool is_answered = ask(bus, answer);
    g_main_loop_unref(answer.loop);
    g_object_unref(bus);
    if (!is_answered) return false;
    if (answer.outcome == given_up) return true;
    return answer.outcome == 0 && move(answer.address, output);
}

}  // namespace screencapture
