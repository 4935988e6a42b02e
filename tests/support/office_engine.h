/*
 * Lets a test put a shell script in place as a program and change an environment variable for a
 * while.
 */
#pragma once

#include <fstream>
#include <string>

#include "support/temp_folder.h"

namespace orvan {

inline void write_program(const std::filesystem::path& path, const std::string& shell_script) {
    std::filesystem::create_directories(path.parent_path());
    // The stream is a temporary, so the script is flushed and closed before the next line makes it
    // executable.
    std::ofstream(path) << "#!/bin/sh\n" << shell_script;
    std::filesystem::permissions(path, std::filesystem::perms::owner_all);
}

// Sets an environment variable for as long as it lives.
class Variable {
  public:
    Variable(const char* name, const std::string& value) : name_(name) {
        if (const char* before = std::getenv(name)) before_ = before;
        ::setenv(name, value.c_str(), 1);
    }
    ~Variable() {
        if (before_.empty()) {
            ::unsetenv(name_);
        } else {
            ::setenv(name_, before_.c_str(), 1);
        }
    }
    Variable(const Variable&) = delete;
    Variable& operator=(const Variable&) = delete;

  private:
    // Only the pointer is kept, so the name must outlive this object, as a string literal does.
    const char* name_;
    std::string before_;
};

}  // namespace orvan
