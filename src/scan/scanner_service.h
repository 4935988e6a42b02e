#pragma once

#include <condition_variable>
#include <functional>
#include <map>
#include <mutex>
#include <thread>

#include "base/work_folder.h"
#include "scan_records.h"

namespace orvan::scan {

using SendJson = std::function<void(std::string json)>;

struct Patience {
    // With scanners that tell nothing.
    std::chrono::milliseconds opening = std::chrono::seconds(30);
    std::chrono::milliseconds scanning = std::chrono::seconds(120);
    std::chrono::milliseconds between_looks = std::chrono::seconds(4);
};

// Scanners for the commands, which call this from many threads and wait for what they ask. Nothing
// is started before the first call. Everything throws AppError.
class ScannerService {
  public:
    explicit ScannerService(std::unique_ptr<Scanners> scanners, Patience patience = {});
    ~ScannerService();  // see stop()
    ScannerService(const ScannerService&) = delete;
    ScannerService& operator=(const ScannerService&) = delete;

    // Tells all scanners that there are, now and whenever one comes or goes.
    void start_browser(SendJson on_change);
    void stop_browser();  // lets go of all scanners as well

    ScannerCapabilities open(const std::string& id);
    ScannerCapabilities select_unit(const std::string& id, Unit unit);
    // The files of the pages, which stay until this service has ended. Tells how many there are.
    std::vector<std::string> scan(const std::string& id, const ScanSpec& spec,
                                  const SendJson& on_page);
    void cancel(const std::string& id);  // the scan then answers the pages that it has
    void close(const std::string& id);

    // Lets go of all scanners and deletes the pages. Nothing can be scanned any more.
    void stop();

  private:
    struct Session;
    class Use;

    void browse(const std::stop_token& stop);
    void take_found(const std::vector<ScannerName>& found);
    void tell_scanners() const;

    const std::unique_ptr<Scanners> scanners_;
    const Patience patience_;

    std::mutex mutex_;  // for all that follows
    std::condition_variable_any wake_;
    bool is_stopped_ = false;
    SendJson on_change_;
    std::vector<ScannerName> found_;
    std::map<std::string, Session> sessions_;
    std::vector<std::unique_ptr<WorkFolder>> page_folders_;
    std::jthread browser_;
};

}  // namespace orvan::scan
