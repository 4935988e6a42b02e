#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "base/bytes.h"

namespace orvan::app {

// A signature in a file of its own, as minisign writes them: Ed25519 over the BLAKE2b-512 digest of
// the package, and a second one over the first together with a comment. The comment is checked when
// an object is made, the package by covers().
class PackageSignature {
  public:
    // Takes the texts of both files. Throws std::invalid_argument when one is malformed, and when
    // the key's owner has not signed this comment.
    PackageSignature(std::string_view key_file, std::string_view signature_file,
                     std::string_view comment);

    bool covers(ByteView package) const;

  private:
    std::array<std::uint8_t, 32> key_{};
    std::array<std::uint8_t, 64> signature_{};
};

}  // namespace orvan::app
