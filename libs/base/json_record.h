#pragma once

#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

#include "json_values.h"

namespace orvan {

// A record among a command's arguments: an object, whose unknown members are ignored, or a list of
// the members in their order. Everything throws ValueError.
class JsonRecord {
  public:
    // `type` names the record in errors: "struct SignRequest".
    JsonRecord(const nlohmann::json& value, std::string_view type,
               std::initializer_list<std::string_view> members);

    // In a list every member has to be there, null or not.
    const nlohmann::json& member(std::string_view key) const;
    // Null when it is absent from the object.
    const nlohmann::json& nullable_member(std::string_view key) const;
    // Null also when the list ends before it.
    const nlohmann::json& member_or_default(std::string_view key) const;

  private:
    const nlohmann::json* find(std::string_view key) const;
    [[noreturn]] void refuse_length() const;

    const nlohmann::json& value_;
    std::string type_;
    std::vector<std::string_view> members_;
};

// One of the names, as a text or as the only key of an object. Answers its place among them.
std::size_t read_variant(const nlohmann::json& value, std::initializer_list<std::string_view> names,
                         std::string_view type);

}  // namespace orvan
