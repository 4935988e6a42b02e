#pragma once

#include <string>
#include <vector>

#include "../core/certificate.h"

namespace morvel {

enum class AccessMethod : std::uint8_t { Ocsp, CaIssuers };

// The addresses that a certificate names, in its order. What is malformed yields fewer.
std::vector<std::string> parse_authority_info_access(const Certificate& certificate,
                                                     AccessMethod method);
std::vector<std::string> read_crl_distribution_points(const Certificate& certificate);

}  // namespace morvel
