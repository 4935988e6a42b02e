// Reading a signer out of a PKCS#12 or PEM file.

#include <openssl/pem.h>
#include <openssl/pkcs12.h>
#include <openssl/provider.h>
#include <openssl/x509v3.h>

#include <algorithm>

#include "../core/certificate.h"
#include "../core/errors.h"
#include "key_file_effort.h"
#include "software_signer.h"

namespace morvel {

namespace {

using LibraryContextPtr = std::unique_ptr<OSSL_LIB_CTX, Release<OSSL_LIB_CTX_free>>;
using ProviderPtr = std::unique_ptr<OSSL_PROVIDER, Release<OSSL_PROVIDER_unload>>;
using Pkcs12Ptr = std::unique_ptr<PKCS12, Release<PKCS12_free>>;
using X509Ptr = std::unique_ptr<X509, Release<X509_free>>;

// Frees the certificates in the stack along with the stack itself.
struct FreeStack {
    void operator()(STACK_OF(X509) * stack) const { sk_X509_pop_free(stack, X509_free); }
};
using X509StackPtr = std::unique_ptr<STACK_OF(X509), FreeStack>;

// What a reader hands to chain_of(). The certificates stand in no order that can be relied on: a
// PEM file lists them as it likes, so chain_of() sorts them out.
struct KeyFile {
    KeyPtr key;
    std::vector<Certificate> certificates;
};

// Older programs protect PKCS#12 files with RC2, which only the legacy provider still knows. It is
// loaded into a context of its own, which this thread works in for as long as the file is read, so
// that nothing else comes to use such ciphers.
class LegacyCiphers {
  public:
    // The members are set up in the order of their declaration: the context first, then the
    // providers that are loaded into it, and last the switch, which answers the context this
    // thread used before. "default" has to be named as well, because loading a provider by hand
    // stops OpenSSL from loading that one by itself.
    LegacyCiphers()
        : context_(OSSL_LIB_CTX_new()),
          modern_(OSSL_PROVIDER_load(context_.get(), "default")),
          legacy_(OSSL_PROVIDER_load(context_.get(), "legacy")),
          previous_(OSSL_LIB_CTX_set0_default(context_.get())) {}
    // Runs before the members are released, so the thread has left the context when it is freed.
    // After an earlier leave() this merely sets the same previous context again.
    ~LegacyCiphers() { leave(); }
    LegacyCiphers(const LegacyCiphers&) = delete;
    LegacyCiphers& operator=(const LegacyCiphers&) = delete;

    void leave() { OSSL_LIB_CTX_set0_default(previous_); }

