/*
 * Loads a library and finds one function in it by name, or throws.
 */
#include "late_function.h"

#include <dlfcn.h>

#include <stdexcept>
#include <string>

namespace orvan {

void* find_late_function(const char* library, const char* name) {
    // Never closed: other threads may be inside.
    void* const handle = ::dlopen(library, RTLD_LAZY | RTLD_LOCAL);
    void* const function = handle != nullptr ? ::dlsym(handle, name) : nullptr;
    // A library that lacks the name fails like one that does not load.
    if (function == nullptr) {
        throw std::runtime_error(std::string(library) + " is missing or damaged.");
    }
    return function;
}

}  // namespace orvan
