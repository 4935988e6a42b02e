#pragma once

#include <stdexcept>
#include <string>
#include <vector>

#include "base/bytes.h"

namespace orvan::platform {

// A certificate with its private key in the user's NSS database (~/.pki/nssdb), which browsers and
// office programs use too. The database is only read. Every call opens it anew, so that what other
// programs change meanwhile counts.
struct SystemKey {
    std::vector<Bytes> chain;  // DER, its own certificate first
    bool is_available;         // false: the key cannot be had without the database's password
};

class SystemKeyError : public std::runtime_error {
    using std::runtime_error::runtime_error;
};

// No database is an empty list.
std::vector<SystemKey> list_system_keys();

// RSA keys take a SHA-256 digest and give a PKCS #1 v1.5 signature; those on elliptic curves give r
// and s, one after the other.
Bytes sign_with_system_key(ByteView certificate, ByteView digest);

}  // namespace orvan::platform
