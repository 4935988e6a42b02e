#pragma once

#include <optional>

#include "../core/der.h"
#include "../signer/signer.h"

namespace morvel {

struct CmsOptions {
    const Signer& signer;
    TimestampProvider timestamp_provider = {};
    std::optional<UtcTime> signing_time = {};
    // In the unsigned attributes instead of the signed ones. RFC 5652 forbids that, and openssl
    // refuses such a signature: only for a receiver that asks for it.
    bool unsigned_signing_time = false;
    bool pkcs7_detached = false;  // the older profile instead of PAdES
};

// The value of a signature's /Contents: a CMS SignedData over a digest made with the signer's
// algorithm. The PAdES profile binds the signer's certificate and never states a signing time; the
// older one does the reverse.
//
// When the time-stamp provider fails, the signature comes without a time-stamp: whoever asked for
// one has to look at the provider afterwards. Throws CmsError for everything else.
Bytes build_cms_signed_data(const CmsOptions& options, ByteView document_digest);

}  // namespace morvel
