#pragma once

#include <functional>
#include <optional>
#include <string>

namespace orvan::redact {

// Whether it is JSON, in which programs keep records of their own.
bool is_record(const std::string& text);

// Calls `change` for the texts of a record, and puts in their place what it answers; none when
// nothing changes. What programs find their things by stays: the names of members, and keys.
std::optional<std::string> changed_record(
    const std::string& record,
    const std::function<std::optional<std::string>(const std::string&)>& change);

}  // namespace orvan::redact
