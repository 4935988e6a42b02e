#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "descriptor.h"

namespace orvan {

// Marks a temporary file or folder as needed, for as long as this lives and its process does.
class InUse {
  public:
    explicit InUse(const std::filesystem::path& path);  // throws FileError

  private:
    Descriptor locked_;
};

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
    std::optional<InUse> in_use_;
};

// Deletes the work folders and copies for printing that processes of this user left behind when
// they were killed. New documents stay: they may be all that there is of a scan.
void clear_leftovers();

}  // namespace orvan