  private:
    LibraryContextPtr context_;
    ProviderPtr modern_;
    ProviderPtr legacy_;
    OSSL_LIB_CTX* previous_;
};

// The first call asks for the length, the second writes. It moves the pointer it is given, hence
// the separate `out`. A negative length, which means failure, counts as 0.
Certificate to_certificate(const X509* x509) {
    Bytes encoded(static_cast<std::size_t>(std::max(i2d_X509(x509, nullptr), 0)));
    std::uint8_t* out = encoded.data();
    i2d_X509(x509, &out);
    return Certificate::parse(encoded);
}

// The same key without ties to the library context that it was read in.
KeyPtr detached(const EVP_PKEY* key) {
    // Given a null pointer, i2d_PrivateKey allocates the buffer itself. Decoding moves `position`,
    // so `encoded` keeps the start for freeing. The buffer holds the bare private key and is wiped
    // before it is released. The answer is null when the key cannot be encoded or read back.
    std::uint8_t* encoded = nullptr;
    const int length = i2d_PrivateKey(key, &encoded);
    const std::uint8_t* position = encoded;
    KeyPtr copy(length > 0 ? d2i_AutoPrivateKey(nullptr, &position, length) : nullptr);
    if (length > 0) OPENSSL_clear_free(encoded, static_cast<std::size_t>(length));
    return copy;
}

KeyFile read_pkcs12(ByteView file, const SecretText& password) {
    const auto fail = [](const std::string& text) {
        return CryptoError(CryptoError::Kind::Pkcs12, text);
    };
    // Declared before whatever is read in its context, and therefore destroyed after it.
    LegacyCiphers ciphers;
    const BioPtr in(BIO_new_mem_buf(file.data(), static_cast<int>(file.size())));
    const Pkcs12Ptr pkcs12(d2i_PKCS12_bio(in.get(), nullptr));
    if (!pkcs12 || !has_all_contents(pkcs12.get())) {
        take_openssl_error();
        throw fail("not a PKCS#12 file, or damaged");
    }
    // Has to come before PKCS12_parse, which does the hashing and cannot be interrupted.
    if (!opens_in_reasonable_time(pkcs12.get(), password)) {
        throw fail("its password is to be hashed without end");
    }
    EVP_PKEY* key = nullptr;
    X509* own = nullptr;
    STACK_OF(X509)* others = nullptr;
    const bool good = PKCS12_parse(pkcs12.get(), password.c_str(), &key, &own, &others) == 1;
    // The results get owners before the outcome is looked at, so that the throws below leak
    // nothing.
    const KeyPtr key_owner(key);
    const X509Ptr own_owner(own);
    const X509StackPtr others_owner(others);
    if (!good) {
        const std::string reason = take_openssl_error();
        throw fail(reason == "mac verify failure" ? "the password is wrong" : reason);
    }
    if (!key) throw fail("the file holds no private key");

    // The key is decoded anew in whatever context the thread uses at that moment. Without leaving
    // first, the copy would be tied to the context that goes away with this function.
    ciphers.leave();
    KeyFile result{detached(key), {}};
    if (own) result.certificates.push_back(to_certificate(own));
    // Without further certificates `others` is null, its count is -1 and the loop does not run.
    for (int i = 0; i < sk_X509_num(others); ++i) {
        result.certificates.push_back(to_certificate(sk_X509_value(others, i)));
    }
    return result;
}

// Called by OpenSSL for an encrypted key. It wants the length and no closing zero; -1 makes the
// reading fail, so a password that is too long is refused instead of cut short.
int give_password(char* out, int size, int, void* password) {
    const std::string_view text = static_cast<const SecretText*>(password)->view();
    if (text.size() > static_cast<std::size_t>(size)) return -1;
    std::copy(text.begin(), text.end(), out);
    return static_cast<int>(text.size());
}

KeyFile read_pem(ByteView file, const SecretText& password) {
    const auto fail = [](const char* text) { return CryptoError(CryptoError::Kind::Pem, text); };
    // The ending is common to "RSA PRIVATE KEY-----" and "ENCRYPTED PRIVATE KEY-----", so one
    // search finds the different kinds.
    if (orvan::as_text(file).find("PRIVATE KEY-----") == std::string_view::npos) {
        throw fail("the file holds no private key");
    }
    const BioPtr in(BIO_new_mem_buf(file.data(), static_cast<int>(file.size())));
    KeyPtr key(PEM_read_bio_PrivateKey(in.get(), nullptr, give_password,
                                       const_cast<SecretText*>(&password)));
    if (!key) {
        take_openssl_error();
        throw fail("the private key cannot be read: wrong password or damaged");
    }
    return {std::move(key), Certificate::parse_file(file)};
}

// The key's own certificate, then the issuer of each one before, as far as the file has them.
std::vector<Bytes> chain_of(const KeyFile& file) {
    // The key's certificate is found by its public key, not by its place in the file. If none
    // fits, the chain stays empty.
    const Certificate* current = nullptr;
    for (const Certificate& candidate : file.certificates) {
        const EVP_PKEY* public_key = candidate.public_key();
        if (public_key && EVP_PKEY_eq(public_key, file.key.get()) == 1) {
            current = &candidate;
            break;
        }
    }
    std::vector<Bytes> chain;
    // Each round adds a certificate that the chain does not have yet, so two that name each other
    // as issuer cannot keep this going. A file with root, own and intermediate gives own,
    // intermediate, root.
    while (current && std::ranges::find(chain, current->der()) == chain.end()) {
        chain.push_back(current->der());
        const auto issuer = std::ranges::find_if(file.certificates, [&](const Certificate& other) {
            return !(other == *current) && std::ranges::equal(other.subject(), current->issuer());
        });
        if (current->self_issued() || issuer == file.certificates.end()) break;
        current = &*issuer;
    }
    return chain;
}

}  // namespace

SoftwareSigner load_pkcs12_signer(ByteView file, const SecretText& password) {
    // 64 MiB, or 67,108,864 bytes. The readers pass the size to OpenSSL as an int, which this
    // limit keeps in range.
    constexpr std::size_t largest_file = 64 << 20;
    if (file.size() > largest_file) {
        throw CryptoError(CryptoError::Kind::Pkcs12, "not a PKCS#12 file, or damaged");
    }
    const bool pem = orvan::as_text(file).find("-----BEGIN ") != std::string_view::npos;
    try {
        KeyFile content = pem ? read_pem(file, password) : read_pkcs12(file, password);
        // The chain is worked out while `content` still has the key; the next line moves it away.
        std::vector<Bytes> chain = chain_of(content);
        return SoftwareSigner(std::move(content.key), std::move(chain));
    } catch (const DerError& error) {
        throw CryptoError(CryptoError::Kind::Certificate, error.what());
    }
}

}  // namespace morvel
