/*
 * Checks reading and writing of files against a real file system, mostly by what is left in a
 * temporary folder afterwards. A write normally puts a new file in the place of the old one; where
 * the folder or its owner forbids that, the file itself is overwritten, and a failure must still
 * leave the old contents. Steps that give up rights, lower limits or mount a disk cannot be taken
 * back, so they run in a forked copy that reports through its exit status.
 */
#include "base/file.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sched.h>
#include <sys/file.h>
#include <sys/mman.h>
#include <sys/mount.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <csignal>
#include <functional>
#include <iostream>

#include "base/descriptor.h"
#include "base/parallel.h"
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
    // The mask drops the file type and keeps the permission bits with the set-id and sticky bits.
    EXPECT_EQ(status.st_mode & 07777, 0640u);
    EXPECT_EQ(std::distance(fs::directory_iterator(folder.path()), {}), 1) << "temporary left over";
}

TEST(WriteFile, FollowsASymbolicLink) {
    const TempFolder folder;
    write_file(folder / "real.pdf", as_bytes("old"));
    // The target is relative, so it counts from the folder of the link and not from the working
    // directory.
    fs::create_symlink("real.pdf", folder / "link.pdf");
    write_file(folder / "link.pdf", as_bytes("new"));
    EXPECT_TRUE(fs::is_symlink(folder / "link.pdf"));
    EXPECT_EQ(as_text(read_file(folder / "real.pdf")), "new");
}

