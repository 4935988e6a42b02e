#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <variant>

namespace orvan::forms {

// How calculations reach an interpreter, of which this folder knows nothing.

// Numbers only where the field holds one, so that scripts add instead of joining texts.
using ScriptValue = std::variant<std::string, double>;

// All fields by their whole names, as they stand at this point of the calculation.
using ScriptFields = std::map<std::string, ScriptValue>;

// Runs the calculate script of one field. `value` is the field's own (event.value); the answer is
// what event.value holds in the end, as text. None when the script failed, took too long or was
// left out: the field then stays as it is. Never throws for what a script does.
//
// One of these serves one run through the calculation order, so that it can share what is costly
// and keep the time of all scripts together. Called for the first time when there is a script to
// run.
using RunScript = std::function<std::optional<std::string>(
    const std::string& script, const ScriptFields& fields, const ScriptValue& value)>;

}  // namespace orvan::forms
