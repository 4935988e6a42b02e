#pragma once

#include "cert/certificate_store.h"
#include "pdf/engine.h"
#include "portal_signing/preflight.h"

namespace orvan::sign {

// What a preflight judges by. Throws AppError.
portal_signing::PreflightFacts gather_preflight_facts(
    pdf::Engine& engine, cert::CertificateStore& certificates,
    const portal_signing::PreflightRequest& request);

}  // namespace orvan::sign
