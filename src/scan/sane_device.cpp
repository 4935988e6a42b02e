/*
 * Holds a scanner in a child process and tells what it reports through a callback. Orders are
 * written to the socket on the caller's thread, while reader_ waits for reports and watches the
 * child and two deadlines, one for closing and one for a cancelled scan. The atomics are what both
 * threads share. Destruction ends the orders, lets the reader finish and joins it, so no callback
 * runs afterwards.
 */
#include "sane_device.h"

#include <poll.h>
#include <spawn.h>
#include <sys/socket.h>
#include <unistd.h>

#include <array>
#include <atomic>
#include <chrono>
#include <csignal>
#include <filesystem>
#include <thread>

#include "base/app_error.h"
#include "base/child.h"
#include "base/descriptor.h"
#include "device_orders.h"

namespace orvan::scan {

namespace {

using Clock = std::chrono::steady_clock;

constexpr const char* silent = "The scanner stopped responding.";

// Leads a group of its own, with one end of the socket as its standard input. What drivers print
// goes where errors go.
pid_t start_program(const std::string& id, int socket) {
    const std::string program = scanner_program();
    // posix_spawn wants pointers to char that are not const, and a null at the end. The strings
    // belong to program and id, which outlive the call.
    std::array<char*, 4> arguments{const_cast<char*>(program.c_str()), const_cast<char*>("open"),
                                   const_cast<char*>(id.c_str()), nullptr};
    // These run in the child in the order in which they are added. The copy on standard input
    // lacks the close-on-exec flag that the socket itself has, so it is the one that the program
    // keeps.
    posix_spawn_file_actions_t files;
    ::posix_spawn_file_actions_init(&files);
    ::posix_spawn_file_actions_adddup2(&files, socket, STDIN_FILENO);
    ::posix_spawn_file_actions_adddup2(&files, STDERR_FILENO, STDOUT_FILENO);
    posix_spawnattr_t attributes;
    ::posix_spawnattr_init(&attributes);
    // An empty mask, or the child would inherit whatever signals the calling thread blocks.
    sigset_t none;
    sigemptyset(&none);
    ::posix_spawnattr_setpgroup(&attributes, 0);
    ::posix_spawnattr_setsigmask(&attributes, &none);
    ::posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETPGROUP | POSIX_SPAWN_SETSIGMASK);
    pid_t child = 0;
    const int error =
        ::posix_spawn(&child, program.c_str(), &files, &attributes, arguments.data(), environ);
    ::posix_spawnattr_destroy(&attributes);
    ::posix_spawn_file_actions_destroy(&files);
    // posix_spawn returns its error instead of setting errno. By now the attributes and file
    // actions are freed, so throwing leaks neither.
    if (error != 0) throw AppError("Could not open the scanner.");
    return child;
}

struct Connection {
    Connection() {
        std::array<int, 2> ends;
        // SOCK_SEQPACKET keeps the borders between messages, so one receive yields one record.
        if (::socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, ends.data()) != 0) {
            throw AppError("Could not open the scanner.");
        }
        ours = std::make_unique<Descriptor>(ends[0]);
        theirs = std::make_unique<Descriptor>(ends[1]);
    }
    std::unique_ptr<Descriptor> ours;
    std::unique_ptr<Descriptor> theirs;
};

class SaneDevice : public Device {
  public:
    SaneDevice(const std::string& id, Scanners::ReportDevice report)
        : report_(std::move(report)), child_(start_program(id, connection_.theirs->get())) {
        // While this process kept a copy of the child's end, the socket would not report a hang-up
        // when the child goes.
        connection_.theirs.reset();
        reader_ = std::thread([this] { read_reports(); });
    }
    // Gives the scanner a moment to move back to its place.
    ~SaneDevice() override {
        // The deadline comes first and the shutdown last: the child sees that no more orders come,
        // and the reader waits five seconds at most for its last reports, which report() then
        // drops. The callback runs on reader_, so it must not destroy the device, or the thread
        // would join itself.
        closed_by_ = Clock::now() + std::chrono::seconds(5);
        closing_ = true;
        ::shutdown(connection_.ours->get(), SHUT_WR);
        reader_.join();
    }

