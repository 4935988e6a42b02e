/*
 * Declares the page commands, which share one signature: application state and arguments in, an
 * Answer out. The signature does not tell which arguments a command needs; they are looked up by
 * name at run time, so the compiler cannot notice a wrong name.
 */
#pragma once

#include "command.h"

namespace orvan::commands {

Answer rotate_pages(AppState& state, const Arguments& arguments);
Answer delete_pages(AppState& state, const Arguments& arguments);
Answer insert_pages_from_bytes(AppState& state, const Arguments& arguments);
Answer move_pages(AppState& state, const Arguments& arguments);
Answer insert_blank_page(AppState& state, const Arguments& arguments);
Answer insert_pages_from_file(AppState& state, const Arguments& arguments);
Answer duplicate_pages(AppState& state, const Arguments& arguments);
Answer replace_pages(AppState& state, const Arguments& arguments);
Answer crop_pages(AppState& state, const Arguments& arguments);
Answer restore_crops(AppState& state, const Arguments& arguments);
Answer extract_pages(AppState& state, const Arguments& arguments);
Answer split_document(AppState& state, const Arguments& arguments);

}  // namespace orvan::commands
