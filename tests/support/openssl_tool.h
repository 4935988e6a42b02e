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

// Runs "openssl x509" with these arguments for a certificate that has ended. Older releases take no
// dates, later ones no negative number of days.
inline void make_expired_certificate(const std::filesystem::path& folder,
                                     const std::string& arguments) {
    const std::string make = "openssl x509 " + arguments;
    run_in(folder, make + " -days -1 || " + make +
                       " -not_before 20250101000000Z -not_after 20250102000000Z");
}

}  // namespace orvan::test
