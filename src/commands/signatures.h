/*
 * Declares the commands that sign a document, check a signing beforehand, renew the trust list,
 * and list or validate the signatures a document already has.
 */
#pragma once

#include "command.h"

namespace orvan::commands {

Answer sign_pdf(AppState&, const Arguments&);
Answer preflight_certificate_signing(AppState&, const Arguments&);
Answer refresh_serbian_trust_list(AppState&, const Arguments&);
Answer load_signature_summaries(AppState&, const Arguments&);
Answer list_signature_widgets(AppState&, const Arguments&);
Answer validate_signatures(AppState&, const Arguments&);
Answer validate_signature(AppState&, const Arguments&);

}  // namespace orvan::commands
