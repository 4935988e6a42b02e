#pragma once

#include <sys/types.h>

#include <atomic>
#include <chrono>
#include <map>
#include <stdexcept>
#include <string>
#include <vector>

#include "bytes.h"

namespace orvan {

struct ProcessOutput {
    Bytes stdout_bytes;
    std::string stderr_text;  // empty when the program wrote anything but UTF-8
    Bytes stderr_bytes;
    bool success = false;  // ended by itself with exit code 0
};

// The program gave no result. what() is the system's error text for Spawn and Wait.
class ProcessError : public std::runtime_error {
  public:
    enum class Kind { Spawn, TimedOut, Cancelled, Wait };
    using enum Kind;

    ProcessError(Kind kind, const std::string& text) : std::runtime_error(text), kind_(kind) {}
    Kind kind() const { return kind_; }

  private:
    Kind kind_;
};

constexpr std::chrono::seconds no_time_limit = std::chrono::seconds::max();

// Set for the program beside what this process has itself, or in its place.
using ProcessVariables = std::map<std::string, std::string>;

// Where standard input, output and errors lead to; -1: nowhere.
struct ProcessStreams {
    int input = -1, output = -1, errors = -1;
};

// Starts a program, without a shell, that leads a process group of its own: see Child. Throws
// ProcessError.
pid_t start_process(const std::string& program, const std::vector<std::string>& arguments,
                    const ProcessStreams& streams, const ProcessVariables& variables = {});

// Runs one program, without a shell, to its end and collects what it writes. The program leads a
// process group of its own: when the limit passes or the flag is set, everything that it started
// is killed with it.
ProcessOutput run_process(const std::string& program, const std::vector<std::string>& arguments,
                          std::chrono::seconds limit, const std::atomic<bool>* cancelled = nullptr,
                          const ProcessVariables& variables = {});

}  // namespace orvan
