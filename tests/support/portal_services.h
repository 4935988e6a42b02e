#pragma once

#include "build_paths.h"
#include "morvel_ltv/test_authority.h"
#include "timestamp_authority.h"
#include "trust_list_server.h"

namespace orvan::test {

// All that a portal signature needs of others, on the loopback interface: an authority that has
// issued a qualified certificate to "signer" and one without such claims to "other", a time-stamp
// service, and the trusted list that names both.
class PortalServices {
  public:
    PortalServices() {
        // What EN 319 412-5 and 319 411-2 have such certificates say.
        authority.run(R"(
set -e
statement='certificatePolicies=0.4.0.194112.1.2\n1.3.6.1.5.5.7.1.3=ASN1:SEQUENCE:claims'
sed "s/^\[signer\]/[signer]\n$statement/" ca.cnf > qualified.cnf
cat ")" ORVAN_FIXTURES R"(/qualified_claims.cnf" >> qualified.cnf
openssl x509 -req -in signer.csr -CA ca.pem -CAkey ca.key -set_serial 4096 -days 365 \
    -extfile qualified.cnf -extensions signer -out signer.pem
cat signer.key signer.pem > signer.both
)");
        list.list = list.sign(list_text());
    }

    // As the list is before it is signed.
    std::string list_text() const {
        const std::string identity = "<ServiceDigitalIdentity><DigitalId><X509Certificate>" +
                                     base64_of(folder_ / "authority.pem") +
                                     "</X509Certificate></DigitalId></ServiceDigitalIdentity>";
        const std::string name =
            "<ServiceName><Name xml:lang=\"en\">Time-stamps</Name>"
            "</ServiceName>";
        std::string text = replaced(trust_list_text, "2026-07-01", "9999-01-01");
        text = replaced(text, "AQID\nBA==", base64_of(authority.folder() / "ca.pem"));
        return replaced(text, name, name + identity);
    }

    // Where the time-stamp service keeps its files.
    const std::filesystem::path& folder() const { return folder_.path(); }

  private:
    static std::string base64_of(const std::filesystem::path& pem) {
        return base64_encode(morvel::Certificate::parse_file(read_file(pem)).front().der());
    }

    TempFolder folder_;

  public:
    morvel::TestAuthority authority;
    TrustListServer list{folder_.path()};
    TimestampAuthority timestamps{folder_.path()};
};

}  // namespace orvan::test
