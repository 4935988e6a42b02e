#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "base/bytes.h"
#include "base/json_records.h"
#include "morvel/core/secret_text.h"

namespace orvan::commands {

// what() is the whole rejection: "invalid args `index` for command `render_page`: ...".
class ArgumentError : public std::runtime_error {
    using std::runtime_error::runtime_error;
};

// Commands count pages in 16 bits. Where a longer document would give wrong pages it is refused.
inline constexpr std::size_t most_pages = 0x10000;
inline constexpr const char* too_many_pages =
    "Documents of more than 65,536 pages cannot be split or combined.";

// Sends messages (progress, found devices) to whoever called a command, in order and from any
// thread. May be kept after the command has answered.
class Channel {
  public:
    explicit Channel(std::function<void(std::string json)> send) : send_(std::move(send)) {}
    void send(std::string json) const { send_(std::move(json)); }
    void send(std::initializer_list<JsonMember> members) const {
        send_(JsonWriter().object(members).text());
    }

  private:
    std::function<void(std::string json)> send_;
};

// The arguments of one call. Every reader throws ArgumentError when the key is absent or its value
// does not fit; the optional ones take an absent key and null alike as none.
class Arguments {
  public:
    using SendMessage = std::function<void(const std::string& channel, std::string json)>;

    Arguments(std::string command, nlohmann::json object, SendMessage send_message);

    std::string text(std::string_view key) const;
    std::optional<std::string> optional_text(std::string_view key) const;
    std::string path(std::string_view key) const;  // a file or folder, or a part of its name
    bool flag(std::string_view key) const;
    bool optional_flag(std::string_view key) const;  // no, when it is absent
    std::uint64_t unsigned_number(std::string_view key) const;
    std::uint16_t page_index(std::string_view key) const;
    float real(std::string_view key) const;
    std::vector<std::uint16_t> page_indices(std::string_view key) const;
    std::vector<std::string> texts(std::string_view key) const;
    std::vector<std::string> paths(std::string_view key) const;
    SharedBytes bytes(std::string_view key) const;  // lives as long as needed, never copied
    Channel channel(std::string_view key) const;
    std::optional<Channel> optional_channel(std::string_view key) const;

    // For records: `reader` takes the JSON value and throws ValueError when it does not fit.
    template <typename Reader>
    auto read(std::string_view key, Reader reader) const {
        const nlohmann::json& value = json(key);
        try {
            return reader(value);
        } catch (const ValueError& error) {
            reject(key, error.what());
        }
    }
    template <typename Reader>
    auto list(std::string_view key, Reader reader) const {
        return read(key, [&](const nlohmann::json& value) { return read_list(value, reader); });
    }
    // Nothing when it is absent.
    template <typename Reader>
    auto optional_list(std::string_view key, Reader reader) const {
        return optional_json(key) == nullptr ? decltype(list(key, reader))() : list(key, reader);
    }
    template <typename Reader>
    auto read_optional(std::string_view key, Reader reader) const
        -> std::optional<std::decay_t<decltype(reader(std::declval<const nlohmann::json&>()))>> {
        if (optional_json(key) == nullptr) return std::nullopt;
        return read(key, reader);
    }

    // For what holds a password or PIN: `reader` may take it out of the value (see take_secret), so
    // that it is not kept for as long as the command runs.
    template <typename Reader>
    auto take(std::string_view key, Reader reader) const {
        json(key);
        return read(key, [&](const nlohmann::json&) { return reader(own_json(key)); });
    }

    const nlohmann::json& json(std::string_view key) const;
    const nlohmann::json* optional_json(std::string_view key) const;
    [[noreturn]] void reject(std::string_view key, const std::string& problem) const;

  private:
    nlohmann::json& own_json(std::string_view key) const;

    std::string command_;
    std::shared_ptr<nlohmann::json> object_;
    SendMessage send_message_;
};

// Reads a text and wipes where it stood. Null is the empty text.
morvel::SecretText take_secret(nlohmann::json& value);

}  // namespace orvan::commands
