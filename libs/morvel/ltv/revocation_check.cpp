/*
 * Asks OCSP responders and CRL servers about a certificate and merges their answers, within time
 * limits. check_revocation_with_timeouts runs both sources side by side; each works through the
 * URLs in the certificate and passes the data to its validator. Deadline caps the single
 * exchanges, and Check::answer turns time-outs and LtvError into an unknown status, so one source
 * can fail without losing the other. The two fetch functions at the end share the download code
 * but have no overall limit and return the raw data.
 */
#include "revocation_check.h"

#include <algorithm>
#include <future>

#include "../core/der_tags.h"
#include "../core/errors.h"
#include "crl.h"
#include "ocsp_response.h"
#include "revocation_sources.h"

namespace morvel {

using std::chrono::milliseconds;
using SteadyClock = std::chrono::steady_clock;

namespace {

// Upper bounds for a response body, 1 MiB for OCSP and 64 MiB for a CRL, which lists many
// certificates and can grow large.
constexpr std::size_t largest_ocsp_response = 1 << 20;
constexpr std::size_t largest_crl = 64 << 20;

// A time limit that has passed, as opposed to a server that failed.
struct DeadlinePassed {};

// A point on the steady clock, so setting the system time neither shortens nor extends a limit.
// One deadline can be passed through several exchanges, and each gets what the earlier ones have
// left.
class Deadline {
  public:
    // With this deadline the request's own timeout is always the shorter one, so it alone limits
    // each exchange.
    static Deadline none() { return Deadline(SteadyClock::time_point::max()); }
    static Deadline after(milliseconds limit) {
        // The steady clock may count in nanoseconds, where adding a huge limit to now would
        // overflow. Capping it at a year prevents that.
        constexpr milliseconds longest = std::chrono::hours(24 * 365);
        return Deadline(SteadyClock::now() + std::min(limit, longest));
    }
    bool operator<=(const Deadline& other) const { return at_ <= other.at_; }

    // The exchange with no more than the time that is left. Throws DeadlinePassed, HttpError.
    orvan::HttpResponse exchange(orvan::HttpClient& client, orvan::HttpRequest request) const {
        // Rounding up keeps a remainder of 0.4 ms as 1 ms, so the limit counts as passed only when
        // nothing is left.
        const auto left = std::chrono::ceil<milliseconds>(at_ - SteadyClock::now());
        if (left <= milliseconds(0)) throw DeadlinePassed();
        // Tells the two kinds of time-out apart. With 3 s left and a request timeout of 10 s, the
        // request gets 3 s and its time-out means DeadlinePassed. With 15 s left, a time-out after
        // 10 s stays an HttpError, and the next URL can still be tried.
        const bool ends_request = left <= request.timeout;
        if (ends_request) request.timeout = left;
        try {
            return client.exchange(request);
        } catch (const orvan::HttpError& error) {
            if (error.timed_out() && ends_request) throw DeadlinePassed();
            throw;
        }
    }

