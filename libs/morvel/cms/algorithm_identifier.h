#pragma once

#include "../signer/signer.h"

namespace morvel {

// AlgorithmIdentifier elements. Throws CmsError for a pair that has none.
Bytes digest_algorithm_identifier(DigestAlgorithm digest);
Bytes signature_algorithm_identifier(SignatureAlgorithm signature, DigestAlgorithm digest);

}  // namespace morvel
