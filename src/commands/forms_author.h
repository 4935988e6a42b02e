/*
 * Commands that change the fields of a form themselves rather than fill them in, each taking the
 * state and named arguments.
 */
#pragma once

#include "command.h"

namespace orvan::commands {

Answer create_form_field(AppState&, const Arguments&);
Answer update_form_field(AppState&, const Arguments&);
Answer move_form_field(AppState&, const Arguments&);
Answer batch_move_form_fields(AppState&, const Arguments&);
Answer set_form_tab_order(AppState&, const Arguments&);
Answer delete_form_field(AppState&, const Arguments&);
Answer duplicate_form_field(AppState&, const Arguments&);

}  // namespace orvan::commands
