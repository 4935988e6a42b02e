#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include <nlohmann/json_fwd.hpp>

#include "base/bytes.h"

namespace orvan::commands {

// what() is the whole rejection: "invalid args `index` for command `render_page`: ...".
class ArgumentError : public std::runtime_error {
    using std::runtime_error::runtime_error;
};

// Sends the messages of a running command (progress, found devices) to whoever called it. May be
// used from any thread; messages after the command's answer are dropped.
class Channel {
  public:
    explicit Channel(std::function<void(std::string json)> send) : send_(std::move(send)) {}
    void send(std::string json) const { send_(std::move(json)); }

  private:
    std::function<void(std::string json)> send_;
};

// The arguments of one call. Every reader throws ArgumentError when the key is absent or its value
// does not fit; the optional ones take an absent key and null alike as none.
class Arguments {
  public:
    virtual ~Arguments() = default;

    std::string text(std::string_view key) const;
    std::optional<std::string> optional_text(std::string_view key) const;
    bool flag(std::string_view key) const;
    std::uint64_t unsigned_number(std::string_view key) const;  // JSON integers only
    std::uint16_t page_index(std::string_view key) const;       // 0 to 65535
    std::int32_t signed_number(std::string_view key) const;
    float real(std::string_view key) const;  // any finite JSON number
    std::vector<std::uint16_t> page_indices(std::string_view key) const;
    std::vector<std::string> texts(std::string_view key) const;
    // Bytes arrive beside the JSON or as an array of numbers; either way they are not copied.
    SharedBytes bytes(std::string_view key) const;
    std::optional<Channel> optional_channel(std::string_view key) const;

    // For records: the raw value, and the error that a reader of records throws.
    const nlohmann::json& json(std::string_view key) const;
    const nlohmann::json* optional_json(std::string_view key) const;
    [[noreturn]] void reject(std::string_view key, const std::string& problem) const;

  protected:
    virtual const std::string& command() const = 0;
    virtual const nlohmann::json& object() const = 0;
    virtual SharedBytes attached_bytes(std::string_view key) const = 0;
    virtual Channel channel(const std::string& name) const = 0;
};

}  // namespace orvan::commands
