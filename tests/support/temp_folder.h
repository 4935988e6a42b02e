/*
 * Creates a uniquely named folder under the system's temporary directory and removes it with its
 * contents in the destructor.
 */
#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>

namespace orvan {

// A folder of the test's own, gone when the test ends.
class TempFolder {
  public:
    TempFolder() {
        std::string name = (std::filesystem::temp_directory_path() / "orvan-test-XXXXXX").string();
        // mkdtemp writes the final name over the six X, so it needs a writable buffer.
        path_ = ::mkdtemp(name.data());
    }
    ~TempFolder() {
        // With an error code, a failed removal does not throw out of the destructor.
        std::error_code ignored;
        std::filesystem::remove_all(path_, ignored);
    }
    TempFolder(const TempFolder&) = delete;
    TempFolder& operator=(const TempFolder&) = delete;

    const std::filesystem::path& path() const { return path_; }
    std::filesystem::path operator/(const std::string& name) const { return path_ / name; }

  private:
    std::filesystem::path path_;
};

}  // namespace orvan
