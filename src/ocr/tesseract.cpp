/*
 * Runs the Tesseract program and turns its results and failures into what the rest of the OCR code
 * works with. run_tesseract starts the process and reports each ProcessError as an AppError;
 * recognise_picture and find_orientation build their command lines on top of it. The first throws
 * when no hOCR comes, while the second falls back to 0, as a page can be read without knowing its
 * orientation.
 */
#include "tesseract.h"

#include "base/app_error.h"
#include "base/numbers.h"
#include "base/process.h"
#include "base/unicode.h"

namespace orvan::ocr {

namespace {

constexpr std::chrono::seconds page_limit(120);

// Cancelling keeps a kind of its own instead of a message, so that callers can tell it from a
// failure.
AppError to_app_error(const ProcessError& error) {
    switch (error.kind()) {
        case ProcessError::Spawn:
            return AppError(std::string("Could not start the OCR engine: ") + error.what());
        case ProcessError::TimedOut:
            return AppError("Text recognition failed: the page timed out.");
        case ProcessError::Cancelled:
            return AppError(AppError::Cancelled);
        default:
            return AppError(std::string("Could not run the OCR engine: ") + error.what());
    }
}

}  // namespace

std::string run_tesseract(const std::string& program, const std::vector<std::string>& arguments,
                          std::chrono::seconds limit, const CancelFlag* cancelled) {
    // Several threads make no page faster, and wait for those of all other pages.
    const ProcessVariables variables{{"OMP_THREAD_LIMIT", "1"}};
    ProcessOutput output;
    try {
        output = run_process(program, arguments, limit, cancelled, variables);
    } catch (const ProcessError& error) {
        throw to_app_error(error);
    }
    if (output.success) return repaired_utf8(as_text(output.stdout_bytes));
    // The last line of the error output serves as the reason, with a general text where there is
    // none.
    const std::vector<std::string> lines = lines_of(output.stderr_text);
    throw AppError("Text recognition failed: " +
                   (lines.empty() ? "the OCR engine exited with an error" : lines.back()));
}

std::string recognise_picture(const Tesseract& tesseract, const std::filesystem::path& picture,
                              const std::string& languages, Search search,
                              const CancelFlag& cancelled) {
    // The setting and not the configuration file "hocr", which a folder of language data lacks:
    // then plain text would come, and nobody would complain.
    std::string hocr = run_tesseract(
        tesseract.program,
        {picture.string(), "stdout", "--tessdata-dir", tesseract.data_folder, "-l", languages,
         "--psm", std::to_string(static_cast<int>(search)), "-c", "tessedit_create_hocr=1"},
        page_limit, &cancelled);
    // hOCR has an element of this class for a page even when no word was found on it, so its
    // absence means that the output is not hOCR, although the program ended well.
    if (hocr.find("ocr_page") == std::string::npos) {
        throw AppError("Text recognition failed: the OCR engine exited with an error");
    }
    return hocr;
}

// Mode 0 only detects orientation and script and reads no words. A cancelled run ends in 0 as
// well, so callers have to look at the flag itself to notice it.
int find_orientation(const Tesseract& tesseract, const std::filesystem::path& picture,
                     const CancelFlag& cancelled) {
    constexpr float least_confidence = 2;
    std::string answer;
    try {
        answer = run_tesseract(
            tesseract.program,
            {picture.string(), "stdout", "--tessdata-dir", tesseract.data_folder, "--psm", "0"},
            page_limit, &cancelled);
    } catch (const AppError&) {
        return 0;  // so it ends on pages with little text
    }
    const auto rotation = parse_osd_field(answer, "Rotate");
    const auto confidence = parse_osd_field(answer, "Orientation confidence");
    // Written with a negation so that a confidence that is not a number also gives 0.
    if (!rotation || !confidence || !(*confidence >= least_confidence)) return 0;
    for (const int quarter : {90, 180, 270}) {
        // Accepts a fraction above the quarter turn, as the answer is parsed as a float: 90.4
        // counts as 90, but 89.9 gives 0.
        if (*rotation >= static_cast<float>(quarter) && *rotation < static_cast<float>(quarter + 1))
            return quarter;
    }
    return 0;
}

// The first line that begins with the key decides, even if no number follows. The key has to be
// long enough to tell lines apart: "Orientation" alone would also fit "Orientation in degrees".
std::optional<float> parse_osd_field(std::string_view output, std::string_view key) {
    for (const std::string& line : lines_of(output)) {
        if (!line.starts_with(key)) continue;
        return parse_number<float>(trimmed(std::string_view(line).substr(line.find(':') + 1)));
    }
    return std::nullopt;
}

}  // namespace orvan::ocr
