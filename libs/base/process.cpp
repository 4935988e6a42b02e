#include "process.h"

#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <csignal>

#include "child.h"
#include "system_text.h"
#include "unicode.h"

namespace orvan {

namespace {

using Clock = std::chrono::steady_clock;

// A program may leave others behind that keep its pipes open: what they still write is waited for
// no longer than this.
constexpr std::chrono::milliseconds grace_after_exit{250};
constexpr int poll_interval_ms = 15;

// Both ends close in every child that another thread starts meanwhile; otherwise that child would
// keep this pipe open and its reader would never see the end.
class Pipe {
  public:
    enum Reading { Blocking, NonBlocking };

    explicit Pipe(Reading reading) {
        if (::pipe2(ends_.data(), O_CLOEXEC) != 0) {
            throw ProcessError(ProcessError::Spawn, system_text(errno));
        }
        if (reading == NonBlocking) ::fcntl(ends_[0], F_SETFL, O_NONBLOCK);
    }
    ~Pipe() {
        close_end(0);
        close_end(1);
    }
    Pipe(const Pipe&) = delete;
    Pipe& operator=(const Pipe&) = delete;

    int read_end() const { return ends_[0]; }  // -1 once everything is read
    int write_end() const { return ends_[1]; }
    void close_write_end() { close_end(1); }

    // A bounded share at a time: a program that writes without end must not keep its caller here.
    void read_available(Bytes& out) {
        std::array<std::uint8_t, 65536> buffer;
        for (int reads = 0; reads < 64 && ends_[0] >= 0; ++reads) {
            const ssize_t got = ::read(ends_[0], buffer.data(), buffer.size());
            if (got > 0) {
                append(out, ByteView(buffer.data(), static_cast<std::size_t>(got)));
            } else if (got < 0 && errno == EINTR) {
                continue;
            } else if (got < 0 && errno == EAGAIN) {
                return;
            } else {
                close_end(0);
            }
        }
    }

  private:
    void close_end(std::size_t end) {
        if (ends_[end] >= 0) ::close(ends_[end]);
        ends_[end] = -1;
    }

    std::array<int, 2> ends_{-1, -1};
};

std::vector<std::string> environment_with(ProcessVariables variables) {
    for (char** entry = environ; *entry != nullptr; ++entry) {
        const std::string_view text = *entry;
        const std::size_t equals = text.find('=');
        if (equals == std::string_view::npos) continue;
        variables.emplace(text.substr(0, equals), text.substr(equals + 1));  // keeps what is there
    }
    std::vector<std::string> entries;
    for (const auto& [name, value] : variables)
        entries.push_back(name + "=" + value);
    return entries;
}

// As the system wants lists of texts; they must outlive it.
std::vector<char*> null_ended(const std::vector<std::string>& texts) {
    std::vector<char*> pointers;
    for (const std::string& text : texts)
        pointers.push_back(const_cast<char*>(text.c_str()));
    pointers.push_back(nullptr);
    return pointers;
}

}  // namespace

pid_t start_process(const std::string& program, const std::vector<std::string>& arguments,
                    const ProcessStreams& streams, const ProcessVariables& variables) {
    std::vector<char*> argv = null_ended(arguments);
    argv.insert(argv.begin(), const_cast<char*>(program.c_str()));
    const std::vector<std::string> environment = environment_with(variables);

    posix_spawn_file_actions_t files;
    ::posix_spawn_file_actions_init(&files);
    const auto lead = [&](int from, int to) {
        if (from < 0) {
            ::posix_spawn_file_actions_addopen(&files, to, "/dev/null", O_RDWR, 0);
        } else {
            ::posix_spawn_file_actions_adddup2(&files, from, to);
        }
    };
    lead(streams.input, STDIN_FILENO);
    lead(streams.output, STDOUT_FILENO);
    lead(streams.errors, STDERR_FILENO);

    posix_spawnattr_t attributes;
    ::posix_spawnattr_init(&attributes);
    sigset_t none;
    sigset_t defaults;
    sigemptyset(&none);
    sigemptyset(&defaults);
    sigaddset(&defaults, SIGPIPE);
    ::posix_spawnattr_setpgroup(&attributes, 0);
    ::posix_spawnattr_setsigmask(&attributes, &none);
    ::posix_spawnattr_setsigdefault(&attributes, &defaults);
    ::posix_spawnattr_setflags(
        &attributes, POSIX_SPAWN_SETPGROUP | POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);

    pid_t child = 0;
    const int error = ::posix_spawnp(&child, program.c_str(), &files, &attributes, argv.data(),
                                     null_ended(environment).data());
    ::posix_spawnattr_destroy(&attributes);
    ::posix_spawn_file_actions_destroy(&files);
    if (error != 0) throw ProcessError(ProcessError::Spawn, system_text(error));
    return child;
}

namespace {

// Kills a program with all that it started should this process be killed first: an office engine
// would run on for ever. It waits for the end of a pipe whose other end only this process has.
class LastWill {
  public:
    explicit LastWill(pid_t group)
        : executor_(start_process("/bin/sh",
                                  {"-c", "read _; kill -s KILL -- -" + std::to_string(group)},
                                  {.input = life_.read_end()})) {}
    // The executor goes before the pipe does, so it never acts in vain.

  private:
    Pipe life_{Pipe::Blocking};
    Child executor_;
};

void wait_for_output(const Pipe& output, const Pipe& errors) {
    // poll() skips the descriptors that are -1 already.
    std::array<pollfd, 2> ends{{{output.read_end(), POLLIN, 0}, {errors.read_end(), POLLIN, 0}}};
    ::poll(ends.data(), ends.size(), poll_interval_ms);
}

}  // namespace

ProcessOutput run_process(const std::string& program, const std::vector<std::string>& arguments,
                          std::chrono::seconds limit, const std::atomic<bool>* cancelled,
                          const ProcessVariables& variables) {
    Pipe output(Pipe::NonBlocking);
    Pipe errors(Pipe::NonBlocking);
    Child child(start_process(program, arguments,
                              {.output = output.write_end(), .errors = errors.write_end()},
                              variables));
    const LastWill last_will(child.pid());
    output.close_write_end();
    errors.close_write_end();

    ProcessOutput result;
    Bytes error_bytes;
    const auto start = Clock::now();
    while (!child.has_ended()) {
        if (cancelled != nullptr && cancelled->load(std::memory_order_relaxed)) {
            throw ProcessError(ProcessError::Cancelled, program + " was cancelled");
        }
        // In floating point, so that no limit overflows.
        if (std::chrono::duration<double>(Clock::now() - start) >
            std::chrono::duration<double>(limit)) {
            throw ProcessError(ProcessError::TimedOut, program + " took too long");
        }
        wait_for_output(output, errors);
        output.read_available(result.stdout_bytes);
        errors.read_available(error_bytes);
    }

    const auto last = Clock::now() + grace_after_exit;
    for (;;) {
        output.read_available(result.stdout_bytes);
        errors.read_available(error_bytes);
        const bool all_read = output.read_end() < 0 && errors.read_end() < 0;
        if (all_read || Clock::now() > last) break;
        wait_for_output(output, errors);
    }
    if (is_utf8(as_text(error_bytes))) result.stderr_text = as_text(error_bytes);
    result.stderr_bytes = std::move(error_bytes);
    result.success = child.succeeded();
    return result;
}

}  // namespace orvan
