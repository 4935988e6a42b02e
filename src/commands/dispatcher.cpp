#include "dispatcher.h"

#include <memory>

#include "base/app_error.h"
#include "base/file.h"

namespace orvan::commands {

namespace {

template <typename Work>
Reply run(Work work) {
    try {
        return std::visit([](auto&& answer) -> Reply { return std::move(answer); }, work());
    } catch (const ArgumentError& error) {
        return Rejection{error.what()};
    } catch (const AppError& error) {
        return Rejection{error.what()};
    } catch (const FileError& error) {
        return Rejection{std::string("File error: ") + error.what()};
    } catch (const std::exception& error) {
        return Rejection{std::string("PDF task failed: ") + error.what()};
    }
}

}  // namespace

bool Dispatcher::dispatch(Call call) {
    const Command* command = find_command(call.command);
    if (command == nullptr) return false;

    // Shared, because the pool's tasks are copyable.
    const auto arguments = std::make_shared<const Arguments>(
        std::move(call.command), std::move(call.arguments), std::move(call.message));
    auto answer = [this, command, arguments, reply = std::move(call.reply)] {
        reply(run([&] { return command->handler(state_, *arguments); }));
    };
    if (command->synchronous) {
        answer();
    } else {
        workers_.post(std::move(answer));
    }
    return true;
}

void Dispatcher::run_apart(std::function<Answer(AppState&)> work,
                           std::function<void(Reply)> reply) {
    workers_.post([this, work = std::move(work), reply = std::move(reply)] {
        reply(run([&] { return work(state_); }));
    });
}

}  // namespace orvan::commands
