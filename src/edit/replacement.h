#pragma once

#include <cstdint>
#include <string>

#include "held_drawings.h"
#include "pdf/engine.h"
#include "pdf/text/search/matching.h"
#include "records.h"

namespace orvan::edit {

// Where a word was found, to be replaced.
struct FoundPlace {
    std::size_t page = 0;
    std::uint64_t block_id = 0;
    std::uint32_t run_index = 0;
    std::uint32_t char_start = 0;  // in that run
    std::uint32_t char_len = 0;
    std::string prefix;  // what the match's letters stand for besides it
    std::string suffix;
};

// The handlers behind ReplaceMatch and ReplaceAll. The drawings get their new places. They throw
// AppError with the document as it was.
TextEditResult replace_match(pdf::Engine& engine, const std::string& document_id,
                             const FoundPlace& place, const std::string& replacement,
                             std::vector<HeldDrawing>& drawings);

struct Replacements {
    std::uint32_t made = 0;
    std::uint32_t left = 0;              // places that cannot be changed
    std::string reason{};                // why, for the first of them
    std::vector<std::size_t> left_on{};  // the pages of these places, in order
};
Replacements replace_all(pdf::Engine& engine, const std::string& document_id,
                         const pdf::TextQuery& query, const std::string& replacement,
                         std::vector<HeldDrawing>& drawings);

}  // namespace orvan::edit
