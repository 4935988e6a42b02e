#pragma once

#include <string>
#include <vector>

namespace orvan::pdfobj {

// What a typed password may be in a file, each once, the likeliest first. Encryptions before
// AES-256 define a password by its bytes, and programs have made these from several character sets.
std::vector<std::string> password_forms(const std::string& typed);

// The form for AES-256: UTF-8, of which 127 bytes count.
std::string stored_password(const std::string& typed);

}  // namespace orvan::pdfobj
