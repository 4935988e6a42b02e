#pragma once

#include <cstdint>
#include <optional>
#include <unordered_map>

#include "../document.h"

namespace orvan::pdfobj {

// How a composite font's codes lead to the numbers of its letters.
struct CodeMap {
    std::size_t code_size = 0;  // in bytes
    std::unordered_map<std::uint32_t, std::uint32_t> cids;
};

// An /Encoding that the document carries itself. None for vertical writing and for codes of several
// lengths.
std::optional<CodeMap> read_code_map(QPDFObjectHandle encoding);

}  // namespace orvan::pdfobj
