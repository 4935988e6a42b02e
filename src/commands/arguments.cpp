/*
 * Turns the JSON arguments of one command into typed values. Most readers go through read() or
 * list(), which fetch the value with json() and turn a ValueError into an ArgumentError naming key
 * and command. The optional readers first ask optional_json, which treats null like an absent key.
 */
#include "arguments.h"

#include <nlohmann/json.hpp>

namespace orvan::commands {

using nlohmann::json;

// Copies of an Arguments share this one object, so a secret taken through one is gone from the
// others too.
Arguments::Arguments(std::string command, nlohmann::json object, SendMessage send_message)
    : command_(std::move(command)),
      object_(std::make_shared<nlohmann::json>(std::move(object))),
      send_message_(std::move(send_message)) {}

const json& Arguments::json(std::string_view key) const {
    const auto entry = object_->find(key);
    if (entry != object_->end()) return *entry;
    reject(key, "command " + command_ + " missing required key " + std::string(key));
}

json& Arguments::own_json(std::string_view key) const {
    // operator[] would add a null entry for an absent key, so take() calls json() first, which
    // rejects that case.
    return (*object_)[key];
}

const json* Arguments::optional_json(std::string_view key) const {
    const auto entry = object_->find(key);
    return entry == object_->end() || entry->is_null() ? nullptr : &*entry;
}

void Arguments::reject(std::string_view key, const std::string& problem) const {
    throw ArgumentError("invalid args `" + std::string(key) + "` for command `" + command_ +
                        "`: " + problem);
}

std::string Arguments::text(std::string_view key) const {
    return read(key, read_text);
}

std::optional<std::string> Arguments::optional_text(std::string_view key) const {
    return read_optional(key, read_text);
}

std::string Arguments::path(std::string_view key) const {
    return read(key, read_path);
}

bool Arguments::flag(std::string_view key) const {
    return read(key, read_flag);
}

bool Arguments::optional_flag(std::string_view key) const {
    // Absent or null gives false, but a value of the wrong type is still rejected by flag().
    return optional_json(key) != nullptr && flag(key);
}

std::uint64_t Arguments::unsigned_number(std::string_view key) const {
    return read(key, read_u64);
}

std::uint16_t Arguments::page_index(std::string_view key) const {
    return read(key, read_u16);
}

float Arguments::real(std::string_view key) const {
    return read(key, read_f32);
}

std::vector<std::uint16_t> Arguments::page_indices(std::string_view key) const {
    return list(key, read_u16);
}

std::vector<std::string> Arguments::texts(std::string_view key) const {
    return list(key, read_text);
}

std::vector<std::string> Arguments::paths(std::string_view key) const {
    return list(key, read_path);
}

SharedBytes Arguments::bytes(std::string_view key) const {
    const nlohmann::json& value = json(key);
    // The result points at the binary value and shares ownership of the whole argument object,
    // which therefore lives as long as the bytes are used.
    if (value.is_binary()) return SharedBytes(object_, &value.get_binary());
    return share(list(key, read_u8));
}

Channel Arguments::channel(std::string_view key) const {
    const nlohmann::json& value = json(key);
    // end() stands for "not an object" as well, so both cases meet in the one check below.
    const auto name = value.is_object() ? value.find("$channel") : value.end();
    if (name == value.end() || !name->is_string()) reject(key, "invalid channel value");
    // The sender and the name are captured by value, so the channel can outlive these arguments.
    return Channel([send = send_message_, channel = name->get<std::string>()](std::string message) {
        send(channel, std::move(message));
    });
}

std::optional<Channel> Arguments::optional_channel(std::string_view key) const {
    if (optional_json(key) == nullptr) return std::nullopt;
    return channel(key);
}

morvel::SecretText take_secret(nlohmann::json& value) {
    if (value.is_null()) return {};
    read_text(value);  // refuses everything else
    auto& text = value.get_ref<std::string&>();
    // The order matters: the secret takes its copy first, then the old characters are overwritten
    // while the string still owns them, and only then does null release the string.
    morvel::SecretText secret(text);
    OPENSSL_cleanse(text.data(), text.size());
    value = nullptr;
    return secret;
}

}  // namespace orvan::commands
