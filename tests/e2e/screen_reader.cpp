// Reads the window as a screen reader does.
//
//     screen-reader           prints a line for each text, with a bar between the words that it was
//                             told one by one, and what describes the thing that has the focus
//     screen-reader messages  prints what it would speak by itself, as it comes

#include <atspi/atspi.h>
#include <gio/gio.h>

#include <cstdio>
#include <string>

namespace {

std::string take(char* text) {
    const std::string copy = text != nullptr ? text : "";
    g_free(text);
    return copy;
}

void read_words(AtspiText* text) {
    const int length = atspi_text_get_character_count(text, nullptr);
    for (int place = 0; place < length;) {
        AtspiTextRange* word =
            atspi_text_get_string_at_offset(text, place, ATSPI_TEXT_GRANULARITY_WORD, nullptr);
        if (word == nullptr || word->end_offset <= place) break;
        std::printf("%s|", word->content);
        place = word->end_offset;
        g_boxed_free(ATSPI_TYPE_TEXT_RANGE, word);
    }
    std::putchar('\n');
}

void read(AtspiAccessible* thing) {
    if (thing == nullptr) return;
    AtspiStateSet* states = atspi_accessible_get_state_set(thing);
    if (atspi_state_set_contains(states, ATSPI_STATE_FOCUSED)) {
        std::printf("focus: %s, %s\n", take(atspi_accessible_get_name(thing, nullptr)).c_str(),
                    take(atspi_accessible_get_description(thing, nullptr)).c_str());
    }
    g_object_unref(states);
    // Everything is asked for its words: readers do so, too, and a page must live through it.
    if (AtspiText* text = atspi_accessible_get_text_iface(thing)) {
        std::printf("%s: ", take(atspi_accessible_get_role_name(thing, nullptr)).c_str());
        read_words(text);
        g_object_unref(text);
    }
    const int count = atspi_accessible_get_child_count(thing, nullptr);
    for (int index = 0; index < count; ++index) {
        AtspiAccessible* child = atspi_accessible_get_child_at_index(thing, index, nullptr);
        read(child);
        if (child != nullptr) g_object_unref(child);
    }
}

void on_showing(AtspiEvent* event, void*) {
    if (event->detail1 != 0 &&
        atspi_accessible_get_role(event->source, nullptr) == ATSPI_ROLE_NOTIFICATION) {
        std::puts(take(atspi_accessible_get_name(event->source, nullptr)).c_str());
        std::fflush(stdout);
    }
    g_boxed_free(ATSPI_TYPE_EVENT, event);
}

void listen() {
    AtspiEventListener* listener = atspi_event_listener_new(on_showing, nullptr, nullptr);
    atspi_event_listener_register(listener, "object:state-changed:showing", nullptr);
    std::puts("listening");
    std::fflush(stdout);
    atspi_event_main();
}

// As readers do: there are programs that tell more from then on.
void say_that_it_reads() {
    GDBusConnection* bus = g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr);
    GVariant* answer = g_dbus_connection_call_sync(
        bus, "org.a11y.Bus", "/org/a11y/bus", "org.freedesktop.DBus.Properties", "Set",
        g_variant_new("(ssv)", "org.a11y.Status", "IsEnabled", g_variant_new_boolean(TRUE)),
        nullptr, G_DBUS_CALL_FLAGS_NONE, -1, nullptr, nullptr);
    if (answer != nullptr) g_variant_unref(answer);
    g_object_unref(bus);
}

}  // namespace

int main(int argument_count, char**) {
    atspi_init();
    say_that_it_reads();
    if (argument_count > 1) {
        listen();
    } else {
        read(atspi_get_desktop(0));
    }
}
