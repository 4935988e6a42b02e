/*
 * Finds a command by its name, runs its handler and turns the outcome, whether answer or
 * exception, into one Reply. Short commands run on the caller's thread, the others on the worker
 * pool. The task owns the arguments and the reply function, so it needs nothing of the Call once
 * dispatch() has returned.
 */
#include "dispatcher.h"

#include <algorithm>
#include <memory>
#include <new>

#include "base/app_error.h"
#include "base/file.h"

namespace orvan::commands {

namespace {

struct Command {
    std::string_view name;
    Answer (*handler)(AppState&, const Arguments&);
    // Such a handler holds up whoever called dispatch() until it is done.
    bool is_short = false;
};

// Each entry of the list gives both the text and the function: COMMAND(create_blank_pdf) becomes
// {"create_blank_pdf", create_blank_pdf}. Renaming a handler therefore renames the command.
constexpr Command commands[]{
#define COMMAND(name) {#name, name},
#define SHORT_COMMAND(name) {#name, name, true},
#include "commands.inc"
};

// The code is kept as a view, so its text has to outlive the exception.
Rejection reject(const AppError& error) {
    return {error.what(), error.code()};
}

// The handler for std::exception has to stay last, since it would also catch the more special
// ones, such as std::bad_alloc.
Reply run(const Command& command, AppState& state, const Arguments& arguments) {
    try {
        return std::visit([](auto&& answer) -> Reply { return std::move(answer); },
                          command.handler(state, arguments));
    } catch (const ArgumentError& error) {
        return Rejection{error.what()};
    } catch (const AppError& error) {
        return reject(error);
    } catch (const FileError& error) {
        return reject(AppError(std::string("File error: ") + error.what(), AppError::FileProblem));
    } catch (const std::bad_alloc&) {
        return Rejection{
            "There is not enough memory for this. Close other documents or programs and try "
            "again."};
    } catch (const std::exception& error) {
        return Rejection{std::string("PDF task failed: ") + error.what()};
    }
}

}  // namespace

bool Dispatcher::dispatch(Call call) {
    // Has to come before the name is moved into the Arguments.
    const Command* const command = std::ranges::find(commands, call.command, &Command::name);
    if (command == std::end(commands)) return false;

    // Shared, because the pool's tasks are copyable.
    const auto arguments = std::make_shared<const Arguments>(
        std::move(call.command), std::move(call.arguments), std::move(call.message));
    auto answer = [this, command, arguments, reply = std::move(call.reply)] {
        reply(run(*command, state_, *arguments));
    };
    if (command->is_short) {
        answer();
    } else {
        workers_.post(std::move(answer));
    }
    return true;
}

}  // namespace orvan::commands
