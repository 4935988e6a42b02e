/*
 * Converts office documents to PDF by running an engine program on them. convert_to_pdf checks the
 * ending and, for the newer formats, the first bytes, lets the engine write into a temporary
 * folder, makes sure that a PDF came out, and only then moves it to its destination. Refusals and
 * engine failures become AppError with a message for the user. A document in an older format is
 * checked for a password only once its conversion has failed.
 */
#include "conversion.h"

#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <fstream>

#include "base/app_error.h"
#include "base/file.h"
#include "base/numbers.h"
#include "base/program_location.h"
#include "base/system_text.h"
#include "base/unicode.h"
#include "base/work_folder.h"
#include "engine_run.h"
#include "old_password.h"

namespace orvan::office {

namespace fs = std::filesystem;

namespace {

constexpr std::uint64_t default_time_limit = 180;  // seconds
constexpr const char* failure = "Could not convert this file: ";
constexpr const char* locked =
    "This file is password-protected. Remove the password in the original app, then try again.";

// The environment may set the seconds: +60 means 60, and what is no number means 180. The upper
// bound keeps a huge value from overflowing the signed count.
std::chrono::seconds time_limit() {
    const std::string text = environment_text("ORVANPDF_OFFICE_TIMEOUT_SECS").value_or("");
    const std::size_t sign = text.starts_with('+') ? 1 : 0;
    const std::uint64_t seconds = parse_number<std::uint64_t>(std::string_view(text).substr(sign))
                                      .value_or(default_time_limit);
    constexpr auto most = static_cast<std::uint64_t>(no_time_limit.count());
    return std::chrono::seconds(std::min(seconds, most));
}

std::string lower_case_ending(const fs::path& document) {
    std::string ending = document.extension().string();
    // Changes only A to Z, whatever the locale: .DOCX becomes .docx.
    std::ranges::transform(ending, ending.begin(),
                           [](char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; });
    return ending;
}

std::string beginning_of(const fs::path& file) {
    std::string bytes(4096, '\0');
    std::ifstream in(file, std::ios::binary);
    in.read(bytes.data(), static_cast<std::streamsize>(bytes.size()));
    bytes.resize(static_cast<std::size_t>(std::max<std::streamsize>(in.gcount(), 0)));
    return bytes;
}

// Web pages and lists of many sites have the endings of office documents.
bool looks_like_text(std::string_view bytes) {
    // UTF-16 has zero bytes in plain Latin letters, so its marks must be looked for before control
    // characters are.
    if (bytes.starts_with("\xFF\xFE") || bytes.starts_with("\xFE\xFF")) return true;  // UTF-16
    // Other control characters mean binary data, while bytes from 0x80 up pass. So does an empty
    // beginning, which leaves an empty file, or one that couldn't be opened, to the engine.
    return std::ranges::all_of(
        bytes, [](unsigned char c) { return c >= 0x20 || (c >= '\t' && c <= '\r') || c == 0x1A; });
}

constexpr auto older = std::to_array<std::string_view>({".doc", ".xls", ".ppt", ".rtf"});
constexpr auto newer = std::to_array<std::string_view>({".docx", ".xlsx", ".pptx"});

// The engine makes a page of signs out of anything, and calls it a success.
void check_document(const fs::path& document) {
    const std::string ending = lower_case_ending(document);
    // The older formats pass by their ending alone; convert_to_pdf looks for a password in them
    // after a failure.
    if (std::ranges::find(older, ending) != older.end()) return;
    if (std::ranges::find(newer, ending) == newer.end()) {
        throw AppError("This file type can't be converted to PDF.");
    }
    const std::string beginning = beginning_of(document);
    // An unlocked .docx, .xlsx or .pptx is a ZIP archive and begins with PK. An encrypted one is
    // wrapped in a compound file, which begins like this.
    if (beginning.starts_with("\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1")) {
        throw AppError(locked);
    }
    if (!beginning.starts_with("PK") && !looks_like_text(beginning)) {
        throw AppError(std::string(failure) + "the file is damaged");
    }
}

ProcessOutput run_conversion(const fs::path& engine, const fs::path& document,
                             const fs::path& folder, const std::atomic<bool>& cancelled) {
    try {
        return run_engine(engine,
                          {"--headless", "--norestore", "--convert-to", "pdf", "--outdir",
                           folder.string(), document.string()},
                          "orvanpdf-office-profile-", time_limit(), &cancelled);
    } catch (const ProcessError& error) {
        const std::string reason = error.what();
        switch (error.kind()) {
            case ProcessError::Spawn:
                throw AppError("Could not start the conversion engine: " + reason);
            case ProcessError::TimedOut:
                throw AppError("The conversion timed out.");
            case ProcessError::Cancelled:
                throw AppError("The conversion was cancelled.");
            case ProcessError::Wait:
                // Goes on to the general message below the switch; the other kinds have thrown
                // their own.
                break;
        }
        throw AppError("Could not run the conversion engine: " + reason);
    }
}

// The folder of temporary files may have moved meanwhile, then only copying helps.
void hand_over(const fs::path& made, const fs::path& result) {
    std::error_code error;
    // Comes before the move, since afterwards others might open the result for a moment.
    fs::permissions(made, fs::perms::owner_read | fs::perms::owner_write, error);
    // Within one file system this puts the PDF in place in one step, replacing an existing file;
    // between two it fails, and the copy is tried.
    if (::rename(made.c_str(), result.c_str()) == 0) return;
    if (fs::copy_file(made, result, error)) return;
    ::unlink(result.c_str());
    throw AppError("Could not finalize the converted file: " + system_text(error.value()));
}

}  // namespace

bool is_office_document(const fs::path& path) {
    const std::string ending = lower_case_ending(path);
    return std::ranges::find(older, ending) != older.end() ||
           std::ranges::find(newer, ending) != newer.end();
}

void convert_to_pdf(const fs::path& engine, const fs::path& document, const fs::path& result,
                    const std::atomic<bool>& cancelled, const std::function<void()>& on_finishing) {
    check_document(document);
    // Has to live until hand_over is done, as the PDF lies in it.
    const WorkFolder folder("orvanpdf-office-out-", "Could not create the output folder: ");
    // The engine takes a name that begins with "-" for an option.
    const ProcessOutput output =
        run_conversion(engine, fs::absolute(document), folder.path(), cancelled);

    const std::string name = document.stem().string();
    if (!is_utf8(name)) throw AppError("The file name is not valid.");
    // The output is looked for under the document's name without its last ending: report.v2.docx
    // gives report.v2.pdf.
    const fs::path made = folder.path() / (name + ".pdf");
    // The engine's word isn't enough: the file has to be there too.
    if (!output.success || !is_file(made)) {
        // Not before: the engine knows the usual password of sheets that are only write-protected.
        if (is_file(document) && is_locked_old_document(read_file(document)))
            throw AppError(locked);
        throw AppError(
            failure +
            last_complaint(output.stderr_text).value_or("the conversion produced no output"));
    }
    // The PDF is still in the temporary folder here, so if this throws, nothing reaches the
    // destination.
    on_finishing();
    hand_over(made, result);
}

}  // namespace orvan::office
