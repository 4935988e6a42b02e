#pragma once

#include <optional>
#include <set>
#include <span>

#include "../core/certificate.h"

namespace morvel {

// What RFC 5280 asks of a path beyond signatures and validity: authorities that may issue, path
// lengths, name constraints, no unknown critical extension, keys of a sensible size. The chain
// starts with the leaf; `anchor` is its last certificate or issued that one. Throws TrustError.
void check_path_rules(std::span<const Certificate> chain, const Certificate& anchor);

// What the certificate is for, in OpenSSL's numbers; none when it does not say so.
std::optional<std::set<int>> stated_purposes(const Certificate& certificate);

}  // namespace morvel
