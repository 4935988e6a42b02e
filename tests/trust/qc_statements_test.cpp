/*
 * Makes one self-signed certificate for each row of a table with the openssl tool and compares
 * what the trust code says of it with the row's verdict. A row gives the raw DER of the
 * qcStatements and certificatePolicies extensions; the loop passes it on as hex, reads the
 * certificate back and judges it. Verdicts are texts, so that a judgement and a decoding error fit
 * in one column.
 */
#include "trust/qc_statements.h"

#include <gtest/gtest.h>

#include "base/file.h"
#include "support/openssl_tool.h"
#include "support/temp_folder.h"
#include "trust/qualifications.h"

namespace orvan::trust {
namespace {

using morvel::der_oid;
using morvel::der_sequence;

// Serves for policies too, as both are a sequence that starts with an OID.
Bytes statement(std::string_view id, const Bytes& value = {}) {
    return der_sequence({der_oid(id), value});
}

TEST(QcSemantics, EveryClaimHasToBeThere) {
    const Bytes compliance = statement("0.4.0.1862.1.1"), device = statement("0.4.0.1862.1.4");
    const auto type = [](std::string_view id) {
        return statement("0.4.0.1862.1.6", der_sequence({der_oid(id)}));
    };
    const Bytes signature = type("0.4.0.1862.1.6.1"), seal = type("0.4.0.1862.1.6.2");
    const Bytes policy = der_sequence({statement("0.4.0.194112.1.2")});
    const Bytes without_device = der_sequence({statement("0.4.0.194112.1.0")});
    // Each row after the first changes or leaves out something that the first one has, so that no
    // claim can be dropped from the check unnoticed.
    const struct {
        const char* name;
        Bytes statements, policies;
        std::string verdict;
    } cases[] = {
        {"all", der_sequence({compliance, device, signature}), policy, "qualified"},
        {"a seal", der_sequence({compliance, device, seal}), policy, "not qualified"},
        {"no device", der_sequence({compliance, signature}), policy, "not qualified"},
        {"another policy", der_sequence({compliance, device, signature}), without_device,
         "not qualified"},
        {"no policy", der_sequence({compliance, device, signature}), {}, "not qualified"},
        {"nothing", {}, {}, "not qualified"},
        {"damaged statements", {0x30, 2, 5, 0}, policy, "malformed qcStatements extension"},
        {"damaged policies", {}, {0x30, 2, 5, 0}, "malformed certificatePolicies extension"},
    };
    const TempFolder folder;
    for (const auto& [name, statements, policies, verdict] : cases) {
        std::string extensions;
        // An empty value leaves the extension out altogether, instead of adding one without
        // content.
        if (!statements.empty()) {
            extensions += " -addext 1.3.6.1.5.5.7.1.3=DER:" + hex_lower(statements);
        }
        if (!policies.empty()) extensions += " -addext 2.5.29.32=DER:" + hex_lower(policies);
        // Without -nodes openssl would ask for a passphrase. Each round overwrites key and pem.
        test::run_in(folder.path(),
                     "openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes "
                     "-keyout key -out pem -subj /CN=Ana" +
                         extensions);
        const auto certificate = morvel::Certificate::parse_file(read_file(folder / "pem")).at(0);
        std::string found;
        // An error from either call takes the place of the verdict.
        try {
            evaluate_qc_semantics(certificate);
            // Fail and Indeterminate both count as "not qualified" here.
            found = judge_qc_semantics(certificate) == CheckStatus::Pass ? "qualified"
                                                                         : "not qualified";
        } catch (const morvel::DerError& error) {
            found = error.what();
        }
        EXPECT_EQ(found, verdict) << name;
    }
}

}  // namespace
}  // namespace orvan::trust