    void select_unit(Unit unit) override { order({DeviceOrder::SelectUnit, unit, {}}); }
    void scan(const PageSettings& settings) override {
        // Cleared before scanning_ is set, or the deadline of an earlier cancel could cut this
        // scan short.
        cancelled_by_ = for_ever;
        scanning_ = true;
        order({DeviceOrder::Scan, Unit::Flatbed, settings});
    }
    void cancel() override {
        cancelled_by_ = Clock::now() + std::chrono::seconds(20);
        order({DeviceOrder::Cancel, Unit::Flatbed, {}});
    }

  private:
    // Stands for no deadline, as no moment is later than it.
    static constexpr Clock::time_point for_ever = Clock::time_point::max();

    void order(const DeviceOrder& order) { send_record(connection_.ours->get(), order); }

    void report(DeviceReport news) {
        if (!closing_) report_(std::move(news));
    }

    // Runs on reader_. Unless the process itself sends Ended, the loop stops at a closed socket, a
    // passed deadline or an unreadable record, and both final reports are made up here. So the
    // listener hears of an end either way, unless the device is being closed.
    void read_reports() {
        try {
            while (wait_for_report()) {
                auto news = receive_record<DeviceReport>(connection_.ours->get());
                if (!news) break;
                // From here on the deadline of a cancel no longer counts.
                if (news->kind == DeviceReport::ScanComplete) scanning_ = false;
                // Read before news is moved away.
                const bool is_last = news->kind == DeviceReport::Ended;
                report(std::move(*news));
                if (is_last) return;
            }
        } catch (const std::runtime_error&) {
            // The process writes nonsense: it is as good as gone.
        }
        // A scan that was cancelled keeps its pages, even if the driver did not survive that.
        report({.kind = DeviceReport::ScanComplete, .error = silent});
        report({.kind = DeviceReport::Ended, .error = silent});
    }

    // False when there will be none. A driver may leave processes behind that keep the socket open.
    bool wait_for_report() {
        pollfd socket{connection_.ours->get(), POLLIN, 0};
        while (::poll(&socket, 1, 100) <= 0) {
            if (is_out_of_time()) return false;
            // The child may have sent reports just before it ended. A poll that does not wait
            // finds them, and the loop reads on until none is left.
            if (child_.has_ended()) return ::poll(&socket, 1, 0) > 0;
        }
        return true;
    }

    // A cancel 10 seconds into a scan sets the limit at 30. If ScanComplete has not come by then,
    // the scanner is given up.
    bool is_out_of_time() const {
        const Clock::time_point now = Clock::now();
        return now > closed_by_.load() || (scanning_ && now > cancelled_by_.load());
    }

    const Scanners::ReportDevice report_;
    // The order of these members matters: starting child_ needs the connection, and the thread,
    // started in the constructor's body, uses everything above it.
    Connection connection_;
    Child child_;
    std::atomic<bool> closing_ = false;
    std::atomic<bool> scanning_ = false;
    std::atomic<Clock::time_point> closed_by_ = for_ever;
    std::atomic<Clock::time_point> cancelled_by_ = for_ever;
    std::thread reader_;
};

}  // namespace

// Next to /usr/bin/app this gives /usr/bin/orvanpdf-scanner. The error code keeps read_symlink
// from throwing.
std::string scanner_program() {
    std::error_code error;
    const auto program = std::filesystem::read_symlink("/proc/self/exe", error);
    return (program.parent_path() / "orvanpdf-scanner").string();
}

std::unique_ptr<Device> open_sane_device(const std::string& id, Scanners::ReportDevice report) {
    return std::make_unique<SaneDevice>(id, std::move(report));
}

}  // namespace orvan::scan
