#pragma once

#include <openssl/pkcs12.h>

#include "../core/secret_text.h"

namespace morvel {

// False when a part of the file names a kind of contents and has none: the library would look for
// them all the same, and crash.
bool has_all_contents(const PKCS12* file);

// Whether the file says how often its password is to be hashed in a number that ends within
// seconds. It may be 2^31 in a file that was made to keep programs busy for ever.
bool opens_in_reasonable_time(const PKCS12* file, const SecretText& password);

}  // namespace morvel
