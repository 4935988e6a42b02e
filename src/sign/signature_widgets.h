#pragma once

#include <string>
#include <vector>

#include "portal_signing/signing_choices.h"
#include "signed_file.h"

namespace orvan::sign {

// Where a signature can be seen.
struct SignatureWidget {
    std::string field_name;
    SignatureRect rect;     // cut off at the page's edges
    bool is_later = false;  // than the first signature, seen or not
};

// Invisible signatures have none. Throws AppError.
std::vector<SignatureWidget> list_signature_widgets(const SignedFile& file);

void write_signature_widgets(JsonWriter& json, const std::vector<SignatureWidget>& widgets);

}  // namespace orvan::sign
