#include "base/file.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>

#include "support/temp_folder.h"

namespace orvan {
namespace {

namespace fs = std::filesystem;

TEST(WriteFile, ReplacesInOneStepAndKeepsTheMode) {
    const TempFolder folder;
    const fs::path file = folder / "a.pdf";
    write_file(file, as_bytes("old"));
    ASSERT_EQ(::chmod(file.c_str(), 0640), 0);
    write_file(file, as_bytes("new text"));
    EXPECT_EQ(as_text(read_file(file)), "new text");
    struct stat status {};
    ASSERT_EQ(::stat(file.c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 07777, 0640u);
    EXPECT_EQ(std::distance(fs::directory_iterator(folder.path()), {}), 1) << "temporary left over";
}

TEST(WriteFile, FollowsASymbolicLink) {
    const TempFolder folder;
    write_file(folder / "real.pdf", as_bytes("old"));
    fs::create_symlink("real.pdf", folder / "link.pdf");
    write_file(folder / "link.pdf", as_bytes("new"));
    EXPECT_TRUE(fs::is_symlink(folder / "link.pdf"));
    EXPECT_EQ(as_text(read_file(folder / "real.pdf")), "new");
}

TEST(WriteFile, SaysWhyInTheSystemsWords) {
    const TempFolder folder;
    try {
        write_file(folder / "missing" / "a.pdf", as_bytes("x"));
        FAIL();
    } catch (const FileError& error) {
        EXPECT_STREQ(error.what(), "No such file or directory");
    }
    EXPECT_THROW(read_file(folder.path()), FileError);
}

// A full disk in the middle of a save: the old file stays whole.
TEST(WriteFile, AFailedWriteLeavesTheOldFile) {
    const TempFolder folder;
    const fs::path file = folder / "a.pdf";
    write_file(file, as_bytes("old"));
    const pid_t child = ::fork();
    if (child == 0) {
        ::signal(SIGXFSZ, SIG_IGN);
        const rlimit limit{4096, 4096};
        ::setrlimit(RLIMIT_FSIZE, &limit);
        try {
            write_file(file, Bytes(100'000));
        } catch (const FileError&) {
            ::_exit(0);
        }
        ::_exit(1);
    }
    int status = 0;
    ::waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(as_text(read_file(file)), "old");
    EXPECT_EQ(std::distance(fs::directory_iterator(folder.path()), {}), 1);
}

}  // namespace
}  // namespace orvan
