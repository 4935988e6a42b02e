/*
 * Reads the newest queued reason before clearing the queue, with a fallback text when there is
 * none.
 */
#include "openssl.h"

#include <openssl/err.h>

namespace morvel {

std::string take_openssl_error() {
    const char* reason = ERR_reason_error_string(ERR_peek_last_error());
    ERR_clear_error();
    return reason ? reason : "unknown error";
}

}  // namespace morvel
