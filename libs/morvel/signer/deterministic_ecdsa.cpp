// OpenSSL takes a nonce of the caller's own only through its older interface.
#define OPENSSL_SUPPRESS_DEPRECATED

#include "deterministic_ecdsa.h"

#include <openssl/ec.h>
#include <openssl/hmac.h>

#include <algorithm>
#include <array>

#include "../core/errors.h"
#include "../core/openssl.h"

namespace morvel {

namespace {

using PointPtr = std::unique_ptr<EC_POINT, Release<EC_POINT_clear_free>>;
using EcdsaSignaturePtr = std::unique_ptr<ECDSA_SIG, Release<ECDSA_SIG_free>>;

[[noreturn]] void fail() {
    take_openssl_error();
    throw CryptoError(CryptoError::Kind::SigningFailed, "signature error");
}

void require(bool good) {
    if (!good) fail();
}

// Octets that depend on the private key, wiped when they go.
class SecretOctets {
  public:
    explicit SecretOctets(std::size_t size, std::uint8_t fill = 0) : size_(size) {
        octets_.fill(fill);
    }
    SecretOctets(const SecretOctets&) = delete;
    SecretOctets& operator=(const SecretOctets&) = delete;
    ~SecretOctets() { OPENSSL_cleanse(octets_.data(), octets_.size()); }

    std::uint8_t* data() { return octets_.data(); }
    std::size_t size() const { return size_; }
    operator ByteView() const { return {octets_.data(), size_}; }

    void append(ByteView more) {
        std::copy(more.begin(), more.end(), octets_.begin() + static_cast<std::ptrdiff_t>(size_));
        size_ += more.size();
    }

  private:
    std::array<std::uint8_t, 48 * 3 + 1> octets_;  // room for the longest input of the generator
    std::size_t size_;
};

// The generator of RFC 6979, section 3.2. The digest is as long as the curve's order, so that each
// round gives one whole candidate.
class NonceGenerator {
  public:
    NonceGenerator(const EVP_MD* function, ByteView private_key, ByteView message)
        : function_(function), key_(private_key.size(), 0x00), value_(private_key.size(), 0x01) {
        update(0x00, private_key, message);
        update(0x01, private_key, message);
    }

    void next(BIGNUM* candidate) {
        if (started_) update(0x00, {}, {});
        started_ = true;
        hmac(value_, value_);
        require(BN_bin2bn(value_.data(), static_cast<int>(value_.size()), candidate));
    }

  private:
    void update(std::uint8_t separator, ByteView private_key, ByteView message) {
        SecretOctets input(0);
        input.append(value_);
        input.append({&separator, 1});
        input.append(private_key);
        input.append(message);
        hmac(input, key_);
        hmac(value_, value_);
    }

    void hmac(ByteView input, SecretOctets& out) {
        require(HMAC(function_, key_.data(), static_cast<int>(key_.size()), input.data(),
                     input.size(), out.data(), nullptr));
    }

    const EVP_MD* function_;
    SecretOctets key_;
    SecretOctets value_;
    bool started_ = false;
};

// The leftmost octets of a long digest; a short one with zeros before it.
Bytes fitted(ByteView digest, std::size_t size) {
    if (digest.size() < size / 2) fail();
    if (digest.size() >= size) return {digest.begin(), digest.begin() + static_cast<int>(size)};
    Bytes out(size - digest.size());
    orvan::append(out, digest);
    return out;
}

BignumPtr new_number() {
    BignumPtr number(BN_secure_new());
    require(number != nullptr);
    BN_set_flags(number.get(), BN_FLG_CONSTTIME);
    return number;
}

}  // namespace

Bytes sign_deterministic_ecdsa(EVP_PKEY* key, ByteView digest) {
    // OpenSSL's calls on the older key type ask for it to be changeable, but only read it.
    EC_KEY* ec_key = const_cast<EC_KEY*>(EVP_PKEY_get0_EC_KEY(key));
    require(ec_key != nullptr);
    const EC_GROUP* group = EC_KEY_get0_group(ec_key);
    const BIGNUM* order = EC_GROUP_get0_order(group);
    const int size = BN_num_bytes(order);
    const Bytes message = fitted(digest, static_cast<std::size_t>(size));

    const BignumContextPtr context(BN_CTX_secure_new());
    const BignumPtr reduced = new_number();
    Bytes reduced_message(message.size());
    require(context && BN_bin2bn(message.data(), size, reduced.get()) &&
            BN_nnmod(reduced.get(), reduced.get(), order, context.get()) &&
            BN_bn2binpad(reduced.get(), reduced_message.data(), size) == size);

    SecretOctets private_key(message.size());
    require(BN_bn2binpad(EC_KEY_get0_private_key(ec_key), private_key.data(), size) == size);
    NonceGenerator nonces(size == 32 ? EVP_sha256() : EVP_sha384(), private_key, reduced_message);
    const BignumPtr nonce = new_number();
    do {
        nonces.next(nonce.get());
    } while (BN_is_zero(nonce.get()) || BN_cmp(nonce.get(), order) >= 0);

    const PointPtr point(EC_POINT_new(group));
    const BignumPtr r(BN_new());
    require(point && r &&
            EC_POINT_mul(group, point.get(), nonce.get(), nullptr, nullptr, context.get()) &&
            EC_POINT_get_affine_coordinates(group, point.get(), r.get(), nullptr, context.get()) &&
            BN_nnmod(r.get(), r.get(), order, context.get()) && !BN_is_zero(r.get()));

    // The order is prime, so the inverse is a power: one that takes the same time for every nonce.
    const BignumPtr exponent(BN_dup(order));
    const BignumPtr inverse = new_number();
    require(exponent && BN_sub_word(exponent.get(), 2) &&
            BN_mod_exp_mont_consttime(inverse.get(), nonce.get(), exponent.get(), order,
                                      context.get(), nullptr));

    const EcdsaSignaturePtr signature(
        ECDSA_do_sign_ex(message.data(), size, inverse.get(), r.get(), ec_key));
    require(signature != nullptr);
    const int length = i2d_ECDSA_SIG(signature.get(), nullptr);
    require(length > 0);
    Bytes encoded(static_cast<std::size_t>(length));
    std::uint8_t* out = encoded.data();
    i2d_ECDSA_SIG(signature.get(), &out);
    return encoded;
}

}  // namespace morvel
