/*
 * Sends commands through the dispatcher and checks their replies against the shared application
 * state and a platform kept in memory. The fixture turns the reply callback into a blocking call,
 * so tests can read as if commands were plain functions. Tests prepare state directly, then watch
 * how commands use it up or change it. The last test leaves the dispatcher out and tries the
 * worker pool alone.
 */
#include "commands/dispatcher.h"

#include <gtest/gtest.h>

#include <future>
#include <latch>

namespace orvan::commands {
namespace {

// Lets a test choose the status with which the system answers; zero passes the call on to the
// platform in memory.
class RefusingPlatform : public platform::MemoryPlatform {
  public:
    int refusal = 0;

    int set_default_pdf_application() override {
        return refusal != 0 ? refusal : MemoryPlatform::set_default_pdf_application();
    }
};

class DispatcherTest : public testing::Test {
  protected:
    // Waits until the reply has come, so the callback may refer to the local promise. The command
    // must exist: for an unknown name dispatch returns false and never calls back, and get() would
    // wait forever.
    Reply call(const std::string& command, nlohmann::json arguments = nlohmann::json::object()) {
        std::promise<Reply> reply;
        EXPECT_TRUE(
            dispatcher.dispatch({command, std::move(arguments), nullptr,
                                 [&reply](Reply answer) { reply.set_value(std::move(answer)); }}))
            << command;
        return reply.get_future().get();
    }
    // Expects success; a Rejection makes std::get throw.
    std::string json(const std::string& command) {
        return std::get<JsonText>(call(command)).expanded();
    }

    // The order matters: the state is built on the platform and the dispatcher on the state.
    RefusingPlatform platform;
    AppState state{platform};
    Dispatcher dispatcher{state};
};

TEST_F(DispatcherTest, KnowsCommandsByTheirExactNameOnly) {
    for (const char* name : {"run_oc", "run_ocR", "", "check_system_certificate_availability_"}) {
        EXPECT_FALSE(dispatcher.dispatch({name, {}, nullptr, [](const Reply&) { FAIL(); }}));
    }
}

TEST_F(DispatcherTest, LaunchQueuesAreHandedOverOnce) {
    state.pending_open.with([](auto& pending) { pending = {"a.pdf", "B.PDF"}; });
    EXPECT_EQ(json("take_launch_files"), R"(["a.pdf","B.PDF"])");
    EXPECT_EQ(json("take_launch_files"), "[]");

    // Files are handed over all at once, but print captures one per call, the latest first.
    state.pending_print_capture.with([](auto& pending) { pending = {"1", "2"}; });
    EXPECT_EQ(json("take_launch_print_capture"), R"("2")");
    EXPECT_EQ(json("take_launch_print_capture"), R"("1")");
    EXPECT_EQ(json("take_launch_print_capture"), "null");
}

TEST_F(DispatcherTest, CancellingTheOfficeInstall) {
    EXPECT_EQ(json("office_engine_cancel_install"), "false");
    // Shared with the state, so the test sees the command set it. The flag stays in place
    // afterwards, which is why a second cancel also answers true.
    const auto flag = std::make_shared<std::atomic<bool>>(false);
    state.office.install_cancel.with([&](CancelFlag& running) { running = flag; });
    EXPECT_EQ(json("office_engine_cancel_install"), "true");
    EXPECT_EQ(json("office_engine_cancel_install"), "true");
    EXPECT_TRUE(*flag);
}

TEST_F(DispatcherTest, TheDefaultApplication) {
    EXPECT_EQ(json("pdf_default_status"),
              R"({"isDefault":false,"canSetProgrammatically":true,"supported":true})");
    platform.refusal = -10;
    EXPECT_EQ(std::get<Rejection>(call("set_default_pdf_handler")).text,
              "The default PDF app could not be set (status -10).");
    platform.refusal = 0;
    EXPECT_EQ(json("set_default_pdf_handler"), R"({"outcome":"set"})");
    EXPECT_TRUE(json("pdf_default_status").starts_with(R"({"isDefault":true)"));
}

// A command may wait for what another one brings.
TEST(WorkerPool, WaitingTasksDoNotHoldUpOthers) {
    // Each task waits until all 50 have arrived, so a pool that ran fewer at once would never
    // finish.
    std::latch all_running(50);
    std::atomic<int> done = 0;
    {
        // The scope ends before the count is read, so the pool's destructor must have seen all
        // tasks through. The latch and counter are declared outside to outlive it.
        WorkerPool pool;
        for (int i = 0; i < 50; ++i) {
            pool.post([&] {
                all_running.arrive_and_wait();
                ++done;
            });
        }
    }
    EXPECT_EQ(done, 50);
}

}  // namespace
}  // namespace orvan::commands
