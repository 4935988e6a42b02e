#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "base/bytes.h"
#include "pdf/pdfium_owners.h"

namespace orvan::pdf {

// An embedded font program with which others can draw texts of a page.
struct TextFont {
    std::string id;  // the same for the same program, everywhere
    Bytes program;
    std::vector<std::uint64_t> object_ids{};  // of the texts, as in DrawnObject
};

// Those of the texts with these ids, which ascend. In order of first use, each once.
std::vector<TextFont> read_text_fonts(const Page& page, std::span<const std::uint64_t> object_ids);

}  // namespace orvan::pdf
