#pragma once

#include <functional>
#include <nlohmann/json.hpp>
#include <string>
#include <variant>

#include "command.h"
#include "worker_pool.h"

namespace orvan::commands {

struct Rejection {
    std::string text;         // for the user
    std::string_view code{};  // of an AppError: by it the page knows what it can do about some
};

using Reply = std::variant<JsonText, Bytes, Rejection>;

struct Call {
    std::string command;
    nlohmann::json arguments;  // from parse_call_text
    Arguments::SendMessage message;
    std::function<void(Reply)> reply;  // called exactly once, from any thread
};

// Runs commands for whoever calls them: the window's page or the command tool. Short ones answer
// before dispatch() returns, the others run on threads of their own.
class Dispatcher {
  public:
    explicit Dispatcher(AppState& state) : state_(state) {}

    // False when no command has that name; nothing else happens then.
    bool dispatch(Call call);

  private:
    AppState& state_;
    WorkerPool workers_;  // its end waits for every running command
};

}  // namespace orvan::commands
