/*
 * Looks for scanners by running a helper program once for each look, and opens a scanner by
 * starting the same program with one end of a socket. No thread reads here: whoever holds the
 * device asks for reports with next_report(), which also finds out that the process has gone.
 */
#include "sane_scanners.h"

#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <array>
#include <filesystem>

#include "base/app_error.h"
#include "base/child.h"
#include "base/descriptor.h"
#include "base/process.h"
#include "device_orders.h"

namespace orvan::scan {

namespace {

using std::chrono::milliseconds;

std::string scanner_program() {
    std::error_code error;
    const auto program = std::filesystem::read_symlink("/proc/self/exe", error);
    return (program.parent_path() / "orvanpdf-scanner").string();
}

// With one end of the socket as its standard input. What drivers print goes where errors go.
pid_t start_program(const std::string& id, int socket) {
    try {
        return start_process(scanner_program(), {"open", id},
                             {socket, STDERR_FILENO, STDERR_FILENO});
    } catch (const ProcessError&) {
        throw AppError("Could not open the scanner.");
    }
}

class SaneDevice : public Device {
  public:
    // The temporary Descriptor holds the child's end just until start_program returns or throws.
    // Kept longer, it would hide the hang-up when the child goes.
    SaneDevice(const std::string& id, int ours, int theirs)
        : socket_(ours), child_(start_program(id, Descriptor(theirs).get())) {}
    // Gives the scanner a moment to move back to its place.
    ~SaneDevice() override {
        ::shutdown(socket_.get(), SHUT_WR);
        // Reads and drops what is still coming. A process that has gone makes next_report() answer
        // Ended, so the full five seconds pass only with one that neither finishes nor dies.
        const auto last = std::chrono::steady_clock::now() + std::chrono::seconds(5);
        while (std::chrono::steady_clock::now() < last) {
            const auto report = next_report(milliseconds(100));
            if (report && report->kind == DeviceReport::Ended) break;
        }
    }

    void order(const DeviceOrder& order) override { send_record(socket_.get(), order); }

    // Answers a report, or nothing when the process lives but stayed silent for that long. A
    // closed socket, an unreadable record, or a dead process with nothing left to read becomes an
    // Ended made up here.
    std::optional<DeviceReport> next_report(milliseconds patience) override {
        pollfd socket{socket_.get(), POLLIN, 0};
        try {
            if (::poll(&socket, 1, static_cast<int>(patience.count())) > 0) {
                // No record means that the other end has closed, which leads on to the Ended
                // below.
                if (auto report = receive_record<DeviceReport>(socket_.get())) return report;
            } else if (!child_.has_ended() || ::poll(&socket, 1, 0) > 0) {
                // Also taken when a dead process has left reports behind; the next call reads
                // them.
                return std::nullopt;
            }
            // It has gone, though a driver may have left processes behind that keep the socket
            // open.
        } catch (const std::runtime_error&) {
            // The process writes nonsense: it is as good as gone.
        }
        return DeviceReport{.kind = DeviceReport::Ended,
                            .error = "The scanner stopped responding."};
    }

  private:
    // Declared before child_, so that our end already has its owner if the start throws.
    const Descriptor socket_;
    Child child_;
};

class SaneScanners : public Scanners {
  public:
    std::vector<ScannerName> look(const std::atomic<bool>& cancelled) override {
        constexpr std::chrono::seconds limit{60};
        const ProcessOutput found = run_process(scanner_program(), {"list"}, limit, &cancelled);
        // Output that is no such list throws std::runtime_error, which ScannerService::browse
        // takes for a look without result.
        return Unpacker(found.stdout_bytes).take<std::vector<ScannerName>>();
    }

    std::unique_ptr<Device> open(const std::string& id) override {
        std::array<int, 2> ends;
        if (::socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, ends.data()) != 0) {
            throw AppError("Could not open the scanner.");
        }
        return std::make_unique<SaneDevice>(id, ends[0], ends[1]);
    }
};

}  // namespace

std::unique_ptr<Scanners> make_sane_scanners() {
    return std::make_unique<SaneScanners>();
}

}  // namespace orvan::scan
