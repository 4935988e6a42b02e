/*
 * Starts real programs through run_process and checks their output, their success, the time limit,
 * the cancel flag and the fate of processes they start themselves. shell() runs a script with sh,
 * and failure() turns an expected ProcessError into its kind. Sleeps of a minute or more stand
 * against limits of 50 seconds, so waiting for the wrong process shows in the elapsed time.
 */
#include "base/process.h"

#include <gtest/gtest.h>
#include <sys/wait.h>

#include <csignal>
#include <fstream>
#include <functional>
#include <thread>

#include "support/temp_folder.h"

namespace orvan {
namespace {

using namespace std::chrono_literals;

ProcessOutput shell(const std::string& script, std::chrono::seconds limit = 20s,
                    const std::atomic<bool>* cancelled = nullptr) {
    return run_process("sh", {"-c", script}, limit, cancelled);
}

ProcessError::Kind failure(const std::function<void()>& step) {
    try {
        step();
    } catch (const ProcessError& error) {
        return error.kind();
    }
    // A step that succeeds must not pass as some kind of failure, so it ends in a different
    // exception.
    throw std::logic_error("the program gave a result");
}

TEST(RunProcess, CollectsEverythingTheProgramWrites) {
    // Ten MiB is far more than a pipe holds, so the output must be read while the program still
    // runs, or it would block in writing.
    const ProcessOutput output = shell("head -c 10485760 /dev/zero; echo trouble >&2");
    EXPECT_EQ(output.stdout_bytes.size(), 10485760u);
    EXPECT_EQ(output.stderr_text, "trouble\n");
    EXPECT_TRUE(output.success);
}

TEST(RunProcess, ArgumentsArriveAsTheyAre) {
    const ProcessOutput output = run_process("printf", {"%s", "a b; $HOME 'x'"}, 20s);
    EXPECT_EQ(as_text(output.stdout_bytes), "a b; $HOME 'x'");
}

TEST(RunProcess, GivesTheProgramItsVariables) {
    const ProcessOutput output =
        run_process("sh", {"-c", "echo $LC_ALL $OMP_THREAD_LIMIT; test -n \"$PATH\""},
                    no_time_limit, nullptr, {{"LC_ALL", "C"}, {"OMP_THREAD_LIMIT", "1"}});
    EXPECT_EQ(as_text(output.stdout_bytes), "C 1\n");
    EXPECT_TRUE(output.success) << "the others have gone";
}

TEST(RunProcess, AFailingProgramIsAResult) {
    EXPECT_FALSE(shell("exit 3").success);
    EXPECT_FALSE(shell("kill -9 $$").success);
    // A lone byte FF is not UTF-8: the error text comes back empty, while the normal output is
    // kept.
    const ProcessOutput output = shell(R"(printf kept; printf '\377' >&2)");
    EXPECT_EQ(output.stderr_text, "");
    EXPECT_EQ(as_text(output.stdout_bytes), "kept");
}

TEST(RunProcess, SaysWhyAProgramDidNotStart) {
    try {
        run_process("/nowhere/program", {}, 20s);
        FAIL();
    } catch (const ProcessError& error) {
        EXPECT_EQ(error.kind(), ProcessError::Spawn);
        EXPECT_STREQ(error.what(), "No such file or directory");
    }
}

// The starter script of an office program leaves the real program holding the pipes.
TEST(RunProcess, KillsWhatTheProgramStartedToo) {
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(failure([] { shell("sleep 60 & sleep 60", 0s); }), ProcessError::TimedOut);

    const TempFolder folder;
    const std::string started = (folder / "started").string();
    std::atomic<bool> cancelled = false;
    std::jthread canceller([&] {
        // Cancels only once the script has made its file, by which time the background sleep has
        // been started. After that, "yes" keeps writing, so the flag must be noticed under a
        // constant stream of output.
        while (!std::filesystem::exists(started))
            std::this_thread::sleep_for(5ms);
        cancelled = true;
    });
    const std::string endless = "sleep 60 & touch '" + started + "'; yes";
    EXPECT_EQ(failure([&] { shell(endless, 20s, &cancelled); }), ProcessError::Cancelled);
    EXPECT_LT(std::chrono::steady_clock::now() - start, 50s);
}

TEST(RunProcess, WhatWasStartedEndsWithThisProcess) {
    const TempFolder folder;
    const std::string started = (folder / "started").string();
    const pid_t killed = ::fork();
    if (killed == 0) {
        // Runs in the forked child, which must end with _exit and not go on as a second test
        // runner.
        shell("sleep 300 & echo $! > '" + started + "'; wait");
        ::_exit(0);
    }
    pid_t sleeper = 0;
    // The file exists for a moment before the number is in it, so reading is repeated until it
    // succeeds.
    while (!(std::ifstream(started) >> sleeper))
        std::this_thread::sleep_for(5ms);
    // The program, and what is to end it.
    const std::string both = "test $(pgrep -P " + std::to_string(killed) + " | wc -l) = 2";
    while (std::system(both.c_str()) != 0)
        std::this_thread::sleep_for(5ms);
    // Signal 0 sends nothing and only tells whether the process exists.
    ASSERT_EQ(::kill(sleeper, 0), 0);
    ::kill(killed, SIGKILL);
    ::waitpid(killed, nullptr, 0);
    // The third word of the stat file is the state. No readable file means that the process is
    // gone, and Z that it has ended but was not yet collected by its parent.
    const auto ends = [&] {
        std::string state;
        std::ifstream stat("/proc/" + std::to_string(sleeper) + "/stat");
        return !(stat >> state >> state >> state) || state == "Z";
    };
    for (int i = 0; i < 1000 && !ends(); ++i)
        std::this_thread::sleep_for(5ms);
    EXPECT_TRUE(ends());
}

TEST(RunProcess, DoesNotWaitForWhatOutlivesTheProgram) {
    const auto start = std::chrono::steady_clock::now();
    // The sleep inherits the output pipe and holds it open, so waiting for the end of the stream
    // would take a minute.
    const ProcessOutput output = shell("echo done; sleep 60 &");
    EXPECT_EQ(as_text(output.stdout_bytes), "done\n");
    EXPECT_TRUE(output.success);
    EXPECT_LT(std::chrono::steady_clock::now() - start, 50s);
}

}  // namespace
}  // namespace orvan
