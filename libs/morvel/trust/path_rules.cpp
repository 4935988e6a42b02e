/*
 * Has OpenSSL judge a certificate path that ends at a given anchor, and reads the extended key
 * usages of a certificate. The path check builds a store with the anchor as its sole trusted
 * entry, offers the chain as untrusted helpers and turns a refusal into a TrustError that names
 * the index. A callback lets one kind of problem pass: a critical extension OpenSSL does not
 * handle, if it is the qualified-certificate statements.
 */
#include "path_rules.h"

#include <openssl/x509v3.h>

#include "../core/errors.h"
#include "../core/openssl.h"

namespace morvel {

namespace {

// Only holds certificates that live longer; frees the list, not them.
void free_list(STACK_OF(X509) * list) {
    sk_X509_free(list);
}

// The statements of a qualified certificate restrict nothing that is judged here.
bool understands_critical_extensions(const X509* certificate) {
    // OpenSSL's error does not say which extension it stumbled over, so the whole list is gone
    // through again. One further unknown critical extension beside the qualified statements is
    // enough to refuse.
    for (int i = 0; i < X509_get_ext_count(certificate); ++i) {
        X509_EXTENSION* extension = X509_get_ext(certificate, i);
        if (X509_EXTENSION_get_critical(extension) && !X509_supported_extension(extension) &&
            OBJ_obj2nid(X509_EXTENSION_get_object(extension)) != NID_qcStatements) {
            return false;
        }
    }
    return true;
}

// Called for every problem, which a 1 lets pass.
int judge_problem(int ok, X509_STORE_CTX* check) {
    // The return value replaces OpenSSL's verdict: 1 goes on with the verification, 0 ends it with
    // the current error.
    if (ok == 1) return 1;
    return X509_STORE_CTX_get_error(check) == X509_V_ERR_UNHANDLED_CRITICAL_EXTENSION &&
           understands_critical_extensions(X509_STORE_CTX_get_current_cert(check));
}

}  // namespace

// The chain must not be empty, as its front is taken as the leaf to verify.
void check_path_rules(std::span<const Certificate> chain, const Certificate& anchor) {
    const std::unique_ptr<X509_STORE, Release<X509_STORE_free>> store(X509_STORE_new());
    const std::unique_ptr<STACK_OF(X509), Release<free_list>> others(sk_X509_new_null());
    const std::unique_ptr<X509_STORE_CTX, Release<X509_STORE_CTX_free>> check(X509_STORE_CTX_new());
    bool ready = store && others && check && X509_STORE_add_cert(store.get(), anchor.x509()) == 1;
    // Pushing takes no reference, so the list borrows the certificates of `chain`, which live
    // until the call returns. After one failure the remaining pushes are skipped.
    for (const Certificate& certificate : chain)
        ready = ready && sk_X509_push(others.get(), certificate.x509()) > 0;
    ready = ready &&
            X509_STORE_CTX_init(check.get(), store.get(), chain.front().x509(), others.get()) == 1;
    if (!ready) {
        throw TrustError(TrustError::Kind::SignatureVerification, take_openssl_error());
    }
    X509_VERIFY_PARAM* rules = X509_STORE_CTX_get0_param(check.get());
    // The anchor need not be a root. The caller has looked at the times.
    X509_VERIFY_PARAM_set_flags(rules, X509_V_FLAG_PARTIAL_CHAIN | X509_V_FLAG_NO_CHECK_TIME);
    X509_VERIFY_PARAM_set_auth_level(rules, 2);  // RSA keys of 2048 bits and more
    X509_STORE_CTX_set_verify_cb(check.get(), judge_problem);
    if (X509_verify_cert(check.get()) == 1) return;
    // Error and depth are read while the context still holds them. Depth 0 is the leaf, so the
    // number is the index counted from there.
    const int error = X509_STORE_CTX_get_error(check.get());
    const int index = X509_STORE_CTX_get_error_depth(check.get());
    take_openssl_error();
    throw TrustError(TrustError::Kind::SignatureVerification,
                     "certificate at index " + std::to_string(index) + ": " +
                         X509_verify_cert_error_string(error));
}

std::optional<std::set<int>> stated_purposes(const Certificate& certificate) {
    const std::unique_ptr<EXTENDED_KEY_USAGE, Release<EXTENDED_KEY_USAGE_free>> list(
        static_cast<EXTENDED_KEY_USAGE*>(
            X509_get_ext_d2i(certificate.x509(), NID_ext_key_usage, nullptr, nullptr)));
    if (!list) return std::nullopt;
    std::set<int> purposes;
    // Purposes OpenSSL has no number for are all entered as NID_undef, so the set can be smaller
    // than the list but still shows that something else was stated.
    for (int i = 0; i < sk_ASN1_OBJECT_num(list.get()); ++i)
        purposes.insert(OBJ_obj2nid(sk_ASN1_OBJECT_value(list.get(), i)));
    return purposes;
}

}  // namespace morvel