  private:
    explicit Deadline(SteadyClock::time_point at) : at_(at) {}
    SteadyClock::time_point at_;
};

std::string duration_text(milliseconds duration) {
    const auto count = duration.count();
    if (count < 1000) return std::to_string(count) + "ms";
    // Adding 1000 keeps the leading zeros: 1050 ms gives "1050", then "050", then "05", and so
    // "1.05s". For 2000 ms all zeros go, the fraction is empty and the result is "2s".
    std::string fraction = std::to_string(1000 + count % 1000).substr(1);
    fraction.erase(fraction.find_last_not_of('0') + 1);
    return std::to_string(count / 1000) + (fraction.empty() ? "" : "." + fraction) + "s";
}

bool succeeded(const orvan::HttpResponse& response) {
    return response.status >= 200 && response.status <= 299;
}

// Failures of this one server become LtvError, which sends ask_responders to the next URL.
// DeadlinePassed is not caught on the way and ends the whole search, because no time is left for
// another server.
Bytes post_ocsp_request(const OcspFetcher& fetcher, const std::string& url, const Bytes& request,
                        Deadline deadline) {
    orvan::HttpResponse response;
    try {
        response = deadline.exchange(*fetcher.http_client,
                                     {.url = url,
                                      .body = request,
                                      .headers = {"Content-Type: application/ocsp-request"},
                                      .timeout = fetcher.timeout,
                                      .max_body = largest_ocsp_response});
    } catch (const orvan::HttpError& error) {
        throw ocsp_error("OCSP request to " + url + " failed: " + error.what());
    }
    if (!succeeded(response)) {
        throw ocsp_error("OCSP responder " + url + " returned HTTP " +
                         orvan::http_status_text(response.status));
    }
    if (response.body.empty()) {
        throw ocsp_error("OCSP responder " + url + " returned empty response");
    }
    // A server may send an error page with a success status; the first octet tells that apart from
    // DER before any parsing.
    if (response.body[0] != sequence_tag) {
        throw ocsp_error("OCSP response from " + url + " does not appear to be DER-encoded");
    }
    check_ocsp_response_status(response.body);
    return std::move(response.body);
}

// The first responder that answers; the last one's failure when none does.
Bytes ask_responders(const OcspFetcher& fetcher, const std::vector<std::string>& urls,
                     const Bytes& request, Deadline deadline) {
    LtvError failure = ocsp_error("no OCSP responder URL in certificate AIA extension");
    for (const std::string& url : urls) {
        try {
            return post_ocsp_request(fetcher, url, request, deadline);
        } catch (const LtvError& error) {
            failure = error;
        }
    }
    throw failure;
}

// Answers nullopt when this URL yields nothing usable, so that find_crl can try the next.
// DeadlinePassed goes through to Check::answer.
std::optional<Bytes> download_crl(const CrlFetcher& fetcher, const std::string& url,
                                  Deadline deadline) {
    if (auto cached = fetcher.cache->find(url, fetcher.cache_lifetime)) return cached;
    try {
        orvan::HttpResponse response =
            deadline.exchange(*fetcher.http_client,
                              {.url = url, .timeout = fetcher.timeout, .max_body = largest_crl});
        if (!succeeded(response) || response.body.empty() || response.body[0] != sequence_tag) {
            return std::nullopt;
        }
        // The cache takes its own copy here, before the body is moved out to the caller.
        fetcher.cache->store(url, response.body);
        return std::move(response.body);
    } catch (const orvan::HttpError&) {
        return std::nullopt;
    }
}

std::optional<Bytes> find_crl(const CrlFetcher& fetcher, const std::vector<std::string>& urls,
                              Deadline deadline) {
    for (const std::string& url : urls) {
        if (auto crl = download_crl(fetcher, url, deadline)) return crl;
    }
    return std::nullopt;
}

// One certificate and the circumstances of its check.
struct Check {
    // These are references, so the certificates and options must outlive the check, including the
    // thread that runs the OCSP part.
    const Certificate& certificate;
    const Certificate& issuer;
    const RevocationOptions& options;
    std::optional<UtcTime> validation_time;

    RevocationStatus ask_ocsp(const OcspFetcher& fetcher, const std::vector<std::string>& urls,
                              Deadline deadline) const {
        // The nonce is kept after the request is built, because the response is compared with it.
        // It stays empty when the option is off, and then no comparison is made.
        std::optional<OcspNonce> nonce;
        if (options.ocsp_nonce) nonce = make_ocsp_nonce();
        const Bytes request = nonce ? build_ocsp_request(certificate, issuer, *nonce)
                                    : build_ocsp_request_without_nonce(certificate, issuer);
        const Bytes response = ask_responders(fetcher, urls, request, deadline);
        // The clock is read after the download. A time taken before it could lie earlier than the
        // producedAt of a response signed on demand, which would then be refused.
        return validate_ocsp_response(response, certificate.serial(), issuer, nonce,
                                      validation_time, options.clock());
    }

    RevocationStatus ask_crl(const CrlFetcher& fetcher, const std::vector<std::string>& urls,
                             Deadline deadline) const {
        const std::optional<Bytes> crl = find_crl(fetcher, urls, deadline);
        if (!crl) return RevocationStatus::unknown("no CRLs could be fetched");
        return check_crl(*crl, certificate, issuer, validation_time, options.clock());
    }

