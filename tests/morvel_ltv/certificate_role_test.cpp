/*
 * Issues a real certificate for each row of a table and compares the outcome of the role check
 * with the row. One key and one request are made at the start; the loop then writes the
 * extensions, lets openssl sign, parses the DER file and turns the result, exception or none, into
 * a string. The files in the folder are overwritten in each round, so the steps must stay in this
 * order.
 */
#include "morvel/ltv/certificate_role.h"

#include <gtest/gtest.h>

#include "base/file.h"
#include "morvel/core/errors.h"
#include "support/openssl_tool.h"
#include "support/temp_folder.h"

namespace morvel {
namespace {

struct Case {
    // Lines for openssl's extension file; several extensions are separated by a line break.
    const char* extensions;
    CertificateRole role;
    const char* error;  // none when it passes
};

constexpr auto end_entity = CertificateRole::EndEntity;
constexpr auto intermediate = CertificateRole::IntermediateCa;

// An end entity passes without any keyUsage, an intermediate does not. DER:03:01:00 is a bit
// string without bits: the extension is present but permits nothing. DER:30:00 is an empty
// sequence, in which CA has its default, false. Key usages are reported in the order of their bits
// in the standard, not in the order written, as the row with cRLSign first shows.
constexpr Case cases[] = {
    {"", end_entity, nullptr},
    {"keyUsage=nonRepudiation", end_entity, nullptr},
    {"keyUsage=keyEncipherment,dataEncipherment", end_entity,
     "EndEntity certificate missing digitalSignature or contentCommitment key usage (has: "
     "keyEncipherment, dataEncipherment)"},
    {"keyUsage=DER:03:01:00", end_entity,
     "EndEntity certificate missing digitalSignature or contentCommitment key usage (has: (none))"},
    {"basicConstraints=CA:TRUE", end_entity, "EndEntity certificate has basicConstraints CA:TRUE"},
    {"basicConstraints=CA:TRUE,pathlen:0\nkeyUsage=keyCertSign", intermediate, nullptr},
    {"basicConstraints=DER:30:03:01:01:01\nkeyUsage=keyCertSign", intermediate, nullptr},
    {"basicConstraints=DER:30:00\nkeyUsage=keyCertSign", intermediate,
     "IntermediateCa certificate missing basicConstraints CA:TRUE"},
    {"basicConstraints=CA:TRUE", intermediate,
     "IntermediateCa certificate missing keyUsage extension"},
    {"basicConstraints=CA:TRUE\nkeyUsage=cRLSign,decipherOnly,keyAgreement", intermediate,
     "IntermediateCa certificate missing keyCertSign key usage (has: keyAgreement, cRLSign, "
     "decipherOnly)"},
    {"basicConstraints=DER:04:00", intermediate,
     "basicConstraints: expected SEQUENCE (0x30), got 0x04"},
};

TEST(CheckCertificateRole, FollowsTheExtensions) {
    const orvan::TempFolder folder;
    orvan::test::run_in(folder.path(),
                        "openssl genpkey -algorithm ed25519 -out key.pem && "
                        "openssl req -new -key key.pem -subj /CN=a -out a.csr");
    for (const Case& role_case : cases) {
        orvan::write_file(folder / "extensions",
                          orvan::to_bytes(std::string(role_case.extensions) + "\n"));
        orvan::test::run_in(folder.path(),
                            "openssl x509 -req -in a.csr -signkey key.pem -extfile extensions "
                            "-outform DER -out a.der");
        const Certificate certificate = Certificate::parse(orvan::read_file(folder / "a.der"));
        // Stays empty when the check throws nothing, which is what rows without an error expect.
        // Only LtvError is caught, so an exception of another kind fails the test instead of
        // passing for a refusal.
        std::string error;
        try {
            check_certificate_role(certificate, role_case.role);
        } catch (const LtvError& failure) {
            error = failure.what();
        }
        const std::string prefix = "X.509 extension validation error: ";
        // The common prefix is added here, so the table holds only what differs. The extensions
        // are printed because the rows have no names.
        EXPECT_EQ(error, role_case.error ? prefix + role_case.error : "") << role_case.extensions;
    }
}

}  // namespace
}  // namespace morvel
