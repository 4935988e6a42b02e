/*
 * Declares command handlers of one shared shape: the AppState comes in by non-const reference, so
 * a handler may change it, the Arguments of the request are read-only, and what the caller gets
 * back is the returned Answer.
 */
#pragma once

#include "command.h"

namespace orvan::commands {

Answer open_pdf(AppState& state, const Arguments& arguments);
Answer cancel_open(AppState& state, const Arguments& arguments);
Answer close_pdf(AppState& state, const Arguments& arguments);
Answer save_document(AppState& state, const Arguments& arguments);
Answer set_pdf_info(AppState& state, const Arguments& arguments);
Answer document_properties(AppState& state, const Arguments& arguments);
Answer is_document_dirty(AppState& state, const Arguments& arguments);
Answer snapshot_document(AppState& state, const Arguments& arguments);
Answer restore_document_from_bytes(AppState& state, const Arguments& arguments);
Answer file_sizes(AppState& state, const Arguments& arguments);

}  // namespace orvan::commands
