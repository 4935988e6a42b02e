#include "captured_address.h"

#include <algorithm>
#include <cstdint>

#include "base/app_error.h"
#include "base/numbers.h"
#include "base/unicode.h"

namespace orvan::create {

namespace {

bool is_letter(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

// "https" of "HTTPS://..."; empty when there is none.
std::string scheme_of(std::string_view address) {
    // Whatever stands before the first colon counts if its characters fit: "localhost:8080" gives
    // "localhost", while "example.org/a:b" gives nothing because of the slash.
    const std::size_t end = address.find(':');
    if (end == address.npos || end == 0 || !is_letter(address[0])) return {};
    std::string scheme(address.substr(0, end));
    for (char& c : scheme) {
        const bool fits =
            is_letter(c) || (c >= '0' && c <= '9') || c == '+' || c == '-' || c == '.';
        if (!fits) return {};
        if (c >= 'A' && c <= 'Z') c = static_cast<char>(c - 'A' + 'a');
    }
    return scheme;
}

bool has_valid_host(std::string_view address) {
    const std::size_t begin = address.find("://");
    if (begin == address.npos) return false;
    std::string_view host = address.substr(begin + 3);
    host = host.substr(0, host.find_first_of("/?#\\"));
    // The user part goes first, since its own colon would be taken for the one before the port.
    if (const std::size_t user = host.rfind('@'); user != host.npos) host = host.substr(user + 1);
    // Colons inside brackets belong to an IPv6 address, so in "[::1]:80" the search starts at the
    // closing bracket.
    const std::size_t port = host.find(':', host.starts_with('[') ? host.find(']') : 0);
    if (port != host.npos) {
        const std::string_view digits = host.substr(port + 1);
        // An empty port passes, but 70000 does not fit into 16 bits.
        if (!digits.empty() && !parse_number<std::uint16_t>(digits)) return false;
        host = host.substr(0, port);
    }
    const auto is_unusable = [](char c) {
        // Without the cast, bytes of letters beyond ASCII could be negative and be refused like
        // control characters.
        return static_cast<unsigned char>(c) <= ' ' ||
               std::string_view("<>\"`{}|^%").find(c) != std::string_view::npos;
    };
    return !host.empty() && std::none_of(host.begin(), host.end(), is_unusable);
}

}  // namespace

std::string captured_address(std::string_view typed) {
    const std::string address(trimmed(typed));
    const std::string scheme = scheme_of(address);
    // "file:" alone has five characters and is not enough.
    if (scheme == "file" && address.size() > 5) return address;
    const bool is_web = scheme == "http" || scheme == "https";
    if (is_web && has_valid_host(address)) return address;
    // "localhost:8080" only looks as if it had a scheme.
    const bool is_without = !is_web && address.find("://") == address.npos;
    if (is_without && has_valid_host("https://" + address)) return "https://" + address;
    throw AppError("Enter a valid web address.");
}

}  // namespace orvan::create
