/*
 * Shares scanners between threads, with one user for each scanner at a time. A call that talks
 * with a scanner makes a Use, which claims the session under mutex_ and frees it when it goes; in
 * between, the device is used without the mutex. Others reach that user only through the atomics
 * interruption and is_cancelled, which it checks between short waits for reports. A browser thread
 * keeps looking for scanners and tells of changes to the list.
 */
#include "scanner_service.h"

#include <algorithm>
#include <utility>

#include "base/app_error.h"
#include "debug_lines.h"

namespace orvan::scan {

namespace {

using Clock = std::chrono::steady_clock;

constexpr const char* interrupted = "Scanning was interrupted.";
constexpr const char* no_answer = "The scanner did not respond.";

}  // namespace

// What is known of a scanner that somebody has asked for. `user` tells whether a thread talks with
// it, to which the device and what it can do belong meanwhile.
struct ScannerService::Session {
    // Changed under mutex_. Scan is kept apart from Somebody because browse() holds back its looks
    // during a scan only.
    enum : std::uint8_t { Nobody, Somebody, Scan } user = Nobody;
    // Set under mutex_ but read by the user without it. It points to string constants, so nobody
    // has to own the text.
    std::atomic<const char*> interruption = nullptr;  // why its user has to end
    // Each new Use clears it, so a cancel while nobody uses the scanner has no effect.
    std::atomic<bool> is_cancelled = false;

    std::unique_ptr<Device> device;  // null: not open
    std::vector<Unit> units;
    ScannerCapabilities capabilities;
};

// Talks with a scanner, which one thread at a time can do.
class ScannerService::Use {
  public:
    // With an interruption it takes the scanner from whoever uses it.
    Use(ScannerService& service, const std::string& id, const char* interruption = nullptr)
        : service_(service) {
        std::unique_lock lock(service.mutex_);
        // Creates the session at first use. Entries of a map stay where they are and sessions are
        // not erased, so the pointer holds without the lock.
        session_ = &service.sessions_[id];
        // Whoever interrupts needs the present user gone; everybody else also waits until the
        // interruption has been dealt with.
        const auto is_free = [&] {
            return session_->user == Session::Nobody &&
                   (interruption != nullptr || session_->interruption == nullptr);
        };
        // Set before waiting: the present user finds it in hear(), throws, and its destructor
        // wakes this thread.
        if (interruption != nullptr) session_->interruption = interruption;
        // One that is being closed is soon there again.
        if (session_->interruption != nullptr) service.wake_.wait(lock, is_free);
        // Checked after the wait, during which the service may have been stopped. Interrupting is
        // still allowed then, as stop() itself closes the scanners that way.
        if (service.is_stopped_ && interruption == nullptr) {
            throw AppError("The scanner service is not available.");
        }
        // Without an interruption there was no wait, so a second caller is turned away at once
        // instead of queueing.
        if (!is_free()) throw AppError("The scanner is busy.");
        session_->user = Session::Somebody;
        session_->interruption = nullptr;
        session_->is_cancelled = false;
    }
    ~Use() {
        const std::lock_guard lock(service_.mutex_);
        session_->user = Session::Nobody;
        service_.wake_.notify_all();
    }
    Use(const Use&) = delete;
    Use& operator=(const Use&) = delete;

    // Its driver may have ended since somebody last asked.
    bool is_open() {
        // Takes all reports that are waiting, without patience, so that the next order does not
        // meet old ones. Ended drops the device, which also ends the loop.
        while (session_->device) {
            const auto report = session_->device->next_report({});
            if (!report) return true;
            if (report->kind == DeviceReport::Ended) close();
        }
        return false;
    }
    void require_open() {
        if (!is_open()) throw AppError("Open the scanner first.");
    }
    void close() { session_->device.reset(); }

    void open(const std::string& id) {
        session_->device = service_.scanners_->open(id);
        try {
            session_->units = wait_for(DeviceReport::Ready).units;
            const std::vector<Unit>& units = session_->units;
            // A scanner that names no units is taken to have a flatbed; one with just a feeder
            // starts with that.
            const bool has_flatbed = units.empty() || std::ranges::count(units, Unit::Flatbed) > 0;
            select_unit(has_flatbed ? Unit::Flatbed : units[0]);
        } catch (const AppError&) {
            close();  // the next try begins anew
            throw;
        }
    }

