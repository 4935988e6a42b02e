/*
 * Asks a time-stamp authority for a token over a digest and checks that the answer belongs to the
 * request. request_timestamp makes a nonce, sends the request over HTTP, reads the status and
 * token from the reply and compares the token with what was asked. SignatureTimestamp wraps this
 * for signing: its provider hashes the signature value, checks the token's own signature if a
 * certificate was requested, and keeps a TspError for require_success().
 */
#include "tsa_client.h"

#include <openssl/rand.h>

#include <array>

#include "../cms/algorithm_identifier.h"
#include "../core/der_fields.h"
#include "../core/der_tags.h"
#include "../core/errors.h"
#include "../verify/timestamp.h"
#include "base/unicode.h"
#include "tst_info.h"

namespace morvel {

namespace {

constexpr std::uint64_t granted = 0;
constexpr std::uint64_t granted_with_mods = 1;

// Longer than any token with its certificates, short enough for a server that never stops.
constexpr std::size_t largest_response = 1 << 20;

// `token` is a view into the response body, so the body has to live as long as this is used.
struct TimestampResponse {
    std::uint64_t status = 0;
    std::optional<std::string> message;
    std::optional<ByteView> token;
};

TspError request_error(const std::string& detail) {
    return TspError(TspError::Kind::Request, detail);
}

TspError invalid_response(const std::string& detail) {
    return TspError(TspError::Kind::InvalidResponse, detail);
}

std::string status_text(std::uint64_t status) {
    constexpr std::array names{"granted", "grantedWithMods",   "rejection",
                               "waiting", "revocationWarning", "revocationNotification"};
    // The array is indexed by the status number, so the order of the names matters: 2 gives
    // "rejection (2)", 9 gives "unknown (9)".
    const char* name = status < names.size() ? names[status] : "unknown";
    return std::string(name) + " (" + std::to_string(status) + ")";
}

std::uint64_t random_nonce() {
    std::uint64_t nonce = 0;
    // A predictable nonce could not tie the answer to this request, so there is no fallback when
    // the random source fails.
    if (RAND_bytes(reinterpret_cast<unsigned char*>(&nonce), sizeof nonce) != 1) {
        throw request_error("no random source for the nonce");
    }
    return nonce;
}

// The text in what follows the status: a sequence of strings, of which the first one is taken.
std::optional<std::string> read_status_message(ByteView rest) {
    std::optional<std::string> message;
    try {
        while (!rest.empty()) {
            const DerTlv element = read_der_tlv(rest);
            rest = element.rest;
            // Elements of other types, such as the bit string with the failure reasons, are
            // skipped.
            if (element.tag != sequence_tag) continue;
            message = orvan::repaired_utf8(orvan::as_text(read_der_tlv(element.value).value));
        }
    } catch (const DerError&) {
        // The text only explains a refusal: what can be read of it has to do.
    }
    return message;
}

TimestampResponse read_response(ByteView body) {
    DerFields fields(DerFields(body)
                         .take(sequence_tag, "failed to parse TimeStampResp",
                               "expected SEQUENCE tag 0x30, got 0x")
                         .value);
    DerFields status_info(fields
                              .take(sequence_tag, "failed to parse PKIStatusInfo",
                                    "expected PKIStatusInfo SEQUENCE, got 0x")
                              .value);
    const DerTlv status = status_info.take(integer_tag, "failed to parse PKIStatus",
                                           "expected INTEGER tag 0x02 for PKIStatus, got 0x");
    TimestampResponse response;
    // The octets are joined with the highest first: 01 02 becomes 1 * 256 + 2 = 258.
    for (const std::uint8_t octet : status.value)
        response.status = response.status << 8 | octet;
    response.message = read_status_message(status.rest);
    // The token may be absent, as in a refusal. An element that is not a SEQUENCE is treated the
    // same way, and the caller decides by the status whether that is an error. `whole` keeps tag
    // and length, which the token needs to be DER by itself.
    if (!fields.empty()) {
        const DerTlv token = fields.take("failed to parse token TLV");
        if (token.tag == sequence_tag) response.token = token.whole;
    }
    return response;
}

// Compares the three things that tie a token to the request: digest, hash algorithm and nonce. The
// token's signature is not looked at here.
void check_token(ByteView token, const TsaClient& client, ByteView digest, std::uint64_t nonce) {
    TstInfo info;
    try {
        info = extract_tst_info(token);
    } catch (const std::runtime_error& error) {  // DerError, VerifyError
        throw invalid_response(error.what());
    }
    if (!std::ranges::equal(info.hashed_message, digest)) {
        throw invalid_response("TSTInfo messageImprint hash does not match request");
    }
    if (info.hash_algorithm != client.hash_algorithm) {
        throw invalid_response("TSTInfo hash algorithm mismatch: expected " +
                               std::string(debug_text(client.hash_algorithm)) + ", got " +
                               std::string(debug_text(info.hash_algorithm)));
    }
    // The request carries a nonce in each case, so a token without one cannot be told from an old
    // answer.
    if (!info.nonce) throw invalid_response("expected nonce in TSTInfo but none present");
    if (*info.nonce != nonce) {
        throw invalid_response("nonce mismatch: expected " + std::to_string(nonce) + ", got " +
                               std::to_string(*info.nonce));
    }
}

orvan::HttpResponse exchange(const TsaClient& client, Bytes request) {
    orvan::HttpResponse response;
    try {
        response = client.http_client->exchange({
            .url = client.url,
            .body = std::move(request),
            .headers = {"Content-Type: application/timestamp-query"},
            .timeout = client.timeout,
            .max_body = largest_response,
            .max_redirects = client.max_redirects,
        });
    } catch (const orvan::HttpError& error) {
        throw request_error("TSA request to " + client.url + " failed: " + error.what());
    }
    // Anything outside 200 to 299 is refused before the body is parsed, so an error page is
    // reported as an HTTP failure and not as broken DER.
    if (response.status < 200 || response.status > 299) {
        throw request_error("TSA " + client.url + " returned HTTP " +
                            orvan::http_status_text(response.status));
    }
    return response;
}

// A token that every validator would call forged is no use to the one who asked for it. Whether
// the authority is trusted is not asked here.
void require_sound_signature(ByteView token, ByteView signature_value) {
    const auto now = std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now());
    try {
        // The empty argument passes no trust anchors, as trust is not the question here. An
        // algorithm that is not supported cannot be judged and is let through; a signature that
        // was checked and failed is not. The first finding, if there is one, becomes the message.
        const TimestampCheckResult result = verify_timestamp_token(token, signature_value, {}, now);
        if (!result.signature_verified && !result.unsupported_algorithm) {
            throw invalid_response(result.findings.empty() ? "the token's signature is not valid"
                                                           : result.findings.front());
        }
        // Asked after the signature, so an outdated certificate is reported under its own kind
        // only for tokens that got past the check above.
        if (!result.was_valid_then) {
            throw TspError(TspError::Kind::OutdatedServer,
                           "the certificate of the time-stamp server is out of date");
        }
    } catch (const VerifyError& error) {
        throw invalid_response(error.what());
    }
}

}  // namespace

