#include "forked_server.h"

#include <poll.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <sys/time.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <ctime>
#include <fstream>
#include <new>
#include <string>
#include <utility>

#include "app_error.h"
#include "confinement.h"
#include "copy_memory.h"
#include "process.h"
#include "system_text.h"

namespace orvan {

namespace {

using Clock = std::chrono::steady_clock;

constexpr int idle_limit_ms = 10'000;
constexpr int soon_needed_ms = 3'000;
constexpr int check_interval_ms = 20;  // memory is soon filled

bool is_copy = false;
int asking_side = -1;  // of a copy

// Goes before every message in either direction.
struct Header {
    std::uint64_t size = 0;
    std::optional<AppError::Kind> error{};
    bool is_in_shared_memory = false;
    bool is_news = false;  // and no answer yet
};

// False when the other side has gone.
bool send_all(int connection, ByteView data) {
    while (!data.empty()) {
        const ssize_t sent = ::send(connection, data.data(), data.size(), MSG_NOSIGNAL);
        if (sent < 0 && errno != EINTR) return false;
        if (sent > 0) data = data.subspan(static_cast<std::size_t>(sent));
    }
    return true;
}

bool send_header(int connection, const Header& header) {
    return send_all(connection, {reinterpret_cast<const std::uint8_t*>(&header), sizeof header});
}

bool send_message(int connection, ByteView data, std::optional<AppError::Kind> error = {}) {
    return send_header(connection, {data.size(), error}) && send_all(connection, data);
}

// Whole documents go through memory that both sides have: the connection takes little at a time,
// and they would wait for each other again and again.
bool send_answer(int connection, int shared_memory, ByteView data) {
    constexpr std::size_t large = 1 << 18;
    if (data.size() < large) return send_message(connection, data);
    for (std::size_t sent = 0; sent < data.size();) {
        const ssize_t written = ::pwrite(shared_memory, data.data() + sent, data.size() - sent,
                                         static_cast<off_t>(sent));
        if (written < 0 && errno != EINTR) return send_message(connection, data);
        if (written > 0) sent += static_cast<std::size_t>(written);
    }
    return send_header(connection, {data.size(), {}, true});
}

// That this process has taken, as the system counts it against the limit.
std::optional<rlim_t> taken_memory() {
    rlim_t total = 0, resident = 0, shared = 0, code = 0, unused = 0, data = 0;
    std::ifstream pages("/proc/self/statm");
    if (!(pages >> total >> resident >> shared >> code >> unused >> data)) return std::nullopt;
    return data * static_cast<rlim_t>(::sysconf(_SC_PAGESIZE));
}

void set_memory_limit(rlim_t limit, rlim_t highest) {
    const rlimit memory{std::min(limit, highest), highest};
    ::setrlimit(RLIMIT_DATA, &memory);
}

// For the request that begins.
void limit_memory(std::uint64_t allowed) {
    rlimit memory{};
    const std::optional<rlim_t> taken = taken_memory();
    if (!taken || ::getrlimit(RLIMIT_DATA, &memory) != 0) return;
    set_memory_limit(*taken + allowed,
                     std::min(memory.rlim_max, *taken + ForkedServer::most_memory));
}

Bytes receive_request(int connection, int patience_ms) {
    const auto receive = [connection](void* data, std::size_t size) {
        // Asked for nothing, recv() would wait for more all the same.
        if (size > 0 && ::recv(connection, data, size, MSG_WAITALL) != static_cast<ssize_t>(size)) {
            ::_exit(0);
        }
    };
    pollfd waited{connection, POLLIN, 0};
    if (::poll(&waited, 1, patience_ms) == 0) ::_exit(0);
    Header header;
    receive(&header, sizeof header);
    Bytes request(header.size);
    receive(request.data(), request.size());
    return request;
}

// A lock of the C library that another thread held when the copy was made stays locked in it for
// ever, and the first function with a static object would wait for it. So the copy takes such locks
// first. It ends if it cannot, and another one is made.
void take_locks(std::chrono::milliseconds patience) {
    std::signal(SIGALRM, SIG_DFL);
    sigset_t alarm;
    ::sigemptyset(&alarm);
    ::sigaddset(&alarm, SIGALRM);
    ::pthread_sigmask(SIG_UNBLOCK, &alarm, nullptr);
    itimerval timer{};
    timer.it_value.tv_usec = std::chrono::microseconds(patience).count();
    ::setitimer(ITIMER_REAL, &timer, nullptr);
    std::atexit([] {});
    ::tzset();
    timer = {};
    ::setitimer(ITIMER_REAL, &timer, nullptr);
}

// Connections of the process must end when it closes them, whatever goes on in the copy.
void close_all_but(std::array<int, 2> kept) {
    std::ranges::sort(kept);
    unsigned int next = 3;
    for (const int descriptor : kept) {
        if (descriptor < 0) continue;
        const auto number = static_cast<unsigned int>(descriptor);
        if (number > next) ::close_range(next, number - 1, 0);
        next = number + 1;
    }
    ::close_range(next, ~0U, 0);
}

// The life of the copy.
[[noreturn]] void answer_requests(const std::function<Bytes(ByteView)>& serve, int connection,
                                  int shared_memory, pid_t parent, std::uint64_t memory_limit,
                                  std::chrono::milliseconds patience) {
    ::prctl(PR_SET_PDEATHSIG, SIGKILL);
    if (::getppid() != parent) ::_exit(0);
    take_locks(patience);
    if (!send_all(connection, as_bytes("!"))) ::_exit(0);
    close_all_but({connection, shared_memory});
    const rlimit no_core_dump{0, 0};
    ::setrlimit(RLIMIT_CORE, &no_core_dump);
    asking_side = connection;
    CopyMemory::begin_anew();
    // Should the system run out of memory, this copy is what it is to kill.
    std::ofstream("/proc/self/oom_score_adj") << 1000;
    if (!std::exchange(is_copy, true)) Confinement::begin();  // its own copies inherit that
    const rlim_t taken_at_first = taken_memory().value_or(0);
    for (;;) {
        // What a large page has taken does not all come back. It is kept for a moment, as the next
        // request is often for the same page, unless it is much even for a large file.
        const rlim_t taken = std::max(taken_memory().value_or(0), taken_at_first) - taken_at_first;
        const bool is_large = taken > CopyMemory::small_share;
        if (is_large && taken > memory_limit / 4) ::_exit(0);
        const Bytes request =
            receive_request(connection, is_large ? soon_needed_ms : idle_limit_ms);
        limit_memory(memory_limit);
        bool is_sent = false;
        try {
            is_sent = send_answer(connection, shared_memory, serve(request));
        } catch (const std::bad_alloc&) {
            ::_exit(1);
        } catch (const std::exception& error) {
            const auto* known = dynamic_cast<const AppError*>(&error);
            is_sent = send_message(connection, as_bytes(error.what()),
                                   known != nullptr ? known->kind() : AppError::Msg);
        }
        if (!is_sent) ::_exit(0);
    }
}

// Answers the copy's process id and sets this side's end of the connection; 0 when the copy has
// ended because it could not take its locks in time.
pid_t try_fork(const std::function<Bytes(ByteView)>& serve, std::uint64_t memory_limit,
               std::chrono::milliseconds patience, int shared_memory, int& connection) {
    std::array<int, 2> ends;
    if (::socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends.data()) != 0) {
        throw ProcessError(ProcessError::Spawn, system_text(errno));
    }
    const pid_t parent = ::getpid();
    const pid_t child = ::fork();
    if (child == 0) answer_requests(serve, ends[1], shared_memory, parent, memory_limit, patience);
    const int error = errno;
    ::close(ends[1]);
    if (child < 0) {
        ::close(ends[0]);
        throw ProcessError(ProcessError::Spawn, system_text(error));
    }
    ::setpgid(child, child);
    char ready = 0;
    ssize_t got = 0;
    do {
        got = ::recv(ends[0], &ready, 1, 0);
    } while (got < 0 && errno == EINTR);
    if (got == 1) {
        connection = ends[0];
        return child;
    }
    ::close(ends[0]);
    Child(child).wait_for_end();
    return 0;
}

pid_t fork_server(const std::function<Bytes(ByteView)>& serve, std::uint64_t memory_limit,
                  int shared_memory, int& connection) {
    if (!is_copy) Confinement::prepare();
    // On a busy machine a sound copy may take its time as well.
    using namespace std::chrono_literals;
    for (std::chrono::milliseconds patience = 20ms; patience < 1s; patience += patience / 4) {
        const pid_t child = try_fork(serve, memory_limit, patience, shared_memory, connection);
        if (child != 0) return child;
    }
    throw ProcessError(ProcessError::Spawn, "the copied process does not start");
}

std::chrono::nanoseconds processor_time(pid_t process) {
    clockid_t clock;
    timespec time{};
    if (::clock_getcpuclockid(process, &clock) != 0 || ::clock_gettime(clock, &time) != 0)
        return {};
    return std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec);
}

}  // namespace

