#pragma once

#include <span>

#include "../core/certificate.h"

namespace morvel {

// What RFC 5280 asks of a path beyond signatures and validity: authorities that may issue, path
// lengths, name constraints, no unknown critical extension, keys of a sensible size. The chain
// starts with the leaf; `anchor` is its last certificate or issued that one. Throws TrustError.
void check_path_rules(std::span<const Certificate> chain, const Certificate& anchor);

// Whether the certificate states purposes and all of them are those of machines, such as web
// servers, which anybody can have without showing who they are.
bool is_for_machines(const Certificate& certificate);

}  // namespace morvel
