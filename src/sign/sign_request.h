#pragma once

#include <optional>
#include <string>

#include "morvel/core/secret_text.h"
#include "portal_signing/signing_choices.h"

namespace orvan::sign {

// What the person chose before signing.
struct SignRequest {
    std::string document_id;
    std::string certificate_id;
    portal_signing::SigningProfile profile = portal_signing::SigningProfile::Standard;
    portal_signing::AprLockMode apr_lock = portal_signing::AprLockMode::NotApplicable;
    std::optional<std::string> preflight_id;
    bool visible = false;
    std::optional<SignatureRect> rect;
    std::optional<std::string> reason, location, contact_info;
    std::optional<std::string> signer_name;  // shown in the box
    std::string output_path;
    std::string language = "en";  // of the box
    morvel::SecretText pin;
    bool timestamp = false;
    std::optional<std::string> tsa_url;
    bool embed_ltv = true;  // data for checking the signature in later years
};

}  // namespace orvan::sign
