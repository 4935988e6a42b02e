/*
 * Declares the watermark and header and footer commands, which share one signature: the
 * application's state and the caller's arguments go in, an Answer comes out.
 */
#pragma once

#include "command.h"

namespace orvan::commands {

Answer apply_watermark(AppState&, const Arguments&);

Answer apply_header_footer(AppState&, const Arguments&);
Answer list_header_footers(AppState&, const Arguments&);
Answer remove_header_footer(AppState&, const Arguments&);
Answer update_header_footer(AppState&, const Arguments&);
Answer delete_header_footer(AppState&, const Arguments&);

}  // namespace orvan::commands
