/*
 * Lists the certificates in the user's NSS database and signs digests with their private keys.
 * Both public functions open a Database for the length of one call, go through its certificates
 * with for_each() and compare them by their DER bytes. A Database holds a process-wide lock while
 * it lives, so calls from several threads take turns, and a thread that opened a second one would
 * wait for itself. Failures leave as SystemKeyError with NSS's own text.
 */
#include "system_keys.h"

#include <cert.h>
#include <cryptohi.h>
#include <keyhi.h>
#include <nss.h>
#include <pk11pub.h>
#include <prerror.h>
#include <secerr.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <memory>
#include <mutex>
#include <optional>

#include "base/late_function.h"

namespace orvan::platform {

namespace {

LATE("libnss3.so", CERT_DestroyCertList);
LATE("libnss3.so", CERT_GetCertChainFromCert);
LATE("libnss3.so", NSS_InitContext);
LATE("libnss3.so", NSS_ShutdownContext);
LATE("libnss3.so", PK11_FindKeyByAnyCert);
LATE("libnss3.so", PK11_ListCerts);
LATE("libnss3.so", PK11_Sign);
LATE("libnss3.so", PK11_SignatureLen);
LATE("libnss3.so", PORT_Free);
LATE("libnss3.so", PR_ErrorToString);
LATE("libnss3.so", PR_GetError);
LATE("libnss3.so", PR_Now);
LATE("libnss3.so", SECKEY_DestroyPrivateKey);
LATE("libnss3.so", SECKEY_GetPrivateKeyType);
LATE("libnss3.so", SGN_Digest);

// Turns a C function into a deleter type, so that NSS handles can sit in a unique_ptr and go on
// every way out, exceptions included.
template <const auto& release>
struct Release {
    void operator()(auto* handle) const { release(handle); }
};
using CertificateList = std::unique_ptr<CERTCertList, Release<CERT_DestroyCertList>>;
using PrivateKey = std::unique_ptr<SECKEYPrivateKey, Release<SECKEY_DestroyPrivateKey>>;

// PR_GetError() holds the calling thread's latest error, so the text fits the failure only if no
// other NSS call has replaced it since.
[[noreturn]] void fail(const std::string& words) {
    throw SystemKeyError(words + PR_ErrorToString(PR_GetError(), PR_LANGUAGE_I_DEFAULT));
}

// The open database. Everything taken from it has to go before it does.
class Database {
  public:
    // None where the user has no database.
    static std::optional<Database> open() {
        const char* home = std::getenv("HOME");
        const auto folder = std::filesystem::path(home != nullptr ? home : "") / ".pki" / "nssdb";
        std::error_code ignored;
        // Tells a user without a database, which is no error, from a database that won't open, for
        // which the constructor throws. A folder that can't be looked into counts as no database.
        if (!std::filesystem::exists(folder / "cert9.db", ignored)) return std::nullopt;
        return std::optional<Database>(std::in_place, folder.string());
    }

    explicit Database(const std::string& folder) : turn_(mutex_) {
        // The card modules that are registered in the database stay out: loaded twice in one
        // process, a module fails both its users.
        context_.reset(NSS_InitContext(("sql:" + folder).c_str(), "", "", "", nullptr,
                                       NSS_INIT_READONLY | NSS_INIT_NOMODDB | NSS_INIT_NOROOTINIT));
        if (!context_) fail("Could not read system certificate store identities: ");
    }

    CertificateList certificates() const {
        CertificateList list(PK11_ListCerts(PK11CertListUser, nullptr));
        if (!list) fail("Could not read system certificate store identities: ");
        return list;
    }

  private:
    static inline std::mutex mutex_;  // NSS has one state for the whole process

