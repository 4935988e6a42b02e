/*
 * Writes what a scanner reports and what is asked of it to standard error, as long as
 * ORVANPDF_SCANNER_DEBUG is set, to whatever value. Both functions build their line first and
 * leave it to write() to ask for the variable.
 */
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

}  // namespace

void write_debug_line(const DeviceReport& report) {
    // The kind is the index, so the order has to follow that of the kinds.
    constexpr const char* names[] = {"DeviceReady",  "UnitSelected", "",
                                     "PageScanned ", "ScanComplete", "SessionClosed"};
    // Must come before the names are read: kinds beyond the last have none.
    if (report.kind == DeviceReport::DataArrived || report.kind > DeviceReport::Ended) return;
    std::string line = "delegate: " + std::string(names[report.kind]) + report.path;
    if (report.kind == DeviceReport::UnitSelected || report.kind == DeviceReport::ScanComplete) {
        JsonWriter quoted;
        line +=
            report.error ? " err=Some(" + quoted.value(*report.error).text() + ")" : " err=None";
    }
    write(line);
}

void write_debug_line(const PageSettings& started) {
    // A unit that was selected is ready, which is state 1.
    write("requestScan at " + std::to_string(started.resolution.value_or(0)) +
          " dpi, unit state=1");
}

}  // namespace orvan::scan
