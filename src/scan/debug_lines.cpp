#include "debug_lines.h"

#include <cstdlib>
#include <iostream>

#include "base/json_writer.h"

namespace orvan::scan {

namespace {

void write(const std::string& line) {
    if (std::getenv("ORVANPDF_SCANNER_DEBUG") == nullptr) return;
    std::cerr << "[scanner-debug] " + line + "\n";
}

std::string error_form(const DeviceReport& report) {
    if (!report.error) return " err=None";
    JsonWriter quoted;
    return " err=Some(" + quoted.value(*report.error).text() + ")";
}

std::string summary(const DeviceReport& report) {
    switch (report.kind) {
        case DeviceReport::Ready:
            return "DeviceReady";
        case DeviceReport::UnitSelected:
            if (!report.error && report.abilities.resolutions.empty()) {
                return "UnitSelected UNPOPULATED";
            }
            return "UnitSelected" + error_form(report);
        case DeviceReport::PageScanned:
            return "PageScanned " + report.path;
        case DeviceReport::ScanComplete:
            return "ScanComplete" + error_form(report);
        case DeviceReport::Ended:
            return "SessionClosed";
        case DeviceReport::DataArrived:
            break;
    }
    return {};
}

}  // namespace

void write_debug_line(const DeviceReport& report) {
    if (report.kind != DeviceReport::DataArrived) write("delegate: " + summary(report));
}

void write_debug_line(const PageSettings& started) {
    // A unit that was selected is ready, which is state 1.
    write("requestScan at " + std::to_string(started.resolution.value_or(0)) +
          " dpi, unit state=1");
}

}  // namespace orvan::scan
