#pragma once

#include <openssl/bio.h>
#include <openssl/bn.h>
#include <openssl/evp.h>

#include <memory>
#include <string>

namespace morvel {

template <auto release>
struct Release {
    void operator()(auto* handle) const { release(handle); }
};

using BioPtr = std::unique_ptr<BIO, Release<BIO_free_all>>;
using BignumPtr = std::unique_ptr<BIGNUM, Release<BN_clear_free>>;
using BignumContextPtr = std::unique_ptr<BN_CTX, Release<BN_CTX_free>>;
using KeyPtr = std::unique_ptr<EVP_PKEY, Release<EVP_PKEY_free>>;
using KeyContextPtr = std::unique_ptr<EVP_PKEY_CTX, Release<EVP_PKEY_CTX_free>>;

// The reason of the latest failure in OpenSSL's words; empties the thread's error queue.
std::string take_openssl_error();

}  // namespace morvel
