/*
 * Keeps a session for each open scanner and moves it from phase to phase as reports come in.
 * Callbacks from the browser and the devices touch nothing themselves: they put a function on
 * queue_, which later leads to handle_found() or handle(). A scan first selects its unit, then
 * stays armed until start_armed_scans() finds its time come, and is active until ScanComplete.
 * There are no locks, so the calls and the queued functions have to run one at a time.
 */
#include "scanner_sessions.h"

#include <algorithm>
#include <utility>

#include "base/app_error.h"
#include "base/path_text.h"
#include "debug_lines.h"

namespace orvan::scan {

namespace {

// How long a scan waits after the last news of its unit's abilities.
constexpr std::chrono::milliseconds settling_time{500};
constexpr const char* busy = "The scanner is busy.";
constexpr const char* not_open = "Open the scanner first.";

}  // namespace

ScannerSessions::Session* ScannerSessions::find(const std::string& id) {
    const auto entry = sessions_.find(id);
    return entry == sessions_.end() ? nullptr : &entry->second;
}

void ScannerSessions::push_device_list() const {
    if (!on_change_) return;
    JsonWriter json;
    json.begin_array();
    for (const auto& [id, name] : devices_) {
        json.begin_object().key("id").value(id);
        json.key("name").value(name.empty() ? "Scanner" : name).end_object();
    }
    on_change_(json.end_array().text());
}

void ScannerSessions::start_browser(SendJson on_change) {
    if (!browser_) {
        // The callback gets a copy of the queue and no pointer to this object; the sessions are
        // handed in when the queued function runs.
        browser_ = scanners_.browse([queue = queue_](const ScannerName& scanner, bool is_there) {
            queue([=](ScannerSessions& sessions) { sessions.handle_found(scanner, is_there); });
        });
    }
    on_change_ = std::move(on_change);
    push_device_list();
}

void ScannerSessions::stop_browser() {
    // Begins at the front each time, because end_session() takes the entry out and would spoil an
    // iteration. The key is copied, as the original goes with its entry.
    while (!sessions_.empty())
        end_session(std::string(sessions_.begin()->first), "Scanning was interrupted.");
    browser_.reset();
    on_change_ = nullptr;
    devices_.clear();
}

void ScannerSessions::handle_found(const ScannerName& scanner, bool is_there) {
    if (!browser_) return;  // found before it was stopped
    const auto known = std::ranges::find(devices_, scanner.id, &ScannerName::id);
    if (!is_there) {
        if (known != devices_.end()) devices_.erase(known);
        // Does nothing if that scanner is not open.
        end_session(scanner.id, "The scanner was disconnected.");
    } else if (known == devices_.end()) {
        devices_.push_back(scanner);
    }
    push_device_list();
}

void ScannerSessions::open(const std::string& id, std::function<void(OpenAnswer)> reply) {
    // Opening twice does no harm: the second caller gets the known capabilities, or hears that the
    // scanner is busy while the first still waits for them.
    if (const Session* session = find(id)) {
        return session->capabilities ? reply(*session->capabilities) : reply(busy);
    }
    if (std::ranges::find(devices_, id, &ScannerName::id) == devices_.end()) {
        return reply("That scanner is no longer available.");
    }
    Session session;
    // Tells sessions with the same id apart. If session 1 is closed and the scanner opened again
    // as 2, a late report queued for 1 is dropped in handle().
    session.number = ++last_number_;
    try {
        session.device = scanners_.open(
            id, [queue = queue_, id, number = session.number](const DeviceReport& report) {
                queue([=](ScannerSessions& sessions) { sessions.handle(id, number, report); });
            });
    } catch (const AppError& error) {
        return reply(error.what());
    }
    // Reached only when the device could be opened, so a failure leaves no session behind.
    session.phase = AwaitingReply{std::move(reply)};
    sessions_.emplace(id, std::move(session));
}

void ScannerSessions::select_unit(const std::string& id, Unit unit,
                                  std::function<void(OpenAnswer)> reply) {
    Session* session = find(id);
    if (!session) return reply(not_open);
    if (session->is_busy()) return reply(busy);
    session->phase = AwaitingReply{std::move(reply)};
    session->device->select_unit(unit);
}

void ScannerSessions::scan(const std::string& id, const ScanSpec& spec, ScanListener listener) {
    Session* session = find(id);
    if (!session) return listener.on_end(not_open);
    if (session->is_busy()) return listener.on_end(busy);
    // The scan itself waits for unit_selected(), since its settings depend on what the unit
    // reports.
    session->phase = SelectingForScan{spec, std::move(listener)};
    session->device->select_unit(spec.unit);
}

void ScannerSessions::cancel(const std::string& id) {
    Session* session = find(id);
    if (!session) return;
    // A running scan does not end here. It is marked, and its listener gets the pages when
    // ScanComplete comes.
    if (session->active) {
        session->active->cancelled = true;
        return session->device->cancel();
    }
    // Before the scan has started there is nothing to wait for, so it ends at once with an empty
    // list. Merely opening or selecting a unit is not cancelled.
    const std::vector<std::string> no_pages;
    if (const auto* waiting = std::get_if<SelectingForScan>(&session->phase)) {
        waiting->listener.on_end(no_pages);
    } else if (const auto* armed = std::get_if<ScanArmed>(&session->phase)) {
        armed->scan.listener.on_end(no_pages);
    } else {
        return;
    }
    // Comes last, because waiting and armed point into the phase that this replaces.
    session->phase = Idle{};
}

void ScannerSessions::close(const std::string& id) {
    end_session(id, "The scanner session was closed.");
}

void ScannerSessions::end_session(const std::string& id, const std::string& reason) {
    // Taken out of the map before anybody is told, so that a listener that asks again finds the
    // scanner closed. The node keeps the session alive until this returns.
    const auto node = sessions_.extract(id);
    if (node.empty()) return;
    const Session& session = node.mapped();
    if (const auto* waiting = std::get_if<AwaitingReply>(&session.phase)) {
        waiting->reply(reason);
    } else if (const auto* selecting = std::get_if<SelectingForScan>(&session.phase)) {
        selecting->listener.on_end(reason);
    } else if (const auto* armed = std::get_if<ScanArmed>(&session.phase)) {
        armed->scan.listener.on_end(reason);
    }
    // The device is told to cancel before the listener hears the reason; pages scanned so far are
    // not passed on.
    if (session.active) {
        session.device->cancel();
        session.active->listener.on_end(reason);
    }
}

void ScannerSessions::handle(const std::string& id, std::uint64_t number,
                             const DeviceReport& report) {
    Session* session = find(id);
    // The session may have ended, or been replaced, while the report was in the queue.
    if (!session || session->number != number) return;
    write_debug_line(report);
    switch (report.kind) {
        case DeviceReport::Ready: {
            // Kept for unit_selected(), whose report covers one unit only. If no units are named,
            // a flatbed is tried.
            session->units = report.units;
            const bool has_flatbed =
                report.units.empty() || std::ranges::count(report.units, Unit::Flatbed) > 0;
            return session->device->select_unit(has_flatbed ? Unit::Flatbed : report.units[0]);
        }
        case DeviceReport::UnitSelected:
            // It never opened; the next try begins anew.
            if (report.error && !session->capabilities) return end_session(id, *report.error);
            return unit_selected(*session, report);
        case DeviceReport::DataArrived:
            if (session->active) session->active->listener.on_sign_of_life();
            return;
        case DeviceReport::PageScanned:
            // Pages that arrive when no scan is active belong to nobody and are dropped.
            if (!session->active) return;
            session->active->pages.push_back(report.path);
            session->active->listener.on_sign_of_life();
            return session->active->listener.on_page(std::to_string(session->active->pages.size()));
        case DeviceReport::ScanComplete:
            return scan_complete(*session, report.error);
        case DeviceReport::Ended:
            return end_session(id, report.error.value_or("The scanner session was closed."));
    }
}

void ScannerSessions::unit_selected(Session& session, const DeviceReport& report) {
    // Without resolutions the unit is not ready yet.
    if (!report.error && report.abilities.resolutions.empty()) return;
    // Moved out first, so that a reply finds the session idle and may ask for something new. The
    // pointers below point into this local copy, and at most one of waiting and selecting is set.
    auto phase = std::exchange(session.phase, Idle{});
    auto* waiting = std::get_if<AwaitingReply>(&phase);
    auto* selecting = std::get_if<SelectingForScan>(&phase);
    // News during the wait arms the scan anew: a report at 0 ms sets the start to 500, another at
    // 300 moves it to 800.
    if (auto* armed = std::get_if<ScanArmed>(&phase)) selecting = &armed->scan;

    if (report.error) {
        if (waiting) waiting->reply(*report.error);
        if (selecting) selecting->listener.on_end(*report.error);
        return;
    }
    // The selected unit comes first, as start_scan() fits its settings to the front one.
    session.capabilities = ScannerCapabilities{{report.abilities}};
    for (const Unit unit : session.units) {
        if (unit == report.abilities.unit) continue;
        session.capabilities->units.push_back({.unit = unit});
    }
    if (waiting) waiting->reply(*session.capabilities);
    if (selecting) {
        session.phase = ScanArmed{std::move(*selecting), Clock::now() + settling_time};
    }
}

// Starts each scan whose time has come and answers when the next is due, or the largest time point
// if none is waiting. The caller has to call again by then.
ScannerSessions::Clock::time_point ScannerSessions::start_armed_scans(Clock::time_point now) {
    auto next = Clock::time_point::max();
    for (auto& [id, session] : sessions_) {
        const auto* armed = std::get_if<ScanArmed>(&session.phase);
        if (!armed) continue;
        if (armed->deadline > now) {
            next = std::min(next, armed->deadline);
            continue;
        }
        // The session is idle before start_scan() runs, so a scan that fails to start leaves it
        // ready for the next.
        start_scan(session, std::get<ScanArmed>(std::exchange(session.phase, Idle{})).scan);
    }
    return next;
}

void ScannerSessions::start_scan(Session& session, SelectingForScan scan) {
    try {
        // Each scan gets its own folder, kept here because the listener is given paths into it
        // that must outlast the scan.
        page_folders_.push_back(std::make_unique<WorkFolder>("orvanpdf-scan-", "File error: "));
    } catch (const AppError& error) {
        return scan.listener.on_end(error.what());
    }
    // Capabilities are there for certain: a scan is armed only after unit_selected() has set them.
    const PageSettings settings = settings_for(scan.spec, session.capabilities->units.front(),
                                               page_folders_.back()->path().string());
    write_debug_line(settings);
    // Set before the order goes out, so that the first report already finds its scan.
    session.active = ActiveScan{std::move(scan.listener), {}, false};
    session.device->scan(settings);
}

void ScannerSessions::scan_complete(Session& session, const std::optional<std::string>& error) {
    // A device whose process is lost reports ScanComplete even when nothing was being scanned.
    if (!session.active) return;
    // Taken out before the listener is called, which thus finds no active scan and can begin
    // another.
    const ActiveScan scan = std::move(*std::exchange(session.active, std::nullopt));
    // After a cancel an error does not matter, and the pages that came are answered.
    if (error && !scan.cancelled) return scan.listener.on_end(*error);
    scan.listener.on_end(scan.pages);
}

}  // namespace orvan::scan
