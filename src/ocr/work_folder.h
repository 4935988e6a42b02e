#pragma once

#include <filesystem>
#include <string>

namespace orvan::ocr {

// A new folder for temporary files that nobody else may look into: they show the user's papers. It
// goes with this object, and all that is in it.
class WorkFolder {
  public:
    // In the system's temporary folder. Throws AppError: `failure` and the system's words.
    WorkFolder(const std::string& name, const std::string& failure);
    ~WorkFolder();
    WorkFolder(const WorkFolder&) = delete;
    WorkFolder& operator=(const WorkFolder&) = delete;

    const std::filesystem::path& path() const { return path_; }

  private:
    std::filesystem::path path_;
};

}  // namespace orvan::ocr
