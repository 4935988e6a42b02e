#pragma once

#include "portal_signing/preflight.h"
#include "sign/sign_request.h"

namespace orvan::commands {

// Take the PIN out of the value. Throws ValueError.
sign::SignRequest read_sign_request(nlohmann::json& value);

portal_signing::PreflightRequest read_preflight_request(const nlohmann::json& value);

}  // namespace orvan::commands
