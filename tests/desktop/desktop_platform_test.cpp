/*
 * Makes a made-up application the default for PDF files in a temporary home, then checks the
 * answer of the platform and the files it wrote there.
 */
#include "desktop/desktop_platform.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include <chrono>
#include <thread>

#include "base/file.h"
#include "support/temp_folder.h"

namespace orvan::desktop {
namespace {

// A desktop without applications of its own, so that the test changes nobody's settings.
class DesktopPlatformTest : public testing::Test {
  protected:
    // Both members exist before this body runs, so the variables reach only what the platform
    // reads later.
    DesktopPlatformTest() {
        for (const char* name : {"XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_DATA_DIRS"}) {
            setenv(name, home.path().c_str(), 1);
        }
    }

    static constexpr std::string_view entry_text =
        "[Desktop Entry]\nType=Application\nName=Viewer\nExec=@program@ %F\n"
        "Icon=com.example.viewer\nMimeType=application/pdf;\n";

    TempFolder home;
    DesktopPlatform platform{"com.example.viewer", {entry_text, as_bytes("picture")}};
};

TEST_F(DesktopPlatformTest, BecomesTheDefaultForPdfFiles) {
    EXPECT_FALSE(platform.is_default_pdf_application());
    // Zero stands for success. The loop below waits at most 500 times 20 ms, ten seconds.
    EXPECT_EQ(platform.set_default_pdf_application(), 0);
    // The desktop's own list of applications learns of new ones a moment later.
    for (int tries = 0; tries < 500 && !platform.is_default_pdf_application(); ++tries)
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    EXPECT_TRUE(platform.is_default_pdf_application());

    const Bytes entry = read_file(home.path() / "applications/com.example.viewer.desktop");
    // The placeholder @program@ has become the quoted path of the running test.
    EXPECT_NE(as_text(entry).find("desktop_test\" %F\n"), std::string_view::npos);
    EXPECT_EQ(as_text(read_file(home / "icons/hicolor/128x128/apps/com.example.viewer.png")),
              "picture");
    // Asking needs neither entry nor picture, and capitals in the name make no difference.
    EXPECT_TRUE((DesktopPlatform{"COM.Example.Viewer", {}}.is_default_pdf_application()));
}

}  // namespace
}  // namespace orvan::desktop
