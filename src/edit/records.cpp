/*
 * Reads edits that come in as JSON, writes their results back as JSON, and works out the text and
 * the objects of an edit. read_text_edit() is the way in: it hands each part of the record to a
 * reader of its own, down to the runs and their font flags. Input that does not fit ends in a
 * ValueError, so no half-read edit is handed on. Nothing is kept between calls.
 */
#include "records.h"

#include <algorithm>
#include <unordered_set>

#include "base/json_records.h"
#include "base/text_order.h"
#include "base/unicode.h"

namespace orvan::edit {

namespace {

pdf::FontFlags read_font_flags(const nlohmann::json& value) {
    using pdf::FontFlags;
    return read_members(value, "struct FontFlags", Member{"bold", &FontFlags::bold, read_flag},
                        Member{"italic", &FontFlags::italic, read_flag},
                        Member{"serif", &FontFlags::serif, read_flag},
                        Member{"monospace", &FontFlags::monospace, read_flag});
}

EditRun read_edit_run(const nlohmann::json& value) {
    return read_record(
        value, "struct EditRun", {"text", "color", "fontSize", "fontFlags", "fontFamily"},
        [](const Record& record) {
            EditRun run;
            run.text = read_text(record.required("text"));
            run.color = read_unless_null(record.with_default("color"), read_rgba_color);
            run.font_size = read_unless_null(record.with_default("fontSize"), read_f32);
            // Text of no size would be lost for good.
            if (run.font_size && !(*run.font_size > 0)) run.font_size.reset();
            run.font_flags = read_unless_null(record.with_default("fontFlags"), read_font_flags);
            run.font_family = read_unless_null(record.with_default("fontFamily"), read_text);
            return run;
        });
}

ReplacedText read_replaced_text(const nlohmann::json& value) {
    // All numbers are read before they are counted. [3, 5, 3, 9] says that characters 3 to 5 of
    // the old text, the end not included, gave way to 3 to 9 of the new one.
    const std::vector<std::uint64_t> places = read_list(value, read_u64);
    if (places.size() != 4) {
        throw ValueError("invalid length " + std::to_string(places.size()) +
                         ", expected an array of length 4");
    }
    return {places[0], places[1], places[2], places[3]};
}

}  // namespace

TextEdit read_text_edit(const nlohmann::json& value) {
    return read_record(
        value, "struct TextEdit",
        {"blockId", "objectIds", "newRuns", "alignment", "replaced", "cell"},
        [](const Record& record) {
            TextEdit edit;
            edit.block_id = read_u64(record.required("blockId"));
            // Without this member the list stays empty, and block_object_ids() then answers the
            // block's own id alone.
            if (record.has("objectIds")) {
                edit.object_ids = read_list(record.required("objectIds"), read_u64);
            }
            edit.new_runs = read_list(record.required("newRuns"), read_edit_run);
            edit.alignment = read_unless_null(record.with_default("alignment"), read_text);
            if (record.has("replaced")) {
                edit.replaced = read_list(record.required("replaced"), read_replaced_text);
            }
            edit.cell = read_unless_null(record.with_default("cell"), read_norm_rect);
            return edit;
        });
}

void write_text_edit_result(JsonWriter& json, const TextEditResult& result) {
    json.object({{"fidelity", result.fidelity == Fidelity::Exact ? "exact" : "reembedded"},
                 {"createdBlockIds", result.created_block_ids}});
}

std::u32string all_new_text(const TextEdit& edit) {
    std::u32string text;
    for (const EditRun& run : edit.new_runs)
        text += code_points(run.text);
    // Composed only once all runs are joined: an "e" that ends one run and the accent that begins
    // the next become one character.
    return composed(text);
}

std::vector<std::uint64_t> block_object_ids(const TextEdit& edit) {
    std::vector<std::uint64_t> ids;
    std::unordered_set<std::uint64_t> known;
    // With block 7, the ids 9, 9, 4 give 7, 9, 4, while 9, 7, 9 give 9, 7.
    if (std::ranges::find(edit.object_ids, edit.block_id) == edit.object_ids.end()) {
        ids.push_back(edit.block_id);
    }
    for (const std::uint64_t id : edit.object_ids) {
        if (known.insert(id).second) ids.push_back(id);
    }
    return ids;
}

}  // namespace orvan::edit
