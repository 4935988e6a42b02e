/*
 * Checks the session logic on a single thread and without real waiting. The sessions hand over
 * their work as steps, which the fixture queues and runs when a test says so. Reports told by a
 * device thus take effect in a known order, and time is passed in as an argument. What the
 * callbacks receive is gathered in one text and what the scanners are told in a log, and the tests
 * compare both.
 */
#include "scan/scanner_sessions.h"

#include <gtest/gtest.h>

#include <deque>
#include <filesystem>

#include "scripted_scanners.h"

namespace orvan::scan {
namespace {

class Sessions : public testing::Test {
  protected:
    void run() {
        while (!steps.empty()) {
            const ScannerSessions::Step step = steps.front();
            // Taken out before it runs, since a step may queue others, which the same loop then
            // runs too.
            steps.pop_front();
            step(sessions);
        }
    }
    void tell(const DeviceReport& report) {
        scanners.tell(report);
        run();
    }
    // With false, the scanner is reported as gone.
    void find_scanner(bool is_there = true) {
        scanners.found({"usb:1", "Acme X"}, is_there);
        run();
    }
    // Up to the moment when it has a flatbed and a feeder, and the flatbed is selected.
    void open() {
        sessions.start_browser([this](const std::string& list) { heard += list; });
        find_scanner();
        sessions.open("usb:1", reply());
        // The scanner names its units first, and the flatbed is then selected. Only the answer to
        // that selection completes the opening.
        tell({.kind = DeviceReport::Ready, .units = {Unit::Feeder, Unit::Flatbed}});
        tell(selected(Unit::Flatbed));
        // Both records are emptied, so a test sees just what happens after the opening.
        heard.clear();
        scanners.log.clear();
    }
    // What a unit answers once it is ready. Only the feeder can do both sides.
    static DeviceReport selected(Unit unit) {
        return {.kind = DeviceReport::UnitSelected,
                .abilities = {unit, {75, 150, 300, 600}, 21.6, 29.7, unit == Unit::Feeder}};
    }
    // Notes the error, or "opened " for success, for both opening and selecting.
    std::function<void(OpenAnswer)> reply() {
        return [this](const OpenAnswer& answer) {
            const auto* error = std::get_if<std::string>(&answer);
            heard += error ? *error : "opened ";
        };
    }
    // A dot stands for a sign of life, a number for the count of pages, and the end is either an
    // error alone or the pages followed by " end".
    void scan(const ScanSpec& spec = {}) {
        sessions.scan(
            "usb:1", spec,
            {[this] { heard += "."; }, [this](const std::string& n) { heard += n; },
             [this](const ScanAnswer& answer) {
                 const auto* error = std::get_if<std::string>(&answer);
                 if (error) heard += *error;
                 if (error) return;
                 for (const std::string& page : std::get<std::vector<std::string>>(answer))
                     heard += " " + page;
                 heard += " end";
             }});
    }
    // A scan goes in three parts: the order selects the unit, the unit's answer arms the scan, and
    // the scan starts once its moment has come.
    void start_scan(const ScanSpec& spec = {}) {
        scan(spec);
        tell(selected(spec.unit));
        sessions.start_armed_scans(later());
    }
    // A second ahead is past the moment that an armed scan waits for, so the tests need not sleep.
    static ScannerSessions::Clock::time_point later() {
        return ScannerSessions::Clock::now() + std::chrono::seconds(1);
    }
    std::string take_heard() { return std::exchange(heard, {}); }

