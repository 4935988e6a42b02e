#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <string>

#include "support/temp_folder.h"

namespace morvel::test {

// Runs outside tools (openssl, qpdf) that make and judge what the library reads.
inline void run(const orvan::TempFolder& folder, const std::string& command) {
    const std::string line =
        "cd '" + folder.path().string() + "' && { " + command + "; } > log.txt 2>&1";
    ASSERT_EQ(std::system(line.c_str()), 0) << command << "\n(see " << folder.path() << "/log.txt)";
}

}  // namespace morvel::test
