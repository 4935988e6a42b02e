/*
 * Declares command handlers for gathering sources and combining their pages into one PDF, plus one
 * for compression.
 */
#pragma once

#include "command.h"

namespace orvan::commands {

Answer combine_add_source(AppState& state, const Arguments& arguments);
Answer combine_list_folder(AppState& state, const Arguments& arguments);
Answer combine_documents(AppState& state, const Arguments& arguments);
Answer compress_document(AppState& state, const Arguments& arguments);

}  // namespace orvan::commands
