/*
 * Turns find matches into JSON and back. read_find_match and write_find_match handle one match as
 * a record with the same field names. write_find_columns writes a whole list as one object of
 * arrays, in which a match is known by its position, so its columns must keep the order of the
 * list.
 */
#include "find_match.h"

#include <algorithm>
#include <limits>

#include "base/json_records.h"

namespace orvan::find {

FindMatch read_find_match(const nlohmann::json& value) {
    return read_record(value, "struct FindMatch",
                       {"page", "blockId", "runIndex", "charStart", "charLen", "prefix", "suffix",
                        "rect", "rects"},
                       [](const Record& record) {
                           // The prefix, the suffix and the line rectangles may be absent and then
                           // keep the defaults of FindMatch. The other fields are asked for with
                           // required().
                           FindMatch match;
                           match.page = read_u16(record.required("page"));
                           // Read as unsigned, but limited to the largest signed 64-bit number.
                           match.block_id =
                               read_unsigned(record.required("blockId"),
                                             std::numeric_limits<std::int64_t>::max(), "i64");
                           match.run_index = read_u32(record.required("runIndex"));
                           match.char_start = read_u32(record.required("charStart"));
                           match.char_len = read_u32(record.required("charLen"));
                           if (record.has("prefix"))
                               match.prefix = read_text(record.required("prefix"));
                           if (record.has("suffix"))
                               match.suffix = read_text(record.required("suffix"));
                           match.rect = read_norm_rect(record.required("rect"));
                           if (record.has("rects")) {
                               match.rects = read_list(record.required("rects"), read_norm_rect);
                           }
                           return match;
                       });
}

void write_find_match(JsonWriter& json, const FindMatch& match) {
    json.object({{"page", match.page},
                 {"blockId", match.block_id},
                 {"runIndex", match.run_index},
                 {"charStart", match.char_start},
                 {"charLen", match.char_len},
                 {"prefix", match.prefix},
                 {"suffix", match.suffix},
                 {"rect", match.rect, write_norm_rect},
                 {"rects", match.rects, write_norm_rect}});
}

// An empty list still gives each key, with an empty array.
void write_find_columns(JsonWriter& json, const std::vector<FindMatch>& matches) {
    const auto write_column = [&](std::string_view name, auto value_of) {
        json.key(name).begin_array();
        for (const FindMatch& match : matches)
            json.value(value_of(match));
        json.end_array();
    };
    json.begin_object();
    write_column("page", [](const FindMatch& match) { return match.page; });
    write_column("blockId", [](const FindMatch& match) { return match.block_id; });
    write_column("runIndex", [](const FindMatch& match) { return match.run_index; });
    write_column("charStart", [](const FindMatch& match) { return match.char_start; });
    write_column("charLen", [](const FindMatch& match) { return match.char_len; });
    // Tells a reader how many rectangles to take from the flat list in "rects". A match without
    // line rectangles counts as 1, because its single rect is written there instead; the two
    // places must agree.
    write_column("lines", [](const FindMatch& match) {
        return std::max<std::size_t>(match.rects.size(), 1);
    });
    const auto write_numbers = [&](const NormRect& rect) {
        for (const float value : {rect.x, rect.y, rect.width, rect.height})
            json.value(value);
    };
    // Four numbers for each rectangle, with nothing between matches. A match with two line
    // rectangles followed by one with none gives "lines" of 2 and 1 and twelve numbers here.
    json.key("rects").begin_array();
    for (const FindMatch& match : matches) {
        if (match.rects.empty()) write_numbers(match.rect);
        for (const NormRect& line : match.rects)
            write_numbers(line);
    }
    json.end_array().key("cut").begin_array();
    for (std::size_t index = 0; index < matches.size(); ++index) {
        const FindMatch& match = matches[index];
        // Only matches with a prefix or suffix get an entry, so position says nothing in this
        // array and each entry begins with the index of its match. If only the third match has the
        // prefix "ab", the array holds the one entry 2, "ab" and an empty suffix.
        if (match.prefix.empty() && match.suffix.empty()) continue;
        json.begin_array().value(index).value(match.prefix).value(match.suffix).end_array();
    }
    json.end_array().end_object();
}

}  // namespace orvan::find
