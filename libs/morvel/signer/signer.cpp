/*
 * Names a signature algorithm for messages, with its enum value as the index: the table must keep
 * the enum's order.
 */
#include "signer.h"

#include <array>

namespace morvel {

std::string_view display_text(SignatureAlgorithm algorithm) {
    constexpr std::array<std::string_view, 5> texts{"RSA-PKCS1-v1.5", "RSA-PSS", "ECDSA-P256",
                                                    "ECDSA-P384", "Ed25519"};
    return texts.at(static_cast<std::size_t>(algorithm));
}

}  // namespace morvel
