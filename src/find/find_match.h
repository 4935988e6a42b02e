#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "base/page_values.h"

namespace orvan::find {

// A place where a word was found: what the page marks, and hands back to have it replaced.
// Characters are counted, never bytes.
struct FindMatch {
    std::size_t page = 0;
    std::uint64_t block_id = 0;
    std::uint32_t run_index = 0;   // of the run that the match begins in
    std::uint32_t char_start = 0;  // within that run
    std::uint32_t char_len = 0;    // may reach into the runs that follow
    // What else the first and the last character stand for, when these are ligatures.
    std::string prefix;
    std::string suffix;
    NormRect rect;
    std::vector<NormRect> rects;  // one for each line
};

FindMatch read_find_match(const nlohmann::json& value);  // throws ValueError
void write_find_match(JsonWriter& json, const FindMatch& match);

// One list for each of their values in place of an object for each match, in a sixth of the room:
// the page stands still while it reads the answer, and a single letter is found a hundred thousand
// times.
//   page, blockId, runIndex, charStart, charLen: as in a match
//   lines: how many rectangles it has, at least one; rects: their four numbers, one after the other
//   cut: [index, prefix, suffix] of those that begin or end within a ligature
void write_find_columns(JsonWriter& json, const std::vector<FindMatch>& matches);

}  // namespace orvan::find
