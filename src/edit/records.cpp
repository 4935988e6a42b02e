#include "records.h"

#include <algorithm>
#include <unordered_set>

#include "base/json_records.h"

namespace orvan::edit {

namespace {

pdf::FontFlags read_font_flags(const nlohmann::json& value) {
    const nlohmann::json flags =
        read_record(value, "struct FontFlags", {"bold", "italic", "serif", "monospace"}, 4);
    return {read_flag(flags["bold"]), read_flag(flags["italic"]), read_flag(flags["serif"]),
            read_flag(flags["monospace"])};
}

template <typename Read>
auto optional_member(const nlohmann::json& record, std::string_view key, Read read)
    -> std::optional<std::decay_t<decltype(read(record))>> {
    const nlohmann::json& value = member_or_null(record, key);
    if (value.is_null()) return std::nullopt;
    return read(value);
}

EditRun read_edit_run(const nlohmann::json& value) {
    const nlohmann::json record = read_record(
        value, "struct EditRun", {"text", "color", "fontSize", "fontFlags", "fontFamily"}, 1);
    EditRun run;
    run.text = read_text(record["text"]);
    run.color = optional_member(record, "color", read_rgba_color);
    run.font_size = optional_member(record, "fontSize", read_f32);
    // Text of no size would be lost for good.
    if (run.font_size && !(*run.font_size > 0)) run.font_size.reset();
    run.font_flags = optional_member(record, "fontFlags", read_font_flags);
    run.font_family = optional_text_member(record, "fontFamily");
    return run;
}

const char* fidelity_name(Fidelity fidelity) {
    switch (fidelity) {
        case Fidelity::Exact:
            return "exact";
        case Fidelity::Reembedded:
            return "reembedded";
        case Fidelity::Fallback:
            break;
    }
    return "fallback";
}

}  // namespace

TextEdit read_text_edit(const nlohmann::json& value) {
    // Object ids come before the runs in a list, so there they have to be given.
    const nlohmann::json record =
        value.is_object() ? value
                          : read_record(value, "struct TextEdit",
                                        {"blockId", "objectIds", "newRuns", "alignment"}, 3);
    TextEdit edit;
    edit.block_id = read_u64(required_member(record, "blockId"));
    if (record.contains("objectIds")) edit.object_ids = read_list(record["objectIds"], read_u64);
    edit.new_runs = read_list(required_member(record, "newRuns"), read_edit_run);
    edit.alignment = optional_text_member(record, "alignment");
    return edit;
}

void write_text_edit_result(JsonWriter& json, const TextEditResult& result) {
    json.begin_object();
    json.key("fidelity").value(fidelity_name(result.fidelity));
    json.key("createdBlockIds").begin_array();
    for (const std::uint64_t id : result.created_block_ids)
        json.value(id);
    json.end_array().end_object();
}

std::vector<std::uint64_t> block_object_ids(const TextEdit& edit) {
    std::vector<std::uint64_t> ids;
    std::unordered_set<std::uint64_t> known;
    if (std::ranges::find(edit.object_ids, edit.block_id) == edit.object_ids.end()) {
        ids.push_back(edit.block_id);
    }
    for (const std::uint64_t id : edit.object_ids) {
        if (known.insert(id).second) ids.push_back(id);
    }
    return ids;
}

}  // namespace orvan::edit
