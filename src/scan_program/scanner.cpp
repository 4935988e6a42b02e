/*
 * Scans pages from a SANE device into numbered JPEG files. scan() applies the settings, then
 * start_page() and read_page() take turns until the feeder is empty, the flatbed has given its one
 * page, a cancel is seen or an error is thrown. Page turns the raw pieces into whole rows of 8-bit
 * samples, and write_page() encodes them once the page is complete. Errors of select_unit() and
 * scan() leave through the report callback, those of the constructor are thrown. cancelled_ and
 * scanning_ are what cancel() shares with the scanning thread.
 */
#include "scanner.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "base/app_error.h"
#include "base/file.h"
#include "base/images/jpeg.h"

namespace orvan::scan {

namespace {

using Clock = std::chrono::steady_clock;

void check(SANE_Status status) {
    if (status != SANE_STATUS_GOOD) throw AppError(failure_text(status));
}

// A page that arrives in pieces, made into samples of 8 bits.
class Page {
  public:
    // The numbers come from the driver, so they are checked before a row is read by them. SANE
    // gives -1 lines when the height is not known yet.
    explicit Page(const SANE_Parameters& page)
        : depth_(page.depth), height_(page.lines), row_size_(page.bytes_per_line) {
        const bool is_grey = page.format == SANE_FRAME_GRAY;
        const bool known_depth = depth_ == 8 || depth_ == 16 || (depth_ == 1 && is_grey);
        image_.width = static_cast<std::uint32_t>(std::max(page.pixels_per_line, 0));
        image_.channels = is_grey ? 1 : 3;
        samples_ = std::size_t{image_.width} * image_.channels;
        // A row may be longer than its samples need, but not shorter, or sample() would read past
        // its end. 1001 grey pixels of 1 bit need (1001 + 7) / 8 = 126 bytes.
        if ((!is_grey && page.format != SANE_FRAME_RGB) || !known_depth || samples_ == 0 ||
            page.bytes_per_line < 0 || row_size_ < (samples_ * depth_ + 7) / 8) {
            throw AppError("The scanner sends pages in an unknown format.");
        }
    }

    // Pieces end anywhere, so the start of an unfinished row waits in sent_ for the next call.
    // With rows of 300 bytes, a first piece of 700 gives two rows and leaves 100 bytes.
    void add(ByteView data) {
        append(sent_, data);
        std::size_t at = 0;
        for (; sent_.size() - at >= row_size_; at += row_size_) {
            for (std::size_t i = 0; i < samples_; ++i)
                image_.pixels.push_back(sample(&sent_[at], i));
            ++image_.height;
        }
        sent_.erase(sent_.begin(), sent_.begin() + static_cast<std::ptrdiff_t>(at));
        constexpr std::uint32_t highest = 65'500;  // that a JPEG file can be
        if (image_.height > highest) throw AppError("The scanned page is too large.");
    }

    // The height is not known before the end of most pages.
    bool is_whole() const {
        // With a height of -1 one row is enough here, and the end of the data decides. An
        // unfinished last row does not count.
        return image_.height > 0 && static_cast<std::int64_t>(image_.height) >= height_;
    }
    const Image& image() const { return image_; }

  private:
    std::uint8_t sample(const std::uint8_t* row, std::size_t i) const {
        if (depth_ == 8) return row[i];
        if (depth_ == 16) return row[2 * i + 1];  // in this machine's order: the high half is last
        // The leftmost pixel is the highest bit: for i = 10 it is byte 1 and the mask 0x80 >> 2 =
        // 0x20.
        return row[i / 8] & (0x80 >> i % 8) ? 0 : 255;  // 1 is black
    }

    const std::size_t depth_;
    const std::int64_t height_;
    const std::size_t row_size_;  // as it is sent
    std::size_t samples_ = 0;     // in a row
    Bytes sent_;
    Image image_;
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
        // Set last, so that a unit that could not be selected leaves the former one in use.
        unit_ = unit;
    } catch (const AppError& error) {
        report.error = error.what();
    }
    report_(report);
}

void Scanner::cancel() {
    const std::lock_guard lock(mutex_);
    // Set even when nothing is being scanned: start_page() then ends a scan that was expected but
    // has not begun.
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
    // Before the report, so that the device is idle again when the listener hears of the end.
    end_scan();
    report_(report);
}

void Scanner::end_scan() {
    const std::lock_guard lock(mutex_);
    // Cleared under the lock that cancel() takes, so a late cancel() no longer reaches the handle,
    // which may be closed by then.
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
        // Before the first sane_start(), so that cancel() can reach the device from then on.
        scanning_ = true;
    }
    for (std::size_t pages = 0; start_page(pages);) {
        const std::string path = settings.folder + "/Scan " + std::to_string(++pages) + ".jpg";
        read_page(path);
        report_({.kind = DeviceReport::PageScanned, .path = path});
        // A flatbed would start again and scan the same sheet without end.
        if (unit_ == Unit::Flatbed) return;
    }
}

bool Scanner::start_page(std::size_t pages_before) {
    // A cancel() that slips in between this line and sane_start() is noticed by read_page().
    if (cancelled_) return false;
    const SANE_Status status = sane_start(handle_);
    // An empty feeder ends a scan that has pages; before the first page it is an error.
    if (status == SANE_STATUS_NO_DOCS && pages_before > 0) return false;
    check(status);
    return true;
}

void Scanner::read_page(const std::string& path) {
    SANE_Parameters parameters{};
    check(sane_get_parameters(handle_, &parameters));
    Page page(parameters);
    Bytes buffer(256 * 1024);
    Clock::time_point told{};
    for (;;) {
        SANE_Int size = 0;
        const SANE_Status status =
            sane_read(handle_, buffer.data(), static_cast<SANE_Int>(buffer.size()), &size);
        if (status == SANE_STATUS_EOF) break;
        // After a cancel the status may still be good, so the flag goes first.
        check(cancelled_ ? SANE_STATUS_CANCELLED : status);
        page.add(ByteView(buffer).first(static_cast<std::size_t>(size)));
        if (size > 0 && Clock::now() - told > std::chrono::seconds(1)) {
            told = Clock::now();
            report_({.kind = DeviceReport::DataArrived});
        }
    }
    // A cancelled read can also end like a finished page, and with an unknown height is_whole()
    // could not tell the difference.
    if (cancelled_ || !page.is_whole()) {
        throw AppError("The scanner did not send the whole page.");
    }
    write_page(page.image(), path);
}

void Scanner::write_page(const Image& page, const std::string& path) const {
    ImageView view = page.view();
    view.dots_per_inch = horizontal_resolution_;
    try {
        write_file(path,
                   images::encode_jpeg(
                       view, {.quality = 90, .vertical_dots_per_inch = vertical_resolution_}));
    } catch (const FileError& error) {
        throw AppError(std::string("File error: ") + error.what());
    } catch (const ImageError&) {
        throw AppError("The scanned page is too large.");
    }
}

}  // namespace orvan::scan
