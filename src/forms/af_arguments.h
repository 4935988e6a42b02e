#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace orvan::forms {

// The arguments of a call in a script, read without running it.

// `text` is what follows the function's name. None when no brackets come there, or never close.
std::optional<std::string_view> arguments_of_call(std::string_view text);

// At the commas that stand outside of quotes and inner brackets. None when a quote never closes.
std::optional<std::vector<std::string_view>> split_af_arguments(std::string_view text);

// By their place. None for what is missing or of another type.
class AfArguments {
  public:
    explicit AfArguments(std::vector<std::string_view> arguments)
        : arguments_(std::move(arguments)) {}

    // These three also in quotes, as some programs write them.
    std::optional<double> number(std::size_t index) const;
    std::optional<std::uint8_t> small_integer(std::size_t index) const;
    std::optional<bool> flag(std::size_t index) const;

    std::optional<std::string> text(std::size_t index) const;

    // ["a", "b"], new Array("a", "b") or "a, b".
    std::optional<std::vector<std::string>> names(std::size_t index) const;

  private:
    std::string_view argument(std::size_t index) const;

    std::vector<std::string_view> arguments_;
};

}  // namespace orvan::forms
