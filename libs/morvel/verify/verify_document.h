#pragma once

#include "signature_verification.h"

namespace morvel {

struct VerificationReport {
    std::vector<SignatureVerification> signatures;  // in the order in which they were applied
    std::string summary;                            // one line over all of them
    std::size_t valid_count = 0;                    // sound and trusted
};

// Checks every signature of a file and what was changed after each. Throws VerifyError when the
// file cannot be read or holds no signature.
VerificationReport verify_pdf_signatures(
    const VerifyOptions& options, const orvan::SharedBytes& pdf,
    const std::optional<orvan::pdfobj::Password>& password = {});

// The same for whoever has read the fields already: that takes most of the time in a large file.
VerificationReport verify_pdf_signatures(const VerifyOptions& options,
                                         const orvan::SharedBytes& pdf, SignatureFields fields,
                                         const std::optional<orvan::pdfobj::Password>& password);

}  // namespace morvel
