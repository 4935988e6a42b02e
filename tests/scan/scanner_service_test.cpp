/*
 * Checks the blocking calls of the scanner service against scripted scanners that may be driven
 * from several threads. The fixture gathers the lists sent to listeners under a mutex and turns
 * the outcome of a call into a short text. A call that has to wait for the scanner runs in
 * std::async, while the test waits for a word in the scanners' log and then tells the report that
 * lets the call finish. That wait fixes the order of events without sleeping.
 */
#include "scan/scanner_service.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <future>

#include "base/app_error.h"
#include "scripted_scanners.h"

namespace orvan::scan {
namespace {

using std::chrono::milliseconds;

class Service : public testing::Test {
  protected:
    // Looks follow each other after 10 ms, so that a change made with set_there is noticed soon.
    explicit Service(Patience patience = {.between_looks = milliseconds(10)})
        : service(std::move(owned), patience) {}

    // Waits until the scanners are told that way.
    void wait_for_list(const std::string& list) {
        std::unique_lock lock(mutex);
        // Earlier lists may stand before the awaited one, so only the end is compared. Clearing
        // afterwards makes the next wait look for something new. There is no time limit: a list
        // that never comes hangs the test.
        changed.wait(lock, [&] { return heard.ends_with(list); });
        heard.clear();
    }
    // The name is put before each list, which shows which of several listeners received it.
    SendJson listener(const std::string& name = "") {
        return [this, name](const std::string& list) {
            const std::lock_guard lock(mutex);
            heard += name + list;
            changed.notify_all();
        };
    }
    std::string take_heard() {
        const std::lock_guard lock(mutex);
        return std::exchange(heard, {});
    }

    // Answers in a word what came of it.
    std::string open() {
        return outcome([&] { service.open("usb:1"); });
    }
    std::string select(Unit unit) {
        return outcome([&] { service.select_unit("usb:1", unit); });
    }
    // Gives the page numbers as they were counted, then the pages, then the outcome, as in "12 a b
    // done". When the scan throws, no pages are added, so a failure after one page reads "1 Jam."
    // and one before any page starts with a space.
    std::string scan(const ScanSpec& spec = {}) {
        std::string pages;
        const std::string error = outcome([&] {
            const SendJson count = [&](const std::string& number) { pages += number; };
            for (const std::string& page : service.scan("usb:1", spec, count))
                pages += ' ' + page;
        });
        return pages + ' ' + error;
    }
    // Up to the moment when the scanner is at work.
    std::future<std::string> begin_scan(const ScanSpec& spec = {}) {
        // The scan blocks until its end, hence the other thread. The spec is copied because the
        // caller's may be gone by then.
        auto answer = std::async(std::launch::async, [this, spec] { return scan(spec); });
        scanners.wait_for("scan ");
        return answer;
    }
    void find_and_open() {
        service.start_browser(listener());
        wait_for_list(one);
        EXPECT_EQ(open(), "done");
        // Drops the words about opening, so that a later check or wait sees just what the test
        // itself caused.
        scanners.take_log();
    }
    static std::string outcome(const std::function<void()>& call) {
        try {
            call();
        } catch (const AppError& error) {
            return error.what();
        }
        return "done";
    }