    // A failure here leaves the device open. It is open() that closes it then, since a scanner
    // without capabilities is of no use to later calls.
    void select_unit(Unit unit) {
        session_->device->order({DeviceOrder::SelectUnit, unit});
        const DeviceReport report = wait_for(DeviceReport::UnitSelected);
        if (report.error || report.abilities.resolutions.empty()) {
            throw AppError(report.error.value_or(no_answer));
        }
        // The selected unit must come first, because scan() and the JSON take the front one. Of
        // the others just the kind is known.
        session_->capabilities = {{report.abilities}};
        for (const Unit other : session_->units) {
            if (other != unit) session_->capabilities.units.push_back({.unit = other});
        }
    }
    const ScannerCapabilities& capabilities() const { return session_->capabilities; }

    std::vector<std::string> scan(const ScanSpec& spec, const SendJson& on_page) {
        // Selected anew for each scan, so that the settings are fitted to the abilities of the
        // unit that will scan.
        select_unit(spec.unit);
        const PageSettings settings =
            settings_for(spec, capabilities().units.front(), begin_scan());
        write_debug_line(settings);
        session_->device->order({DeviceOrder::Scan, spec.unit, settings});
        std::vector<std::string> pages;
        // receive_pages() fills the list by reference, so the pages that came before an error are
        // still here to be returned after a cancel.
        try {
            receive_pages(pages, on_page);
        } catch (const AppError&) {
            // Even if the driver did not survive that.
            if (!session_->is_cancelled) throw;
        }
        return pages;
    }

  private:
    // Answers the folder for its pages.
    std::string begin_scan() {
        // Made before locking, to keep work on the disk out of the mutex. The service owns the
        // folder, so the pages outlast this Use and the session.
        auto folder = std::make_unique<WorkFolder>("orvanpdf-scan-", "File error: ");
        const std::lock_guard lock(service_.mutex_);
        session_->user = Session::Scan;
        return service_.page_folders_.emplace_back(std::move(folder))->path().string();
    }

    void receive_pages(std::vector<std::string>& pages, const SendJson& on_page) {
        constexpr std::chrono::seconds to_end{20};
        bool is_ending = false;
        // The limit is for silence, not for the whole scan: with 120 seconds of patience, a report
        // at 100 moves it to 220. A cancel at 110 then fixes it at 130, and later reports no
        // longer move it.
        auto last = Clock::now() + service_.patience_.scanning;
        for (;;) {
            // The exchange sees to it that Cancel is ordered once, however often the loop comes
            // by.
            if (session_->is_cancelled && !std::exchange(is_ending, true)) {
                session_->device->order({DeviceOrder::Cancel});
                last = Clock::now() + to_end;
            }
            const auto report = hear(last, "The scanner stopped responding.");
            if (!report) continue;
            if (!is_ending) last = Clock::now() + service_.patience_.scanning;
            if (report->kind == DeviceReport::PageScanned) {
                pages.push_back(report->path);
                // Tells the count so far: 1 after the first page, 2 after the second.
                on_page(std::to_string(pages.size()));
            }
            if (report->kind != DeviceReport::ScanComplete) continue;
            if (report->error) throw AppError(*report->error);
            return;
        }
    }

    // Drops reports of other kinds, which do not extend the time.
    DeviceReport wait_for(DeviceReport::Kind kind) {
        const auto last = Clock::now() + service_.patience_.opening;
        for (;;) {
            const auto report = hear(last, no_answer);
            if (report && report->kind == kind) return *report;
        }
    }

    // What the scanner tells within a moment.
    std::optional<DeviceReport> hear(Clock::time_point last, const char* silent) {
        // Looked at before every wait of at most 50 milliseconds, so an interruption is noticed
        // soon.
        if (const char* reason = session_->interruption) throw AppError(reason);
        const auto report = session_->device->next_report(std::chrono::milliseconds(50));
        if (report) write_debug_line(*report);
        // A report from a living scanner is passed on whatever the time, and silence is fine until
        // the limit. What remains is Ended or a timeout; both close the device, so that later
        // calls find it not open.
        if (report ? report->kind != DeviceReport::Ended : Clock::now() < last) return report;
        close();
        throw AppError(report ? report->error.value_or(silent) : silent);
    }

