/*
 * Finds out about printers by running lpstat and lpoptions and picking lines out of what they
 * print. list_printers() asks for the default printer, then for printers with their state, and
 * falls back to bare names if that gives none; then it marks the default and sorts. usual_paper()
 * is a separate question about one printer. Missing lines lead to empty answers, while an lpstat
 * that cannot do its work leads to an AppError.
 */
#include "printers.h"

#include <algorithm>

#include "base/app_error.h"
#include "base/process.h"
#include "base/unicode.h"

namespace orvan::print {

namespace {

// The failure text opens the message when lpstat itself reports an error. NoPrintService is kept
// for two cases, an lpstat that cannot be run and a scheduler that is down; other errors are Msg.
std::string run_lpstat(const char* option, const std::string& failure) {
    ProcessOutput output;
    try {
        // Its words are looked for below, so it must not speak the user's language.
        output = run_process("lpstat", {option}, no_time_limit, nullptr, {{"LC_ALL", "C"}});
    } catch (const ProcessError& error) {
        throw AppError(std::string("Could not run lpstat: ") + error.what(),
                       AppError::NoPrintService);
    }
    // The phrases below are looked for in both streams. Callers therefore also get lines meant as
    // errors and have to pick out their own.
    const std::string text =
        repaired_utf8(as_text(output.stdout_bytes)) + repaired_utf8(as_text(output.stderr_bytes));
    // Having no printers or no default is an answer, not an error, even if lpstat reports failure.
    // The text is then returned, and the callers find no fitting line in it.
    const bool means_none = text.find("No destinations added") != std::string::npos ||
                            text.find("no system default destination") != std::string::npos;
    if (!output.success && !means_none) {
        const bool is_down = text.find("Scheduler is not running") != std::string::npos;
        throw AppError(failure + std::string(trimmed(text)),
                       is_down ? AppError::NoPrintService : AppError::Msg);
    }
    return text;
}

std::string default_printer() {
    constexpr std::string_view begin = "system default destination: ";
    for (const std::string& line :
         lines_of(run_lpstat("-d", "Could not query default printer: "))) {
        if (line.starts_with(begin)) return std::string(trimmed(line.substr(begin.size())));
    }
    return {};
}

// "printer Office is idle.  enabled since ..."
std::vector<PrinterInfo> printers_with_state(const std::string& text) {
    constexpr std::string_view begin = "printer ";
    std::vector<PrinterInfo> printers;
    for (const std::string& line : lines_of(text)) {
        if (!line.starts_with(begin)) continue;
        const std::string_view rest = trimmed(std::string_view(line).substr(begin.size()));
        PrinterInfo printer;
        // With "Office is idle." this takes "Office". If no blank follows, the search gives npos
        // and substr() takes the whole rest.
        printer.name = rest.substr(0, rest.find_first_of(" \t"));
        if (printer.name.empty()) continue;
        printer.is_online = rest.find("disabled") == rest.npos;
        if (!printer.is_online) {
            printer.status = "Disabled";
        } else if (rest.find("now printing") != rest.npos) {
            printer.status = "Printing";
        }
        printers.push_back(std::move(printer));
    }
    return printers;
}

std::vector<PrinterInfo> bare_printers(const std::string& text) {
    std::vector<PrinterInfo> printers;
    for (std::string& line : lines_of(text)) {
        // Lines that start with "lpstat:" are messages of the command, which got in because both
        // streams were joined.
        if (!line.empty() && !line.starts_with("lpstat:")) printers.push_back({std::move(line)});
    }
    return printers;
}

}  // namespace

std::vector<PrinterInfo> list_printers() {
    const std::string first = default_printer();
    constexpr const char* failure = "Could not list printers: ";
    std::vector<PrinterInfo> printers = printers_with_state(run_lpstat("-p", failure));
    // This list has names only, so these printers keep the defaults of the struct: online and
    // "Ready".
    if (printers.empty()) printers = bare_printers(run_lpstat("-e", failure));
    for (PrinterInfo& printer : printers)
        printer.is_default = !first.empty() && printer.name == first;
    // With Office as the default, the names Lab, Office, Attic become Office, Attic, Lab.
    std::ranges::stable_sort(printers, [](const PrinterInfo& a, const PrinterInfo& b) {
        return a.is_default != b.is_default ? a.is_default : a.name < b.name;
    });
    return printers;
}

// "PageSize/Media Size: Letter *A4 Custom.WIDTHxHEIGHT"
std::string usual_paper(const std::string& printer) {
    ProcessOutput output;
    try {
        output = run_process("lpoptions", {"-p", printer, "-l"}, no_time_limit);
    } catch (const ProcessError&) {
        return {};
    }
    for (const std::string& line : lines_of(repaired_utf8(as_text(output.stdout_bytes)))) {
        // In "PageSize/Media Size: Letter *A4 Custom.WIDTHxHEIGHT" the star marks the current
        // choice. Two characters on begins "A4", which ends at the next blank or at the end of the
        // line.
        const std::size_t usual = line.find(" *");
        if (!line.starts_with("PageSize/") || usual == line.npos) continue;
        const std::string name = line.substr(usual + 2);
        return name.substr(0, name.find(' '));
    }
    return {};
}

// The count of jobs, the driver and the port are not found out by this code, so they are written
// as fixed values.
void write_printers(JsonWriter& json, const std::vector<PrinterInfo>& printers) {
    json.begin_array();
    for (const PrinterInfo& printer : printers) {
        json.object({{"name", printer.name},
                     {"displayName", printer.name},
                     {"isDefault", printer.is_default},
                     {"isOnline", printer.is_online},
                     {"status", printer.status},
                     {"jobs", 0},
                     {"driverName", std::nullopt},
                     {"portName", std::nullopt}});
    }
    json.end_array();
}

}  // namespace orvan::print
