/*
 * Passes scanner commands on to the one scanner service in the application state. Opening a device
 * or choosing a unit answers its capabilities, and a scan answers the paths of its files. What
 * happens in between is sent as JSON through a channel that the caller names in the arguments.
 */
#include "base/app_error.h"
#include "command.h"

namespace orvan::commands {

namespace {

// The channel is kept inside the returned function, which therefore does not refer to `arguments`
// and can still be called after the command has answered, as the browser's messages may need.
scan::SendJson sender(const Arguments& arguments, std::string_view key) {
    return [channel = arguments.channel(key)](std::string json) { channel.send(std::move(json)); };
}

Answer capabilities_answer(const scan::ScannerCapabilities& capabilities) {
    JsonWriter json;
    capabilities.write(json);
    return json_answer(json);
}

}  // namespace

Answer scanner_start_browser(AppState& state, const Arguments& arguments) {
    state.scanners.start_browser(sender(arguments, "onChange"));
    return null_answer();
}

Answer scanner_stop_browser(AppState& state, const Arguments&) {
    state.scanners.stop_browser();
    return null_answer();
}

Answer scanner_open(AppState& state, const Arguments& arguments) {
    return capabilities_answer(state.scanners.open(arguments.text("deviceId")));
}

Answer scanner_select_unit(AppState& state, const Arguments& arguments) {
    const std::string device = arguments.text("deviceId");
    const scan::Unit unit = scan::unit_named(arguments.text("unit"));
    return capabilities_answer(state.scanners.select_unit(device, unit));
}

// `onPage` gets messages during the scan; the paths are the answer at its end.
Answer scanner_scan(AppState& state, const Arguments& arguments) {
    const std::string device = arguments.text("deviceId");
    const scan::ScanSpec spec = arguments.read("spec", scan::ScanSpec::read);
    return paths_answer(state.scanners.scan(device, spec, sender(arguments, "onPage")));
}

Answer scanner_cancel(AppState& state, const Arguments& arguments) {
    state.scanners.cancel(arguments.text("deviceId"));
    return null_answer();
}

Answer scanner_close(AppState& state, const Arguments& arguments) {
    state.scanners.close(arguments.text("deviceId"));
    return null_answer();
}

// Throws whatever the arguments are.
Answer scanner_scan_windows(AppState&, const Arguments&) {
    throw AppError("Scanning is not available on this platform.");
}

}  // namespace orvan::commands
