/*
 * Reads the CMap program that a composite font carries as its encoding. The program isn't
 * executed: for_each_block finds the sections by their keywords and hands over their items, which
 * are taken in pairs or threes. read_code_map first settles the length of the codes, then fills
 * the table from ranges and after that from single codes, an order that decides who wins.
 */
#include "code_map.h"

#include <algorithm>

#include "../content_stream.h"
#include "../operand.h"
#include "../stream_data.h"

namespace orvan::pdfobj {

namespace {

// Takes the first two bytes, the high one first: <8140> becomes 0x8140. An empty string gives 0.
std::uint32_t code_of(std::string_view token) {
    std::uint32_t code = 0;
    for (const char byte : string_operand(token).substr(0, 2))
        code = code << 8 | static_cast<std::uint8_t>(byte);
    return code;
}

// CIDs have 16 bits. The limits also keep the conversion from double defined.
std::uint32_t number_of_token(std::string_view token) {
    return static_cast<std::uint32_t>(std::clamp(number_operand(token), 0.0, 65535.0));
}

// Calls `visit` with what stands between "begincidrange" and "endcidrange", for each such pair.
template <typename Visit>
void for_each_block(std::string_view program, const std::string& kind, const Visit& visit) {
    std::size_t end = 0;
    for (;;) {
        std::size_t begin = program.find("begin" + kind, end);
        // Without a further "begin" the search starts at npos and finds nothing, so this ends the
        // loop as well as a missing "end" does.
        end = program.find("end" + kind, begin);
        if (end == std::string_view::npos) return;
        // 5 is the length of "begin".
        begin += 5 + kind.size();
        // The bracket turns the bare items into an array, which is what array_elements reads.
        const std::string block = "[" + std::string(program.substr(begin, end - begin));
        visit(array_elements(block));
    }
}

}  // namespace

std::vector<std::pair<std::string, std::string>> read_code_ranges(std::string_view program) {
    std::vector<std::pair<std::string, std::string>> ranges;
    for_each_block(program, "codespacerange", [&](const auto& items) {
        // An odd item at the end is dropped.
        for (std::size_t i = 0; i + 1 < items.size(); i += 2)
            ranges.emplace_back(string_operand(items[i]), string_operand(items[i + 1]));
    });
    return ranges;
}

std::optional<CodeMap> read_code_map(QPDFObjectHandle encoding) {
    if (!encoding.isStream()) return std::nullopt;
    QPDFObjectHandle dictionary = encoding.getDict();
    const bool is_vertical = number_of(dictionary.getKey("/WMode")).value_or(0) != 0;
    Bytes data;
    // A map that builds on another one is refused, since its own entries would be only a part.
    if (is_vertical || dictionary.hasKey("/UseCMap") || !append_decoded_data(data, encoding)) {
        return std::nullopt;
    }
    const std::string_view program = as_text(data);
    CodeMap map;
    bool has_one_length = true;
    for (const auto& [first, last] : read_code_ranges(program)) {
        for (const std::size_t size : {first.size(), last.size()}) {
            // Both ends of all ranges must have the same size, of at most two bytes. <00> to <7F>
            // along with <8140> to <FEFE> fails; the answer is given at the end.
            has_one_length &= size <= 2 && (map.code_size == 0 || size == map.code_size);
            map.code_size = size;
        }
    }
    // One allowance for all ranges together; what comes after it is spent stays unmapped.
    std::size_t steps_left = 1 << 20;  // hostile files map everything again and again
    for_each_block(program, "cidrange", [&](const auto& items) {
        for (std::size_t i = 0; i + 2 < items.size(); i += 3) {
            const std::uint32_t first = code_of(items[i]);
            const std::uint32_t last = code_of(items[i + 1]);
            const std::uint32_t cid = number_of_token(items[i + 2]);
            // <0010> to <0012> with 100 maps 16, 17 and 18 to 100, 101 and 102. Where ranges
            // overlap, the first one stays; one that runs backwards maps nothing.
            for (std::uint32_t code = first; code <= last && steps_left > 0; ++code, --steps_left)
                map.cids.try_emplace(code, cid + code - first);
        }
    });
    for_each_block(program, "cidchar", [&](const auto& items) {
        // Replaces what a range said of the code, and of two entries for a code the later one
        // stays.
        for (std::size_t i = 0; i + 1 < items.size(); i += 2)
            map.cids[code_of(items[i])] = number_of_token(items[i + 1]);
    });
    // A size of 0 means that no code range was found to tell the length.
    if (!has_one_length || map.code_size == 0) return std::nullopt;
    return map;
}

}  // namespace orvan::pdfobj