    std::string heard;
    ScriptedScanners scanners;
    std::deque<ScannerSessions::Step> steps;
    // The second argument only queues the steps, and nothing runs until run() is called. Declared
    // after the scanners and the queue, which it uses, so that it is destroyed before them.
    ScannerSessions sessions{
        scanners, [this](ScannerSessions::Step step) { steps.push_back(std::move(step)); }};
};

TEST_F(Sessions, TellsWhatScannersThereAre) {
    const std::string one = R"([{"id":"usb:1","name":"Acme X"}])";
    sessions.start_browser([this](const std::string& list) { heard += list; });
    EXPECT_EQ(take_heard(), "[]");
    find_scanner();
    // Finding the same scanner again sends the list once more but does not add a second entry.
    find_scanner();
    EXPECT_EQ(take_heard(), one + one);
    sessions.start_browser([this](const std::string& list) { heard += "new" + list; });
    EXPECT_EQ(take_heard(), "new" + one);
    find_scanner(false);
    EXPECT_EQ(take_heard(), "new[]");
    // One "browse" although start_browser was called twice: the second call just replaced the
    // listener.
    EXPECT_EQ(scanners.take_log(), "browse ");
    sessions.stop_browser();
    find_scanner();  // was on its way
    EXPECT_EQ(take_heard() + scanners.take_log(), "stop ");
}

TEST_F(Sessions, OneThatDidNotOpenCanBeTriedAgain) {
    sessions.start_browser([](const std::string&) {});
    find_scanner();
    sessions.open("usb:1", reply());
    tell({.kind = DeviceReport::Ready, .units = {Unit::Flatbed}});
    tell({.kind = DeviceReport::UnitSelected, .error = "Warming up."});
    EXPECT_EQ(take_heard(), "Warming up.");
    sessions.open("usb:1", reply());
    tell({.kind = DeviceReport::Ready, .units = {Unit::Flatbed}});
    tell(selected(Unit::Flatbed));
    EXPECT_EQ(take_heard(), "opened ");
}

TEST_F(Sessions, OpensOnceAndSelectsAUnit) {
    sessions.open("usb:1", reply());
    EXPECT_EQ(take_heard(), "That scanner is no longer available.");
    sessions.select_unit("usb:1", Unit::Feeder, reply());
    EXPECT_EQ(take_heard(), "Open the scanner first.");
    sessions.start_browser([](const std::string&) {});
    find_scanner();
    sessions.open("usb:1", reply());
    // The first open has no answer yet, so the second is refused at once, and the first stays
    // pending.
    sessions.open("usb:1", reply());
    EXPECT_EQ(take_heard(), "The scanner is busy.");
    tell({.kind = DeviceReport::Ready, .units = {Unit::Feeder, Unit::Flatbed}});
    tell({.kind = DeviceReport::UnitSelected});  // not ready yet, without resolutions
    EXPECT_EQ(take_heard(), "");
    tell(selected(Unit::Flatbed));
    sessions.open("usb:1", reply());
    // The first is the answer to the pending open. The second comes at once, since the scanner is
    // open, and needs no order to the device.
    EXPECT_EQ(take_heard(), "opened opened ");
    sessions.select_unit("usb:1", Unit::Feeder, reply());
    // Refused while the feeder is being selected, without disturbing that selection, whose own
    // answer follows below.
    scan();
    EXPECT_EQ(take_heard(), "The scanner is busy.");
    tell({.kind = DeviceReport::UnitSelected, .error = "Jam."});
    EXPECT_EQ(take_heard(), "Jam.");
    EXPECT_EQ(scanners.take_log(), "browse open:usb:1 flatbed feeder ");
}

TEST_F(Sessions, ScansAfterAMomentAndCollectsThePages) {
    open();
    scan({.unit = Unit::Feeder, .resolution = 250, .gray = true, .width_cm = 21, .duplex = true});
    tell(selected(Unit::Feeder));
    // The scan is armed but not due yet, so nothing is started and the moment to come back is
    // returned. The greatest time point would mean that none is waiting.
    const auto due = sessions.start_armed_scans(ScannerSessions::Clock::now());
    EXPECT_NE(due, ScannerSessions::Clock::time_point::max());
    EXPECT_EQ(scanners.take_log(), "feeder ");
    // A scan starts at exactly its due moment, not just after it.
    sessions.start_armed_scans(due);
    EXPECT_EQ(scanners.take_log(), "scan ");
    EXPECT_TRUE(std::filesystem::is_directory(scanners.settings.folder));
    tell({.kind = DeviceReport::DataArrived});
    tell({.kind = DeviceReport::PageScanned, .path = "a"});
    tell({.kind = DeviceReport::PageScanned, .path = "b"});
    tell({.kind = DeviceReport::ScanComplete});
    tell({.kind = DeviceReport::PageScanned, .path = "late"});
    // The data gives a dot, then each page a dot and its number: ".", ".1", ".2". The end gives no
    // dot, and the late page leaves no trace.
    EXPECT_EQ(take_heard(), "..1.2 a b end");

    start_scan();
    tell({.kind = DeviceReport::PageScanned, .path = "a"});
    tell({.kind = DeviceReport::ScanComplete, .error = "Jam."});
    // After an error the pages are not handed over, though the first had been counted.
    EXPECT_EQ(take_heard(), ".1Jam.");
}

TEST_F(Sessions, CancellingKeepsThePages) {
    open();
    scan();
    sessions.cancel("usb:1");
    // Cancelled before the unit was ready, the scan ends at once and without pages. The answer
    // that comes later must not start it, so the log has no "scan".
    EXPECT_EQ(take_heard(), " end");
    tell(selected(Unit::Flatbed));
    sessions.start_armed_scans(later());
    EXPECT_EQ(scanners.take_log(), "flatbed ");

    start_scan();
    tell({.kind = DeviceReport::PageScanned, .path = "a"});
    // This scan is at work, so the device is told to cancel and the answer waits for its end. The
    // error told with that end is ignored.
    sessions.cancel("usb:1");
    tell({.kind = DeviceReport::ScanComplete, .error = "Gone."});
    EXPECT_EQ(take_heard(), ".1 a end");
    EXPECT_EQ(scanners.take_log(), "flatbed scan cancel ");
}

TEST_F(Sessions, AScannerThatGoesEndsItsScan) {
    const struct {
        std::function<void()> end;
        std::string reason;
    } cases[] = {
        {[this] { find_scanner(false); }, "The scanner was disconnected.[]"},
        {[this] { sessions.close("usb:1"); }, "The scanner session was closed."},
        {[this] { sessions.stop_browser(); }, "Scanning was interrupted."},
        {[this] { tell({.kind = DeviceReport::Ended, .error = "Crash."}); }, "Crash."},
    };
    for (const auto& [end, reason] : cases) {
        open();
        start_scan();
        // Kept before the session ends, because the next open brings another device with its own
        // way to tell.
        const auto tell_late = scanners.tell;
        end();
        EXPECT_EQ(take_heard(), reason);
        // Just the start is compared, since ending by stop_browser may note more after it.
        EXPECT_TRUE(scanners.take_log().starts_with("flatbed scan cancel closed ")) << reason;
        open();  // what the last one still had to say is not about this one
        tell_late({.kind = DeviceReport::Ended});
        run();
        // An immediate "opened " shows that the new session is still open. Had the late end been
        // taken for its own, this would have begun a new opening with no answer yet.
        sessions.open("usb:1", reply());
        EXPECT_EQ(take_heard(), "opened ");
        sessions.stop_browser();
        take_heard();
    }
}

TEST(ScanSettings, AreThoseThatTheUnitHas) {
    const UnitAbilities flatbed{Unit::Flatbed, {75, 150, 300, 600}, 21.6, 29.7, false};
    const UnitAbilities feeder{Unit::Feeder, {}, 0, 0, true};
    const struct {
        ScanSpec spec;
        UnitAbilities unit;
        std::optional<std::uint32_t> resolution;
        double width, height;
        bool both_sides;
    } cases[] = {
        {{.resolution = 250}, flatbed, 300, 21.6, 29.7, false},
        {{.resolution = 1200, .width_cm = 21, .duplex = true}, flatbed, 600, 21, 29.7, false},
        {{.resolution = 75, .width_cm = 30, .height_cm = 5}, flatbed, 75, 21.6, 5, false},
        {{.resolution = 75, .width_cm = 30, .duplex = true}, feeder, {}, 0, 0, true},
    };
    // The unit sets the limits and the spec chooses within them. A size left out gives the whole
    // flatbed, 21.6 by 29.7, and a height of 5 is kept since it fits. Duplex has an effect on the
    // feeder alone, and 250 goes to the nearest resolution, 300.
    for (const auto& expected : cases) {
        const PageSettings settings = settings_for(expected.spec, expected.unit, "");
        EXPECT_EQ(settings.resolution, expected.resolution);
        EXPECT_EQ(settings.width_cm, expected.width);
        EXPECT_EQ(settings.height_cm, expected.height);
        EXPECT_EQ(settings.both_sides, expected.both_sides);
    }
}

}  // namespace
}  // namespace orvan::scan
