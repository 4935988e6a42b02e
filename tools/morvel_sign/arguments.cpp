/*
 * Turns the words of the command line into Arguments or throws a UsageError whose text is meant
 * for the user. One pass takes each word that starts with "--" together with the word after it and
 * collects the others as files. Values are checked as they are met, what is required only at the
 * end.
 */
#include "arguments.h"

#include <cmath>
#include <vector>

#include "base/numbers.h"
#include "base/unicode.h"

namespace morvel_sign {

namespace {

constexpr const char* usage =
    "usage: morvel-sign IN.pdf OUT.pdf --p12 FILE --password-file FILE [--reason TEXT] "
    "[--location TEXT] [--page N --rect x,y,w,h] [--tsa URL]";

std::string text_value(const std::string& option, const std::string& value) {
    if (!orvan::is_utf8(value)) throw UsageError(option + ": the text is not UTF-8");
    return value;
}

// Pages count from 1. Zero has to be refused here, because main.cpp subtracts 1 to get an index.
std::uint32_t page_number(const std::string& value) {
    const auto number = orvan::parse_number<std::uint32_t>(value);
    if (!number || *number == 0) throw UsageError("--page: not a page number: " + value);
    return *number;
}

std::array<float, 4> rectangle(const std::string& value) {
    const UsageError error("--rect: not x,y,w,h with a width and a height above 0: " + value);
    std::array<float, 4> numbers{};
    std::string_view rest = value;
    for (std::size_t i = 0; i < numbers.size(); ++i) {
        // The first three numbers end at a comma, the last takes all that is left: "10,20,200,50"
        // is cut at 2, 2 and 3, then at the end.
        const std::size_t end = i + 1 < numbers.size() ? rest.find(',') : rest.size();
        if (end == std::string_view::npos) throw error;
        const auto number = orvan::parse_number<float>(rest.substr(0, end));
        if (!number || !std::isfinite(*number)) throw error;
        numbers[i] = *number;
        // No comma follows the last number, and remove_prefix may not go past the end.
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
    if (numbers[2] <= 0 || numbers[3] <= 0) throw error;
    return numbers;
}

}  // namespace

Arguments read_arguments(int count, char** words) {
    Arguments arguments;
    std::vector<std::string> files;
    for (int i = 1; i < count; ++i) {
        const std::string option = words[i];
        if (!option.starts_with("--")) {
            files.push_back(option);
            continue;
        }
        // The next word is the value whatever it looks like, so "--reason --page" sets the reason
        // to "--page". Of a repeated option the last value stays.
        if (++i == count) throw UsageError(option + ": the value is missing\n" + usage);
        const std::string value = words[i];
        if (option == "--p12") {
            arguments.key_file = value;
        } else if (option == "--password-file") {
            arguments.password_file = value;
        } else if (option == "--reason") {
            arguments.reason = text_value(option, value);
        } else if (option == "--location") {
            arguments.location = text_value(option, value);
        } else if (option == "--tsa") {
            arguments.tsa_url = value;
        } else if (option == "--page") {
            arguments.page = page_number(value);
        } else if (option == "--rect") {
            arguments.rect = rectangle(value);
        } else {
            throw UsageError("unknown option " + option + "\n" + usage);
        }
    }
    if (files.size() != 2 || arguments.key_file.empty() || arguments.password_file.empty()) {
        throw UsageError(usage);
    }
    arguments.input = files[0];
    arguments.output = files[1];
    return arguments;
}

}  // namespace morvel_sign
