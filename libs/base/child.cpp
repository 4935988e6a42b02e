/*
 * Ends and reaps a child process. Once `ended_` is set, no call uses the pid again, since the
 * system may give that number to another process.
 */
#include "child.h"

#include <sys/wait.h>

#include <cerrno>
#include <csignal>

#include "process.h"
#include "system_text.h"

namespace orvan {

Child::~Child() {
    kill();
}

void Child::kill() {
    if (ended_) return;
    ::kill(-pid_, SIGKILL);
    while (::waitpid(pid_, nullptr, 0) < 0 && errno == EINTR) {
    }
    ended_ = true;
}

void Child::reap(int flags) {
    const pid_t answer = ::waitpid(pid_, &status_, flags);
    if (answer < 0 && errno != EINTR) throw ProcessError(ProcessError::Wait, system_text(errno));
    // With WNOHANG the answer is 0 while the child runs; after EINTR it is -1. Both leave `ended_`
    // false.
    ended_ = answer == pid_;
}

bool Child::has_ended() {
    if (!ended_) reap(WNOHANG);
    return ended_;
}

void Child::wait_for_end() {
    while (!ended_)
        reap(0);
}

bool Child::succeeded() const {
    return ended_ && WIFEXITED(status_) && WEXITSTATUS(status_) == 0;
}

}  // namespace orvan
