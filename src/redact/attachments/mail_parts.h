#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/bytes.h"

namespace orvan::redact {

// A part of an e-mail as whoever reads the mail has it: a text, a file, or another e-mail.
struct MailPart {
    std::string name;     // of a file
    std::string charset;  // of a text; empty when the mail does not say
    Bytes data;
    bool is_readable = true;  // false: packed in a way that nobody knows
};

struct Mail {
    std::string headers;  // of the mail and its parts, in UTF-8: who wrote to whom about what
    std::vector<MailPart> parts;
};

// Whether a file begins like an e-mail.
bool is_mail(std::string_view data);

Mail read_mail(std::string_view data);

}  // namespace orvan::redact
