#pragma once

#include <optional>
#include <string>
#include <vector>

#include "../core/certificate.h"

namespace morvel {

// The attributes of a SignerInfo, signed or unsigned.
class Attributes {
  public:
    Attributes() = default;
    explicit Attributes(ByteView element) : element_(element) {}

    // The first value of the first attribute of this type: a whole element.
    std::optional<ByteView> find(std::string_view oid) const;

    bool present() const { return !element_.empty(); }
    ByteView element() const { return element_; }  // as received, with its [0] or [1] tag

  private:
    ByteView element_;
};

struct ReceivedSigner {
    ByteView identifier;        // issuer and serial number, or [0] the subject's key identifier
    ByteView digest_algorithm;  // AlgorithmIdentifier elements
    ByteView signature_algorithm;
    ByteView signature;
    Attributes signed_attributes, unsigned_attributes;

    std::string digest_oid() const;
    std::string signature_oid() const;
};

// A CMS SignedData taken apart. Only the first signer counts, as in every PDF signature.
class ReceivedCms {
  public:
    // How failures are worded for the signature itself and for the two kinds of time-stamps.
    struct Wording {
        const char* content_info = "failed to parse CMS ContentInfo: ";
        const char* prefix = "";
        const char* no_signer = "no signer infos in SignedData";
    };

    // Reads DER and BER; bytes behind the element do not matter. Throws VerifyError.
    ReceivedCms(ByteView contents, const Wording& wording);
    ReceivedCms(const ReceivedCms&) = delete;
    ReceivedCms& operator=(const ReceivedCms&) = delete;

    const ReceivedSigner& signer() const { return signer_; }
    std::size_t signer_count() const { return signer_count_; }
    const std::vector<Certificate>& certificates() const { return certificates_; }
    ByteView revocation_lists() const { return revocation_lists_; }  // elements, one after another
    const std::string& content_type() const { return content_type_; }
    std::optional<ByteView> content() const { return content_; }  // none in a detached signature

    // The embedded certificate that the signer's identifier names.
    std::optional<Certificate> find_signer_certificate() const;

    // Throws TrustError or VerifyError unless the key signed the signed attributes.
    void verify_signer_info_signature(const Certificate& certificate) const;

  private:
    void read_signed_data(ByteView fields);
    void read_certificates(ByteView list);

    Bytes der_;  // everything else points into it
    std::string content_type_;
    std::optional<ByteView> content_;
    std::vector<Certificate> certificates_;
    ByteView revocation_lists_;
    ReceivedSigner signer_;
    std::size_t signer_count_ = 0;
};

}  // namespace morvel
