/*
 * Serves a signed XML trusted list and its SHA-256 digest over HTTP, and points the program at
 * them through environment variables. The constructor makes the keys, sets the variables and signs
 * the template. The handler reads the list and the digest when a request comes in, so a test can
 * change either between requests. Signing and hashing run command-line tools on files in the given
 * folder, which must therefore exist as long as the server is in use.
 */
#pragma once

#include <cstdlib>
#include <filesystem>
#include <optional>
#include <stdexcept>
#include <string>

#include "base/file.h"
#include "http_server.h"
#include "key_files.h"

namespace orvan::test {

// Two services, one of them withdrawn for a year and granted again.
inline constexpr const char* trust_list_text = R"(<?xml version="1.0" encoding="UTF-8"?>
<TrustServiceStatusList xmlns="http://uri.etsi.org/02231/v2#" Id="list">
<SchemeInformation>
<TSLSequenceNumber>17</TSLSequenceNumber>
<ListIssueDateTime>2026-01-01T00:00:00Z</ListIssueDateTime>
<NextUpdate><dateTime>2026-07-01T00:00:00Z</dateTime></NextUpdate>
</SchemeInformation>
<TrustServiceProviderList><TrustServiceProvider><TSPServices>
<TSPService><ServiceInformation>
<ServiceTypeIdentifier>http://uri.etsi.org/TrstSvc/Svctype/CA/QC</ServiceTypeIdentifier>
<ServiceName><Name xml:lang="en">Certificates</Name></ServiceName>
<ServiceDigitalIdentity><DigitalId><X509Certificate>
AQID
BA==
</X509Certificate></DigitalId></ServiceDigitalIdentity>
<ServiceStatus>http://uri.etsi.org/TrstSvc/TrustedList/Svcstatus/granted</ServiceStatus>
<StatusStartingTime>2025-01-01T00:00:00Z</StatusStartingTime>
</ServiceInformation><ServiceHistory>
<ServiceHistoryInstance>
<ServiceTypeIdentifier>http://uri.etsi.org/TrstSvc/Svctype/CA/QC</ServiceTypeIdentifier>
<ServiceStatus>http://uri.etsi.org/TrstSvc/TrustedList/Svcstatus/withdrawn</ServiceStatus>
<StatusStartingTime>2024-01-01T00:00:00Z</StatusStartingTime>
</ServiceHistoryInstance>
<ServiceHistoryInstance>
<ServiceTypeIdentifier>http://uri.etsi.org/TrstSvc/Svctype/CA/QC</ServiceTypeIdentifier>
<ServiceStatus>http://uri.etsi.org/TrstSvc/TrustedList/Svcstatus/granted</ServiceStatus>
<StatusStartingTime>2020-01-01T00:00:00Z</StatusStartingTime>
</ServiceHistoryInstance>
</ServiceHistory></TSPService>
<TSPService><ServiceInformation>
<ServiceTypeIdentifier>http://uri.etsi.org/TrstSvc/Svctype/TSA/QTST</ServiceTypeIdentifier>
<ServiceName><Name xml:lang="en">Time-stamps</Name></ServiceName>
<ServiceStatus>http://uri.etsi.org/TrstSvc/TrustedList/Svcstatus/granted</ServiceStatus>
<StatusStartingTime>2023-01-01T00:00:00Z</StatusStartingTime>
</ServiceInformation></TSPService>
</TSPServices></TrustServiceProvider></TrustServiceProviderList>
</TrustServiceStatusList>
)";

// What such lists carry: the whole document and the signature's own properties are signed.
inline constexpr const char* trust_list_signature =
    R"(<Signature xmlns="http://www.w3.org/2000/09/xmldsig#"><SignedInfo>
