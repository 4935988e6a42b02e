#pragma once

#include <chrono>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <variant>
#include <vector>

#include "base/work_folder.h"
#include "scan_records.h"
#include "scanners.h"

namespace orvan::scan {

// Capabilities, or an error for the user.
using OpenAnswer = std::variant<ScannerCapabilities, std::string>;
// The files of the pages, or an error for the user.
using ScanAnswer = std::variant<std::vector<std::string>, std::string>;
using SendJson = std::function<void(std::string json)>;

struct ScanListener {
    std::function<void()> on_sign_of_life;  // a page, or a part of one
    SendJson on_page;                       // how many there are by now
    std::function<void(ScanAnswer)> on_end;
};

// The scanners that are known, those that are open, and what each of them is doing. Never waits,
// and belongs to one thread. Reports of the scanners are queued, not handled where they come in.
class ScannerSessions {
  public:
    using Clock = std::chrono::steady_clock;
    using Step = std::function<void(ScannerSessions&)>;

    // `queue` has a step run later on the thread that this belongs to.
    ScannerSessions(Scanners& scanners, std::function<void(Step)> queue)
        : scanners_(scanners), queue_(std::move(queue)) {}

    void start_browser(SendJson on_change);
    void stop_browser();
    void open(const std::string& id, std::function<void(OpenAnswer)> reply);
    void select_unit(const std::string& id, Unit unit, std::function<void(OpenAnswer)> reply);
    void scan(const std::string& id, const ScanSpec& spec, ScanListener listener);
    void cancel(const std::string& id);
    void close(const std::string& id);

    // A scanner needs a moment after its unit was selected. Starts the scans whose moment has
    // passed, and answers when to call this again; max() for not before something else happens.
    Clock::time_point start_armed_scans(Clock::time_point now);

  private:
    struct Idle {};
    struct AwaitingReply {
        std::function<void(OpenAnswer)> reply;
    };
    struct SelectingForScan {
        ScanSpec spec;
        ScanListener listener;
    };
    struct ScanArmed {
        SelectingForScan scan;
        Clock::time_point deadline;
    };
    struct ActiveScan {
        ScanListener listener;
        std::vector<std::string> pages;
        bool cancelled = false;
    };
    struct Session {
        std::uint64_t number = 0;  // a late report may be about an earlier one
        std::variant<Idle, AwaitingReply, SelectingForScan, ScanArmed> phase;
        std::vector<Unit> units;
        std::optional<ScannerCapabilities> capabilities;
        std::optional<ActiveScan> active;
        std::unique_ptr<Device> device;

        bool is_busy() const { return active || !std::holds_alternative<Idle>(phase); }
    };

    Session* find(const std::string& id);
    void handle_found(const ScannerName& scanner, bool is_there);
    void handle(const std::string& id, std::uint64_t number, const DeviceReport& report);
    void unit_selected(Session& session, const DeviceReport& report);
    void start_scan(Session& session, SelectingForScan scan);
    void scan_complete(Session& session, const std::optional<std::string>& error);
    void end_session(const std::string& id, const std::string& reason);
    void push_device_list() const;

    Scanners& scanners_;
    std::function<void(Step)> queue_;
    std::vector<ScannerName> devices_;
    SendJson on_change_;
    std::vector<std::unique_ptr<WorkFolder>> page_folders_;
    std::uint64_t last_number_ = 0;
    std::map<std::string, Session> sessions_;
    std::unique_ptr<Browser> browser_;
};

}  // namespace orvan::scan
