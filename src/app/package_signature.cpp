/*
 * Checks a package against a signature from a separate file, using OpenSSL. The constructor reads
 * both texts line by line, compares their key ids and checks the signature that binds the first
 * signature to the comment; it throws if anything does not fit. covers() then checks a package
 * with the key and signature stored by the constructor.
 */
#include "package_signature.h"

#include <openssl/evp.h>

#include <algorithm>
#include <memory>
#include <new>
#include <stdexcept>

namespace orvan::app {

namespace {

// The id stands between algorithm and value in both records and tells which key was used.
constexpr std::size_t key_id_size = 8;

struct KeyRelease {
    void operator()(EVP_PKEY* key) const { EVP_PKEY_free(key); }
};
struct ContextRelease {
    void operator()(EVP_MD_CTX* context) const { EVP_MD_CTX_free(context); }
};

// Ed25519 has no separate digest to choose, hence the null arguments, and takes the whole message
// in one call. Just 1 means success; 0 and negative results both count as not signed.
bool is_signed(ByteView message, ByteView signature, ByteView public_key) {
    const std::unique_ptr<EVP_PKEY, KeyRelease> key(EVP_PKEY_new_raw_public_key(
        EVP_PKEY_ED25519, nullptr, public_key.data(), public_key.size()));
    const std::unique_ptr<EVP_MD_CTX, ContextRelease> context(EVP_MD_CTX_new());
    if (!key || !context) throw std::bad_alloc();
    return EVP_DigestVerifyInit(context.get(), nullptr, nullptr, nullptr, key.get()) == 1 &&
           EVP_DigestVerify(context.get(), signature.data(), signature.size(), message.data(),
                            message.size()) == 1;
}

// Cuts the first line off the text and returns it without its break. On a last line without a
// break, min() keeps the cut within the text; an empty text gives an empty line.
std::string_view take_line(std::string_view& text) {
    const std::string_view line = text.substr(0, text.find('\n'));
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    return line;
}

// A line of algorithm, key id and value, all of known length.
Bytes take_record(std::string_view& text, std::string_view algorithm, std::size_t value_size) {
    Bytes record = base64_decode(take_line(text));
    // A key record has 2 + 8 + 32 = 42 bytes, a signature record 2 + 8 + 64 = 74.
    if (record.size() != algorithm.size() + key_id_size + value_size ||
        !as_text(record).starts_with(algorithm)) {
        throw std::invalid_argument("not a key or signature of the expected kind");
    }
    record.erase(record.begin(), record.begin() + static_cast<std::ptrdiff_t>(algorithm.size()));
    return record;
}

}  // namespace

PackageSignature::PackageSignature(std::string_view key_file, std::string_view signature_file,
                                   std::string_view comment) {
    take_line(key_file);  // both begin with a comment that nobody has signed
    take_line(signature_file);
    const Bytes key = take_record(key_file, "Ed", key_.size());
    // "Ed" here would be the older kind, without the digest.
    const Bytes signature = take_record(signature_file, "ED", signature_.size());
    // Both records begin with the key id now. Equal ids prove nothing yet; that is left to the
    // check below.
    if (!std::equal(key.begin(), key.begin() + key_id_size, signature.begin())) {
        throw std::invalid_argument("signed with another key");
    }
    std::copy(key.begin() + key_id_size, key.end(), key_.begin());
    std::copy(signature.begin() + key_id_size, signature.end(), signature_.begin());

    // The caller's comment is checked instead of this line, so a file signed with a different one
    // is refused.
    take_line(signature_file);  // the comment, which is known
    Bytes signed_together(signature_.begin(), signature_.end());
    append(signed_together, comment);
    if (!is_signed(signed_together, base64_decode(take_line(signature_file)), key_)) {
        throw std::invalid_argument("signed with another comment");
    }
}

bool PackageSignature::covers(ByteView package) const {
    std::array<std::uint8_t, 64> digest{};
    if (EVP_Q_digest(nullptr, "BLAKE2B-512", nullptr, package.data(), package.size(), digest.data(),
                     nullptr) != 1) {
        throw std::runtime_error("no BLAKE2b-512 in this OpenSSL");
    }
    // The signature was made over the digest, so the digest is the message here.
    return is_signed(digest, signature_, key_);
}

}  // namespace orvan::app
