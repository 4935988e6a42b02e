// Reads the window as a screen reader does: prints a line for each text on its pages, with a bar
// between the words that it was told one by one.

#include <atspi/atspi.h>

#include <cstdio>
#include <cstring>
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

}  // namespace

int main() {
    atspi_init();
    read(atspi_get_desktop(0));
}