<CanonicalizationMethod Algorithm="http://www.w3.org/2001/10/xml-exc-c14n#"/>
<SignatureMethod Algorithm="http://www.w3.org/2001/04/xmldsig-more#ecdsa-sha256"/>
<Reference URI="#list"><Transforms>
<Transform Algorithm="http://www.w3.org/2000/09/xmldsig#enveloped-signature"/>
<Transform Algorithm="http://www.w3.org/2001/10/xml-exc-c14n#"/>
</Transforms><DigestMethod Algorithm="http://www.w3.org/2001/04/xmlenc#sha256"/><DigestValue/>
</Reference>
<Reference URI="#properties"><Transforms>
<Transform Algorithm="http://www.w3.org/2001/10/xml-exc-c14n#"/>
</Transforms><DigestMethod Algorithm="http://www.w3.org/2001/04/xmlenc#sha256"/><DigestValue/>
</Reference></SignedInfo><SignatureValue/>
<KeyInfo><X509Data><X509Certificate/></X509Data></KeyInfo>
<Object><SignedProperties xmlns="http://uri.etsi.org/01903/v1.3.2#" Id="properties"/></Object>
</Signature>)";

// Changes only the first occurrence, in a copy of the text. It throws when there is none, so a
// test whose template has changed stops here and does not go on with an unaltered list.
inline std::string replaced(std::string text, const std::string& old, const std::string& now) {
    const std::size_t at = text.find(old);
    if (at == std::string::npos) throw std::logic_error("not in the text: " + old);
    return text.replace(at, old.size(), now);
}

// A trusted list on a server of its own, with the settings that make the program use it.
class TrustListServer {
  public:
    explicit TrustListServer(const std::filesystem::path& folder)
        : folder_(folder), server_([this](const ServedRequest& request) {
              // Paths other than /list.xml get the digest.
              if (request.path == "/list.xml") return ServedReply{.body = to_bytes(list)};
              // The argument of value_or is worked out first, so the list is hashed even when a
              // test has set a digest of its own.
              return ServedReply{.body = digest.value_or(digest_of(list))};
          }) {
        // Both certificates come from the same authority.pem, which the first call creates and the
        // second reuses. Only "signer" is named to the program below; "stranger" is there to be
        // passed to sign().
        make_key_file(folder, "signer");
        make_key_file(folder, "stranger");
        ::setenv("ORVANPDF_TRUST_LIST_URL", server_.url("/list.xml").c_str(), 1);
        ::setenv("ORVANPDF_TRUST_LIST_SIGNER", (folder / "signer.pem").c_str(), 1);
        // Has to follow make_key_file, since signing reads signer.key and signer.pem.
        list = sign(trust_list_text);
    }
    // The variables belong to the whole process, so two of these servers at once would overwrite
    // each other's settings, and the first to go would remove them for both.
    ~TrustListServer() {
        ::unsetenv("ORVANPDF_TRUST_LIST_URL");
        ::unsetenv("ORVANPDF_TRUST_LIST_SIGNER");
    }

    // Inserts the signature template just before the closing tag of the list and lets xmlsec1 fill
    // in its empty digest, signature value and certificate elements. Text without that closing tag
    // makes replaced() throw.
    std::string sign(const std::string& text, const std::string& signer = "signer",
                     const std::string& signature = trust_list_signature) const {
        const std::string end = "</TrustServiceStatusList>";
        write_file(folder_ / "unsigned.xml", as_bytes(replaced(text, end, signature + end)));
        // The key option pairs the private key with its certificate, which ends up in KeyInfo.
        // Without a DTD, xmlsec1 has to be told that Id is an ID attribute on these two elements;
        // otherwise the references "#list" and "#properties" would find nothing.
        run_in(folder_, "xmlsec1 --sign --privkey-pem " + signer + ".key," + signer +
                            ".pem --id-attr:Id TrustServiceStatusList"
                            " --id-attr:Id SignedProperties --output signed.xml unsigned.xml");
        return std::string(as_text(read_file(folder_ / "signed.xml")));
    }
    int request_count() const { return server_.request_count(); }

    std::string list;             // what is served
    std::optional<Bytes> digest;  // none: the right one

  private:
    // Gives the 32 raw bytes of the hash, not hexadecimal text, computed over exactly the bytes
    // that are served.
    Bytes digest_of(const std::string& text) const {
        write_file(folder_ / "served.xml", as_bytes(text));
        run_in(folder_, "openssl dgst -sha256 -binary -out served.sha2 served.xml");
        return read_file(folder_ / "served.sha2");
    }

    std::filesystem::path folder_;
    // Declared last, so it is built after the list, the digest and the folder that its handler
    // reads, and destroyed before them.
    HttpServer server_;
};

}  // namespace orvan::test
