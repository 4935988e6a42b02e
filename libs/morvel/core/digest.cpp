/*
 * Computes message digests with OpenSSL and translates between DigestAlgorithm, its names and its
 * object identifier. One table, indexed by the enumeration's value, feeds the lookups and supplies
 * the OpenSSL function. Both compute_digest and compute_sha1 end in the same helper, which hashes
 * a list of parts as one stream.
 */
#include "digest.h"

#include <openssl/evp.h>

#include <array>
#include <memory>
#include <stdexcept>

namespace morvel {

namespace {

struct Digest {
    std::string_view display;
    std::string_view debug;
    std::string_view oid;
    // A function to call, not its result, because the EVP_MD pointer is known only at run time and
    // the table is constexpr.
    const EVP_MD* (*function)();
};

// In the order of DigestAlgorithm.
constexpr std::array<Digest, 6> digests{{
    {"SHA-256", "Sha256", "2.16.840.1.101.3.4.2.1", EVP_sha256},
    {"SHA-384", "Sha384", "2.16.840.1.101.3.4.2.2", EVP_sha384},
    {"SHA-512", "Sha512", "2.16.840.1.101.3.4.2.3", EVP_sha512},
    {"SHA3-256", "Sha3_256", "2.16.840.1.101.3.4.2.8", EVP_sha3_256},
    {"SHA3-384", "Sha3_384", "2.16.840.1.101.3.4.2.9", EVP_sha3_384},
    {"SHA3-512", "Sha3_512", "2.16.840.1.101.3.4.2.10", EVP_sha3_512},
}};

const Digest& facts(DigestAlgorithm algorithm) {
    // The enumeration's value is the index, so a new algorithm needs its row at the same position;
    // a value past the table throws std::out_of_range.
    return digests.at(static_cast<std::size_t>(algorithm));
}

Bytes digest(const EVP_MD* function, std::initializer_list<ByteView> parts) {
    const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> context(EVP_MD_CTX_new(),
                                                                          EVP_MD_CTX_free);
    // Sized before hashing, because EVP_DigestFinal_ex writes the whole digest straight into this
    // buffer.
    Bytes result(static_cast<std::size_t>(EVP_MD_get_size(function)));
    // Each later step runs only while this holds, so a context that could not be allocated is
    // never used and one test at the end covers all steps.
    bool good = context && EVP_DigestInit_ex(context.get(), function, nullptr) == 1;
    for (const ByteView part : parts) {
        // Parts run on without separators: "ab" and "c" give the digest of "abc".
        good = good && EVP_DigestUpdate(context.get(), part.data(), part.size()) == 1;
    }
    good = good && EVP_DigestFinal_ex(context.get(), result.data(), nullptr) == 1;
    if (!good) throw std::runtime_error("digest computation failed");
    return result;
}

}  // namespace

std::string_view display_text(DigestAlgorithm algorithm) {
    return facts(algorithm).display;
}

std::string_view debug_text(DigestAlgorithm algorithm) {
    return facts(algorithm).debug;
}

std::string_view oid(DigestAlgorithm algorithm) {
    return facts(algorithm).oid;
}

std::optional<DigestAlgorithm> digest_algorithm_from_oid(std::string_view text) {
    for (std::size_t i = 0; i < digests.size(); ++i) {
        // Exact comparison of the dotted text; an algorithm outside the table, such as SHA-1,
        // gives nullopt.
        if (digests[i].oid == text) return static_cast<DigestAlgorithm>(i);
    }
    return std::nullopt;
}

const EVP_MD* evp_digest(DigestAlgorithm algorithm) {
    return facts(algorithm).function();
}

Bytes compute_digest(DigestAlgorithm algorithm, ByteView data) {
    return digest(facts(algorithm).function(), {data});
}

Bytes compute_digest(DigestAlgorithm algorithm, std::initializer_list<ByteView> parts) {
    return digest(facts(algorithm).function(), parts);
}

Bytes compute_sha1(ByteView data) {
    return digest(EVP_sha1(), {data});
}

Bytes compute_sha1(std::initializer_list<ByteView> parts) {
    return digest(EVP_sha1(), parts);
}

std::string compute_vri_key(ByteView contents) {
    // SHA-1 has 20 bytes, so the key is 40 uppercase hex digits. Padding in the contents changes
    // it, so pass the value untrimmed.
    return orvan::hex_upper(compute_sha1(contents));
}

}  // namespace morvel
