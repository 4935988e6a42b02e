// Talks to scanners for the program, see device_orders.h: "list" writes what scanners there are,
// "open ID" holds one of them and obeys what comes through standard input.

#include <unistd.h>

#include <condition_variable>
#include <deque>
#include <iostream>
#include <mutex>
#include <string_view>
#include <thread>

#include "base/app_error.h"
#include "base/descriptor.h"
#include "scan/device_orders.h"
#include "scanner.h"

namespace {

using namespace orvan;
using namespace orvan::scan;

// SANE also offers cameras.
bool is_scanner(const SANE_Device& device) {
    const std::string_view type = device.type;
    return type.find("camera") == type.npos && !std::string_view(device.name).starts_with("v4l:");
}

int list_scanners() {
    // Drivers print what they like on standard output.
    const Descriptor output(::dup(STDOUT_FILENO));
    ::dup2(STDERR_FILENO, STDOUT_FILENO);
    const SANE_Device** devices = nullptr;
    if (sane_get_devices(&devices, SANE_FALSE) != SANE_STATUS_GOOD) return 1;
    std::vector<ScannerName> scanners;
    for (; *devices; ++devices) {
        const SANE_Device& device = **devices;
        if (!is_scanner(device)) continue;
        scanners.push_back({device.name, std::string(device.vendor) + " " + device.model});
    }
    output.write_all(packed(scanners));
    return 0;
}

// Orders wait here while the scanner is at work; only cancelling does not.
class Orders {
  public:
    explicit Orders(Scanner& scanner) : scanner_(scanner) {
        std::thread([this] { receive(); }).detach();  // the process ends without it
    }

    std::optional<DeviceOrder> next() {
        std::unique_lock lock(mutex_);
        wake_.wait(lock, [this] { return closed_ || !waiting_.empty(); });
        if (closed_) return std::nullopt;
        const DeviceOrder order = waiting_.front();
        waiting_.pop_front();
        return order;
    }

  private:
    void receive() {
        while (const auto order = receive_record<DeviceOrder>(STDIN_FILENO)) {
            if (order->kind == DeviceOrder::Cancel) {
                scanner_.cancel();
                continue;
            }
            if (order->kind == DeviceOrder::Scan) scanner_.expect_scan();
            const std::lock_guard lock(mutex_);
            waiting_.push_back(*order);
            wake_.notify_one();
        }
        {
            const std::lock_guard lock(mutex_);
            closed_ = true;
            wake_.notify_one();
        }
        // Nobody else ends this process when the program has crashed and the driver hangs.
        std::thread([] {
            std::this_thread::sleep_for(std::chrono::seconds(10));
            ::_exit(1);
        }).detach();
        scanner_.cancel();
    }

    Scanner& scanner_;
    std::mutex mutex_;
    std::condition_variable wake_;
    std::deque<DeviceOrder> waiting_;
    bool closed_ = false;
};

void hold_scanner(const std::string& id) {
    const auto report = [](const DeviceReport& news) { send_record(STDIN_FILENO, news); };
    try {
        // Never destroyed: the other thread may still be about to cancel.
        auto* scanner = new Scanner(id, report);
        auto* orders = new Orders(*scanner);
        while (const auto order = orders->next()) {
            if (order->kind == DeviceOrder::Scan) {
                scanner->scan(order->settings);
            } else {
                scanner->select_unit(order->unit);
            }
        }
        scanner->close();
    } catch (const AppError& error) {
        report({.kind = DeviceReport::Ended, .error = error.what()});
    }
}

}  // namespace

int main(int argument_count, char** arguments) {
    const std::string_view task = argument_count > 1 ? arguments[1] : "";
    if (sane_init(nullptr, nullptr) != SANE_STATUS_GOOD) return 1;
    int status = 0;
    if (task == "list") {
        status = list_scanners();
    } else if (task == "open" && argument_count == 3) {
        hold_scanner(arguments[2]);
    } else {
        std::cerr << "orvanpdf-scanner is started by OrvanPDF.\n";
        status = 2;
    }
    sane_exit();
    ::_exit(status);
}
