#pragma once

#include <optional>
#include <string>

#include "morvel/tsp/tsa_client.h"

namespace orvan::trust {

// Where a signature's time-stamp is asked for: the person's choice, else the national authority's
// server for the certificates that belong to it. None when there is no choice.
std::optional<std::string> resolve_tsa_url(ByteView signer_certificate,
                                           const std::optional<std::string>& chosen);

// Speaks with the very server that a preflight has checked, and with no other to which it points.
morvel::TsaClient strict_tsa_client(const std::string& url);

}  // namespace orvan::trust
