#include "scanner_service.h"

#include <atomic>
#include <future>
#include <system_error>
#include <utility>

#include "base/app_error.h"

namespace orvan::scan {

namespace {

using Clock = ScannerSessions::Clock;

template <typename Value>
Value value_or_throw(std::variant<Value, std::string> answer) {
    if (const auto* error = std::get_if<std::string>(&answer)) throw AppError(*error);
    return std::get<Value>(std::move(answer));
}

}  // namespace

ScannerService::ScannerService(std::unique_ptr<Scanners> scanners)
    : ScannerService(std::move(scanners), Patience()) {}

ScannerService::ScannerService(std::unique_ptr<Scanners> scanners, Patience patience)
    : scanners_(std::move(scanners)), patience_(patience) {}

ScannerService::~ScannerService() {
    stop();
}

void ScannerService::stop() {
    {
        const std::lock_guard lock(mutex_);
        stopping_ = true;
    }
    wake_.notify_all();
    if (thread_.joinable()) thread_.join();
}

void ScannerService::post(ScannerSessions::Step step) {
    {
        const std::lock_guard lock(mutex_);
        try {
            if (!stopping_ && !thread_.joinable()) thread_ = std::thread([this] { run(); });
        } catch (const std::system_error&) {
            throw AppError("The scanner service is not available.");
        }
        if (stopping_) throw AppError("The scanner service is not available.");
        steps_.push_back(std::move(step));
    }
    wake_.notify_all();
}

void ScannerService::run() {
    ScannerSessions sessions(*scanners_, [this](ScannerSessions::Step step) {
        const std::lock_guard lock(mutex_);
        steps_.push_back(std::move(step));
        wake_.notify_all();
    });
    auto next_start = Clock::time_point::max();
    std::unique_lock lock(mutex_);
    while (!stopping_) {
        if (steps_.empty()) {
            if (next_start == Clock::time_point::max()) {
                wake_.wait(lock);
            } else {
                wake_.wait_until(lock, next_start);
            }
        }
        const std::deque<ScannerSessions::Step> steps = std::exchange(steps_, {});
        lock.unlock();
        for (const ScannerSessions::Step& step : steps)
            step(sessions);
        next_start = sessions.start_armed_scans(Clock::now());
        lock.lock();
    }
    lock.unlock();
    sessions.stop_browser();
    // What nobody will do any more ends the waiting of whoever asked for it.
    lock.lock();
    const std::deque<ScannerSessions::Step> undone = std::exchange(steps_, {});
    lock.unlock();
}

void ScannerService::start_browser(SendJson on_change) {
    post([on_change = std::move(on_change)](ScannerSessions& sessions) {
        sessions.start_browser(on_change);
    });
}

void ScannerService::stop_browser() {
    post([](ScannerSessions& sessions) { sessions.stop_browser(); });
}

void ScannerService::cancel(const std::string& id) {
    post([id](ScannerSessions& sessions) { sessions.cancel(id); });
}

void ScannerService::close(const std::string& id) {
    post([id](ScannerSessions& sessions) { sessions.close(id); });
}

ScannerCapabilities ScannerService::wait_for_unit(
    const std::string& id, const char* failure,
    const std::function<void(ScannerSessions&, std::function<void(OpenAnswer)>)>& ask) {
    auto promise = std::make_shared<std::promise<OpenAnswer>>();
    std::future<OpenAnswer> answer = promise->get_future();
    post([ask, promise = std::move(promise)](ScannerSessions& sessions) {
        ask(sessions, [promise](OpenAnswer reply) { promise->set_value(std::move(reply)); });
    });
    if (answer.wait_for(patience_.opening) != std::future_status::ready) {
        close(id);
        throw AppError("The scanner did not respond.");
    }
    try {
        return value_or_throw(answer.get());
    } catch (const std::future_error&) {  // nobody is left to answer
        throw AppError(failure);
    }
}

ScannerCapabilities ScannerService::open(const std::string& id) {
    return wait_for_unit(id, "Could not open the scanner.",
                         [id](ScannerSessions& sessions, std::function<void(OpenAnswer)> reply) {
                             sessions.open(id, std::move(reply));
                         });
}

ScannerCapabilities ScannerService::select_unit(const std::string& id, Unit unit) {
    return wait_for_unit(
        id, "Could not switch the scanner source.",
        [id, unit](ScannerSessions& sessions, std::function<void(OpenAnswer)> reply) {
            sessions.select_unit(id, unit, std::move(reply));
        });
}

std::vector<std::string> ScannerService::scan(const std::string& id, const ScanSpec& spec,
                                              SendJson on_page) {
    auto promise = std::make_shared<std::promise<ScanAnswer>>();
    std::future<ScanAnswer> answer = promise->get_future();
    const auto last_sign = std::make_shared<std::atomic<Clock::time_point>>(Clock::now());
    ScanListener listener{
        .on_sign_of_life = [last_sign] { *last_sign = Clock::now(); },
        .on_page = std::move(on_page),
        .on_end = [promise = std::move(promise)](
                      ScanAnswer pages) { promise->set_value(std::move(pages)); },
    };
    post([id, spec, listener = std::move(listener)](ScannerSessions& sessions) {
        sessions.scan(id, spec, listener);
    });
    for (;;) {
        const Clock::time_point deadline = last_sign->load() + patience_.silence;
        if (answer.wait_until(deadline) == std::future_status::ready) break;
        if (last_sign->load() + patience_.silence > deadline) continue;
        cancel(id);
        throw AppError("The scanner stopped responding.");
    }
    try {
        return value_or_throw(answer.get());
    } catch (const std::future_error&) {
        throw AppError("Scanning failed.");
    }
}

}  // namespace orvan::scan
