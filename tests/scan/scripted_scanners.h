/*
 * Stands in for real scanners, so that tests can decide what a device reports and see what it was
 * told. Orders go from the device to the log, and reports go through a queue that the device reads
 * with a time limit. One mutex and one condition variable guard and announce both, so the test and
 * the user of the device can be on different threads. Opening a device empties the queue, so a
 * report meant for it has to be told afterwards.
 */
#pragma once

#include <condition_variable>
#include <deque>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "scan/scanners.h"

namespace orvan::scan {

// Scanners that do what a test says, from any thread. Everything that they are told is noted down,
// as a word each. They select each unit at once, unless `on_unit` has another answer.
class ScriptedScanners : public Scanners {
  public:
    // The flag is ignored, as a look ends at once and there is nothing to break off.
    std::vector<ScannerName> look(const std::atomic<bool>&) override {
        const std::lock_guard lock(mutex_);
        return there_;
    }
    std::unique_ptr<Device> open(const std::string& id) override {
        note("open:" + id);
        {
            // Drops what was left for the former device, so that Ready is the first report of this
            // one. The lock ends with the block because tell() takes the same mutex, which cannot
            // be locked twice.
            const std::lock_guard lock(mutex_);
            reports_.clear();
        }
        tell({.kind = DeviceReport::Ready, .units = {Unit::Feeder, Unit::Flatbed}});
        return std::make_unique<ScriptedDevice>(*this);
    }

    void set_there(std::vector<ScannerName> scanners) {
        const std::lock_guard lock(mutex_);
        there_ = std::move(scanners);
    }
    void tell(DeviceReport report) {
        const std::lock_guard lock(mutex_);
        reports_.push_back(std::move(report));
        // Wakes all, because those waiting for a report and those waiting for a word in the log
        // share this condition.
        changed_.notify_all();
    }
    // None: it stays silent.
    void set_answer(std::optional<DeviceReport> on_unit) {
        const std::lock_guard lock(mutex_);
        on_unit_ = std::move(on_unit);
        is_scripted_ = true;
    }
    void answer_as_usual() {
        const std::lock_guard lock(mutex_);
        is_scripted_ = false;
    }
    // Waits until the scanner was told so.
    void wait_for(const std::string& word) {
        // A word noted earlier counts too, so the log has to be taken before waiting for the same
        // word again. The wait has no time limit.
        std::unique_lock lock(mutex_);
        changed_.wait(lock, [&] { return log_.find(word) != std::string::npos; });
    }
    std::string take_log() {
        const std::lock_guard lock(mutex_);
        return std::exchange(log_, {});
    }
    PageSettings settings() {
        const std::lock_guard lock(mutex_);
        return settings_;
    }

  private:
    class ScriptedDevice : public Device {
      public:
        explicit ScriptedDevice(ScriptedScanners& scanners) : scanners_(scanners) {}
        // Lets a test see in the log when the device was let go.
        ~ScriptedDevice() override { scanners_.note("closed"); }
        void order(const DeviceOrder& order) override { scanners_.obey(order); }
        std::optional<DeviceReport> next_report(std::chrono::milliseconds patience) override {
            return scanners_.next_report(patience);
        }

      private:
        // The device must not outlive the scanners that opened it.
        ScriptedScanners& scanners_;
    };

    void note(const std::string& word) {
        const std::lock_guard lock(mutex_);
        log_ += word + ' ';
        changed_.notify_all();
    }
    void obey(const DeviceOrder& order) {
        // A cancel is just noted. The test itself has to tell how the scan ends.
        if (order.kind == DeviceOrder::Cancel) return note("cancel");
        if (order.kind == DeviceOrder::SelectUnit) {
            note(order.unit == Unit::Feeder ? "feeder" : "flatbed");
            DeviceReport selected{
                .kind = DeviceReport::UnitSelected,
                .abilities = {order.unit, {75, 150, 300, 600}, 21.6, 29.7, false}};
            const std::lock_guard lock(mutex_);
            // Three ways: the usual abilities, the answer that was set, whichever unit was asked
            // for, or no report at all when it was set to none.
            if (!is_scripted_ || on_unit_) reports_.push_back(is_scripted_ ? *on_unit_ : selected);
            return;
        }
        {
            const std::lock_guard lock(mutex_);
            // Stored before "scan" is noted, so a test that waited for that word reads the
            // settings of this scan.
            settings_ = order.settings;
        }
        note("scan");
    }
    std::optional<DeviceReport> next_report(std::chrono::milliseconds patience) {
        std::unique_lock lock(mutex_);
        // A report that is queued already is returned without waiting. None means that the time
        // ran out.
        if (!changed_.wait_for(lock, patience, [&] { return !reports_.empty(); })) return {};
        DeviceReport report = std::move(reports_.front());
        reports_.pop_front();
        return report;
    }

    std::mutex mutex_;
    std::condition_variable changed_;
    std::vector<ScannerName> there_{{"usb:1", "Acme X"}};
    std::deque<DeviceReport> reports_;
    std::optional<DeviceReport> on_unit_;
    // Tells an answer of none, which means silence, from no answer having been set.
    bool is_scripted_ = false;
    PageSettings settings_;
    std::string log_;
};

}  // namespace orvan::scan
