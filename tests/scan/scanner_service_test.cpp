#include "scan/scanner_service.h"

#include <gtest/gtest.h>

#include <future>

#include "base/app_error.h"
#include "scripted_scanners.h"

namespace orvan::scan {
namespace {

using std::chrono::milliseconds;

std::string error_of(const std::function<void()>& call) {
    try {
        call();
    } catch (const AppError& error) {
        return error.what();
    }
    return "";
}

// Answers at once, but for what a test keeps it from.
class WillingScanners : public ScriptedScanners {
  public:
    std::unique_ptr<Browser> browse(ReportFound report) override {
        report({"usb:1", ""}, true);
        return ScriptedScanners::browse(std::move(report));
    }
    std::unique_ptr<Device> open(const std::string& id, ReportDevice report) override {
        if (!is_mute) {
            report({.kind = DeviceReport::UnitSelected, .abilities = {Unit::Flatbed, {300}}});
        }
        return ScriptedScanners::open(id, std::move(report));
    }
    std::atomic<bool> is_mute = false;
};

TEST(ScannerService, GivesUpOnSilentScanners) {
    auto owned = std::make_unique<WillingScanners>();
    WillingScanners& scanners = *owned;
    ScannerService service(std::move(owned), {milliseconds(200), milliseconds(300)});
    std::promise<void> found;
    service.start_browser([&](const std::string& list) {
        if (list != "[]") found.set_value();
    });
    found.get_future().wait();

    scanners.is_mute = true;
    const std::string silent = "The scanner did not respond.";
    EXPECT_EQ(error_of([&] { service.open("usb:1"); }), silent);
    scanners.is_mute = false;  // it was closed, so that the next try works
    EXPECT_EQ(service.open("usb:1").units.size(), 1u);
    EXPECT_EQ(error_of([&] { service.select_unit("usb:1", Unit::Feeder); }), silent);

    service.open("usb:1");
    EXPECT_EQ(error_of([&] { service.scan("usb:1", {}, [](const std::string&) {}); }),
              "The scanner stopped responding.");
    std::promise<void> scanning;
    scanners.on_unit = [&] { scanning.set_value(); };
    auto scan = std::async(
        [&] { return error_of([&] { service.scan("usb:1", {}, [](const std::string&) {}); }); });
    scanning.get_future().wait();
    service.stop();
    EXPECT_EQ(scan.get(), "Scanning was interrupted.");
    EXPECT_EQ(error_of([&] { service.open("usb:1"); }), "The scanner service is not available.");
}

}  // namespace
}  // namespace orvan::scan