Bytes build_timestamp_request(const TsaClient& client, ByteView digest, std::uint64_t nonce) {
    Bytes policy;
    try {
        if (client.policy) policy = der_oid(*client.policy);
    } catch (const DerError& error) {
        throw invalid_response(std::string("failed to encode policy OID: ") + error.what());
    }
    // The digest goes in as it is, so it must have been made with client.hash_algorithm, which is
    // named beside it.
    const Bytes message_imprint = der_sequence(
        {digest_algorithm_identifier(client.hash_algorithm), der_octet_string(digest)});
    // certReq is false by default, and DER leaves out a default value, so it is written only when
    // true.
    const Bytes cert_req = client.cert_req ? Bytes{0x01, 0x01, 0xFF} : Bytes();
    // The order is fixed by TimeStampReq: version 1, imprint, policy, nonce, certReq. An empty
    // entry adds no octets and so stands for an absent optional field.
    return der_sequence({der_integer(1), message_imprint, policy, der_integer(nonce), cert_req});
}

Bytes request_timestamp(const TsaClient& client, ByteView digest) {
    const std::uint64_t nonce = random_nonce();
    // `answer` needs a name: the token in `response` points into its body until it is copied at
    // the end.
    const orvan::HttpResponse answer =
        exchange(client, build_timestamp_request(client, digest, nonce));
    TimestampResponse response;
    try {
        response = read_response(answer.body);
    } catch (const DerError& error) {
        throw invalid_response(error.what());
    }
    // The status is judged before the token, so a refusal is reported with the authority's own
    // words and not as a missing token.
    if (response.status != granted && response.status != granted_with_mods) {
        std::string detail = "status=" + status_text(response.status);
        if (response.message) detail += ", message=" + *response.message;
        throw TspError(TspError::Kind::Status, detail);
    }
    if (!response.token) throw invalid_response("no token in response despite success status");
    check_token(*response.token, client, digest, nonce);
    return {response.token->begin(), response.token->end()};
}

TimestampProvider SignatureTimestamp::provider() {
    // The function holds a pointer to this object, because client_ and failure_ are used when
    // signing happens, not when the provider is made.
    return [this](ByteView signature_value) {
        try {
            Bytes token =
                request_timestamp(client_, compute_digest(client_.hash_algorithm, signature_value));
            // Without cert_req the token need not bring the certificate that its signature is
            // checked with, so the check is left out.
            if (client_.cert_req) require_sound_signature(token, signature_value);
            return token;
        } catch (const TspError&) {
            // The exception is kept for require_success() and also passed on, so the signing code
            // learns of the failure at once.
            failure_ = std::current_exception();
            throw;
        }
    };
}

}  // namespace morvel
