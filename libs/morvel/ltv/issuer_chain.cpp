/*
 * Finds the certificates above a given one by following the caIssuers addresses in the
 * certificates themselves. A download that fails, has a status outside 200 to 299 or can't be
 * parsed counts as no result, so the next address gets its turn. The chain grows upwards from its
 * last member until a step yields nothing new.
 */
#include "issuer_chain.h"

#include <algorithm>
#include <optional>

#include "revocation_sources.h"

namespace morvel {

namespace {

std::optional<Certificate> download(const IssuerFetcher& fetcher, const std::string& url) {
    try {
        const orvan::HttpResponse answer =
            fetcher.http_client->exchange({.url = url, .timeout = fetcher.timeout});
        if (answer.status < 200 || answer.status > 299) return std::nullopt;
        const std::vector<Certificate> found = Certificate::parse_file(answer.body);
        if (!found.empty()) return found.front();
    } catch (const orvan::HttpError&) {
        // The next address may work.
    } catch (const DerError&) {
    }
    return std::nullopt;
}

}  // namespace

std::optional<Certificate> fetch_issuer(const IssuerFetcher& fetcher,
                                        const Certificate& certificate) {
    for (const std::string& url :
         parse_authority_info_access(certificate, AccessMethod::CaIssuers)) {
        auto issuer = download(fetcher, url);
        // The subject must equal the issuer's name in the certificate; otherwise the search goes
        // on with the next address.
        if (issuer && std::ranges::equal(issuer->subject(), certificate.issuer())) return issuer;
    }
    return std::nullopt;
}

std::vector<Certificate> fetch_issuer_chain(const IssuerFetcher& fetcher,
                                            const Certificate& certificate) {
    std::vector<Certificate> chain{certificate};
    // The limit includes the certificate itself: with 10, at most nine issuers are added.
    while (chain.size() < fetcher.longest_chain && !chain.back().self_issued()) {
        std::optional<Certificate> issuer = fetch_issuer(fetcher, chain.back());
        // A ring of certificates that name each other has no end.
        if (!issuer || std::ranges::find(chain, *issuer) != chain.end()) break;
        chain.push_back(std::move(*issuer));
    }
    return chain;
}

}  // namespace morvel