    const std::string one = R"([{"id":"usb:1","name":"Acme X"}])";
    std::mutex mutex;
    std::condition_variable changed;
    std::string heard;
    // Moved into the service by the constructor and null from then on, which is why the tests use
    // the reference below. That is bound before the move, as members are set up in the order of
    // declaration.
    std::unique_ptr<ScriptedScanners> owned = std::make_unique<ScriptedScanners>();
    ScriptedScanners& scanners = *owned;
    // Declared last so that it is destroyed first, while the mutex and the text that its listeners
    // use still exist.
    ScannerService service;
};

TEST_F(Service, TellsWhatScannersThereAre) {
    service.start_browser(listener());
    // The empty list is sent first, before a look has found anything.
    wait_for_list("[]" + one);
    service.start_browser(listener("new"));
    // The new listener gets the present list within the call, so there is no need to wait.
    EXPECT_EQ(take_heard(), "new" + one);
    scanners.set_there({});
    wait_for_list("new[]");
    service.stop_browser();
    scanners.set_there({{"usb:2", ""}});
    EXPECT_EQ(take_heard(), "");
    service.start_browser(listener());
    // After a stop the list begins empty again, and a scanner without a name is shown as
    // "Scanner".
    wait_for_list(R"([][{"id":"usb:2","name":"Scanner"}])");
}

TEST_F(Service, OneThatIsInUseStaysInTheList) {
    find_and_open();
    scanners.set_there({{"usb:2", "Other"}});
    // The look no longer finds usb:1, yet it stays while its session is open and goes once that is
    // closed.
    wait_for_list(R"([{"id":"usb:1","name":"Acme X"},{"id":"usb:2","name":"Other"}])");
    service.close("usb:1");
    wait_for_list(R"([{"id":"usb:2","name":"Other"}])");
}

TEST_F(Service, OneThatDidNotOpenCanBeTriedAgain) {
    service.start_browser(listener());
    wait_for_list(one);
    scanners.set_answer(DeviceReport{.kind = DeviceReport::UnitSelected, .error = "Warming up."});
    EXPECT_EQ(open(), "Warming up.");
    scanners.answer_as_usual();
    EXPECT_EQ(open(), "done");
    // The failed attempt closes its device, so the second one opens a new device instead of using
    // the old one again.
    EXPECT_EQ(scanners.take_log(), "open:usb:1 flatbed closed open:usb:1 flatbed ");
}

TEST_F(Service, OpensOnceAndSelectsAUnit) {
    EXPECT_EQ(open(), "That scanner is no longer available.");
    EXPECT_EQ(select(Unit::Feeder), "Open the scanner first.");
    service.start_browser(listener());
    wait_for_list(one);
    // Without an answer to the selection, the first open stays pending, so the calls made
    // meanwhile find the scanner busy.
    scanners.set_answer(std::nullopt);
    auto opening = std::async(std::launch::async, [this] { return open(); });
    scanners.wait_for("flatbed ");
    EXPECT_EQ(open(), "The scanner is busy.");
    EXPECT_EQ(scan(), " The scanner is busy.");
    scanners.tell({.kind = DeviceReport::UnitSelected, .abilities = {Unit::Flatbed, {300}}});
    EXPECT_EQ(opening.get(), "done");
    EXPECT_EQ(open(), "done");
    const ScannerCapabilities abilities = service.open("usb:1");
    ASSERT_EQ(abilities.units.size(), 2u);
    // The device names the feeder first, but the flatbed comes first in the capabilities.
    EXPECT_EQ(abilities.units[1].unit, Unit::Feeder);
    scanners.set_answer(DeviceReport{.kind = DeviceReport::UnitSelected, .error = "Jam."});
    EXPECT_EQ(select(Unit::Feeder), "Jam.");
    // One "open" for all the calls above: opening a scanner that is open already answers without a
    // new device.
    EXPECT_EQ(scanners.take_log(), "open:usb:1 flatbed feeder ");
}

TEST_F(Service, ScansAndCollectsThePages) {
    find_and_open();
    auto pages = begin_scan(
        {.unit = Unit::Feeder, .resolution = 250, .gray = true, .width_cm = 21, .duplex = true});
    EXPECT_EQ(scanners.take_log(), "feeder scan ");
    EXPECT_TRUE(std::filesystem::is_directory(scanners.settings().folder));
    // 300 is nearer to 250 than 150 is: 50 away against 100.
    EXPECT_EQ(scanners.settings().resolution, 300u);
    scanners.tell({.kind = DeviceReport::DataArrived});
    scanners.tell({.kind = DeviceReport::PageScanned, .path = "a"});
    scanners.tell({.kind = DeviceReport::PageScanned, .path = "b"});
    scanners.tell({.kind = DeviceReport::ScanComplete});
    EXPECT_EQ(pages.get(), "12 a b done");

    // Comes after the end of the first scan, and must not be counted as a page of the next.
    scanners.tell({.kind = DeviceReport::PageScanned, .path = "late"});
    pages = begin_scan();
    scanners.tell({.kind = DeviceReport::PageScanned, .path = "a"});
    scanners.tell({.kind = DeviceReport::ScanComplete, .error = "Jam."});
    EXPECT_EQ(pages.get(), "1 Jam.");
}

TEST_F(Service, CancellingKeepsThePages) {
    for (const auto kind : {DeviceReport::ScanComplete, DeviceReport::Ended}) {
        find_and_open();
        auto pages = begin_scan();
        scanners.tell({.kind = DeviceReport::PageScanned, .path = "a"});
        service.cancel("usb:1");
        // The end must be told after the cancel has reached the device, or its error would count
        // as a real failure.
        scanners.wait_for("cancel ");
        scanners.tell({.kind = kind, .error = "Gone."});
        // After a cancel the error is ignored, and the page that had arrived is handed over.
        EXPECT_EQ(pages.get(), "1 a done");
        service.stop_browser();
    }
}

TEST_F(Service, AScannerThatGoesEndsItsScan) {
    const struct {
        std::function<void()> end;
        std::string reason;
    } cases[] = {
        {[this] { service.close("usb:1"); }, " The scanner session was closed."},
        {[this] { service.stop_browser(); }, " Scanning was interrupted."},
        {[this] { scanners.tell({.kind = DeviceReport::Ended, .error = "Crash."}); }, " Crash."},
    };
    for (const auto& [end, reason] : cases) {
        find_and_open();
        auto pages = begin_scan();
        end();
        EXPECT_EQ(pages.get(), reason);
        // The flatbed was selected on opening already, but a scan selects its unit again.
        EXPECT_EQ(scanners.take_log(), "flatbed scan closed ") << reason;
        EXPECT_EQ(scan(), " Open the scanner first.");
        service.stop_browser();
        // Stopping and closing may have sent lists, which are not to mix with those of the next
        // round.
        take_heard();
    }
}

TEST_F(Service, ADriverThatEndedIsStartedAnew) {
    find_and_open();
    scanners.tell({.kind = DeviceReport::Ended});
    EXPECT_EQ(open(), "done");
    // "closed" comes first: the old device is gone before the new one is opened.
    EXPECT_EQ(scanners.take_log(), "closed open:usb:1 flatbed ");
}

class ImpatientService : public Service {
  protected:
    // Two of the waits last a second here, so that giving up can be tested in a short time.
    ImpatientService() : Service({milliseconds(1000), milliseconds(1000), milliseconds(10)}) {}
};

TEST_F(ImpatientService, GivesUpOnSilentScanners) {
    service.start_browser(listener());
    wait_for_list(one);
    scanners.set_answer(std::nullopt);
    EXPECT_EQ(open(), "The scanner did not respond.");
    scanners.answer_as_usual();
    EXPECT_EQ(open(), "done");
    // The scan is ordered, but no page or end is ever told, so the wait for a report runs out. The
    // scanner can be opened again afterwards.
    EXPECT_EQ(scan(), " The scanner stopped responding.");
    EXPECT_EQ(open(), "done");
    scanners.set_answer(std::nullopt);
    EXPECT_EQ(select(Unit::Feeder), "The scanner did not respond.");
    // Stopping the service is final for this test: even opening is refused from here on.
    service.stop();
    EXPECT_EQ(open(), "The scanner service is not available.");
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
    // A resolution of 250 becomes 300, and 1200 becomes 600, the highest there is. A width of 30
    // is cut to 21.6, while 21 fits and stays. Both sides need a unit that can do so, so the
    // flatbed ignores duplex. The feeder reports no resolutions and sizes of 0, and gets just
    // that.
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
