#include "confinement.h"

#include <fcntl.h>
#include <linux/capability.h>
#include <linux/filter.h>
#include <linux/landlock.h>
#include <sched.h>
#include <seccomp.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <array>
#include <atomic>
#include <cerrno>
#include <cstdint>
#include <cstdlib>
#include <iostream>
#include <memory>
#include <span>
#include <stdexcept>

namespace orvan {

namespace {

// Programs and what they share. In /proc copies look how much memory they take; the system keeps
// them from looking into that of others. A build that watches memory finds in its own program the
// lines to name.
constexpr std::array folders_of_all{"/usr",
                                    "/lib",
                                    "/lib64",
                                    "/etc/fonts",
                                    "/etc/ld.so.cache",
                                    "/etc/localtime",
                                    "/var/cache/fontconfig",
                                    "/proc",
                                    "/proc/self/exe",
                                    "/sys/devices/system/cpu",
                                    "/dev/null",
                                    "/dev/urandom"};

// Of the person, where fontconfig looks for fonts and its settings unless it is told otherwise.
constexpr std::array folders_at_home{".fonts",
                                     ".fonts.conf",
                                     ".fonts.conf.d",
                                     ".fontconfig",
                                     ".config/fontconfig",
                                     ".cache/fontconfig",
                                     ".local/share/fonts"};

// Never destroyed nor changed, so that a copy finds it whole whenever it is made.
std::atomic<const std::vector<std::string>*> further_folders = nullptr;

using Filter = std::vector<sock_filter>;

constexpr int allowed_calls[] = {
    // memory
    SCMP_SYS(mmap), SCMP_SYS(munmap), SCMP_SYS(mprotect), SCMP_SYS(mremap), SCMP_SYS(madvise),
    SCMP_SYS(brk), SCMP_SYS(memfd_create), SCMP_SYS(membarrier),
    // files that are open, or may be read
    SCMP_SYS(read), SCMP_SYS(readv), SCMP_SYS(pread64), SCMP_SYS(write), SCMP_SYS(writev),
    SCMP_SYS(pwrite64), SCMP_SYS(lseek), SCMP_SYS(ftruncate), SCMP_SYS(close),
    SCMP_SYS(close_range), SCMP_SYS(dup), SCMP_SYS(fadvise64), SCMP_SYS(fstat), SCMP_SYS(stat),
    SCMP_SYS(lstat), SCMP_SYS(newfstatat), SCMP_SYS(statx), SCMP_SYS(statfs), SCMP_SYS(fstatfs),
    SCMP_SYS(access), SCMP_SYS(faccessat), SCMP_SYS(faccessat2), SCMP_SYS(readlink),
    SCMP_SYS(readlinkat), SCMP_SYS(getdents64), SCMP_SYS(getcwd),
    // the connection to who asks
    SCMP_SYS(sendto), SCMP_SYS(recvfrom), SCMP_SYS(poll), SCMP_SYS(ppoll),
    // threads and further copies
    SCMP_SYS(futex), SCMP_SYS(set_robust_list), SCMP_SYS(rseq), SCMP_SYS(set_tid_address),
    SCMP_SYS(sched_yield), SCMP_SYS(sched_getaffinity), SCMP_SYS(gettid), SCMP_SYS(getpid),
    SCMP_SYS(getppid), SCMP_SYS(setpgid), SCMP_SYS(wait4), SCMP_SYS(waitid), SCMP_SYS(kill),
    SCMP_SYS(tgkill), SCMP_SYS(exit), SCMP_SYS(exit_group), SCMP_SYS(prctl), SCMP_SYS(seccomp),
    SCMP_SYS(getrlimit), SCMP_SYS(setrlimit), SCMP_SYS(getrusage),
    // signals
    SCMP_SYS(rt_sigaction), SCMP_SYS(rt_sigprocmask), SCMP_SYS(rt_sigreturn), SCMP_SYS(sigaltstack),
    SCMP_SYS(pause), SCMP_SYS(restart_syscall),
    // time
    SCMP_SYS(clock_gettime), SCMP_SYS(clock_getres), SCMP_SYS(gettimeofday), SCMP_SYS(time),
    SCMP_SYS(clock_nanosleep), SCMP_SYS(nanosleep), SCMP_SYS(setitimer),
    // who and where it is
    SCMP_SYS(getuid), SCMP_SYS(geteuid), SCMP_SYS(getgid), SCMP_SYS(getegid), SCMP_SYS(uname),
    SCMP_SYS(sysinfo), SCMP_SYS(getrandom)};

// Whatever isn't known here doesn't exist: libraries then take the older call for it.
Filter make_filter() {
    const std::unique_ptr<void, void (*)(scmp_filter_ctx)> rules(
        ::seccomp_init(SCMP_ACT_ERRNO(ENOSYS)), ::seccomp_release);
    bool works = rules != nullptr;
    const auto add = [&](std::uint32_t action, int call, std::initializer_list<scmp_arg_cmp> when) {
        works = works &&
                ::seccomp_rule_add_array(rules.get(), action, call,
                                         static_cast<unsigned>(when.size()), when.begin()) == 0;
    };
    for (const int call : allowed_calls)
        add(SCMP_ACT_ALLOW, call, {});
    constexpr scmp_datum_t writing = O_WRONLY | O_RDWR | O_CREAT | O_TRUNC;
    add(SCMP_ACT_ALLOW, SCMP_SYS(open), {SCMP_A1(SCMP_CMP_MASKED_EQ, writing, 0)});
    add(SCMP_ACT_ALLOW, SCMP_SYS(openat), {SCMP_A2(SCMP_CMP_MASKED_EQ, writing, 0)});
    add(SCMP_ACT_ALLOW, SCMP_SYS(socketpair), {SCMP_A0(SCMP_CMP_EQ, AF_UNIX)});
    // Whom a file's signals go to is never told.
    add(SCMP_ACT_ALLOW, SCMP_SYS(fcntl), {SCMP_A1(SCMP_CMP_LT, F_SETOWN)});
    add(SCMP_ACT_ALLOW, SCMP_SYS(fcntl), {SCMP_A1(SCMP_CMP_EQ, F_DUPFD_CLOEXEC)});
    add(SCMP_ACT_ALLOW, SCMP_SYS(prlimit64), {SCMP_A0(SCMP_CMP_EQ, 0)});  // its own limits
    // No process with rights that this one lacks.
    constexpr scmp_datum_t new_spaces = CLONE_NEWNS | CLONE_NEWCGROUP | CLONE_NEWUTS |
                                        CLONE_NEWIPC | CLONE_NEWUSER | CLONE_NEWPID | CLONE_NEWNET;
    add(SCMP_ACT_ALLOW, SCMP_SYS(clone), {SCMP_A0(SCMP_CMP_MASKED_EQ, new_spaces, 0)});

    Filter filter;
    const int file = ::memfd_create("filter", MFD_CLOEXEC);
    works = works && ::seccomp_attr_set(rules.get(), SCMP_FLTATR_CTL_OPTIMIZE, 2) == 0 &&
            ::seccomp_export_bpf(rules.get(), file) == 0;
    if (works) {
        filter.resize(static_cast<std::size_t>(::lseek(file, 0, SEEK_END)) / sizeof(sock_filter));
        const std::span bytes = std::as_writable_bytes(std::span(filter));
        works = ::pread(file, bytes.data(), bytes.size(), 0) == std::ssize(bytes);
    }
    ::close(file);
    if (!works) throw std::runtime_error("this system cannot confine what draws pages");
    return filter;
}

const Filter& filter() {
    static const Filter made = make_filter();
    return made;
}

// As the system knows them since version 6.12; older ones take its beginning.
struct HandledAccess {
    std::uint64_t files = LANDLOCK_ACCESS_FS_EXECUTE | LANDLOCK_ACCESS_FS_WRITE_FILE |
                          LANDLOCK_ACCESS_FS_READ_FILE | LANDLOCK_ACCESS_FS_READ_DIR;
    std::uint64_t connections = 0;
    std::uint64_t scopes = 3;  // sockets without a file, and signals
};

void allow_reading(int rules, const char* path) {
    const int place = ::open(path, O_PATH | O_CLOEXEC);
    if (place < 0) return;  // there is no such thing here
    landlock_path_beneath_attr rule{};
    rule.allowed_access = LANDLOCK_ACCESS_FS_READ_FILE | LANDLOCK_ACCESS_FS_READ_DIR;
    rule.parent_fd = place;
    const auto add = [&] {
        return ::syscall(SYS_landlock_add_rule, rules, LANDLOCK_RULE_PATH_BENEATH, &rule, 0);
    };
    if (add() != 0) {  // no folder
        rule.allowed_access = LANDLOCK_ACCESS_FS_READ_FILE;
        add();
    }
    ::close(place);
}

// True also where the system knows no such limits: what can be read then can't get out.
bool limit_reading() {
    const long version =
        ::syscall(SYS_landlock_create_ruleset, nullptr, 0, LANDLOCK_CREATE_RULESET_VERSION);
    if (version < 1) return true;
    const HandledAccess handled;
    const std::size_t known = version >= 6 ? sizeof handled : sizeof handled.files;
    const int rules = static_cast<int>(::syscall(SYS_landlock_create_ruleset, &handled, known, 0));
    if (rules < 0) return false;
    for (const char* folder : folders_of_all)
        allow_reading(rules, folder);
    if (const char* home = std::getenv("HOME")) {
        for (const char* folder : folders_at_home)
            allow_reading(rules, (std::string(home) + "/" + folder).c_str());
    }
    if (const std::vector<std::string>* folders = further_folders) {
        for (const std::string& folder : *folders)
            allow_reading(rules, folder.c_str());
    }
    const bool is_limited = ::syscall(SYS_landlock_restrict_self, rules, 0) == 0;
    ::close(rules);
    return is_limited;
}

// Root can look into every process, whatever else is forbidden.
bool give_up_rights() {
    __user_cap_header_struct header{_LINUX_CAPABILITY_VERSION_3, 0};
    const std::array<__user_cap_data_struct, _LINUX_CAPABILITY_U32S_3> none{};
    return ::syscall(SYS_capset, &header, none.data()) == 0;
}

}  // namespace

void Confinement::let_read(std::vector<std::string> folders) {
    further_folders = new std::vector(std::move(folders));
}

void Confinement::prepare() {
    filter();
}

void Confinement::begin() {
    const sock_fprog program{static_cast<unsigned short>(filter().size()),
                             const_cast<sock_filter*>(filter().data())};
    if (::prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) == 0 && limit_reading() && give_up_rights() &&
        ::prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &program) == 0)
        return;
    std::cerr << "[orvanpdf] what draws pages could not be confined\n";
    ::_exit(1);
}

}  // namespace orvan
