#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <functional>
#include <future>
#include <thread>

#include "support/command_caller.h"
#include "support/office_engine.h"
#include "support/pdf_reading.h"

namespace orvan::commands {
namespace {

using nlohmann::json;

// With the pretended scanners of SANE itself.
class ScannerCommands : public testing::Test {
  protected:
    ScannerCommands() {
        write_file(folder / "dll.conf", as_bytes("test\n"));
        ::setenv("SANE_CONFIG_DIR", folder.path().c_str(), 1);
    }
    ~ScannerCommands() override { ::unsetenv("SANE_CONFIG_DIR"); }

    void find_scanner() {
        program.text("scanner_start_browser", {{"onChange", {{"$channel", "devices"}}}});
        for (int tries = 0; tries < 600; ++tries) {
            if (program.take_messages().find("test:0") != std::string::npos) return;
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
        }
        FAIL() << "no scanner was found";
    }
    std::string scan(const json& changes = json::object()) {
        json spec{
            {"unit", "flatbed"}, {"resolution", 300}, {"colorMode", "color"}, {"duplex", false}};
        spec.update(changes);
        return program.text(
            "scanner_scan",
            {{"deviceId", device}, {"spec", spec}, {"onPage", {{"$channel", "pages"}}}});
    }

    const std::string device = "test:0";
    TempFolder folder;
    CommandCaller program;
};

TEST_F(ScannerCommands, APageHasTheSizeThatWasAskedFor) {
    find_scanner();
    const json opened = program.json("scanner_open", {{"deviceId", device}});
    EXPECT_EQ(opened["selectedUnit"], "flatbed");
    EXPECT_EQ(opened["units"][0]["physicalWidthCm"], 20.0);
    EXPECT_EQ(opened["units"][0]["resolutions"], json({75, 100, 150, 200, 300, 400, 600, 1200}));
    EXPECT_EQ(opened["units"][1]["unit"], "feeder");

    const json pages = json::parse(scan({{"widthCm", 10.5}, {"heightCm", 14.8}}));
    ASSERT_EQ(pages.size(), 1u);
    EXPECT_EQ(program.take_messages(), "1\n");
    const std::string path = program.json("create_pdf_from_scan", {{"paths", pages}});
    output_of("qpdf", {"--check", path});
    const std::string info = output_of("pdfinfo", {path});
    double width = 0;
    double height = 0;
    const std::string line = "Page size:";
    std::sscanf(info.c_str() + info.find(line) + line.size(), "%lf x %lf", &width, &height);
    EXPECT_NEAR(width / 72 * 2.54, 10.5, 0.1);
    EXPECT_NEAR(height / 72 * 2.54, 14.8, 0.1);
    program.text("discard_temp_pdf", {{"path", path}});
}

TEST_F(ScannerCommands, TheFeederEndsWhenItIsEmpty) {
    find_scanner();
    program.text("scanner_open", {{"deviceId", device}});
    const json feeder{{"unit", "feeder"}, {"resolution", 75}, {"colorMode", "gray"}};
    const json pages = json::parse(scan(feeder));
    EXPECT_EQ(pages.size(), 10u);
    const std::string path = program.json("create_pdf_from_scan", {{"paths", pages}});
    EXPECT_NE(output_of("pdfimages", {"-list", path}).find("590   590  gray"), std::string::npos);
    program.text("discard_temp_pdf", {{"path", path}});
}

// Its driver takes minutes for a page.
class SlowScanner : public ScannerCommands {
  protected:
    SlowScanner() {
        write_file(folder / "test.conf", as_bytes("read-delay true\nread-delay-duration 200000\n"));
        find_scanner();
        program.text("scanner_open", {{"deviceId", device}});
    }
    std::string scan_until(const std::function<void()>& interrupt) {
        const Variable pages("TMPDIR", folder.path().string());
        auto answer = std::async(std::launch::async, [this] { return scan(); });
        const auto has_begun = [this] {
            const std::filesystem::recursive_directory_iterator files(folder.path());
            return std::ranges::any_of(files, [](const auto& file) {
                return file.path().filename().string().starts_with("orvanpdf-scan-");
            });
        };
        while (!has_begun() &&
               answer.wait_for(std::chrono::milliseconds(20)) != std::future_status::ready) {
        }
        interrupt();
        return answer.get();
    }
};

TEST_F(SlowScanner, IsCancelledAndClosed) {
    EXPECT_EQ(scan_until([&] { program.text("scanner_cancel", {{"deviceId", device}}); }), "[]");
    EXPECT_EQ(program.text("scanner_close", {{"deviceId", device}}), "null");
    EXPECT_EQ(scan(), "error: Open the scanner first.");
}

TEST_F(SlowScanner, ACrashOfItsDriverCostsOnlyThatScan) {
    const std::string own = std::to_string(::getpid());
    EXPECT_EQ(scan_until([&] {
                  output_of("pkill", {"-KILL", "-P", own, "-f", "orvanpdf-scanner open"});
              }),
              "error: The scanner stopped responding.");
    EXPECT_EQ(program.json("scanner_open", {{"deviceId", device}})["selectedUnit"], "flatbed");
}

}  // namespace
}  // namespace orvan::commands
