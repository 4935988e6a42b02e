#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <functional>
#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

#include "bytes.h"

namespace orvan {

class HttpError : public std::runtime_error {
  public:
    HttpError(std::string text, bool timed_out)
        : std::runtime_error(std::move(text)), timed_out_(timed_out) {}
    bool timed_out() const { return timed_out_; }

  private:
    bool timed_out_;
};

struct HttpRequest {
    std::string url;
    std::optional<Bytes> body = {};         // present: POST, after redirects too
    std::vector<std::string> headers = {};  // "Content-Type: application/ocsp-request"
    std::chrono::milliseconds timeout{30'000};
    std::size_t max_body = 1 << 20;  // a longer answer is an error
    int max_redirects = 10;
    const std::atomic<bool>* cancelled = nullptr;
    bool https_only = false;  // redirects included
    std::chrono::seconds connect_timeout{300};
    // For long downloads, in place of `timeout`: the longest time without a single byte.
    std::optional<std::chrono::seconds> longest_pause = {};
    // Takes the body of an answer below 400 piece by piece, in place of HttpResponse::body and
    // however long it is. `total` is 0 while unknown. What it throws ends the exchange.
    std::function<void(ByteView piece, std::uint64_t total)> on_body = {};
    // Called often, with a total of 0 while it is unknown. Must not throw.
    std::function<void(std::uint64_t received, std::uint64_t total)> on_progress = {};
};

struct HttpResponse {
    long status = 0;
    std::string content_type;
    Bytes body;
};

// "404 Not Found": newer protocol versions send no reason phrase, so it comes from a table.
std::string http_status_text(long status);

// The addresses come out of foreign certificates: only http and https are spoken, redirects
// included. Any status is an answer; HttpError means that there was none.
HttpResponse http_exchange(const HttpRequest& request);

// How the signing library reaches the network; tests put their own in its place.
class HttpClient {
  public:
    virtual ~HttpClient() = default;
    virtual HttpResponse exchange(const HttpRequest& request) { return http_exchange(request); }
};

}  // namespace orvan
