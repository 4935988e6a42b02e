/*
 * Commands for reading and filling forms, with one signature: state and named arguments in, an
 * Answer out.
 */
#pragma once

#include "command.h"

namespace orvan::commands {

Answer list_form_fields(AppState&, const Arguments&);
Answer set_form_field_value(AppState&, const Arguments&);
Answer commit_and_recompute(AppState&, const Arguments&);
Answer set_form_scripts_enabled(AppState&, const Arguments&);
Answer reset_form_fields(AppState&, const Arguments&);

}  // namespace orvan::commands
