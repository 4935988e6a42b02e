#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <string>

namespace orvan::test {

// Runs a shell command inside a folder; a failure shows the command and its output in the test.
inline void run_in(const std::filesystem::path& folder, const std::string& command) {
    const std::string line = "cd '" + folder.string() + "' && {\n" + command + "\n} > run.log 2>&1";
    if (std::system(line.c_str()) == 0) return;
    std::system(("cat '" + (folder / "run.log").string() + "'").c_str());
    ADD_FAILURE() << command;
}

}  // namespace orvan::test
