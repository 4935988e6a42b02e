/*
 * Issues a certificate with openssl, then makes one revocation list for each case and checks what
 * judge_kept_answers concludes from it. The cases vary the list's time of issue, its extensions,
 * its issuer and whether the certificate is revoked. Signing time and present are fixed, so the
 * expected results do not depend on the clock.
 */
#include "trust/kept_revocation.h"

#include <gtest/gtest.h>

#include "base/file.h"
#include "support/openssl_tool.h"
#include "support/temp_folder.h"

namespace orvan::trust {
namespace {

using namespace std::chrono_literals;
using morvel::RevocationStatus;

// Midnight UTC at the start of the date.
constexpr morvel::UtcTime at(std::chrono::year_month_day date) {
    return std::chrono::sys_days(date);
}

// Signed at noon on the first of March 2025 with a certificate that ended with that year.
constexpr morvel::UtcTime signing_time = at(2025y / 3 / 1) + 12h;
// Later than the certificate's end, but earlier than the list issued in 2027, which counts as one
// from the future.
constexpr morvel::UtcTime today = at(2026y / 6 / 1);

// The script leaves one certificate in index.txt, valid from 1 January 2024 to 1 January 2026.
// "stranger" has the same subject name as "ca" but another key, so only the signature tells their
// lists apart.
TEST(KeptRevocation, CountsOnlyWhereItProvesTheStateAtThatTime) {
    const TempFolder folder;
    test::run_in(folder.path(), R"(
set -e
cat > ca.cnf << END
[ca]
default_ca=own
[own]
database=index.txt
crlnumber=number
default_md=sha256
new_certs_dir=.
rand_serial=yes
policy=any
[any]
commonName=supplied
[ana]
crlDistributionPoints=URI:http://a/1
[plain]
[here]
issuingDistributionPoint=critical,@here_point
[here_point]
fullname=URI:http://a/1
[elsewhere]
issuingDistributionPoint=critical,@elsewhere_point
[elsewhere_point]
fullname=URI:http://a/2
[authorities]
issuingDistributionPoint=critical,@authorities_point
[authorities_point]
onlyCA=TRUE
[changes]
2.5.29.27=critical,DER:020101
END
touch index.txt
echo 01 > number
for name in ca stranger; do
    openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -keyout $name.key \
        -out $name.pem -subj /CN=Authority -addext keyUsage=critical,keyCertSign,cRLSign
done
openssl req -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -keyout ana.key -out ana.csr \
    -subj /CN=Ana
openssl ca -batch -config ca.cnf -cert ca.pem -keyfile ca.key -in ana.csr -out ana.pem -notext \
    -startdate 20240101000000Z -enddate 20260101000000Z -extensions ana
)");
    const auto certificate = [&](const char* name) {
        return morvel::Certificate::parse_file(read_file(folder / name)).at(0);
    };
    // Fields left out mean a plain list from the right authority, no revocation, and Unknown as
    // the result. Times are YYMMDDHHMMSSZ: 250301130000Z is 13:00 on 1 March 2025, an hour after
    // signing. A list from 11:50, ten minutes before signing, still counts, while one from 08:00
    // does not. A revocation at 11:00 gives Revoked; one on 15 March leaves the signature Valid.
    const struct {
        const char* name;
        std::string issued, extensions = "plain", issuer = "ca", revoked = {};
        RevocationStatus::Kind expected = RevocationStatus::Kind::Unknown;
    } cases[] = {
        {.name = "soon after",
         .issued = "250301130000Z",
         .expected = RevocationStatus::Kind::Valid},
        {.name = "months after",
         .issued = "251201000000Z",
         .expected = RevocationStatus::Kind::Valid},
        {.name = "while it was being prepared",
         .issued = "250301115000Z",
         .expected = RevocationStatus::Kind::Valid},
        {.name = "in the morning, before a theft perhaps", .issued = "250301080000Z"},
        {.name = "after the certificate's end", .issued = "260102000000Z"},
        {.name = "in the future", .issued = "270101000000Z"},
        {.name = "by another of that name", .issued = "250301130000Z", .issuer = "stranger"},
        {.name = "the certificate's own list",
         .issued = "250301130000Z",
         .extensions = "here",
         .expected = RevocationStatus::Kind::Valid},
        {.name = "a list of others", .issued = "250301130000Z", .extensions = "elsewhere"},
        {.name = "a list of authorities", .issued = "250301130000Z", .extensions = "authorities"},
        {.name = "only the latest changes", .issued = "250301130000Z", .extensions = "changes"},
        {.name = "revoked before",
         .issued = "250301130000Z",
         .revoked = "250301110000Z",
         .expected = RevocationStatus::Kind::Revoked},
        {.name = "revoked afterwards",
         .issued = "250401000000Z",
         .revoked = "250315000000Z",
         .expected = RevocationStatus::Kind::Valid},
    };
    // The names are bound by position, so they must keep the order of the struct's fields.
    for (const auto& [name, issued, extensions, issuer, revoked, expected] : cases) {
        // For a revoked case, awk marks the index row with R and puts the time in its third
        // column; the tab as output separator keeps the row readable for openssl. The last command
        // restores the index, so that a revocation does not carry over into the next case.
        test::run_in(
            folder.path(),
            "cp index.txt good.txt; revoked='" + revoked +
                "'; [ -z \"$revoked\" ] || awk -F'\\t' -v OFS='\\t' -v time=$revoked "
                "'{$1=\"R\"; $3=time; print}' good.txt > index.txt\n"
                "openssl ca -config ca.cnf -gencrl -cert " +
                issuer + ".pem -keyfile " + issuer + ".key -crlexts " + extensions +
                " -crl_lastupdate " + issued +
                " -crl_nextupdate 300101000000Z | openssl crl -outform DER -out crl.der && "
                "cp good.txt index.txt");
        morvel::DssData kept;
        // The two-byte entry in front is no revocation list, so Valid and Revoked also require
        // that it is passed over and the real list behind it found.
        kept.crls = {{0x30, 0}, read_file(folder / "crl.der")};
        EXPECT_EQ(judge_kept_answers(kept, certificate("ana.pem"), certificate("ca.pem"),
                                     signing_time, signing_time, today)
                      .kind,
                  expected)
            << name;
    }
}

}  // namespace
}  // namespace orvan::trust
