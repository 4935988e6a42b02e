// Of a process's threads only one is in its copy. A lock of the address sanitizer that another one
// held would be held there for ever, and the copy would wait for it as soon as it takes memory. So
// whoever copies the process takes them first. The compiler's runtime has these functions for its
// own use.

#include <sys/types.h>

namespace __lsan {
void LockThreadRegistry();
void UnlockThreadRegistry();
void LockAllocator();
void UnlockAllocator();
}  // namespace __lsan

extern "C" pid_t __real_fork();

// The linker has every call of fork() come here.
extern "C" pid_t __wrap_fork() {
    __lsan::LockThreadRegistry();
    __lsan::LockAllocator();
    const pid_t child = __real_fork();
    __lsan::UnlockAllocator();
    __lsan::UnlockThreadRegistry();
    return child;
}
