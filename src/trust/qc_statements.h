#pragma once

#include "morvel/core/certificate.h"

namespace orvan::trust {

// What a certificate says about itself (ETSI EN 319 412-5 and 319 411-2). It counts only when the
// issuer may say so; see judge_qc_semantics().
struct QcSemantics {
    bool qc_compliance = false;      // it is a qualified one
    bool qc_sscd = false;            // its key is in a device that gives it to nobody
    bool for_signatures = false;     // not for seals of companies or for web sites
    bool qcp_n_qscd_policy = false;  // issued to a person by the rules for such devices
};

// Throws DerError: "malformed qcStatements extension".
QcSemantics evaluate_qc_semantics(const morvel::Certificate& certificate);

// Dotted identifiers; none without the extension. Throw DerError.
std::vector<std::string> read_policies(const morvel::Certificate& certificate);
std::vector<std::string> read_extended_key_usage(const morvel::Certificate& certificate);

}  // namespace orvan::trust
