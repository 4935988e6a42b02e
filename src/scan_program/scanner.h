#pragma once

#include <sane/sane.h>

#include <atomic>
#include <functional>
#include <mutex>
#include <string>

#include "base/image.h"
#include "options.h"

namespace orvan::scan {

// An open scanner. All but cancel() block, and belong to one thread.
class Scanner {
  public:
    using Report = std::function<void(const DeviceReport&)>;

    Scanner(const std::string& id, Report report);  // throws AppError
    Scanner(const Scanner&) = delete;
    Scanner& operator=(const Scanner&) = delete;

    void select_unit(Unit unit);
    void scan(const PageSettings& settings);
    // From any thread: what is cancelled is the scan that was last expected, begun or not.
    void expect_scan() { cancelled_ = false; }
    void cancel();
    void close();  // the last call but for cancel()

  private:
    void scan_pages(const PageSettings& settings);
    bool start_page(std::size_t pages_before);  // false: there are no more
    void read_page(const std::string& path);
    void write_page(const Image& page, const std::string& path) const;
    void end_scan();

    const Report report_;
    SANE_Handle handle_ = nullptr;
    Unit unit_ = Unit::Flatbed;
    double horizontal_resolution_ = 0;  // pixels to the inch
    double vertical_resolution_ = 0;
    std::mutex mutex_;  // sane_cancel must find the scan that it is for
    bool scanning_ = false;
    std::atomic<bool> cancelled_ = false;
};

}  // namespace orvan::scan
