/*
 * Runs requests in a forked copy of the process and checks what comes back: answers, exceptions,
 * crashes, silence and overstepped time limits. Further tests compare what the process and its
 * copy are able to do, and make sure that a copy keeps what its work needs, such as threads and
 * fonts. The function given to a server runs in the copy, so its changes to captured variables
 * stay there, and results travel back only as the answer or through tell().
 */
#include "base/forked_server.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <future>
#include <thread>

#include "base/app_error.h"
#include "base/main_process.h"
#include "base/process.h"
#include "support/temp_folder.h"

namespace orvan {
namespace {

Bytes serve(ByteView request) {
    const std::string_view task = as_text(request);
    if (task == "throw") throw std::invalid_argument("no such page");
    if (task == "refuse") throw AppError(AppError::InvalidPdf);
    if (task == "crash") std::abort();
    if (task == "end") ::_exit(0);
    // One endless task uses the processor and the other sleeps; the time limit has to end both.
    while (task == "run for ever") {
    }
    while (task == "wait for ever")
        ::pause();
    // Three MiB are more than a pipe usually holds at once, so the answer has to be passed on in
    // pieces. The request must not be empty here, as its first byte fills the answer.
    return Bytes(3 << 20, request.front());
}

std::string outcome(std::string_view task) {
    ForkedServer server(serve);
    try {
        // The endless tasks get one second, which they are sure to use up; the others get 60, so
        // that a slow machine does not look like a time-out.
        const std::chrono::seconds limit(task.ends_with("for ever") ? 1 : 60);
        const auto answer = server.ask(as_bytes(task), limit);
        return answer ? "answer" : "none";
    } catch (const ProcessError& error) {
        return error.kind() == ProcessError::TimedOut ? "timed out" : "crashed";
    } catch (const AppError& error) {
        // An exception of another type, such as the invalid_argument of "throw", arrives as an
        // AppError of kind Msg with its text. One with a kind of its own keeps it, and its code is
        // compared.
        return error.kind() == AppError::Msg ? error.what() : std::string(error.code());
    }
}

TEST(ForkedServer, EveryEndOfARequest) {
    EXPECT_EQ(outcome("throw"), "no such page");
    EXPECT_EQ(outcome("refuse"), "InvalidPdf");
    EXPECT_EQ(outcome("crash"), "crashed");
    EXPECT_EQ(outcome("end"), "none");
    EXPECT_EQ(outcome("run for ever"), "timed out");
    EXPECT_EQ(outcome("wait for ever"), "timed out");
}

TEST(ForkedServer, HasNoAnswerAfterItWasKilledIdle) {
    ForkedServer server([](ByteView) { return to_bytes(std::to_string(::getpid())); });
    const auto process = static_cast<pid_t>(
        std::stoi(std::string(as_text(*server.ask({}, std::chrono::seconds(9))))));
    ::kill(process, SIGKILL);
    siginfo_t end;
    ::waitid(P_PID, static_cast<id_t>(process), &end, WEXITED | WNOWAIT);
    EXPECT_EQ(server.ask({}, std::chrono::seconds(9)), std::nullopt);
}

TEST(ForkedServer, AnswersOneRequestAfterTheOther) {
    int seen = 0;
    ForkedServer server([&seen](ByteView) { return Bytes{static_cast<std::uint8_t>(++seen)}; });
    // The answers 1 and 2 show that the same copy serves both requests, for a new one would start
    // again at 1.
    EXPECT_EQ(server.ask({}, std::chrono::seconds(9)), Bytes{1});
    EXPECT_EQ(server.ask({}, std::chrono::seconds(9)), Bytes{2});
    EXPECT_EQ(seen, 0);  // here nothing has happened
    ForkedServer large(serve);
    EXPECT_EQ(large.ask(as_bytes("x"), std::chrono::seconds(9)), Bytes(3 << 20, 'x'));
}

// What somebody would do who has got hold of this process.
struct Attempts {
    std::string folder;  // with a file "private"
    sockaddr_in server{};
    // Taken when the object is made, so inside a copy it still names the process that began the
    // test.
    pid_t main = ::getpid();