// Looks at the copy's processor time: how long it takes by the clock depends on what else the
// machine has to do.
class ForkedServer::Watch {
  public:
    struct MemoryIsNeeded {};  // by an older request

    Watch(pid_t process, std::chrono::nanoseconds limit, const std::atomic<bool>* cancelled)
        : process_(process),
          memory_(process),
          limit_(limit),
          cancelled_(cancelled),
          start_(processor_time(process)),
          last_(start_) {}

    void begin_anew() { start_ = processor_time(process_); }

    // Throws ProcessError when there is nothing more to wait for, and MemoryIsNeeded.
    void look() {
        if (cancelled_ != nullptr && *cancelled_) {
            throw ProcessError(ProcessError::Cancelled, "the copied process was cancelled");
        }
        const std::chrono::nanoseconds now = processor_time(process_);
        if (now != last_) since_ = Clock::now();
        last_ = now;
        if (now - start_ > limit_ || Clock::now() - since_ > limit_) {
            throw ProcessError(ProcessError::TimedOut, "the copied process took too long");
        }
        if (!memory_.may_go_on()) throw MemoryIsNeeded();
    }

    void wait_for_room() { memory_.wait_for_room(); }

  private:
    const pid_t process_;
    CopyMemory memory_;
    const std::chrono::nanoseconds limit_;
    const std::atomic<bool>* const cancelled_;
    std::chrono::nanoseconds start_;
    std::chrono::nanoseconds last_;
    Clock::time_point since_ = Clock::now();  // it waits for something
};

