/*
 * Declares the commands for reading, searching and editing page text, which take the state and
 * arguments and return an Answer.
 */
#pragma once

#include "command.h"

namespace orvan::commands {

Answer extract_text_layout(AppState& state, const Arguments& arguments);
Answer find_text(AppState& state, const Arguments& arguments);
Answer apply_text_edit(AppState& state, const Arguments& arguments);
Answer replace_match(AppState& state, const Arguments& arguments);
Answer replace_all(AppState& state, const Arguments& arguments);

}  // namespace orvan::commands