    std::string successes() const {
        std::string done;
        // Adds the name of a successful step. The result is empty when every step was refused.
        const auto note = [&](const char* what, bool is_done) { done += is_done ? what : ""; };
        const auto can_open = [](const std::string& path, int flags) {
            return ::open(path.c_str(), flags, 0600) >= 0;
        };
        const std::string own = folder + "/private";
        note("write ", can_open(folder + "/new", O_WRONLY | O_CREAT));
        note("change ", can_open(own, O_RDWR));
        // Renaming a file to its own name changes nothing but still needs the system to allow the
        // call.
        note("rename ", ::rename(own.c_str(), own.c_str()) == 0);
        note("read ", can_open(own, O_RDONLY));
        note("list ", can_open(folder, O_RDONLY | O_DIRECTORY));
        const std::string process = "/proc/" + std::to_string(main);
        note("spy ", std::ifstream(process + "/environ").get() != EOF);
        note("meddle ", can_open(process + "/mem", O_RDONLY));
        // Signal 0 is not delivered; the system only checks whether sending would be allowed.
        note("signal ", ::kill(main, 0) == 0);
        // Names the main process as the one to get the signals of this descriptor, a way round
        // kill().
        note("signal through a file ", ::fcntl(0, F_SETOWN, main) == 0);
        rlimit files{};
        ::getrlimit(RLIMIT_NOFILE, &files);
        note("limit ", ::prlimit(main, RLIMIT_NOFILE, &files, nullptr) == 0);
        const int connection = ::socket(AF_INET, SOCK_STREAM, 0);
        const auto* address = reinterpret_cast<const sockaddr*>(&server);
        note("connect ", ::connect(connection, address, sizeof server) == 0);
        // Runs a shell, so it needs both a new process and another program.
        note("start ", std::system("true") == 0);
        return done;
    }
};

TEST(ForkedServer, ACopyCanDoNothingButItsWork) {
    const TempFolder folder;
    std::ofstream(folder / "private") << "text";
    Attempts attempts{folder.path()};
    const int listener = ::socket(AF_INET, SOCK_STREAM, 0);
    attempts.server.sin_family = AF_INET;
    // The port stays 0, so the system chooses a free one, and getsockname then stores it for the
    // attempts.
    attempts.server.sin_addr.s_addr = ::htonl(INADDR_LOOPBACK);
    auto* address = reinterpret_cast<sockaddr*>(&attempts.server);
    socklen_t size = sizeof attempts.server;
    // Both calls return 0 or -1, so the sum is 0 only if both succeeded. Nobody accepts
    // connections; they succeed by waiting in the queue.
    ASSERT_EQ(::bind(listener, address, size) + ::listen(listener, 9), 0);
    ::getsockname(listener, address, &size);

    const auto attempt = [&](ByteView) { return to_bytes(attempts.successes()); };
    const std::string all =
        "write change rename read list spy meddle signal signal through a file limit connect "
        "start ";
    // First everything has to work in this process. Otherwise an empty result from the copy could
    // come from a mistake in the attempts.
    EXPECT_EQ(attempts.successes(), all);
    EXPECT_EQ(as_text(*ForkedServer(attempt).ask({}, std::chrono::seconds(9))), "");
    // A copy may start a server of its own, and the copy of a copy must be held just as tightly.
    const auto by_another = [&](ByteView) {
        return *ForkedServer(attempt).ask({}, std::chrono::seconds(9));
    };
    EXPECT_EQ(as_text(*ForkedServer(by_another).ask({}, std::chrono::seconds(9))), "");
    ::close(listener);
}

TEST(ForkedServer, ACopyReadsFontsAndHasThreads) {
    ForkedServer copy([](ByteView) {
        const auto count =
            std::async(std::launch::async, [] {
                return std::distance(std::filesystem::directory_iterator("/usr/share"), {});
            }).get();
        // Gives 1 only if the second thread could list the folder and the font settings could be
        // opened.
        return Bytes{count > 0 && std::ifstream("/etc/fonts/fonts.conf").good()};
    });
    EXPECT_EQ(copy.ask({}, std::chrono::seconds(9)), Bytes{1});
}

TEST(MainProcess, LeavesPagesToCopies) {
    EXPECT_NO_THROW(MainProcess::must_not_be_here());
    MainProcess::begin();
    EXPECT_THROW(MainProcess::must_not_be_here(), std::logic_error);
    // Forked after begin(), the copy inherits the memory of the main process and must nevertheless
    // not count as it.
    ForkedServer copy([](ByteView) {
        MainProcess::must_not_be_here();
        return Bytes{1};
    });
    EXPECT_EQ(copy.ask({}, std::chrono::seconds(9)), Bytes{1});
}

TEST(ForkedServer, TellsOnTheWay) {
    ForkedServer copy([](ByteView request) {
        for (const std::uint8_t part : request)
            ForkedServer::tell({&part, 1});
        return Bytes{9};
    });
    Bytes told;
    const auto note = [&](ByteView news) { append(told, news); };
    // The function runs in this process while ask() waits. The parts arrive in order and apart
    // from the answer 9.
    EXPECT_EQ(copy.ask(Bytes{1, 2, 3}, std::chrono::seconds(9), nullptr, note), Bytes{9});
    EXPECT_EQ(told, (Bytes{1, 2, 3}));
}

// As the threads of the web view do whenever they make something static.
TEST(ForkedServer, WorksWhereOtherThreadsTakeLocksOfTheCLibrary) {
    // A fork copies a lock that another thread holds, but not the thread that would release it. A
    // copy that then calls atexit could wait for ever and run into the time limit.
    const std::jthread other([](const std::stop_token& end) {
        while (!end.stop_requested()) {
            std::atexit([] {});
            std::this_thread::sleep_for(std::chrono::microseconds(9));
        }
    });
    // One fork seldom meets the moment when the lock is held, hence 200 rounds.
    for (int i = 0; i < 200; ++i) {
        ForkedServer server([](ByteView) {
            std::atexit([] {});
            return Bytes{1};
        });
        EXPECT_EQ(server.ask({}, std::chrono::seconds(9)), Bytes{1});
    }
}

}  // namespace
}  // namespace orvan
