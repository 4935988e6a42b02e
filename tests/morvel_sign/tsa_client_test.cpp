/*
 * Runs the timestamp client against servers on the local machine: an authority that issues tokens
 * openssl accepts, and small HTTP servers that redirect, fail or answer with prepared octets.
 * request_timestamp sends a digest and returns the token or throws TspError, and the tests mostly
 * look for a part of its text because addresses and nonces vary. SignatureTimestamp wraps this as
 * a provider for the signer and also keeps the outcome, which its own tests examine.
 */
#include "morvel/tsp/tsa_client.h"

#include <gtest/gtest.h>

#include "morvel/core/errors.h"
#include "morvel/tsp/tst_info.h"
#include "support/temp_folder.h"
#include "support/timestamp_authority.h"

namespace morvel {

namespace {

using namespace std::chrono_literals;
using orvan::HttpServer;
using orvan::ServedReply;
using orvan::ServedRequest;
using orvan::test::run_in;
using orvan::test::TimestampAuthority;

const Bytes digest = compute_digest(DigestAlgorithm::Sha256, orvan::as_bytes("signature"));

// Asks for a timestamp of the shared digest and keeps only the failure's text. TspError alone is
// caught, so a failure of another type would fail the test.
std::string error_of(const TsaClient& client) {
    try {
        request_timestamp(client, digest);
    } catch (const TspError& error) {
        return error.what();
    }
    return "no error";
}

TEST(TsaClient, GetsATokenThatVerifiesOutside) {
    const orvan::TempFolder folder;
    const TimestampAuthority authority(folder.path());
    const Bytes token = request_timestamp({.url = authority.url(), .policy = "1.2.3.5"}, digest);
    EXPECT_EQ(extract_tst_info(token).policy, "1.2.3.5");
    EXPECT_TRUE(extract_tst_info(token).gen_time);

    orvan::write_file(folder / "token", token);
    // -token_in tells openssl that the file holds a bare token and not a whole response. The
    // digest is given on the command line because the token holds a digest, not the data.
    run_in(folder.path(), "openssl ts -verify -token_in -in token -CAfile authority.pem -digest " +
                              orvan::hex_lower(digest));
    // Refused in the authority's own words.
    EXPECT_NE(error_of({.url = authority.url(), .policy = "1.2.3.6"})
                  .find("TSA returned error status: status=rejection (2), message="),
              std::string::npos);
}

TEST(TsaClient, WritesTheNonceAsAPositiveNumber) {
    // Building a request contacts nobody, so the address may stay empty. Nonce and certificate
    // flag are the last two fields, which makes the end of the encoding enough to compare.
    const auto ends_with = [](std::uint64_t nonce, const char* end) {
        return orvan::hex_lower(build_timestamp_request({.url = {}}, digest, nonce)).ends_with(end);
    };
    // 02 01 00 is the nonce zero, and 01 01 ff is the flag that asks for the certificate.
    EXPECT_TRUE(ends_with(0, "0201000101ff"));
    // The nonce has its top bit set and would read as negative, so a 00 goes in front and eight
    // octets become nine.
    EXPECT_TRUE(ends_with(0xFF00000000000001, "020900ff000000000000010101ff"));
}

TEST(TsaClient, FollowsAServerThatHasMoved) {
    const orvan::TempFolder folder;
    const TimestampAuthority authority(folder.path());
    // After 301, 302 or 303 many HTTP clients repeat a POST as a GET without its body. The
    // authority can only answer if the request itself reaches the new place, so a token proves
    // that it was sent again.
    for (const int status : {301, 302, 303, 307, 308}) {
        const HttpServer old_place([&](const ServedRequest&) {
            return ServedReply{.status = status, .headers = {"Location: " + authority.url()}};
        });
        EXPECT_TRUE(extract_tst_info(request_timestamp({.url = old_place.url()}, digest)).gen_time);
        // With no redirects allowed, the redirecting answer itself becomes the error and its
        // status is shown.
        const std::string error = error_of({.url = old_place.url(), .max_redirects = 0});
        EXPECT_NE(error.find("returned HTTP " + std::to_string(status)), std::string::npos);
    }
    // Redirects to itself, so only the client's default limit ends the exchange. That is reported
    // as a failed request, not as an HTTP status.
    const HttpServer endless([&](const ServedRequest&) {
        return ServedReply{.status = 301, .headers = {"Location: /"}};
    });
    EXPECT_NE(error_of({.url = endless.url()}).find("TSA HTTP request failed: "),
              std::string::npos);
}

// A response with a token that states the given facts; its signature is left out.
Bytes response(ByteView hash, const char* hash_oid, const Bytes& nonce) {
    // The facts in fixed order: version, policy, hash algorithm with digest, serial number 9,
    // time, nonce. An empty nonce adds no octets, so the field is then simply absent.
    const Bytes statement = der_sequence({
        der_integer(1),
        der_oid("1.2.3.4"),
        der_sequence({der_sequence({der_oid(hash_oid)}), der_octet_string(hash)}),
        der_integer(9),
        der(0x18, orvan::as_bytes("20260101000000Z")),
        nonce,
    });
    const Bytes content = der_sequence(
        {der_oid("1.2.840.113549.1.9.16.1.4"), der(0xA0, der_octet_string(statement))});
    const Bytes algorithm = der_sequence({der_oid("2.5.4.3")});
    // Null and an arbitrary identifier fill the places of the signer's identity and algorithms.
    // This is enough for the structure to be read, and the facts are compared before these would
    // matter.
    const Bytes signer = der_sequence(
        {der_integer(1), der_null(), algorithm, algorithm, der_octet_string(ByteView())});
    const Bytes signed_data =
        der_sequence({der_integer(3), der(0x31, ByteView()), content, der(0x31, signer)});
    const Bytes token = der_sequence({der_oid("1.2.840.113549.1.7.2"), der(0xA0, signed_data)});
    // Status 0 means granted, so a refusal has to come from the token's contents.
    return der_sequence({der_sequence({der_integer(0)}), token});
}

TEST(TsaClient, RefusesAnswersThatDoNotFit) {
    constexpr const char* sha256 = "2.16.840.1.101.3.4.2.1";
    constexpr const char* sha512 = "2.16.840.1.101.3.4.2.3";
    const std::string invalid = "invalid timestamp response: ";
    // The first three responses differ from a fitting one in digest, algorithm or nonce. The nonce
    // 5 fails because the client picks its own. In "<html>" the h is 68, read as a length of 104,
    // far more than the six octets present. An empty 204 passes as an HTTP success and fails in
    // parsing, and a body of 2 MiB is more than the client takes.
    const std::pair<ServedReply, std::string> cases[] = {
        {{.body = response(Bytes(32, 1), sha256, der_integer(5))},
         invalid + "TSTInfo messageImprint hash does not match request"},
        {{.body = response(digest, sha512, der_integer(5))},
         invalid + "TSTInfo hash algorithm mismatch: expected Sha256, got Sha512"},
        {{.body = response(digest, sha256, {})},
         invalid + "expected nonce in TSTInfo but none present"},
        {{.body = response(digest, sha256, der_integer(5))}, invalid + "nonce mismatch: expected "},
        {{.body = der_sequence({der_sequence({der_integer(0)})})},
         invalid + "no token in response despite success status"},
        {{.body = orvan::to_bytes("<html>")},
         invalid + "failed to parse TimeStampResp: TLV length exceeds data"},
        {{.status = 204}, invalid + "failed to parse TimeStampResp: empty input"},
        {{.body = der_sequence({der_sequence({der_integer(7)})})},
         "TSA returned error status: status=unknown (7)"},
        {{.status = 500}, "/ returned HTTP 500 Internal Server Error"},
        {{.body = Bytes(2 << 20)}, "failed: "},
        {{.hang = true}, "TSA HTTP request failed: TSA request to http://127.0.0.1:"},
    };
    for (const auto& [reply, text] : cases) {
        const HttpServer server([&](const ServedRequest&) { return reply; });
        // The hanging server is waited for in full, so its limit is short. The others get plenty
        // of time, so that a slow machine does not turn their error into a timeout.
        const auto limit = reply.hang ? 500ms : 60s;
        const std::string error = error_of({.url = server.url(), .timeout = limit});
        EXPECT_NE(error.find(text), std::string::npos) << error;
        // A bad answer is not asked for again.
        EXPECT_EQ(server.request_count(), 1);
    }
    // Only web addresses may be fetched; a local file must not be read as an answer.
    EXPECT_NE(error_of({.url = "file:///etc/passwd"}).find("TSA HTTP request failed: "),
              std::string::npos);
}

TEST(SignatureTimestamp, RemembersTheFailure) {
    const HttpServer server([](const ServedRequest&) { return ServedReply{.status = 503}; });
    SignatureTimestamp timestamp({.url = server.url()});
    // Nothing has been asked yet, so there is no failure to report. After the provider has thrown,
    // the same call throws: the CMS builder swallows a provider's exception, and this is how a
    // caller still learns of it.
    EXPECT_NO_THROW(timestamp.require_success());
    EXPECT_THROW(timestamp.provider()(digest), TspError);
    EXPECT_THROW(timestamp.require_success(), TspError);
}

TEST(SignatureTimestamp, RefusesAnAuthorityWhoseCertificateHasExpired) {
    const orvan::TempFolder folder;
    // Not const, since letting the certificate expire changes the authority. It still answers, so
    // the refusal comes from the client's own check.
    TimestampAuthority authority(folder.path());
    authority.let_expire();
    SignatureTimestamp timestamp({.url = authority.url()});
    try {
        timestamp.provider()(digest);
        // Reached only if the provider did not throw.
        FAIL();
    } catch (const TspError& error) {
        EXPECT_STREQ(error.what(),
                     "invalid timestamp response: the certificate of the time-stamp server is out "
                     "of date");
    }
}

// Answers with the token that a genuine authority would give, but for its last octet.
TEST(SignatureTimestamp, RefusesAForgedToken) {
    const orvan::TempFolder folder;
    const TimestampAuthority authority(folder.path());
    // Passes the request on, so digest and nonce in the answer fit. Flipping one bit keeps the
    // lengths and the structure intact, which leaves the signature check to notice the change.
    // Declared after the authority, the server is also destroyed before it.
    const HttpServer forger([&](const ServedRequest& request) {
        Bytes body = orvan::http_exchange({.url = authority.url(), .body = request.body}).body;
        body.back() ^= 1;
        return ServedReply{.body = body};
    });
    // The untouched answer of the same authority must pass first, or the refusal below could have
    // another cause.
    SignatureTimestamp genuine({.url = authority.url()});
    EXPECT_NO_THROW(genuine.provider()(digest));
    SignatureTimestamp forged({.url = forger.url()});
    EXPECT_THROW(forged.provider()(digest), TspError);
}

}  // namespace

}  // namespace morvel
