#pragma once

#include <optional>
#include <string>

#include "base/bytes.h"

namespace orvan::sign {

// Where a signature's time-stamp is asked for: the person's choice, else the national authority's
// server for the certificates that belong to it. None when there is no choice.
std::optional<std::string> resolve_tsa_url(ByteView signer_certificate,
                                           const std::optional<std::string>& chosen);

}  // namespace orvan::sign