    RevocationStatus ocsp_answer(const OcspFetcher& fetcher, Deadline overall) const {
        const auto urls = parse_authority_info_access(certificate, AccessMethod::Ocsp);
        if (urls.empty()) return RevocationStatus::unknown("no OCSP responder URL available");
        return answer("OCSP", options.ocsp_timeout, overall,
                      [&](Deadline deadline) { return ask_ocsp(fetcher, urls, deadline); });
    }

    RevocationStatus crl_answer(const CrlFetcher& fetcher, Deadline overall) const {
        const auto urls = read_crl_distribution_points(certificate);
        if (urls.empty()) {
            return RevocationStatus::unknown("no CRL distribution points available");
        }
        return answer("CRL", options.crl_timeout, overall,
                      [&](Deadline deadline) { return ask_crl(fetcher, urls, deadline); });
    }

    static RevocationStatus answer(const std::string& name, milliseconds limit, Deadline overall,
                                   const std::function<RevocationStatus(Deadline)>& ask) {
        // The earlier of the source's own limit and the overall one applies. With a limit of 5 s
        // and 3 s left overall, the source gets 3 s, and the message leaves out "after 5s" because
        // that limit was not the one reached.
        const Deadline own = Deadline::after(limit);
        const bool own_first = own <= overall;
        try {
            return ask(own_first ? own : overall);
        } catch (const DeadlinePassed&) {
            return RevocationStatus::unknown(name + " check timed out" +
                                             (own_first ? " after " + duration_text(limit) : ""));
        } catch (const LtvError& error) {
            return RevocationStatus::unknown(name + " check failed: " + error.what());
        }
    }
};

}  // namespace

UtcTime current_time() {
    // Cuts off fractions of a second, so 12:00:00.9 becomes 12:00:00.
    return std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now());
}

std::optional<Bytes> CrlCache::find(const std::string& url, milliseconds lifetime) const {
    const std::lock_guard lock(mutex_);
    const auto entry = entries_.find(url);
    if (entry == entries_.end()) return std::nullopt;
    // An entry exactly as old as the lifetime is already stale, so a lifetime of zero never hits.
    // Stale entries stay in place until store replaces them.
    if (SteadyClock::now() - entry->second.stored >= lifetime) return std::nullopt;
    // The result is a copy made under the lock, so a later store for the same URL cannot change
    // it.
    return entry->second.crl;
}

void CrlCache::store(const std::string& url, Bytes crl) {
    const std::lock_guard lock(mutex_);
    entries_[url] = {std::move(crl), SteadyClock::now()};
}

RevocationStatus check_revocation_with_timeouts(const Certificate& certificate,
                                                const Certificate& issuer,
                                                const RevocationOptions& options,
                                                const OcspFetcher& ocsp, const CrlFetcher& crl,
                                                std::optional<UtcTime> validation_time) {
    const Check check{certificate, issuer, options, validation_time};
    // What one source has answered counts even when the other runs into its limit.
    const Deadline overall = Deadline::after(options.per_certificate_timeout);
    // The thread uses check and overall by reference. They are declared before the future, whose
    // destructor waits for the thread, so they outlive it even if the CRL part throws.
    auto ocsp_answer =
        std::async(std::launch::async, [&] { return check.ocsp_answer(ocsp, overall); });
    const RevocationStatus crl_answer = check.crl_answer(crl, overall);
    // get waits for the OCSP part, which its limits bound, and rethrows whatever exception escaped
    // from it.
    return merge_revocation_answers(ocsp_answer.get(), crl_answer);
}

// Throws LtvError when no responder gives a successful answer, or when the certificate names none.
// The response has passed the status check alone; its signature and times are not examined here.
Bytes fetch_ocsp_response(const OcspFetcher& fetcher, const Certificate& certificate,
                          const Certificate& issuer) {
    return ask_responders(fetcher, parse_authority_info_access(certificate, AccessMethod::Ocsp),
                          build_ocsp_request_without_nonce(certificate, issuer), Deadline::none());
}

// Answers nullopt when the certificate names no distribution point or none delivers. The CRL may
// come from the cache, and it is not validated here.
std::optional<Bytes> fetch_crl(const CrlFetcher& fetcher, const Certificate& certificate) {
    return find_crl(fetcher, read_crl_distribution_points(certificate), Deadline::none());
}

}  // namespace morvel
