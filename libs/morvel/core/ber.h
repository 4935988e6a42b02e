#pragma once

#include "der.h"

namespace morvel {

// The first element of the input with definite lengths throughout and octet strings in one piece.
// Many signers write CMS with indefinite lengths; the readers here know DER only. Parts that have
// this form already stay byte for byte as they are. Throws DerError.
Bytes der_from_ber(ByteView input);

}  // namespace morvel