ForkedServer::ForkedServer(const std::function<Bytes(ByteView)>& serve, std::uint64_t memory_limit)
    : shared_memory_(::memfd_create("answer", MFD_CLOEXEC)),
      connection_(-1),
      child_(fork_server(serve, memory_limit, shared_memory_, connection_)) {}

void ForkedServer::allow_memory(std::uint64_t size) {
    rlimit memory{};
    if (!is_copy || ::getrlimit(RLIMIT_DATA, &memory) != 0) return;
    set_memory_limit(memory.rlim_cur + std::min<rlim_t>(size, most_memory), memory.rlim_max);
}

void ForkedServer::tell(ByteView news) {
    const Header header{.size = news.size(), .is_news = true};
    if (!send_header(asking_side, header) || !send_all(asking_side, news)) ::_exit(0);
}

bool ForkedServer::is_here() {
    return is_copy;
}

ForkedServer::~ForkedServer() {
    ::close(connection_);
    if (shared_memory_ >= 0) ::close(shared_memory_);
}

std::optional<Bytes> ForkedServer::ask(ByteView request, std::chrono::seconds limit,
                                       const std::atomic<bool>* cancelled,
                                       const std::function<void(ByteView)>& on_news) {
    // The system may have killed it when memory ran out.
    if (child_.has_ended()) return std::nullopt;
    Watch watch(child_.pid(), limit, cancelled);
    try {
        Header header;
        bool has_answered =
            send_message(connection_, request) && receive(&header, sizeof header, watch);
        while (has_answered && header.is_news) {
            Bytes news(header.size);
            has_answered = receive(news.data(), news.size(), watch);
            if (!has_answered) break;
            watch.begin_anew();
            on_news(news);
            has_answered = receive(&header, sizeof header, watch);
        }
        Bytes answer(header.size);
        if (header.is_in_shared_memory) {
            take_shared(answer);
        } else if (!has_answered || !receive(answer.data(), answer.size(), watch)) {
            child_.wait_for_end();
            if (child_.succeeded()) return std::nullopt;
            throw ProcessError(ProcessError::Wait, "the copied process has crashed");
        }
        if (header.error) throw AppError(std::string(as_text(answer)), *header.error);
        return answer;
    } catch (const Watch::MemoryIsNeeded&) {
        child_.kill();
        watch.wait_for_room();
        return std::nullopt;
    }
}

void ForkedServer::take_shared(Bytes& answer) {
    for (std::size_t taken = 0; taken < answer.size();) {
        const ssize_t got = ::pread(shared_memory_, answer.data() + taken, answer.size() - taken,
                                    static_cast<off_t>(taken));
        if (got == 0) throw ProcessError(ProcessError::Wait, "the copied process told less");
        if (got < 0 && errno != EINTR) throw ProcessError(ProcessError::Wait, system_text(errno));
        if (got > 0) taken += static_cast<std::size_t>(got);
    }
    // It would take the room until the copy ends.
    if (::ftruncate(shared_memory_, 0) != 0) child_.kill();
}

bool ForkedServer::receive(void* data, std::size_t size, Watch& watch) {
    auto* at = static_cast<std::uint8_t*>(data);
    while (size > 0) {
        pollfd waited{connection_, POLLIN, 0};
        if (::poll(&waited, 1, check_interval_ms) == 0) {
            watch.look();
            continue;
        }
        const ssize_t got = ::recv(connection_, at, size, 0);
        if (got < 0 && errno == EINTR) continue;
        if (got <= 0) return false;
        at += got;
        size -= static_cast<std::size_t>(got);
    }
    return true;
}

}  // namespace orvan
