/*
 * Makes a folder with a random name and deletes it with its content in the destructor, where
 * errors are ignored.
 */
#include "work_folder.h"

#include <sys/stat.h>

#include <cerrno>

#include "base/app_error.h"
#include "base/system_text.h"
#include "base/uuid.h"

namespace orvan::ocr {

WorkFolder::WorkFolder(const std::string& name, const std::string& failure) {
    std::error_code error;
    path_ = std::filesystem::temp_directory_path(error) / (name + random_uuid());
    // mkdir fails where something already has that name, so no existing folder is taken over.
    if (error || ::mkdir(path_.c_str(), 0700) != 0) {
        throw AppError(failure + system_text(error ? error.value() : errno));
    }
}

WorkFolder::~WorkFolder() {
    std::error_code ignored;
    std::filesystem::remove_all(path_, ignored);
}

}  // namespace orvan::ocr
