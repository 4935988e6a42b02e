#pragma once

#include "config.h"

namespace morvel {

// Signs a PDF file: answers the file's own bytes, followed by one incremental update with the
// signature. What the file holds is never changed, so signatures that are there already stay good.
//
// Throws MorvelError; encrypted documents are refused. A time-stamp provider's failure is no error
// here: ask the provider afterwards (see build_cms_signed_data).
Bytes sign_document(const orvan::SharedBytes& file, const Signer& signer,
                    const SignerConfig& config);

}  // namespace morvel
