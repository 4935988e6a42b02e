#pragma once

#include <span>

#include "morvel/core/certificate.h"
#include "xml_document.h"

namespace orvan::trust {

// Who of the signers has signed the whole document; null when nobody has. The signature must be a
// child of the root. What stands inside the signature itself is not covered: read nothing there.
const morvel::Certificate* find_signer(xmlDoc* document,
                                       std::span<const morvel::Certificate> signers);

}  // namespace orvan::trust
