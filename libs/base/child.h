#pragma once

#include <sys/types.h>

namespace orvan {

// A running child process that leads a group of its own. One that is still running when this goes
// is killed with its whole group.
class Child {
  public:
    explicit Child(pid_t pid) : pid_(pid) {}
    ~Child();
    Child(const Child&) = delete;
    Child& operator=(const Child&) = delete;

    pid_t pid() const { return pid_; }

    // Both throw ProcessError.
    bool has_ended();
    void wait_for_end();

    void kill();  // with its whole group

    bool succeeded() const;  // ended by itself with exit code 0

  private:
    void reap(int flags);

    pid_t pid_;
    int status_ = 0;
    bool ended_ = false;
};

}  // namespace orvan
