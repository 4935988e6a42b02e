#include "base/forked_server.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <thread>

#include "base/app_error.h"
#include "base/main_process.h"
#include "base/process.h"

namespace orvan {
namespace {

Bytes serve(ByteView request) {
    const std::string_view task = as_text(request);
    if (task == "throw") throw std::invalid_argument("no such page");
    if (task == "refuse") throw AppError(AppError::InvalidPdf);
    if (task == "crash") std::abort();
    if (task == "end") ::_exit(0);
    while (task == "run for ever") {
    }
    while (task == "wait for ever")
        ::pause();
    return Bytes(3 << 20, request.front());
}

std::string outcome(std::string_view task) {
    ForkedServer server(serve);
    try {
        const auto answer = server.ask(as_bytes(task), std::chrono::seconds(1));
        return answer ? "answer" : "none";
    } catch (const ProcessError& error) {
        return error.kind() == ProcessError::TimedOut ? "timed out" : "crashed";
    } catch (const AppError& error) {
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
    EXPECT_EQ(server.ask({}, std::chrono::seconds(9)), Bytes{1});
    EXPECT_EQ(server.ask({}, std::chrono::seconds(9)), Bytes{2});
    EXPECT_EQ(seen, 0);  // here nothing has happened
    ForkedServer large(serve);
    EXPECT_EQ(large.ask(as_bytes("x"), std::chrono::seconds(9)), Bytes(3 << 20, 'x'));
}

TEST(MainProcess, LeavesPagesToCopies) {
    EXPECT_NO_THROW(MainProcess::must_not_be_here());
    MainProcess::begin();
    EXPECT_THROW(MainProcess::must_not_be_here(), std::logic_error);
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
    EXPECT_EQ(copy.ask(Bytes{1, 2, 3}, std::chrono::seconds(9), nullptr, note), Bytes{9});
    EXPECT_EQ(told, (Bytes{1, 2, 3}));
}

// As the threads of the web view do whenever they make something static.
TEST(ForkedServer, WorksWhereOtherThreadsTakeLocksOfTheCLibrary) {
    const std::jthread other([](const std::stop_token& end) {
        while (!end.stop_requested()) {
            std::atexit([] {});
            std::this_thread::sleep_for(std::chrono::microseconds(9));
        }
    });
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
