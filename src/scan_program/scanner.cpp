#include "scanner.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "base/app_error.h"
#include "page_file.h"

namespace orvan::scan {

namespace {

using Clock = std::chrono::steady_clock;

constexpr const char* unknown_format = "The scanner sends pages in an unknown format.";

void check(SANE_Status status) {
    if (status != SANE_STATUS_GOOD) throw AppError(failure_text(status));
}

// The rows of a page as they are sent, made into samples of 8 bits.
class Rows {
  public:
    explicit Rows(const SANE_Parameters& page)
        : depth_(page.depth), channels_(page.format == SANE_FRAME_RGB ? 3 : 1) {
        const bool one_pass = page.format == SANE_FRAME_GRAY || page.format == SANE_FRAME_RGB;
        const bool known_depth = depth_ == 8 || depth_ == 16 || (depth_ == 1 && channels_ == 1);
        if (!one_pass || !known_depth || page.pixels_per_line <= 0) throw AppError(unknown_format);
        samples_.resize(std::size_t(page.pixels_per_line) * channels_);
        const std::size_t needed = (samples_.size() * depth_ + 7) / 8;
        if (page.bytes_per_line < 0 || std::size_t(page.bytes_per_line) < needed) {
            throw AppError(unknown_format);
        }
        sent_.reserve(page.bytes_per_line);
        sent_size_ = page.bytes_per_line;
    }

    int channels() const { return static_cast<int>(channels_); }

    void add(const SANE_Byte* data, std::size_t size, PageFile& file) {
        while (size > 0) {
            const std::size_t part = std::min(size, sent_size_ - sent_.size());
            sent_.insert(sent_.end(), data, data + part);
            data += part;
            size -= part;
            if (sent_.size() < sent_size_) return;
            convert();
            file.write_row(samples_);
            ++count_;
            sent_.clear();
        }
    }
    std::size_t count() const { return count_; }

  private:
    void convert() {
        for (std::size_t i = 0; i < samples_.size(); ++i) {
            if (depth_ == 8) {
                samples_[i] = sent_[i];
            } else if (depth_ == 16) {
                samples_[i] = sent_[2 * i + 1];  // in this machine's order: the high half is last
            } else {
                samples_[i] = sent_[i / 8] & (0x80 >> i % 8) ? 0 : 255;  // 1 is black
            }
        }
    }

    const int depth_;
    const std::size_t channels_;
    std::size_t sent_size_ = 0;
    std::size_t count_ = 0;
    std::vector<std::uint8_t> sent_;
    std::vector<std::uint8_t> samples_;
};

}  // namespace

Scanner::Scanner(const std::string& id, Report report) : report_(std::move(report)) {
    check(sane_open(id.c_str(), &handle_));
    report_({.kind = DeviceReport::Ready, .units = Options(handle_).units()});
}

void Scanner::close() {
    sane_close(handle_);
}

void Scanner::select_unit(Unit unit) {
    DeviceReport report{.kind = DeviceReport::UnitSelected};
    try {
        Options options(handle_);
        options.select_unit(unit);
        report.abilities = options.abilities(unit);
        unit_ = unit;
    } catch (const AppError& error) {
        report.error = error.what();
    }
    report_(report);
}

void Scanner::cancel() {
    const std::lock_guard lock(mutex_);
    cancelled_ = true;
    if (scanning_) sane_cancel(handle_);
}

void Scanner::scan(const PageSettings& settings) {
    DeviceReport report{.kind = DeviceReport::ScanComplete};
    try {
        scan_pages(settings);
    } catch (const AppError& error) {
        report.error = error.what();
    }
    end_scan();
    report_(report);
}

void Scanner::end_scan() {
    const std::lock_guard lock(mutex_);
    if (std::exchange(scanning_, false)) sane_cancel(handle_);  // also ends one that went well
}

void Scanner::scan_pages(const PageSettings& settings) {
    Options options(handle_);
    options.apply(unit_, settings);
    // Once they scan, many scanners tell nothing any more.
    horizontal_resolution_ = options.resolution("x");
    vertical_resolution_ = options.resolution("y");
    {
        const std::lock_guard lock(mutex_);
        scanning_ = true;
    }
    for (std::size_t pages = 0; start_page(pages);) {
        const std::string path = settings.folder + "/Scan " + std::to_string(++pages) + ".jpg";
        read_page(path);
        report_({.kind = DeviceReport::PageScanned, .path = path});
        if (unit_ == Unit::Flatbed) return;
    }
}

bool Scanner::start_page(std::size_t pages_before) {
    if (cancelled_) return false;
    const SANE_Status status = sane_start(handle_);
    if (status == SANE_STATUS_NO_DOCS && pages_before > 0) return false;
    check(status);
    return true;
}

void Scanner::read_page(const std::string& path) {
    SANE_Parameters page{};
    check(sane_get_parameters(handle_, &page));
    Rows rows(page);
    PageFile file(path, {static_cast<std::uint32_t>(page.pixels_per_line), rows.channels(),
                         horizontal_resolution_, vertical_resolution_});
    std::vector<SANE_Byte> buffer(256 * 1024);
    Clock::time_point told{};
    for (;;) {
        SANE_Int size = 0;
        const SANE_Status status =
            sane_read(handle_, buffer.data(), static_cast<SANE_Int>(buffer.size()), &size);
        if (status == SANE_STATUS_EOF) break;
        check(cancelled_ ? SANE_STATUS_CANCELLED : status);
        rows.add(buffer.data(), static_cast<std::size_t>(size), file);
        if (size > 0 && Clock::now() - told > std::chrono::seconds(1)) {
            told = Clock::now();
            report_({.kind = DeviceReport::DataArrived});
        }
    }
    const bool broke_off = page.lines > 0 && rows.count() < std::size_t(page.lines);
    if (cancelled_ || broke_off || rows.count() == 0) {
        throw AppError("The scanner did not send the whole page.");
    }
    file.finish();
}

}  // namespace orvan::scan