    // The order of these two matters: members go in reverse, so the context is shut down while the
    // lock is still held.
    std::unique_lock<std::mutex> turn_;
    std::unique_ptr<NSSInitContext, Release<NSS_ShutdownContext>> context_;
};

// A view, not a copy: it is good for as long as the certificate is.
ByteView bytes_of(const SECItem& item) {
    return {item.data, item.len};
}

// The certificates belong to the list. A visitor that wants to keep something has to copy it,
// since callers pass a temporary list that is gone after the call.
template <typename Visit>
void for_each(const CertificateList& list, Visit visit) {
    for (CERTCertListNode* node = CERT_LIST_HEAD(list.get()); !CERT_LIST_END(node, list.get());
         node = CERT_LIST_NEXT(node)) {
        visit(node->cert);
    }
}

// The issuers that NSS finds begin with the certificate itself, which the search for duplicates
// drops. Own, issuer and root therefore give three entries, not four, with its own first. When no
// chain can be built, its own certificate alone is the answer, not an error.
std::vector<Bytes> chain_of(CERTCertificate* certificate) {
    const ByteView own = bytes_of(certificate->derCert);
    std::vector<Bytes> chain{Bytes(own.begin(), own.end())};
    const CertificateList issuers(
        CERT_GetCertChainFromCert(certificate, PR_Now(), certUsageEmailSigner));
    if (!issuers) return chain;
    for_each(issuers, [&](CERTCertificate* issuer) {
        const ByteView der = bytes_of(issuer->derCert);
        Bytes copy(der.begin(), der.end());
        if (std::ranges::find(chain, copy) == chain.end()) chain.push_back(std::move(copy));
    });
    return chain;
}

}  // namespace

std::vector<SystemKey> list_system_keys() {
    std::vector<SystemKey> keys;
    const std::optional<Database> database = Database::open();
    if (!database) return keys;
    for_each(database->certificates(), [&](CERTCertificate* certificate) {
        // One that is in the database under two names comes twice.
        const auto is_same = [&](const SystemKey& key) {
            // front() is valid here because chain_of() always puts in the certificate's own bytes.
            return std::ranges::equal(key.chain.front(), bytes_of(certificate->derCert));
        };
        if (std::ranges::any_of(keys, is_same)) return;
        // Fetched just to learn whether it can be had; it is released at the end of this visit,
        // while the database is still open.
        const PrivateKey key(PK11_FindKeyByAnyCert(certificate, nullptr));
        keys.push_back({chain_of(certificate), key != nullptr});
    });
    return keys;
}

Bytes sign_with_system_key(ByteView certificate, ByteView digest) {
    const std::optional<Database> database = Database::open();
    // Declared after the database, so that it is destroyed before the database closes.
    PrivateKey key;
    bool is_present = false;
    if (database) {
        for_each(database->certificates(), [&](CERTCertificate* candidate) {
            // Stops at the first match, as a certificate may be listed twice. is_present keeps a
            // certificate that is gone apart from one whose key can't be had, which have different
            // errors.
            if (is_present || !std::ranges::equal(certificate, bytes_of(candidate->derCert)))
                return;
            is_present = true;
            key.reset(PK11_FindKeyByAnyCert(candidate, nullptr));
        });
    }
    if (!is_present) {
        throw SystemKeyError("System certificate store certificate is no longer available.");
    }
    if (!key) fail("Could not access system certificate store private key: ");

    // SECItem has no const form; the signing calls just read the digest.
    SECItem input{siBuffer, const_cast<unsigned char*>(digest.data()),
                  static_cast<unsigned>(digest.size())};
    if (SECKEY_GetPrivateKeyType(key.get()) == rsaKey) {
        SECItem made{siBuffer, nullptr, 0};
        // Wraps the digest in a DigestInfo that names SHA-256 before signing: 32 bytes become 51,
        // and a 2048-bit key makes 256 bytes of signature. NSS allocates the result, so it is
        // copied out and then given back with PORT_Free().
        if (SGN_Digest(key.get(), SEC_OID_SHA256, &made, &input) != SECSuccess) {
            fail("System certificate store signing failed: ");
        }
        const std::unique_ptr<unsigned char, Release<PORT_Free>> owner(made.data);
        return {made.data, made.data + made.len};
    }
    // A length of -1 would turn into a huge size without the max(). For a P-256 key there is room
    // for 64 bytes, 32 each for r and s; PK11_Sign() then sets the length really used, to which
    // the result is cut.
    Bytes signature(static_cast<std::size_t>(std::max(PK11_SignatureLen(key.get()), 0)));
    SECItem output{siBuffer, signature.data(), static_cast<unsigned>(signature.size())};
    if (PK11_Sign(key.get(), &output, &input) != SECSuccess) {
        fail("System certificate store signing failed: ");
    }
    signature.resize(output.len);
    return signature;
}

}  // namespace orvan::platform