TEST(FileSeries, PutsAllFilesInPlaceOrLeavesNothingBeside) {
    const TempFolder folder;
    constexpr std::size_t count = 200;
    const auto path = [&](std::size_t i) { return folder / (std::to_string(i) + ".pdf"); };
    // One of the 200 files exists beforehand, so the series has to replace as well as create, and
    // keep the mode 0640.
    write_file(path(7), as_bytes("old"));
    ASSERT_EQ(::chmod(path(7).c_str(), 0640), 0);
    {
        FileSeries files;
        // The calls to write() come from parallel workers that share one series; finish() follows
        // once they are done.
        run_parallel(count, [&](std::size_t i, std::size_t) {
            files.write(path(i), as_bytes(std::to_string(i)));
        });
        files.finish();
    }
    for (std::size_t i = 0; i < count; ++i)
        EXPECT_EQ(as_text(read_file(path(i))), std::to_string(i));
    struct stat status {};
    ASSERT_EQ(::stat(path(7).c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 07777, 0640u);
    {
        // Without finish() the series must drop what it has written. File 7 keeps its "7" and the
        // folder still holds exactly 200 entries, although another write of the same series
        // failed.
        FileSeries files;
        files.write(path(7), as_bytes("never finished"));
        EXPECT_THROW(files.write(folder / "missing" / "a.pdf", as_bytes("x")), FileError);
    }
    EXPECT_EQ(as_text(read_file(path(7))), "7");
    EXPECT_EQ(std::distance(fs::directory_iterator(folder.path()), {}), std::ptrdiff_t{count});
}

TEST(WriteFile, SaysWhyInTheSystemsWords) {
    const TempFolder folder;
    try {
        write_file(folder / "missing" / "a.pdf", as_bytes("x"));
        FAIL();
    } catch (const FileError& error) {
        EXPECT_STREQ(error.what(), "No such file or directory");
    }
    // A folder can be opened for reading, but it has no contents to read as a file.
    EXPECT_THROW(read_file(folder.path()), FileError);
}

TEST(ReadFile, OpensRegularFilesOnly) {
    const TempFolder folder;
    const fs::path pipe = folder / "pipe.pdf";
    ASSERT_EQ(::mkfifo(pipe.c_str(), 0600), 0);
    write_file(folder / "a.pdf", as_bytes("old"));
    // The name holds a zero byte. Passed on as a C string it would end there and mean "a.pdf", so
    // it has to be refused, and the last check makes sure that "a.pdf" was not touched.
    const fs::path cut = (folder / "a.pdf").native() + std::string("\0.txt", 5);
    // Opening the pipe in the usual way would wait for a partner at its other end, and /dev/zero
    // has no end.
    for (const fs::path& path : {pipe, fs::path("/dev/zero"), folder.path(), cut}) {
        EXPECT_THROW(read_file(path), FileError) << path;
        EXPECT_THROW(write_file(path, as_bytes("new")), FileError) << path;
    }
    EXPECT_EQ(as_text(read_file(folder / "a.pdf")), "old");
}

TEST(WriteFile, ClearsWhatKilledSavesLeft) {
    const TempFolder folder;
    const auto make = [&](const char* name) {
        write_file(folder / name, as_bytes("x"));
        fs::last_write_time(folder / name,
                            fs::file_time_type::clock::now() - std::chrono::minutes(2));
    };
    make(".orvanpdf-notes.txt");
    make(".orvanpdf-aB3dEf");
    // Made last, because another write_file before the lock is taken would be free to clear it.
    make(".orvanpdf-in_use");
    const Descriptor used(folder / ".orvanpdf-in_use", O_RDONLY);
    // Such a lock belongs to this one opening of the file, so it also stops write_file in the same
    // process, which has to open the file anew.
    ASSERT_EQ(::flock(used.get(), LOCK_EX), 0);
    // This ordinary save does the clearing. A leftover under lock counts as in use, and the notes
    // have a name of another form.
    write_file(folder / "a.pdf", as_bytes("x"));
    EXPECT_FALSE(fs::exists(folder / ".orvanpdf-aB3dEf"));
    EXPECT_TRUE(fs::exists(folder / ".orvanpdf-in_use"));
    EXPECT_TRUE(fs::exists(folder / ".orvanpdf-notes.txt"));
}

// A folder can give every new file further readers. A file that has none stays private.
TEST(WriteFile, LetsNobodyElseReadTheFile) {
    // Laid out as Linux stores access lists in an extended attribute: 4 bytes for the version and
    // 8 for each entry, 44 in all without gaps. Entries stand in the order of their tags, and ~0U
    // fills the id where no particular user is meant.
    struct Entry {
        std::uint16_t tag, permissions;
        std::uint32_t id;
    };
    struct {
        std::uint32_t version = 2;
        Entry entries[5] = {{1, 7, ~0U}, {2, 7, 12345}, {4, 0, ~0U}, {16, 7, ~0U}, {32, 0, ~0U}};
    } readers;  // the owner, the user 12345, the group, the most that these two get, the others
    const TempFolder folder;
    const fs::path file = folder / "a.pdf";
    // Written before the folder gets its list, so this file starts without one.
    write_file(file, as_bytes("old"));
    ASSERT_EQ(::chmod(file.c_str(), 0660), 0);
    if (::setxattr(folder.path().c_str(), "system.posix_acl_default", &readers, sizeof readers,
                   0)) {
        GTEST_SKIP() << "the file system keeps no access lists";
    }
    write_file(file, as_bytes("new"));
    // With a size of 0 the call only asks for the length; a negative answer means that the file
    // has no list.
    EXPECT_LT(::getxattr(file.c_str(), "system.posix_acl_access", nullptr, 0), 0);

    ASSERT_EQ(::setxattr(file.c_str(), "system.posix_acl_access", &readers, sizeof readers, 0), 0);
    write_file(file, as_bytes("newer"));
    // The other direction: a list that the file itself had must survive its replacement.
    EXPECT_GT(::getxattr(file.c_str(), "system.posix_acl_access", nullptr, 0), 0);
}

// Differs from the 0 to 3 that the steps return, so a missing right to mount is not taken for a
// failed test.
constexpr int not_possible_here = 77;

// The exit status of a copy of the process that runs `steps`; they return 0 when all is well.
int run_apart(const std::function<int()>& steps) {
    const pid_t child = ::fork();
    if (child == 0) {
        // _exit runs no destructors and no exit handlers, so the copy leaves the objects of the
        // test alone. An exception must not leave this block, or the copy would carry on with the
        // tests beside its parent.
        try {
            ::_exit(steps());
        } catch (const std::exception& error) {
            std::cerr << error.what() << '\n';
            ::_exit(1);
        }
    }
    int status = 0;
    ::waitpid(child, &status, 0);
    // A copy that was ended by a signal gives -1, which cannot pass for the expected 0.
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

// Folder rights do not bind the superuser, as whom tests often run.
bool become_ordinary_user() {
    // All three user ids change, the saved one too, so the process cannot return to being the
    // superuser. Call this only within run_apart.
    return ::geteuid() != 0 || ::setresuid(65534, 65534, 65534) == 0;
}

// True when writing fails.
bool refuses(const fs::path& file, std::initializer_list<ByteView> parts) {
    // Only FileError counts as a refusal. Another standard exception goes on to run_apart and
    // becomes the exit status 1.
    try {
        write_joined_file(file, parts);
        return false;
    } catch (const FileError&) {
        return true;
    }
}

// Past the limit the system sends SIGXFSZ, which would end the process; ignored, it leaves a
// failing write to be handled. The hard limit falls too, so an ordinary process cannot raise it
// again.
void limit_file_size(rlim_t size) {
    ::signal(SIGXFSZ, SIG_IGN);
    const rlimit limit{size, size};
    ::setrlimit(RLIMIT_FSIZE, &limit);
}

TEST(WriteFile, AFailedWriteLeavesTheOldFile) {
    const TempFolder folder;
    const fs::path file = folder / "a.pdf";
    write_file(file, as_bytes("old"));
    EXPECT_EQ(run_apart([&] {
                  limit_file_size(4096);
                  // Of the 100,000 bytes only 4096 fit under the limit, so the write breaks off
                  // partway. The count below shows that no temporary file stays behind.
                  return refuses(file, {Bytes(100'000)}) ? 0 : 1;
              }),
              0);
    EXPECT_EQ(as_text(read_file(file)), "old");
    EXPECT_EQ(std::distance(fs::directory_iterator(folder.path()), {}), 1);
}

// Where only the file itself can be written.
class WriteInPlace : public testing::Test {
  protected:
    WriteInPlace() {
        write_file(file, as_bytes("old text"));
        ::chmod(file.c_str(), 0666);
    }
    // Runs before the folder is destroyed. In a folder left at 0555 an ordinary user could not
    // delete the files.
    ~WriteInPlace() override { ::chmod(folder.path().c_str(), 0700); }

    // The number stays the same when a file is overwritten and changes when a new one takes its
    // place.
    ino_t inode() const {
        struct stat status {};
        ::stat(file.c_str(), &status);
        return status.st_ino;
    }

    // Declared before the file, whose path is made from it.
    const TempFolder folder;
    const fs::path file = folder / "a.pdf";
};

TEST_F(WriteInPlace, WorksInAFolderThatTakesNoNewFiles) {
    const ino_t before = inode();
    ::chmod(folder.path().c_str(), 0555);
    // The second text is shorter than the first. If the file were not cut from 18 bytes to 5, it
    // would read "shortr than before".
    for (const char* text : {"longer than before", "short"}) {
        EXPECT_EQ(run_apart([&] {
                      return become_ordinary_user() && !refuses(file, {as_bytes(text)}) ? 0 : 1;
                  }),
                  0);
        EXPECT_EQ(as_text(read_file(file)), text);
    }
    EXPECT_EQ(inode(), before);
}

TEST_F(WriteInPlace, WorksOnTheFileOfAnotherUserInASharedFolder) {
    // Needs the superuser, since the file has to belong to somebody other than the user who
    // writes.
    if (::geteuid() != 0) GTEST_SKIP() << "there is only one user";
    ::chmod(folder.path().c_str(), 01777);
    // In a folder with the sticky bit the other user can create a file but not move it over one
    // that he does not own. The write has to go to the file itself and leave no temporary beside
    // it.
    EXPECT_EQ(run_apart([&] {
                  return become_ordinary_user() && !refuses(file, {as_bytes("new")}) ? 0 : 1;
              }),
              0);
    EXPECT_EQ(as_text(read_file(file)), "new");
    EXPECT_EQ(std::distance(fs::directory_iterator(folder.path()), {}), 1);
}

TEST_F(WriteInPlace, AFailedWriteLeavesTheOldContents) {
    ::chmod(folder.path().c_str(), 0555);
    EXPECT_EQ(run_apart([&] {
                  limit_file_size(4096);
                  return become_ordinary_user() && refuses(file, {Bytes(100'000)}) ? 0 : 1;
              }),
              0);
    EXPECT_EQ(as_text(read_file(file)), "old text");

    // Memory that cannot be read stands for a disk that breaks in the middle of writing.
    EXPECT_EQ(
        run_apart([&] {
            void* gap = ::mmap(nullptr, 4096, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
            // Asked to write from this page, the kernel returns an error, whereas code that read
            // it directly would be killed. The readable "new" comes first, so the old contents may
            // already be partly overwritten and have to be put back.
            const ByteView unreadable(static_cast<const std::uint8_t*>(gap), 4096);
            return become_ordinary_user() && refuses(file, {as_bytes("new"), unreadable}) ? 0 : 1;
        }),
        0);
    EXPECT_EQ(as_text(read_file(file)), "old text");
}

// A disk of 256 KiB that really is full, seen by one copy of the process only.
TEST_F(WriteInPlace, AFullDiskLeavesTheOldContents) {
    const int result = run_apart([&] {
        const fs::path disk = folder / "disk";
        fs::create_directory(disk);
        // The mounts are made private first, so that the new disk does not spread to the rest of
        // the system. It goes away with the copy.
        if (::unshare(CLONE_NEWNS) != 0 ||
            ::mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) != 0 ||
            ::mount("none", disk.c_str(), "tmpfs", 0, "size=256k,mode=777") != 0) {
            return not_possible_here;
        }
        ::chmod(folder.path().c_str(), 0755);
        const Bytes old(100'000, 'o');
        write_file(disk / "a.pdf", old);
        ::chmod((disk / "a.pdf").c_str(), 0666);
        // With 0777 a new file can be started beside the old one; with 0555 only the file itself
        // can be written. The 300,000 bytes exceed the whole disk of 262,144 in both cases.
        for (const mode_t folder_mode : {0777, 0555}) {
            ::chmod(disk.c_str(), folder_mode);
            // A copy within the copy gives up its rights, so the outer one stays able to change
            // the folder for the second round.
            const int left = run_apart([&] {
                if (!become_ordinary_user()) return 1;
                if (!refuses(disk / "a.pdf", {Bytes(300'000, 'n')})) return 2;
                return read_file(disk / "a.pdf") == old ? 0 : 3;
            });
            if (left != 0) return left;
        }
        return 0;
    });
    if (result == not_possible_here) GTEST_SKIP() << "no disk can be mounted here";
    EXPECT_EQ(result, 0);
}

}  // namespace
}  // namespace orvan
