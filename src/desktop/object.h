#pragma once

#include <glib-object.h>

#include <memory>
#include <string>

namespace orvan::desktop {

struct ObjectRelease {
    void operator()(void* object) const { g_object_unref(object); }
};
struct MemoryRelease {
    void operator()(void* memory) const { g_free(memory); }
};

// Owns one reference of a GObject.
template <typename T>
using Object = std::unique_ptr<T, ObjectRelease>;

using OwnedText = std::unique_ptr<char, MemoryRelease>;

// For the many functions that hand over a text, or null.
inline std::string take_text(char* text) {
    const OwnedText owned(text);
    return owned ? std::string(owned.get()) : std::string();
}

}  // namespace orvan::desktop
