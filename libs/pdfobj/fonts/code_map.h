#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "../document.h"

namespace orvan::pdfobj {

// How a composite font's codes lead to the numbers of its letters.
struct CodeMap {
    std::size_t code_size = 0;  // in bytes
    std::unordered_map<std::uint32_t, std::uint32_t> cids;
};

// The first and last code of each range that such a program allows, as they are written in strings.
std::vector<std::pair<std::string, std::string>> read_code_ranges(std::string_view program);

// An /Encoding that the document carries itself. None for vertical writing and for codes of several
// lengths.
std::optional<CodeMap> read_code_map(QPDFObjectHandle encoding);

}  // namespace orvan::pdfobj
