#include "sane_scanners.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <mutex>
#include <set>
#include <thread>

#include "base/process.h"
#include "sane_device.h"

namespace orvan::scan {

namespace {

// What the search for scanners has to know about the open ones.
struct InUse {
    std::mutex mutex;
    std::set<std::string> open;
    std::atomic<int> scanning = 0;
};

std::vector<ScannerName> look_for_scanners(const std::atomic<bool>& cancelled) {
    constexpr std::chrono::seconds limit{60};
    const Bytes found = run_process(scanner_program(), {"list"}, limit, &cancelled).stdout_bytes;
    return Unpacker(found).take<std::vector<ScannerName>>();
}

// There is no news of scanners that are plugged in, so this looks again and again.
class SaneBrowser : public Browser {
  public:
    SaneBrowser(std::shared_ptr<InUse> in_use, Scanners::ReportFound report)
        : in_use_(std::move(in_use)), report_(std::move(report)), thread_([this] { run(); }) {}
    ~SaneBrowser() override {
        {
            const std::lock_guard lock(mutex_);
            stopped_ = true;
        }
        wake_.notify_all();
        thread_.join();
    }

  private:
    void run() {
        constexpr std::chrono::seconds pause{4};
        std::unique_lock lock(mutex_);
        while (!stopped_) {
            lock.unlock();
            // Some drivers ask every scanner, which would disturb the one that is at work.
            if (in_use_->scanning == 0) look();
            lock.lock();
            wake_.wait_for(lock, pause, [this] { return stopped_.load(); });
        }
    }

    void look() {
        std::vector<ScannerName> found;
        try {
            found = look_for_scanners(stopped_);
        } catch (const std::runtime_error&) {
            return;  // a driver has failed; what was there is still there until one can tell
        }
        for (const ScannerName& scanner : found) {
            if (!contains(known_, scanner.id)) report_(scanner, true);
        }
        for (const ScannerName& scanner : known_) {
            if (contains(found, scanner.id)) continue;
            if (is_open(scanner.id)) {
                found.push_back(scanner);  // many cannot be found while they are in use
            } else {
                report_(scanner, false);
            }
        }
        known_ = std::move(found);
    }

    bool is_open(const std::string& id) {
        const std::lock_guard lock(in_use_->mutex);
        return in_use_->open.contains(id);
    }
    static bool contains(const std::vector<ScannerName>& scanners, const std::string& id) {
        return std::ranges::find(scanners, id, &ScannerName::id) != scanners.end();
    }

    const std::shared_ptr<InUse> in_use_;
    const Scanners::ReportFound report_;
    std::vector<ScannerName> known_;
    std::mutex mutex_;
    std::condition_variable wake_;
    std::atomic<bool> stopped_ = false;
    std::thread thread_;  // last: it uses all the others
};

// Tells the search what happens to the scanner.
class WatchedDevice : public Device {
  public:
    WatchedDevice(std::shared_ptr<InUse> in_use, const std::string& id,
                  Scanners::ReportDevice report)
        : in_use_(std::move(in_use)), id_(id) {
        device_ = open_sane_device(id, [this, report = std::move(report)](DeviceReport news) {
            if (news.kind == DeviceReport::ScanComplete) set_scanning(false);
            report(std::move(news));
        });
        const std::lock_guard lock(in_use_->mutex);
        in_use_->open.insert(id);
    }
    ~WatchedDevice() override {
        device_.reset();
        set_scanning(false);
        const std::lock_guard lock(in_use_->mutex);
        in_use_->open.erase(id_);
    }

    void select_unit(Unit unit) override { device_->select_unit(unit); }
    void scan(const PageSettings& settings) override {
        set_scanning(true);
        device_->scan(settings);
    }
    void cancel() override { device_->cancel(); }

  private:
    void set_scanning(bool scanning) {
        if (scanning_.exchange(scanning) != scanning) in_use_->scanning += scanning ? 1 : -1;
    }

    const std::shared_ptr<InUse> in_use_;
    const std::string id_;
    std::atomic<bool> scanning_ = false;
    std::unique_ptr<Device> device_;
};

class SaneScanners : public Scanners {
  public:
    std::unique_ptr<Browser> browse(ReportFound report) override {
        return std::make_unique<SaneBrowser>(in_use_, std::move(report));
    }
    std::unique_ptr<Device> open(const std::string& id, ReportDevice report) override {
        return std::make_unique<WatchedDevice>(in_use_, id, std::move(report));
    }

  private:
    const std::shared_ptr<InUse> in_use_ = std::make_shared<InUse>();
};

}  // namespace

std::unique_ptr<Scanners> make_sane_scanners() {
    return std::make_unique<SaneScanners>();
}

}  // namespace orvan::scan
