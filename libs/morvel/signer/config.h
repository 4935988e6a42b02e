#pragma once

#include <chrono>
#include <optional>
#include <string>
#include <vector>

#include "../appearance/visible_appearance.h"
#include "../core/der.h"
#include "pdfobj/value.h"
#include "signer.h"

namespace morvel {

// What an organisation lets its signatures be made with.
struct AlgorithmRegistry {
    std::vector<DigestAlgorithm> allowed_digests;
    std::vector<SignatureAlgorithm> allowed_signatures;
    bool enforce = false;
};

// The options of one signature. Texts are UTF-8.
struct SignerConfig {
    std::string field_name = "Signature1";
    // An empty signature field of this name, a widget of the page below: it is signed, and no new
    // one comes.
    std::optional<orvan::pdfobj::ObjectId> asked_field;
    std::optional<std::string> reason, location, contact_info;
    std::optional<AlgorithmRegistry> algorithm_registry;
    std::optional<VisibleAppearance> appearance;  // none: an invisible signature
    std::size_t content_size = 8192;              // bytes reserved for the CMS
    std::uint32_t page_index = 0;                 // of the page that gets the widget
    std::optional<UtcTime> stated_time;           // written as /M; PAdES asks for it
    std::optional<UtcTime> signing_time;          // see CmsOptions, with the two switches below
    bool unsigned_signing_time = false;
    bool pkcs7_detached = false;
    bool lock_field = false;  // all fields become read-only once the document is signed
    TimestampProvider timestamp_provider;  // reserves another 8192 bytes
    // The date that an appearance renderer may show.
    UtcTime shown_time = std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now());
};

}  // namespace morvel
