/*
 * Decides which time-stamp server a signature uses and sets up the client for it. A choice made by
 * the person wins, whoever issued the certificate; otherwise only certificates of the ministry get
 * the national server.
 */
#include "timestamp_server.h"

#include <algorithm>

#include "base/unicode.h"
#include "morvel/core/certificate.h"
#include "service_addresses.h"

namespace orvan::trust {

namespace {

// The ministry that issues identity cards also runs the time-stamp server that goes with them.
bool is_issued_by_ministry(ByteView certificate) {
    // The issuer's text is searched in capitals, so the spelling doesn't matter. Bytes from 0x80
    // on stay as they are, since they may be parts of longer characters. A certificate that can't
    // be parsed belongs to nobody and gets no server.
    try {
        std::string issuer = morvel::Certificate::parse(certificate).issuer_text();
        std::ranges::transform(issuer, issuer.begin(), [](unsigned char letter) {
            return static_cast<char>(letter < 0x80 ? std::toupper(letter) : letter);
        });
        return issuer.find("MUP") != std::string::npos;
    } catch (const morvel::DerError&) {
        return false;
    }
}

}  // namespace

std::optional<std::string> resolve_tsa_url(ByteView signer_certificate,
                                           const std::optional<std::string>& chosen) {
    // A choice of nothing but blanks counts as no choice.
    if (chosen && !is_all_white_space(*chosen)) return std::string(trimmed(*chosen));
    if (!is_issued_by_ministry(signer_certificate)) return std::nullopt;
    return national_tsa_url();
}

morvel::TsaClient strict_tsa_client(const std::string& url) {
    return {.url = url, .timeout = std::chrono::seconds(10), .max_redirects = 0};
}

}  // namespace orvan::trust
