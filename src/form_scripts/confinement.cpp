/*
 * Builds a seccomp filter from a short list of allowed system calls and loads it into the kernel,
 * which can't be undone. Until the load succeeds nothing is confined.
 */
#include "confinement.h"

#include <seccomp.h>

#include <cerrno>
#include <ctime>
#include <memory>
#include <stdexcept>

namespace orvan::form_scripts {

void give_up_system_calls() {
    ::tzset();  // reads a file
    // brk is what malloc falls back on and doesn't expect to be refused.
    constexpr int allowed[] = {
        SCMP_SYS(mmap),           SCMP_SYS(munmap),          SCMP_SYS(mprotect),
        SCMP_SYS(mremap),         SCMP_SYS(madvise),         SCMP_SYS(brk),
        SCMP_SYS(recvfrom),       SCMP_SYS(sendto),          SCMP_SYS(poll),
        SCMP_SYS(clock_gettime),  SCMP_SYS(gettimeofday),    SCMP_SYS(time),
        SCMP_SYS(rt_sigprocmask), SCMP_SYS(rt_sigreturn),    SCMP_SYS(sigaltstack),
        SCMP_SYS(futex),          SCMP_SYS(restart_syscall), SCMP_SYS(exit),
        SCMP_SYS(exit_group),
    };
    // A refused call returns EPERM and the process lives on. The filter is freed on every way out;
    // the loaded rules stay.
    const std::unique_ptr<void, void (*)(scmp_filter_ctx)> filter(
        ::seccomp_init(SCMP_ACT_ERRNO(EPERM)), ::seccomp_release);
    // After the first failure the && skips the other calls, so a null filter gets no rules and an
    // incomplete list is not loaded.
    bool works = filter != nullptr;
    for (const int call : allowed)
        works = works && ::seccomp_rule_add(filter.get(), SCMP_ACT_ALLOW, call, 0) == 0;
    if (!works || ::seccomp_load(filter.get()) != 0) {
        throw std::runtime_error("this system cannot confine scripts");
    }
}

}  // namespace orvan::form_scripts
