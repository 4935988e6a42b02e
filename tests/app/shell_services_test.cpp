/*
 * Checks that may_open accepts one exact address and refuses others, among them the accepted
 * address with "/../other" added, which would lead to a different page.
 */
#include "app/shell_services.h"

#include <gtest/gtest.h>

namespace orvan::app {
namespace {

TEST(ShellServices, OpenNoAddressButTheProgramsOwn) {
    EXPECT_TRUE(may_open("https://github.com/tesseract-ocr/tessdata_fast"));
    for (const char* address :
         {"", "/feedback", "https://example.com", "mailto:a@example.com", "file:///etc/passwd",
          "https://github.com/tesseract-ocr/tessdata_fast/../other"}) {
        EXPECT_FALSE(may_open(address)) << address;
    }
}

}  // namespace
}  // namespace orvan::app
