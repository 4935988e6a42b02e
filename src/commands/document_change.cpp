/*
 * Builds the answer to a change: the page sizes under "meta" and, for undoing, the bytes taken
 * before it under "undoSnapshot".
 */
#include "document_change.h"

namespace orvan::commands {

void write_meta_and_snapshot(JsonWriter& json, const DocumentChange& change) {
    write_document_meta(json.key("meta"), change.pages);
    json.key("undoSnapshot").byte_array(change.snapshot);
}

Answer change_answer(const DocumentChange& change) {
    JsonWriter json;
    json.begin_object();
    write_meta_and_snapshot(json, change);
    return json_answer(json.end_object());
}

}  // namespace orvan::commands