    ScannerService& service_;
    Session* session_ = nullptr;
};

ScannerService::ScannerService(std::unique_ptr<Scanners> scanners, Patience patience)
    : scanners_(std::move(scanners)), patience_(patience) {}

ScannerService::~ScannerService() {
    stop();
}

// The flag goes first, so that no new user or browser can start. stop_browser() then waits for the
// present users, and only after that can the pages be deleted.
void ScannerService::stop() {
    {
        const std::lock_guard lock(mutex_);
        is_stopped_ = true;
    }
    stop_browser();
    page_folders_.clear();
}

void ScannerService::start_browser(SendJson on_change) {
    const std::lock_guard lock(mutex_);
    if (is_stopped_) throw AppError("The scanner service is not available.");
    // A second call replaces the listener and keeps the running browser; the new listener gets the
    // present list at once.
    on_change_ = std::move(on_change);
    tell_scanners();
    if (browser_.joinable()) return;
    browser_ = std::jthread([this](const std::stop_token& stop) { browse(stop); });
}

void ScannerService::stop_browser() {
    std::vector<std::string> known;
    // Declared outside the locked block, since its destructor joins and browse() needs the mutex
    // to finish.
    std::jthread ending;  // when this goes
    {
        const std::lock_guard lock(mutex_);
        // All sessions are marked before the first is waited for, so that their users wind up at
        // the same time and not one after another.
        for (auto& [id, session] : sessions_) {
            session.interruption = interrupted;
            known.push_back(id);
        }
        ending = std::move(browser_);
        ending.request_stop();
        on_change_ = nullptr;
        found_.clear();
    }
    for (const std::string& id : known)
        Use(*this, id, interrupted).close();
}

// There is no news of scanners that are plugged in, so this looks again and again.
void ScannerService::browse(const std::stop_token& stop) {
    // look() takes a flag, not a stop token; the callback turns one into the other, which ends a
    // look that is under way.
    std::atomic<bool> is_over = false;
    const std::stop_callback on_stop(stop, [&] { is_over = true; });
    std::unique_lock lock(mutex_);
    while (!is_over) {
        // Some drivers ask every scanner, which would disturb the one that is at work.
        const bool is_quiet = std::ranges::none_of(
            sessions_, [](const auto& session) { return session.second.user == Session::Scan; });
        if (is_quiet) {
            // A look can take long, and the other calls need the mutex meanwhile.
            lock.unlock();
            std::optional<std::vector<ScannerName>> found;
            try {
                found = scanners_->look(is_over);
            } catch (const std::runtime_error&) {
                // A driver has failed. What was there is still there until one can tell.
            }
            lock.lock();
            // stop_browser() may have emptied the list during the look; it must not be filled
            // again.
            if (found && !is_over) take_found(*found);
        }
        // The condition is never true, so users that wake others do not shorten the pause. Only a
        // stop does.
        wake_.wait_for(lock, stop, patience_.between_looks, [] { return false; });
    }
}

// Needs mutex_. If A and B are known, A is open and a look finds just C, the list becomes A and C.
void ScannerService::take_found(const std::vector<ScannerName>& found) {
    const std::vector<ScannerName> before = found_;
    std::erase_if(found_, [&](const ScannerName& scanner) {
        const Session& session = sessions_[scanner.id];
        // Many cannot be found while they are in use.
        const bool is_held = session.user != Session::Nobody || session.device;
        return !is_held && std::ranges::find(found, scanner.id, &ScannerName::id) == found.end();
    });
    for (const ScannerName& scanner : found) {
        if (std::ranges::find(found_, scanner.id, &ScannerName::id) == found_.end())
            found_.push_back(scanner);
    }
    if (found_ != before) tell_scanners();
}

// Called with mutex_ held, so the listener must not call the service from within.
void ScannerService::tell_scanners() const {
    if (!on_change_) return;
    JsonWriter json;
    json.list(found_, [](JsonWriter& out, const ScannerName& scanner) {
        out.object({{"id", scanner.id}, {"name", scanner.name.empty() ? "Scanner" : scanner.name}});
    });
    on_change_(json.text());
}

ScannerCapabilities ScannerService::open(const std::string& id) {
    Use scanner(*this, id);
    // A scanner that is still open answers what is already known of it, even if no look finds it
    // now.
    if (!scanner.is_open()) {
        {
            const std::lock_guard lock(mutex_);
            if (std::ranges::find(found_, id, &ScannerName::id) == found_.end())
                throw AppError("That scanner is no longer available.");
        }
        scanner.open(id);
    }
    return scanner.capabilities();
}

ScannerCapabilities ScannerService::select_unit(const std::string& id, Unit unit) {
    Use scanner(*this, id);
    scanner.require_open();
    scanner.select_unit(unit);
    return scanner.capabilities();
}

std::vector<std::string> ScannerService::scan(const std::string& id, const ScanSpec& spec,
                                              const SendJson& on_page) {
    Use scanner(*this, id);
    scanner.require_open();
    return scanner.scan(spec, on_page);
}

// Makes no Use, which the running scan would turn away. Setting the flag is enough:
// receive_pages() sees it and orders the cancel.
void ScannerService::cancel(const std::string& id) {
    const std::lock_guard lock(mutex_);
    sessions_[id].is_cancelled = true;
}

void ScannerService::close(const std::string& id) {
    Use(*this, id, "The scanner session was closed.").close();
}

}  // namespace orvan::scan
