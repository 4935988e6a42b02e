/*
 * Fills a temporary folder with files and folders named like the program's own, makes them an hour
 * old and checks which ones clear_leftovers removes. TMPDIR points to that folder before the first
 * WorkFolder is made and until the clearing is done, so the real one stays untouched.
 */
#include "base/work_folder.h"

#include <gtest/gtest.h>

#include <fstream>

#include "support/temp_folder.h"

namespace orvan {
namespace {

namespace fs = std::filesystem;

TEST(Leftovers, OnlyWhatNobodyNeedsAnyMoreGoes) {
    const TempFolder temporary;
    ::setenv("TMPDIR", temporary.path().c_str(), 1);
    const WorkFolder needed("orvanpdf-ocr-", "");
    const std::string id = "0b6d2c7e-5f1a-4c3e-9a41-6f0e8d2b7c15";
    const auto add = [&](const std::string& name) {
        std::ofstream(temporary / name) << "text";
        return temporary / name;
    };
    const fs::path print_copy = add("orvanpdf-print-" + id + ".pdf");
    // One more digit after the id is enough to make the name a foreign one.
    const fs::path foreign = add("orvanpdf-print-" + id + "1.pdf");
    const fs::path used_copy = add("orvanpdf-print-a" + id.substr(1) + ".pdf");
    const fs::path new_document = add("orvanpdf-create-" + id + ".pdf");
    const fs::path download = add("orvanpdf-0.9.1.deb");
    fs::create_directory(temporary / ("orvanpdf-office-out-" + id));
    // The folder is not empty, so it must be removed with its contents.
    add("orvanpdf-office-out-" + id + "/contract.pdf");
    const InUse in_use(used_copy);
    // Comes after all writing, which would renew the times; what survives is therefore not spared
    // for being new.
    for (const auto& entry : fs::directory_iterator(temporary.path()))
        fs::last_write_time(entry.path(), fs::file_time_type::clock::now() - std::chrono::hours(1));

    clear_leftovers();
    ::unsetenv("TMPDIR");
    EXPECT_FALSE(fs::exists(print_copy));
    EXPECT_FALSE(fs::exists(temporary / ("orvanpdf-office-out-" + id)));
    for (const fs::path& path : {needed.path(), foreign, used_copy, new_document, download})
        EXPECT_TRUE(fs::exists(path)) << path;
}

}  // namespace
}  // namespace orvan
