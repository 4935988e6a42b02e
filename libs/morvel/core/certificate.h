#pragma once

#include <openssl/x509.h>

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "der.h"

namespace morvel {

// One X.509 certificate. Cheap to copy: copies share the decoded form. Everything that is compared
// or verified is compared as the bytes that were received, never encoded anew.
class Certificate {
  public:
    static Certificate parse(ByteView der);  // throws DerError
    // Every certificate of a PEM text, or the one of a DER file.
    static std::vector<Certificate> parse_file(ByteView pem_or_der);

    const Bytes& der() const;
    ByteView tbs() const;                  // the signed part, as received
    ByteView signature_algorithm() const;  // the AlgorithmIdentifier element
    ByteView signature_value() const;      // without the unused-bits octet
    ByteView subject() const;              // the Name element; equal only when byte for byte equal
    ByteView issuer() const;
    ByteView serial() const;           // content octets of the INTEGER, leading zeros included
    ByteView public_key_info() const;  // the SubjectPublicKeyInfo element
    UtcTime not_before() const;
    UtcTime not_after() const;

    std::string subject_text() const;  // RFC 4514, letters beyond ASCII as they are
    std::string issuer_text() const;
    std::optional<std::string> common_name() const;
    std::optional<std::string> issuer_common_name() const;

    // The content of an extension's OCTET STRING by dotted OID.
    std::optional<ByteView> extension(std::string_view oid) const;

    X509* x509() const;            // borrowed
    EVP_PKEY* public_key() const;  // borrowed; null for a key that OpenSSL cannot read

    bool self_issued() const;
    bool operator==(const Certificate& other) const { return der() == other.der(); }

  private:
    struct Decoded;
    explicit Certificate(std::shared_ptr<const Decoded> decoded) : decoded_(std::move(decoded)) {}
    std::shared_ptr<const Decoded> decoded_;
};

}  // namespace morvel
