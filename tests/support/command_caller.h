#pragma once

#include <future>
#include <mutex>
#include <string>
#include <utility>

#include "commands/dispatcher.h"

namespace orvan::commands {

// The whole program behind its commands, as the window's page meets it.
class CommandCaller {
  public:
    Reply call(const std::string& command, nlohmann::json arguments = nlohmann::json::object()) {
        std::promise<Reply> reply;
        const bool known =
            dispatcher_.dispatch({command, std::move(arguments),
                                  [this](const std::string&, std::string message) {
                                      if (on_message) on_message(message);
                                      const std::lock_guard lock(mutex_);
                                      messages_ += message + "\n";
                                  },
                                  [&reply](Reply answer) { reply.set_value(std::move(answer)); }});
        if (!known) return Rejection{"unknown command"};
        return reply.get_future().get();
    }

    // The answer's JSON text, or the error's text behind "error: ".
    std::string text(const std::string& command,
                     nlohmann::json arguments = nlohmann::json::object()) {
        const Reply reply = call(command, std::move(arguments));
        if (const auto* rejection = std::get_if<Rejection>(&reply)) {
            return "error: " + rejection->text;
        }
        return std::get<JsonText>(reply).expanded();
    }

    nlohmann::json json(const std::string& command,
                        nlohmann::json arguments = nlohmann::json::object()) {
        return nlohmann::json::parse(text(command, std::move(arguments)));
    }

    std::string open(const std::string& path) {
        return json("open_pdf", {{"path", path}, {"opId", "test"}})["id"];
    }

    // Everything that came through channels since the last call, a line for each message.
    std::string take_messages() {
        const std::lock_guard lock(mutex_);
        return std::exchange(messages_, {});
    }

    AppState& state() { return state_; }
    platform::MemoryPlatform& system() { return platform_; }

    // Hears each of them as it comes, on any thread.
    std::function<void(const std::string& message)> on_message;

  private:
    std::mutex mutex_;
    std::string messages_;
    platform::MemoryPlatform platform_;
    AppState state_{platform_};
    Dispatcher dispatcher_{state_};
};

}  // namespace orvan::commands
