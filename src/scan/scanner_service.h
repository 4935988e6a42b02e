#pragma once

#include <chrono>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "scanner_sessions.h"

namespace orvan::scan {

// Scanners for the commands, which call this from many threads. Nothing is started before the first
// call. Everything throws AppError.
class ScannerService {
  public:
    struct Patience {
        std::chrono::milliseconds opening = std::chrono::seconds(30);
        std::chrono::milliseconds silence = std::chrono::seconds(120);  // while it scans
    };

    explicit ScannerService(std::unique_ptr<Scanners> scanners);
    ScannerService(std::unique_ptr<Scanners> scanners, Patience patience);
    ~ScannerService();  // see stop()
    ScannerService(const ScannerService&) = delete;
    ScannerService& operator=(const ScannerService&) = delete;

    // These return at once.
    void start_browser(SendJson on_change);
    void stop_browser();
    void cancel(const std::string& id);
    void close(const std::string& id);

    // These wait for the scanner.
    ScannerCapabilities open(const std::string& id);
    ScannerCapabilities select_unit(const std::string& id, Unit unit);
    // The files of the pages, which stay until this service has ended.
    std::vector<std::string> scan(const std::string& id, const ScanSpec& spec, SendJson on_page);

    // Lets go of all scanners and deletes the pages. Nothing can be scanned any more.
    void stop();

  private:
    void post(ScannerSessions::Step step);
    void run();
    ScannerCapabilities wait_for_unit(
        const std::string& id, const char* failure,
        const std::function<void(ScannerSessions&, std::function<void(OpenAnswer)>)>& ask);

    const std::unique_ptr<Scanners> scanners_;
    const Patience patience_;
    std::mutex mutex_;
    std::condition_variable wake_;
    std::deque<ScannerSessions::Step> steps_;
    bool stopping_ = false;
    std::thread thread_;
};

}  // namespace orvan::scan
