#include "object_streams.h"

#include <algorithm>
#include <map>

#include "pdfobj/stream_data.h"

namespace morvel {

using orvan::pdfobj::Document;
using orvan::pdfobj::read_number;
using orvan::pdfobj::read_raw_value;

namespace {

// Number and place of each object in the stream; none when the stream breaks its own rules.
std::optional<std::vector<std::uint32_t>> read_contents(QPDFObjectHandle stream,
                                                        const ValueCheck& check_value,
                                                        std::string& problem) {
    constexpr std::size_t largest_stream = 1 << 26;
    const auto count = orvan::pdfobj::number_of(stream.getDict().getKey("/N"));
    const auto first = orvan::pdfobj::number_of(stream.getDict().getKey("/First"));
    orvan::Bytes data;
    if (!count || !first || !orvan::pdfobj::append_decoded_data(data, stream, largest_stream)) {
        return std::nullopt;
    }
    const std::string_view text = orvan::as_text(data);
    std::vector<std::uint32_t> numbers;
    std::size_t at = 0;
    std::size_t last_end = 0;
    for (double i = 0; i < *count; ++i) {
        const auto number = read_number(text, at, &at);
        const auto place = read_number(text, at, &at);
        if (!number || !place || *number > orvan::pdfobj::largest_object_number ||
            *place > text.size()) {
            return std::nullopt;
        }
        const std::size_t start = static_cast<std::size_t>(*first) + *place;
        const auto value = read_raw_value(text, start);
        if (!value || value->repeats_key || start < last_end) return std::nullopt;
        last_end = value->end;
        numbers.push_back(static_cast<std::uint32_t>(*number));
        if (problem.empty()) problem = check_value(numbers.back(), *value, text);
    }
    return numbers;
}

}  // namespace

std::string check_object_streams(const Document& document, std::span<const std::uint32_t> streams,
                                 std::span<const std::pair<std::uint32_t, CrossReference>> rows,
                                 const ValueCheck& check_value) {
    std::map<std::uint64_t, std::map<std::uint32_t, std::uint32_t>> listed;
    for (const auto& [number, row] : rows) {
        if (row.kind == CrossReference::Kind::Packed) listed[row.place][row.detail] = number;
    }
    for (const std::uint32_t number : streams) {
        QPDFObjectHandle stream = document.object({number, 0});
        std::string problem;
        const auto contents =
            stream.isStream() ? read_contents(stream, check_value, problem) : std::nullopt;
        const auto& expected = listed[number];
        bool agrees = contents && contents->size() == expected.size();
        for (const auto& [index, object] : expected)
            agrees = agrees && index < contents->size() && (*contents)[index] == object;
        if (!agrees) {
            return "object stream " + std::to_string(number) + " holds other objects than listed";
        }
        if (!problem.empty()) return problem;
    }
    return {};
}

}  // namespace morvel
