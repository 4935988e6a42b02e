#include "find_match.h"

#include <limits>

#include "base/json_records.h"

namespace orvan::find {

FindMatch read_find_match(const nlohmann::json& value) {
    return read_record(
        value, "struct FindMatch",
        {"page", "blockId", "runIndex", "charStart", "charLen", "prefix", "suffix", "rect",
         "rects"},
        [](const Record& record) {
            const auto read_u32 = [&](std::string_view member) {
                return static_cast<std::uint32_t>(read_unsigned(
                    record.required(member), std::numeric_limits<std::uint32_t>::max(), "u32"));
            };
            FindMatch match;
            match.page = read_u16(record.required("page"));
            match.block_id = read_unsigned(record.required("blockId"),
                                           std::numeric_limits<std::int64_t>::max(), "i64");
            match.run_index = read_u32("runIndex");
            match.char_start = read_u32("charStart");
            match.char_len = read_u32("charLen");
            if (record.has("prefix")) match.prefix = read_text(record.required("prefix"));
            if (record.has("suffix")) match.suffix = read_text(record.required("suffix"));
            match.rect = read_norm_rect(record.required("rect"));
            if (record.has("rects")) {
                match.rects = read_list(record.required("rects"), read_norm_rect);
            }
            return match;
        });
}

void write_find_match(JsonWriter& json, const FindMatch& match) {
    json.begin_object();
    json.key("page").value(match.page);
    json.key("blockId").value(match.block_id);
    json.key("runIndex").value(match.run_index);
    json.key("charStart").value(match.char_start);
    json.key("charLen").value(match.char_len);
    json.key("prefix").value(match.prefix);
    json.key("suffix").value(match.suffix);
    json.key("rect");
    write_norm_rect(json, match.rect);
    json.key("rects").begin_array();
    for (const NormRect& line : match.rects)
        write_norm_rect(json, line);
    json.end_array().end_object();
}

}  // namespace orvan::find
