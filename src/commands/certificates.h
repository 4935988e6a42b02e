/*
 * Declares the handlers that load certificates from a file, the system or a card, list those of
 * the system and of cards, and unload them again by id.
 */
#pragma once

#include "command.h"

namespace orvan::commands {

Answer load_certificate(AppState&, const Arguments&);
Answer unload_certificate(AppState&, const Arguments&);

Answer list_system_certificates(AppState&, const Arguments&);
Answer check_system_certificate_availability(AppState&, const Arguments&);
Answer load_system_certificate(AppState&, const Arguments&);

Answer list_card_certificates(AppState&, const Arguments&);
Answer load_card_certificate(AppState&, const Arguments&);
Answer card_scan_report(AppState&, const Arguments&);

}  // namespace orvan::commands
