/*
 * Checks how the OCR engine's process is run and how fields of its orientation report are read. A
 * shell takes the engine's place, so that short scripts can bring about output, error lines, a
 * crash or a delay.
 */
#include "ocr/tesseract.h"

#include <gtest/gtest.h>

#include "base/app_error.h"

namespace orvan::ocr {
namespace {

// Turns output and failure alike into a text, so that one table covers both.
std::string outcome(const std::string& script, std::chrono::seconds limit) {
    try {
        return run_tesseract("/bin/sh", {"-c", script}, limit);
    } catch (const AppError& error) {
        return error.what();
    }
}

TEST(Tesseract, OutputAndFailures) {
    // Octal 377 is no valid UTF-8 and becomes U+FFFD. Of several error lines the last one is told.
    const std::pair<const char*, const char*> cases[] = {
        {"printf 'text \\377'", "text \xEF\xBF\xBD"},
        {"printf \"$OMP_THREAD_LIMIT\"", "1"},
        {"echo first >&2; echo second >&2; exit 1", "Text recognition failed: second"},
        {"exit 1", "Text recognition failed: the OCR engine exited with an error"},
        {"kill -SEGV $$", "Text recognition failed: the OCR engine exited with an error"},
        {"sleep 60", "Text recognition failed: the page timed out."},
    };
    for (const auto& [script, expected] : cases) {
        // The sleeping script alone gets a limit of one second, which keeps the test short.
        const std::chrono::seconds limit(std::string_view(script).starts_with("sleep") ? 1 : 60);
        EXPECT_EQ(outcome(script, limit), expected) << script;
    }
    EXPECT_THROW(run_tesseract("/nowhere/tesseract", {}, std::chrono::seconds(1)), AppError);
}

TEST(Tesseract, OrientationFields) {
    constexpr const char* output =
        "Page number: 0\nOrientation in degrees: 270\r\nRotate: 90\r\n"
        "Orientation confidence: 3.5\nScript: Latin\nScript: 7\n";
    EXPECT_EQ(parse_osd_field(output, "Rotate"), 90);
    // Another line also begins with Orientation, so the whole name has to match.
    EXPECT_EQ(parse_osd_field(output, "Orientation confidence"), 3.5F);
    EXPECT_EQ(parse_osd_field(output, "Script"), std::nullopt);  // the first one counts
    EXPECT_EQ(parse_osd_field(output, "Nothing"), std::nullopt);
}

}  // namespace
}  // namespace orvan::ocr
